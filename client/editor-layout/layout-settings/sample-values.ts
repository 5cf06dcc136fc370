/** What the fields of the settings' samples show: one product, bought by the carton. */

type Currency = 'USD' | 'ARS';

const values: Readonly<Record<string, string>> = {
  name: 'ACEITE GIRASOL 1L',
  chinese_name: '中文商品名示例 🧃\n可输入各种语言',
  specification: '1',
  unit_code: 'L',
  usd_rate: '1.200',
  peso_cost_price: '1.200',
  peso_carton_price: '14.400',
  carton_quantity: '12',
  total_fee_percent: '0',
  profit_percent: '50',
  suggested_retail_price: '1.800',
  retail_price: '1.800',
  promotion_start_quantity: '0',
  promotion_price: '0',
  safe_stock: '24',
  short_name: 'ACEITE GIRASO*1L',
};

/**
 * Looked up before the plain values, so a price that depends on the currency wins. The figures
 * agree: 12 dollars for 12 pieces is 1 each, which at the rate of 1.200 is the 1.200 pesos shown
 * beside it.
 */
const ofCurrency: Readonly<Record<string, Readonly<Record<Currency, string>>>> = {
  cost_price: { ARS: '1.200', USD: '1' },
  carton_price: { ARS: '14.400', USD: '12' },
  after_tax_price: { ARS: '1.200', USD: '1.200' },
};

/**
 * Undefined for a name in neither table; the caller then puts its own filler.
 */
export const sampleValue = (name: string, currency: Currency): string | undefined =>
  ofCurrency[name]?.[currency] ?? values[name];

export const sampleCategory = (isPrimary: boolean): string => (isPrimary ? '粮油调味' : '食用油');
