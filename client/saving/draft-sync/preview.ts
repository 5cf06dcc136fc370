import type { PosProductMetadata } from '../../../contract/editor';
import type { OfflineProductDraft } from '../../core/host/bridges';
import { isRecord } from '../../core/json-record';
import { quantity } from '../../ui/numbers/amounts';
import { isNumberField, same } from '../drafts/comparing';

/** What the phone changed, as its user reads it. */

const moneyFields = new Set(['retail_price', 'cost_price', 'carton_price', 'promotion_price']);
const units: Partial<Record<string, string>> = {
  package_weight_kg: ' kg',
  carton_length_cm: ' cm',
  carton_width_cm: ' cm',
  carton_height_cm: ' cm',
};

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

export function offlineProductPreviewValue(field: string, value: unknown): string {
  if (value === null || value === undefined || value === '') return '—';
  const number = Number(value);
  if (!isNumberField(field) || !Number.isFinite(number)) return String(value);
  if (moneyFields.has(field)) return `$ ${quantity(number, { atLeast: 2, atMost: 20 })}`;
  return quantity(number, { atMost: 20 }) + (units[field] ?? '');
}

export function offlineProductPreviewBase({ base }: OfflineProductDraft, field: string): unknown {
  if (field !== 'editor_supplier_name') return Reflect.get(base, field);
  return isRecord(base.editor_supplier) ? base.editor_supplier.name : '';
}

/** What can't be compared is shown: only so can it be put right. */
function isSame(field: string, one: unknown, other: unknown): boolean {
  try {
    return same(field, one, other);
  } catch {
    return false;
  }
}

export function offlineProductPreviewEntries(draft: OfflineProductDraft): [field: string, value: unknown][] {
  const { expected_category_snapshot: _list, category_snapshot_required: _needed, ...changes } = draft.changes;
  return Object.entries(changes)
    .filter(([field, value]) => !isSame(field, value, offlineProductPreviewBase(draft, field)))
    .sort(([one], [other]) => shownOrder.indexOf(one) - shownOrder.indexOf(other));
}

const productForms: Partial<Record<string, string>> = {
  NORMAL: '正常商品',
  STOPPED: '停止销售',
  LABELLED_WEIGHT_WITH_EXPIRY: '带保质期称重商品',
  DIRECT_SCALE: '直接称重销售商品',
};

/** The name of what a code stands for, where the phone knows it. `category` is the one that a subcategory lies below. */
export function shownValue(
  field: string,
  value: unknown,
  lists: PosProductMetadata | null,
  category: unknown = undefined,
): string {
  const hasCode = (entry: { code: string }): boolean => entry.code === String(value);
  const names: Partial<Record<string, () => string | undefined>> = {
    category_code: () => lists?.categories.find(hasCode)?.name,
    subcategory_code: () =>
      lists?.subcategories.find((entry) => hasCode(entry) && entry.category_code === String(category))?.name,
    unit_code: () => lists?.units.find(hasCode)?.name,
    product_form: () => productForms[String(value)],
  };
  return names[field]?.() || offlineProductPreviewValue(field, value);
}
