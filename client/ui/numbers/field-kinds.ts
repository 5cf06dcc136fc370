import { isInEditorForm } from '../../core/navigation/product-editor';

const names = new Set([
  'specification',
  'cost_price',
  'carton_price',
  'retail_price',
  'total_fee_percent',
  'profit_percent',
  'carton_quantity',
  'safe_stock',
  'promotion_start_quantity',
  'promotion_price',
  'carton_length_cm',
  'carton_width_cm',
  'carton_height_cm',
  'package_weight_kg',
  'pallet_carton_count',
]);
const quantityIds = new Set([
  'posInventoryCartonCount',
  'posInventoryUnitsPerCarton',
  'posInventoryLooseQuantity',
  'posInventoryDelta',
  'posNetQuantity',
  'posLogisticsCartonQuantity',
  'posLogisticsPallets',
]);
const batchRetailIds = new Set([
  'batchRetailCostPrice',
  'batchRetailTotalFeePercent',
  'batchRetailProfitPercent',
  'batchRetailSharedPrice',
]);

/** Quantities keep a single point as the decimal mark when they are read. */
export const isQuantityField = (field: Element): boolean => quantityIds.has(field.id);

const isEditorDecimal = (field: HTMLInputElement): boolean => names.has(field.name) || isQuantityField(field);

export function isDecimalField(field: unknown): field is HTMLInputElement {
  return field instanceof HTMLInputElement && isEditorDecimal(field);
}

export const isPriceField = ({ name }: HTMLInputElement): boolean => /^(?:cost|carton|retail)_price$/.test(name);

export const isPercentField = (field: HTMLInputElement): boolean =>
  field.name === 'profit_percent' || field.name === 'total_fee_percent';

/** Every field that takes Argentine input: also those of batch pricing, but for its unit text. */
export function isNumberInput(field: unknown): field is HTMLInputElement {
  if (!(field instanceof HTMLInputElement) || field.hasAttribute('data-batch-unit-input')) return false;
  return isEditorDecimal(field) || batchRetailIds.has(field.id) || names.has(field.dataset.batchValue ?? '');
}

/** In the product editor the thousands have their points while the user types. */
export function groupsWhileEditing(field: Element): boolean {
  return isDecimalField(field) && isInEditorForm(field);
}

/** How many digits may follow the decimal mark. `data-decimals="3"` marks amounts in dollars. */
export function decimalsOf(field: HTMLInputElement): number {
  if (field.dataset.decimals === '3') return 3;
  if (!groupsWhileEditing(field)) return 2;
  if (field.step === 'any') return 12;
  return Math.max(2, field.step.split('.')[1]?.length ?? 0);
}
