/*
 * Decides which edited values are real changes and which of them clash with the database. Every
 * value is first brought to a comparable form by its field's kind, so that text from an input and
 * a stored number can be equal. changedFields uses this to build a draft's changes; compareFields
 * later weighs them against the base and the present values. A number that can't be read makes all
 * of these throw.
 */
import { isMissing } from '../../core/values/missing-value';
import { productFieldKinds } from '../../core/values/product-field-kinds';
import { type CategoryList, categoryBinding, comparedText } from '../field-values';
import type { ChangedValues, DraftComparison, DraftConflict, ProductValues } from './services';

/** Three values of each field: as the edit found it, as the phone changed it, as the database has it now. */

type Kind = 'exact text' | 'text' | 'number';

/**
 * The order of the keys is also the order of the fields in changes and conflicts.
 */
const kinds: Record<string, Kind> = {
  name: 'text',
  chinese_name: 'exact text',
  ...productFieldKinds,
  editor_note: 'text',
  editor_supplier_name: 'text',
};

export const editable: readonly string[] = Object.freeze(Object.keys(kinds));

export const isNumberField = (field: string): boolean => kinds[field] === 'number';

/** The phone's editor may not show these at all: that they are empty there says nothing. */
const keptWhenEmpty = new Set([
  'carton_quantity',
  'profit_percent',
  'promotion_start_quantity',
  'carton_length_cm',
  'carton_width_cm',
  'carton_height_cm',
  'pallet_carton_count',
  'package_weight_kg',
]);

function comparedValue(field: string, value: unknown): string | number | null {
  if (kinds[field] === 'exact text') return String(value ?? '');
  // Fields without a kind are compared as text too.
  if (kinds[field] !== 'number') return comparedText(value);
  // This must come before Number, which would turn null and an empty text into 0.
  if (isMissing(value)) return null;
  const number = Number(value);
  if (!Number.isFinite(number)) throw new Error(`“${String(value)}”不是数字，请打开商品改正`);
  return number;
}

export function same(field: string, one: unknown, other: unknown): boolean {
  return comparedValue(field, one) === comparedValue(field, other);
}

/**
 * The list is a rest parameter so that a missing argument differs from undefined: without one,
 * nothing is bound; with undefined, a changed category is refused.
 */
export function changedFields(base: ProductValues, values: ProductValues, ...list: [CategoryList?]): ChangedValues {
  const changes: ChangedValues = {};
  for (const field of editable) {
    if (!Object.hasOwn(values, field)) continue;
    if (keptWhenEmpty.has(field) && isMissing(values[field])) continue;
    // The compared form is kept, not the typed one: '110' is stored as the number 110.
    if (!same(field, values[field], base[field])) changes[field] = comparedValue(field, values[field]);
  }
  return list.length > 0 ? bindCategoryChanges(changes, list[0] ?? {}) : changes;
}

export function bindCategoryChanges(changes: ProductValues, list: CategoryList): ChangedValues {
  // An earlier binding is taken off first, so it can't outlive the category it was for.
  const { expected_category_snapshot: _list, category_snapshot_required: _needed, ...unbound } = changes;
  return { ...unbound, ...categoryBinding(unbound, list) };
}

/** A subcategory means something only below its category, which the phone may have left alone. */
function isBelowAnotherCategory(base: ProductValues, phone: ProductValues, computer: ProductValues): boolean {
  // The phone saw the category it started from and the one it chose. With '01' and '02', a product
  // now in '03' is below another category.
  const seen = [base.category_code, phone.category_code ?? base.category_code];
  return !seen.some((code) => same('category_code', code, computer.category_code));
}

export function compareFields(base: ProductValues, phone: ProductValues, computer: ProductValues): DraftComparison {
  const conflicts: DraftConflict[] = [];
  const safeChanges: ChangedValues = {};
  for (const field of editable) {
    if (!Object.hasOwn(phone, field)) continue;
    const original = comparedValue(field, base[field]);
    const wanted = comparedValue(field, phone[field]);
    const present = comparedValue(field, computer[field]);
    // Tested before the conflict: if both sides went from 100 to 110, there is nothing to ask or
    // send.
    if (present === wanted) continue;
    // With a base of 100 and a wanted 110, a present 120 is a conflict and a present 100 a safe
    // change.
    const isChangedThere =
      present !== original || (field === 'subcategory_code' && isBelowAnotherCategory(base, phone, computer));
    if (isChangedThere) conflicts.push({ field, original, phone: wanted, computer: present });
    else safeChanges[field] = wanted;
  }
  return { conflicts, safe_changes: safeChanges };
}
