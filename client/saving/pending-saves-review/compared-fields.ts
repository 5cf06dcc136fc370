/*
 * Puts the product a waiting save asks for beside the one the database holds, as one row of texts
 * and flags per field. compareFields walks the labels of both field tables, shows each side
 * through textOf and lets isSameValue decide on the raw values whether they differ. The phone's
 * side is a plain record, such as phoneProductOf picks out of a job. The tables also set the
 * limits: names in reviewFields can be taken over, names in otherFields are shown without a
 * choice. Nothing is fetched or stored here.
 */
import type { PosProduct, PosProductEditorContext } from '../../../contract/editor';
import { isRecord } from '../../core/json-record';
import { productFieldNames as names } from '../../core/values/product-field-names';
import { money } from '../../ui/numbers/amounts';
import { storedDecimal } from '../../ui/numbers/stored-decimal';
import { codeLabels } from '../field-labels';
import type { ProductSaveJob } from '../queue/job';

/** What the phone wanted to save beside what the database has, field by field. */

/** These may be taken over from the phone. */
export const reviewFields = {
  name: names.name,
  retail_price: names.retail_price,
  cost_price: names.cost_price,
  specification: names.specification,
  unit_code: codeLabels.unit_code,
  category_code: codeLabels.category_code,
  subcategory_code: codeLabels.subcategory_code,
  short_name: '简称',
  additional_info: names.additional_info,
  safe_stock: names.safe_stock,
  profit_percent: `${names.profit_percent} (%)`,
  carton_quantity: names.carton_quantity,
  carton_price: names.carton_price,
} as const;

type ReviewField = keyof typeof reviewFields;

/**
 * Shown for comparison alone. Moving a name from here into reviewFields makes its row choosable
 * and also lets chosenValues in prepare.ts accept it.
 */
const otherFields = {
  after_tax_price: names.after_tax_price,
  total_fee_percent: `${names.total_fee_percent} (%)`,
  promotion_start_quantity: names.promotion_start_quantity,
  promotion_price: '优惠价',
  product_form: names.product_form,
  internal_code: names.internal_code,
  stock: names.stock,
} as const;

type ShownField = ReviewField | keyof typeof otherFields;

const amounts: readonly ShownField[] = [
  'retail_price',
  'cost_price',
  'carton_price',
  'after_tax_price',
  'promotion_price',
];
/**
 * Fields compared by number and not by spelling. The amounts are spread in, so an amount that is
 * no finite number still has a way to be shown in textOf.
 */
const decimals: readonly ShownField[] = [
  ...amounts,
  'specification',
  'safe_stock',
  'profit_percent',
  'carton_quantity',
  'total_fee_percent',
  'promotion_start_quantity',
  'stock',
];

export type ProductValues = Readonly<Record<string, unknown>>;

/**
 * Both sides are texts for display. A save has to read the raw value from the job again by `name`,
 * not from here.
 */
export interface ComparedField {
  name: ShownField;
  label: string;
  computer: string;
  phone: string;
  /**
   * Follows the raw values, so a row can be marked although both texts look alike, as with a
   * trailing space in a name.
   */
  isChanged: boolean;
  /** The phone's value may take the place of the computer's. */
  isChoosable: boolean;
}

/**
 * Anything that is no record becomes an empty one, so callers can look up names without a guard.
 */
const recordOf = (value: unknown): ProductValues => (isRecord(value) ? value : {});

/** A request's own record of the product; a creation's body is one itself. */
export function requestedProduct({ request }: Pick<ProductSaveJob, 'request'>): ProductValues {
  const body = recordOf(request.body);
  return isRecord(body.product) ? body.product : body;
}

/**
 * The latest input wins: a review already prepared, then the changes of a deferred edit, then the
 * request as first written.
 */
export function phoneProductOf({ request, followups, progress }: ProductSaveJob): ProductValues {
  const reviewed = progress.existing_review?.request.body.product;
  return recordOf(reviewed ?? followups.deferredEdit?.changes ?? requestedProduct({ request }));
}

const isMissing = (value: unknown): boolean => value === null || value === undefined;
/**
 * Wider than the emptiness in isSameValue: text made of spaces alone counts as blank here.
 */
const isBlank = (value: unknown): boolean => isMissing(value) || String(value).trim() === '';

/** `formName` knows the words for a product's status. */
function textOf(name: ShownField, value: unknown, formName: (code: string) => string): string {
  if (isBlank(value)) return '—';
  // The finite check keeps text that is no number away from money; such a value falls through to
  // the decimals below.
  if (amounts.includes(name) && Number.isFinite(Number(value))) return money(value);
  if (decimals.includes(name)) return storedDecimal(value);
  return name === 'product_form' ? formName(String(value)) : String(value);
}

/**
 * Null, undefined and '' count as the same emptiness, but 0 does not: a safe_stock of 0 against ''
 * is a change. For decimals '12.00' equals 12, because both give the same storedDecimal; other
 * fields must match to the letter, so 'YERBA' and 'YERBA ' differ.
 */
export function isSameValue(name: ShownField, computer: unknown, phone: unknown): boolean {
  const isEmpty = (value: unknown): boolean => isMissing(value) || value === '';
  if (isEmpty(computer)) return isEmpty(phone);
  if (String(computer) === String(phone)) return true;
  return decimals.includes(name) && !isBlank(computer) && !isBlank(phone)
    ? storedDecimal(computer) === storedDecimal(phone)
    : false;
}

export function compareFields(
  computer: Partial<PosProduct>,
  phone: ProductValues,
  formName: (code: string) => string,
): ComparedField[] {
  const labels: Record<string, string> = { ...reviewFields, ...otherFields };
  // Rows come in the order of the labels, the choosable fields first. An empty array from the
  // callback drops a row.
  return (Object.keys(labels) as ShownField[]).flatMap((name) => {
    // Asks for the key and not for a value: a field the phone sent as null was cleared on purpose
    // and still gets a row. Stock never counts as the phone's, even when the phone sent one.
    const isOfPhone = name !== 'stock' && Object.hasOwn(phone, name);
    if (!isOfPhone && isMissing(computer[name])) return [];
    return {
      name,
      label: labels[name] ?? name,
      computer: textOf(name, computer[name], formName),
      // Stock is counted where it lies.
      phone: isOfPhone ? textOf(name, phone[name], formName) : name === 'stock' ? '—' : '未提交',
      isChanged: isOfPhone && !isSameValue(name, computer[name], phone[name]),
      isChoosable: isOfPhone && Object.hasOwn(reviewFields, name),
    };
  });
}

/** A cost in dollars is changed together with its rate, in the editor alone. */
export function mayChangeCost({ purchase_context }: Pick<PosProductEditorContext, 'purchase_context'>): boolean {
  // A verified context without a purchase passes, since its currency is undefined and so not
  // 'USD'. A missing context fails at the first half.
  return purchase_context?.state === 'verified' && purchase_context.purchase?.currency !== 'USD';
}
