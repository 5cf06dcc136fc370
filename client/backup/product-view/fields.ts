/*
 * Turns a product of a backup into labelled texts for display. A table holds one row for each
 * field, with a function that picks the value, falls back to another property where there is one,
 * and formats it. `productFields` runs through the table, leaves out what is blank and makes
 * strings of the rest, so the order of the rows is the order on screen.
 */
import { productFieldNames as names } from '../../core/values/product-field-names';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { money } from '../../ui/numbers/amounts';
import { storedDecimal } from '../../ui/numbers/stored-decimal';
import type { BackupProduct } from '../services';

interface ProductField {
  /** Names the field for the style sheet. */
  name: string;
  label: string;
  /**
   * Ready to be shown and never blank, since fields without a value are left out altogether.
   */
  text: string;
}

/**
 * May return anything, also undefined or false: `productFields` decides whether it counts and
 * converts it to text.
 */
type Reader = (product: BackupProduct) => unknown;

/**
 * A missing value becomes an empty text before the formatter sees it, and `productFields` then
 * drops the field. A 0 does count as a value, so a reader for which 0 means nothing must turn it
 * into null first.
 */
const number = (value: unknown): string => (isGiven(value) ? storedDecimal(value) : '');
const price = (value: unknown): string => (isGiven(value) ? money(value) : '');

/**
 * The fallbacks differ on purpose between texts and prices: `||` also passes over an empty text,
 * so a category '' gives way to its code, while `??` keeps a `last_price` of 0 and turns to
 * `original_price` only for null or undefined. A new row appears at its place in this list.
 */
const fields: readonly [name: string, label: string, read: Reader][] = [
  ['name', names.name, ({ name }) => name],
  ['chinese_name', names.chinese_name, ({ chinese_name }) => chinese_name],
  ['retail_price', names.retail_price, ({ retail_price }) => price(retail_price)],
  ['barcode', names.barcode, ({ barcode }) => barcode],
  ['category', names.category_code, ({ category, category_code }) => category || category_code],
  ['subcategory', names.subcategory_code, ({ subcategory, subcategory_code }) => subcategory || subcategory_code],
  ['specification', names.specification, ({ specification }) => number(specification)],
  ['unit', names.unit_code, ({ unit, unit_code }) => unit || unit_code],
  [
    'net_quantity',
    names.net_quantity,
    ({ net_quantity, net_unit }) => net_quantity && net_unit && `${storedDecimal(net_quantity)} ${net_unit}`,
  ],
  // 0 stands for no promotion
  ['promotion_price', names.promotion_price, ({ promotion_price }) => price(promotion_price || null)],
  [
    'promotion_start_quantity',
    names.promotion_start_quantity,
    ({ promotion_start_quantity }) => number(promotion_start_quantity || null),
  ],
  ['carton_price', names.carton_price, ({ carton_price }) => price(carton_price)],
  ['cost_price', names.cost_price, ({ cost_price }) => price(cost_price)],
  ['after_tax_price', names.after_tax_price, ({ after_tax_price }) => price(after_tax_price)],
  ['last_price', names.last_price, ({ last_price, original_price }) => price(last_price ?? original_price)],
  ['total_fee_percent', `${names.total_fee_percent} %`, ({ total_fee_percent }) => number(total_fee_percent)],
  ['profit_percent', `${names.profit_percent} %`, ({ profit_percent }) => number(profit_percent)],
  ['stock', names.stock, ({ stock }) => number(stock)],
  ['safe_stock', names.safe_stock, ({ safe_stock }) => number(safe_stock)],
  ['carton_quantity', names.carton_quantity, ({ carton_quantity }) => number(carton_quantity)],
  ['additional_info', names.additional_info, ({ additional_info }) => additional_info],
  ['note', names.editor_note, ({ note, legacy_note }) => note || legacy_note],
  ['supplier', names.editor_supplier_name, ({ supplier_name, supplier }) => supplier_name || supplier?.name],
  ['carton_length', `${names.carton_length_cm} cm`, ({ carton_length_cm }) => number(carton_length_cm)],
  ['carton_width', `${names.carton_width_cm} cm`, ({ carton_width_cm }) => number(carton_width_cm)],
  ['carton_height', `${names.carton_height_cm} cm`, ({ carton_height_cm }) => number(carton_height_cm)],
  ['package_weight', `${names.package_weight_kg} kg`, ({ package_weight_kg }) => number(package_weight_kg)],
  ['pallet_carton_count', names.pallet_carton_count, ({ pallet_carton_count }) => pallet_carton_count],
  ['internal_code', names.internal_code, ({ internal_code }) => internal_code],
  [
    'updated_at',
    names.updated_at,
    ({ updated_at, source_updated_at }) =>
      isGiven(updated_at || source_updated_at) && displayInquiryUpdateDate(updated_at || source_updated_at),
  ],
];

function isGiven(value: unknown): boolean {
  // Zero passes, because it is compared as the text '0'; a text of spaces fails. False must fail
  // too: the reader of `updated_at` yields it when neither date is there.
  return value !== null && value !== undefined && value !== false && String(value).trim() !== '';
}

/** What the backup knows of the product, in the order in which people look for it. */
export function productFields(product: BackupProduct): ProductField[] {
  // An empty array adds nothing to the result, so one pass both filters and converts. A product
  // with stock 0 and promotion price 0 gets a line for the stock, but none for the promotion,
  // whose 0 has become null and then ''.
  return fields.flatMap(([name, label, read]) => {
    const value = read(product);
    return isGiven(value) ? [{ name, label, text: String(value) }] : [];
  });
}
