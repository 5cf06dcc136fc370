/*
 * Turns a kept draft into the list of fields that differ from the values the edit started with.
 * Each change is compared with its base value, and equal ones drop out. The base lookup is
 * exported too, so that a row can show the old value beside the new one.
 */
import type { OfflineProductDraft } from '../../core/host/bridges';
import { isRecord } from '../../core/json-record';
import { same } from '../drafts/comparing';

/** What the phone changed, as its user reads it. */

/** What people change most comes first. */
const shownOrder = [
  'name',
  'chinese_name',
  'retail_price',
  'cost_price',
  'carton_price',
  'promotion_price',
  'promotion_start_quantity',
  'profit_percent',
  'total_fee_percent',
  'specification',
  'unit_code',
  'carton_quantity',
  'safe_stock',
  'category_code',
  'subcategory_code',
  'short_name',
  'additional_info',
  'product_form',
  'editor_supplier_name',
  'editor_note',
  'carton_length_cm',
  'carton_width_cm',
  'carton_height_cm',
  'pallet_carton_count',
  'package_weight_kg',
];

export function offlineProductPreviewBase({ base }: OfflineProductDraft, field: string): unknown {
  // The base holds the supplier as a record, while the change is a flat name.
  if (field !== 'editor_supplier_name') return Reflect.get(base, field);
  return isRecord(base.editor_supplier) ? base.editor_supplier.name : '';
}

/** What can't be compared is shown: only so can it be put right. */
function isSame(field: string, one: unknown, other: unknown): boolean {
  try {
    // This throws when a number field holds text that is no number.
    return same(field, one, other);
  } catch {
    return false;
  }
}

export function offlineProductPreviewEntries(draft: OfflineProductDraft): [field: string, value: unknown][] {
  // These two belong to the binding of a category to its list; they aren't values of the product.
  const { expected_category_snapshot: _list, category_snapshot_required: _needed, ...changes } = draft.changes;
  return Object.entries(changes)
    .filter(([field, value]) => !isSame(field, value, offlineProductPreviewBase(draft, field)))
    .sort(([one], [other]) => shownOrder.indexOf(one) - shownOrder.indexOf(other));
}
