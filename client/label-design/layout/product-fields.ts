/** What a label can show of a product, in the order in which the designer offers it. */
export const productFields: Readonly<Record<string, string>> = {
  product_name: '品名',
  final_price: '售价',
  promotion_price: '促销价',
  fr3_unit_price: '单位价格',
  barcode: '条码数字',
  net_content: '规格和单位',
  specification: '规格',
  unit: '单位',
  fr3_date_iso: '日期',
  fr3_date_short: '日期（月-日）',
  source_updated_at: '更新时间',
  chinese_name: '中文品名',
  fr3_price_without_tax: '不含税价',
  carton_price: '整箱价',
  cost_price: '成本价',
  fr3_price_code: '价格编码',
};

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
  updated_at: '2026-03-07T10:15:00-03:00',
  unit_data: { tax_rate: '21', conversion_factor: '1000', unit_name: 'kg' },
};
