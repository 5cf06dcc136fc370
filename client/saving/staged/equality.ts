import { comparedText } from '../field-values';

/** Their values are the same number however they are written. */
const numericFields = new Set([
  'specification',
  'safe_stock',
  'total_fee_percent',
  'profit_percent',
  'carton_quantity',
  'promotion_start_quantity',
  'retail_price',
  'cost_price',
  'carton_price',
  'promotion_price',
  'carton_length_cm',
  'carton_width_cm',
  'carton_height_cm',
  'pallet_carton_count',
  'package_weight_kg',
  'net_quantity',
  'stock',
]);

function compared(field: string, value: unknown): string | number {
  const text = comparedText(value);
  const number = text && numericFields.has(field) ? Number(text) : Number.NaN;
  return Number.isFinite(number) ? number : text;
}

/** Nothing at all is the same as an empty text, but not as 0. */
export function equal(field: string, one: unknown, other: unknown): boolean {
  return compared(field, one) === compared(field, other);
}
