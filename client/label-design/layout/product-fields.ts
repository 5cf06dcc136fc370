/** Those that `number_format` and `currency_symbol` do something for. */
export const priceFields = [
  'final_price',
  'promotion_price',
  'fr3_unit_price',
  'fr3_price_without_tax',
  'carton_price',
  'cost_price',
];

/** Stands for the shop's products wherever no real one is drawn. */
export const sampleProduct = {
  barcode: '7791234567898',
  name: 'Yerba mate con palo suave 500 g',
  chinese_name: '马黛茶 500 克',
  retail_price: '3189.5',
  promotion_price: '2890',
  cost_price: '2125.43',
  carton_price: '25505.16',
  specification: '500',
  unit: 'g',
  tax_rate: 21,
  updated_at: '2026-03-07 10:15',
  unit_data: { tax_rate: '21', conversion_factor: '1000', unit_name: 'kg' },
};
