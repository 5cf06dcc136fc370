/*
 * Turns one field of a product into the text that the preview shows for it, cut at the decimal
 * comma where it is a number. batchPreviewValue is the way in: it settles suppliers and typed
 * zeros itself and leaves the rest to batchFieldDisplay, which looks codes up in batch.metadata or
 * formats amounts. Its isNew flag picks the side, so that a new value is read with the new unit
 * and category and an old value with the old ones. The metadata is read at each call and must be
 * in place by then.
 */
import { batchPriceWorkspace as inquiry } from '../../core/bridge/batch-price';
import { isMissing } from '../../core/values/missing-value';
import { storedDecimal } from '../../ui/numbers/stored-decimal';
import { productFormLabels } from '../batch-changes-choices/choices';
import { batch, type PreviewedProduct } from '../batch-changes-state/workspace';

/** How the preview writes what a product has and what it will have. */

export type ShownValue =
  | { numeric: false; text: string }
  /** In parts, so that the decimal commas of a list stand one under the other. */
  | { numeric: true; text: string; whole: string; fraction: string; unit: string };

/**
 * It is also a mark: batchPreviewValue compares the finished text with it to know that there is
 * nothing to split and no unit to add.
 */
const missing = '—';
const prices: ReadonlySet<string> = new Set(['retail_price', 'cost_price', 'carton_price']);
const numericFields: ReadonlySet<string> = new Set([
  ...prices,
  'specification',
  'carton_quantity',
  'total_fee_percent',
  'profit_percent',
  'pallet_carton_count',
  'package_weight_kg',
  'carton_length_cm',
  'carton_width_cm',
  'carton_height_cm',
]);

const fixedUnits: Readonly<Record<string, string>> = {
  package_weight_kg: 'kg',
  carton_length_cm: 'cm',
  carton_width_cm: 'cm',
  carton_height_cm: 'cm',
};

/**
 * The keys are lower case because unitAfter trims and lowers a name before looking it up: ' KG '
 * finds kg. A name that is not here gives no unit.
 */
const shortUnits: Readonly<Record<string, string>> = {
  g: 'g',
  kg: 'kg',
  m: 'm',
  metro: 'm',
  cm: 'cm',
  mm: 'mm',
  克: 'g',
  千克: 'kg',
  公斤: 'kg',
  米: 'm',
  厘米: 'cm',
  毫米: 'mm',
};

/**
 * Takes '12.5' and '-3' but not '12,5', '1e+21' or an empty text. What fails is shown as it came,
 * so no NaN reaches the screen.
 */
const isPlainDecimal = (value: unknown): boolean => /^-?\d+(?:\.\d+)?$/.test(String(value));

export function batchMoneyText(value: unknown): string {
  if (isMissing(value)) return missing;
  // The formatter's no-break spaces become plain ones, which is what the callers and tests compare
  // with.
  return isPlainDecimal(value) ? inquiry.formatMoney(Number(value)).replaceAll('\u00a0', ' ') : String(value);
}

interface Coded {
  code: string;
  name: string;
}

const nameOf = (entries: readonly Coded[], code: unknown): string =>
  entries.find((entry) => entry.code === String(code))?.name || (isMissing(code) ? missing : String(code));

function statusName(value: unknown): string {
  const known = Object.entries(productFormLabels).find(([status]) => status === value);
  return known?.[1] ?? (isMissing(value) ? missing : String(value));
}

function subcategoriesOf(categoryCode: unknown): readonly Coded[] {
  const { subcategories } = batch.metadata;
  // Without a category the whole list is searched and the first match wins, even if another
  // category has the same code.
  return isMissing(categoryCode) ? subcategories : subcategories.filter((each) => each.category_code === categoryCode);
}

