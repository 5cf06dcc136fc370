import type { LabelRegion } from '../../../contract/label-print';
import { times } from '../../core/prices/decimals';
import { isMissing } from '../../core/values/missing-value';
import { dividedBy, moneyText, readDecimal } from './money';
import { unitPriceText } from './unit-price';

/** What a price without tax and a price by the kilo are reckoned with; decimals as texts. */
export interface LabelUnit {
  /** Percent. */
  tax_rate?: string;
  /** How many of the product's unit make one of `unit_name`: 1000 for grams and "kg". */
  conversion_factor?: string;
  unit_name?: string;
  /** Its own, as labels have it; a form may show another one. */
  name?: string;
}

/** A product's record: fields that labels show under their own names, and others that they ignore. */
export interface LabelProduct {
  readonly [field: string]: unknown;
  readonly _design_fields?: Readonly<Record<string, unknown>>;
  readonly unit_data?: LabelUnit;
}

export interface LabelContext {
  product: LabelProduct;
  /** By the code of the unit. */
  units?: Readonly<Record<string, LabelUnit>>;
  /** Whose rule the shop's prices to compare follow; without one the units say how they are reckoned. */
  region?: LabelRegion | null;
  /** Percent by "category/subcategory": a product may just be given another one. */
  tax_rates?: Readonly<Record<string, string>>;
}

/** By the key under which a label's field names them. */
export type FieldTexts = Readonly<Record<string, string>>;

type Values = Readonly<Record<string, unknown>>;

const moneyFields = ['carton_price', 'cost_price', 'after_tax_price', 'suggested_retail_price', 'last_price'];
const noUnitPrice = '—';
const codeSeparator = '-';

const textOf = (value: unknown): string => (isMissing(value) ? '' : String(value));

/** `overrides` win over the product's own values; `timestamp` dates the label, or else the product's last change. */
export function fieldTexts(context: LabelContext, overrides: Values = {}, timestamp = ''): FieldTexts {
  const { product, units = {}, region } = context;
  refuseUnknownUnit(product, units, overrides);
  const values = valuesOf(context, overrides);
  const unit: LabelUnit = { ...product.unit_data, ...units[textOf(values.unit_code)] };
  const taxRate = context.tax_rates ? values.tax_rate : unit.tax_rate;
  const retail = readDecimal(values.retail_price ?? product.final_price);
  const specification = readDecimal(values.specification ?? product.specification);
  const date = timestamp || textOf(product.updated_at);
  const [year, month, day] = date.slice(0, 10).split('-');

  const texts: Record<string, string> = {
    ...plainTexts(values),
    ...moneyTexts(values),
    product_name: textOf(values.name ?? product.product_name),
    barcode: textOf(product.barcode ?? overrides.barcode),
    final_price: moneyText(retail),
    // A price of nothing is how some databases say that there is no offer.
    promotion_price: Number(textOf(values.promotion_price)) === 0 ? '' : moneyText(readDecimal(values.promotion_price)),
    // Customers read it beside the price: "1,5 L".
    net_content: [
      textOf(values.specification ?? product.specification).replace('.', ','),
      textOf(values.unit ?? product.unit),
    ]
      .filter(Boolean)
      .join(' '),
    source_updated_at: date.slice(0, '2026-03-07T10:15'.length).replace('T', ' '),
    fr3_date_iso: date.slice(0, 10),
    fr3_date_short: `${month}-${day}`,
    fr3_date_full: `${month}-${day}-${year}`,
  };
  // What can't be reckoned is absent, also where the product brings a text of that name: an old one would be wrong.
  delete texts.fr3_price_without_tax;
  delete texts.fr3_unit_price;
  if (!isMissing(taxRate)) texts.fr3_price_without_tax = moneyText(dividedBy(retail, taxFactor(taxRate)));
  if (region !== undefined) texts.fr3_unit_price = unitPriceText(region, values);
  else if (!isMissing(unit.conversion_factor) && unit.unit_name) {
    const perUnit = (): string =>
      moneyText(dividedBy(times(retail, readDecimal(unit.conversion_factor)), specification));
    texts.fr3_unit_price = specification.n > 0n ? `${perUnit()} ${unit.unit_name}` : noUnitPrice;
  }
  const code = priceCode(values);
  return code === null ? texts : { ...texts, fr3_price_code: code };
}

/** The product as it will be, in the shop's own words: a form knows neither those for units nor another category's tax. */
function valuesOf({ product, units = {}, tax_rates = {} }: LabelContext, overrides: Values): Values {
  const values: Values = { ...product, ...product._design_fields, ...overrides };
  const unit = units[textOf(values.unit_code)]?.name;
  const tax_rate = tax_rates[`${textOf(values.category_code)}/${textOf(values.subcategory_code)}`];
  return { ...values, ...(unit && { unit }), ...(tax_rate && { tax_rate }) };
}

function refuseUnknownUnit(
  product: LabelProduct,
  units: Readonly<Record<string, LabelUnit>>,
  { unit_code: chosen }: Values,
): void {
  const present = product._design_fields?.unit_code;
  if (isMissing(chosen) || isMissing(present) || String(chosen) === String(present) || units[String(chosen)]) return;
  throw new Error('单位已更改，本机还没有新单位的换算资料');
}

/** Everything that can be written down as it is; records within the product can't. */
function plainTexts(values: Values): Record<string, string> {
  const plain = Object.entries(values).filter(([, value]) => value === null || typeof value !== 'object');
  return Object.fromEntries(plain.map(([key, value]) => [key, textOf(value)]));
}

function moneyTexts(values: Values): Record<string, string> {
  const present = moneyFields.filter((key) => !isMissing(values[key]));
  return Object.fromEntries(present.map((key) => [key, moneyText(readDecimal(values[key]))]));
}

function taxFactor(rate: unknown): { n: bigint; d: bigint } {
  const { n, d } = readDecimal(rate);
  const factor = { n: 100n * d + n, d: 100n * d };
  if (factor.n <= 0n) throw new Error('打印税率无效');
  return factor;
}

/** Cost and price without tax in tens of pesos, for those who know how to read it. */
function priceCode({ cost_price, retail_price, tax_rate }: Values): string | null {
  const percent = Number(tax_rate ?? 0);
  if (!(percent > -100)) return null;
  const inTens = (amount: number): number => Math.floor(amount / 10 + 0.5);
  return `${inTens(Number(cost_price ?? 0))}${codeSeparator}${inTens(Number(retail_price ?? 0) / (1 + percent / 100))}`;
}
