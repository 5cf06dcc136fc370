/*
 * Turns the raw value of a product field into display text. shownValue first tries to find a name
 * for a code, in the lists it is given or in the fixed product forms, and hands everything else to
 * offlineProductPreviewValue, which formats by field name. No step throws for an unknown code or a
 * missing list: the code itself is shown.
 */
import type { PosProductMetadata } from '../../contract/editor';
import { isMissing } from '../core/values/missing-value';
import { quantity } from '../ui/numbers/amounts';
import { isNumberField } from './drafts/comparing';

/** What a kept product's fields hold, as its user reads it. */

const moneyFields = new Set(['retail_price', 'cost_price', 'carton_price', 'promotion_price']);
const units: Partial<Record<string, string>> = {
  package_weight_kg: ' kg',
  carton_length_cm: ' cm',
  carton_width_cm: ' cm',
  carton_height_cm: ' cm',
};

export function offlineProductPreviewValue(field: string, value: unknown): string {
  if (isMissing(value)) return '—';
  const number = Number(value);
  // Text typed into a number field stays readable: 'mucho' becomes NaN and is returned as it is.
  if (!isNumberField(field) || !Number.isFinite(number)) return String(value);
  if (moneyFields.has(field)) return `$ ${quantity(number, { atLeast: 2, atMost: 20 })}`;
  return quantity(number, { atMost: 20 }) + (units[field] ?? '');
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
    // Subcategory codes repeat below different categories, so both codes must match; without a
    // category the bare code is normally shown.
    subcategory_code: () =>
      lists?.subcategories.find((entry) => hasCode(entry) && entry.category_code === String(category))?.name,
    unit_code: () => lists?.units.find(hasCode)?.name,
    product_form: () => productForms[String(value)],
  };
  // With || an empty name also falls back to the code.
  return names[field]?.() || offlineProductPreviewValue(field, value);
}