/** The codes below a first-level category begin anew in each: without it a subcategory's code may mean several. */
function batchFieldDisplay(key: string, value: unknown, categoryCode?: unknown): string {
  switch (key) {
    case 'category_code':
      return nameOf(batch.metadata.categories, value);
    case 'subcategory_code':
      // An empty subcategory means that the product is to have none, which is said in a word and
      // not with the dash for a missing value.
      return value === '' ? '无' : nameOf(subcategoriesOf(categoryCode), value);
    case 'unit_code':
      return nameOf(batch.metadata.units, value);
    case 'product_form':
      return statusName(value);
    case 'similar_code':
      return isMissing(value) ? missing : String(value);
    case 'cost_price':
    case 'carton_price':
      // A zero cost is taken for one that was never given. A zero that was typed doesn't come this
      // far: batchPreviewValue writes it beforehand. A retail price of 0 is written as money
      // either way.
      return isMissing(value) || Number(value) === 0 ? missing : batchMoneyText(value);
    case 'retail_price':
      return batchMoneyText(value);
    default:
      return isMissing(value) ? missing : storedDecimal(value);
  }
}

const isReported = ({ changes, preview_values: values }: PreviewedProduct, key: string): boolean =>
  key in changes || key in values;

/** What the product has now, or will have. */
const codeOf = (item: PreviewedProduct, key: 'unit_code' | 'category_code', isNew: boolean): unknown =>
  isNew && key in item.changes ? item.changes[key] : item[key];

function unitAfter(item: PreviewedProduct, key: string, isNew: boolean): string {
  if (key !== 'specification') return fixedUnits[key] ?? '';
  const code = codeOf(item, 'unit_code', isNew);
  const unit = batch.metadata.units.find((each) => each.code === code);
  // When the metadata doesn't have the code, the unit's name on the product itself is used.
  const name = unit ? inquiry.unitDisplayName(unit) : (item.unit ?? '');
  return shortUnits[name.trim().toLowerCase()] ?? '';
}

function supplierOf(item: PreviewedProduct, isNew: boolean): string {
  const name = isNew ? item.supplierLabel : item.supplier_name;
  return name || missing;
}

export function batchPreviewValue(item: PreviewedProduct, key: string, value: unknown, isNew: boolean): ShownValue {
  // This comes first because the value may be an object such as { id: '12' }, which can't be
  // written as text; the names are taken from the product.
  if (key === 'supplier_selection') return { numeric: false, text: supplierOf(item, isNew) };
  // A price of 0 that somebody typed is a price; one that nobody ever gave is none.
  const isTypedZero = prices.has(key) && Number(value) === 0 && !isMissing(value) && isReported(item, key);
  // With a cost going from 0 to 12 the old 0 is a dash, and with one going from 12 to 0 the new 0
  // is '$ 0,00'. An old 0 that is reported but not changed is shown as money.
  const isZeroShown = isTypedZero && (isNew || !(key in item.changes));
  const text = isZeroShown
    ? batchMoneyText(value)
    : batchFieldDisplay(key, value, codeOf(item, 'category_code', isNew));
  // A unit takes the numeric form with everything in the whole part, so it is laid out like the
  // numbers.
  if (key === 'unit_code') return { numeric: true, text, whole: text, fraction: '', unit: '' };
  // A numeric field may still hold text that is no number; it is then shown as plain text, without
  // splitting.
  if (!numericFields.has(key) || !(text === missing || isPlainDecimal(value))) return { numeric: false, text };
  if (text === missing) return { numeric: true, text, whole: text, fraction: '', unit: '' };
  const comma = text.indexOf(',');
  // The comma stays with the fraction: '$ 1.234,50' is cut into '$ 1.234' and ',50', and a text
  // without a comma is all whole part.
  const [whole, fraction] = comma < 0 ? [text, ''] : [text.slice(0, comma), text.slice(comma)];
  const unit = unitAfter(item, key, isNew);
  return { numeric: true, text: unit ? `${text} ${unit}` : text, whole, fraction, unit };
}
