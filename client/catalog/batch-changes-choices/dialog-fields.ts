import { productFieldNames as names } from '../../core/values/product-field-names';
import { batchProductEditDialog } from '../batch-changes-state/dialogs';

/** What a batch can change, in the order in which it is checked and sent. */
export const batchFieldLabels = {
  similar_code: names.similar_code,
  specification: names.specification,
  unit_code: names.unit_code,
  carton_price: names.carton_price,
  carton_quantity: names.carton_quantity,
  cost_price: names.cost_price,
  total_fee_percent: names.total_fee_percent,
  profit_percent: names.profit_percent,
  retail_price: names.retail_price,
  category_code: names.category_code,
  subcategory_code: names.subcategory_code,
  product_form: names.product_form,
  supplier_selection: names.editor_supplier_name,
  pallet_carton_count: '每个托盘箱数',
  package_weight_kg: `${names.package_weight_kg}（kg）`,
  carton_length_cm: `${names.carton_length_cm}（cm）`,
  carton_width_cm: `${names.carton_width_cm}（cm）`,
  carton_height_cm: `${names.carton_height_cm}（cm）`,
} as const;

export type BatchField = keyof typeof batchFieldLabels;
export type BatchPriceField = 'carton_price' | 'cost_price' | 'retail_price';

export const isBatchField = (key: string): key is BatchField => Object.hasOwn(batchFieldLabels, key);
export const batchFields = Object.keys(batchFieldLabels).filter(isBatchField);
export const batchPriceFields = [
  'carton_price',
  'cost_price',
  'retail_price',
] as const satisfies readonly BatchPriceField[];

const inDialog = <T extends Element>(selector: string): T | null =>
  batchProductEditDialog()?.querySelector<T>(selector) ?? null;

/** The choices hold codes that aren't shown; everything else is a text. */
export const batchInput = (key: BatchField): HTMLInputElement | HTMLSelectElement | null =>
  inDialog(`[data-batch-value="${key}"]`);

export function batchChoice(key: BatchField): HTMLSelectElement | null {
  const input = batchInput(key);
  return input instanceof HTMLSelectElement ? input : null;
}

export const batchPriceInput = (key: BatchPriceField): HTMLInputElement | null =>
  inDialog(`[data-batch-price-input="${key}"]`);

/** Only on the phone: there the unit is typed. */
export const batchUnitInput = (): HTMLInputElement | null => inDialog('[data-batch-unit-input]');

/** What the user has put into the field; an empty text leaves the products as they are. */
export function batchFieldText(key: BatchField): string {
  const typed = inDialog<HTMLInputElement>(
    `[data-batch-field="${key}"] :is([data-batch-price-input], [data-batch-unit-input])`,
  );
  return (typed ?? batchInput(key))?.value.trim() ?? '';
}

/** The fields as they stand in the dialog now: their order follows the way in which prices are changed. */
export function batchFieldsAsShown(): BatchField[] {
  const sections = batchProductEditDialog()?.querySelectorAll<HTMLElement>('[data-batch-field]') ?? [];
  return [...sections].map(({ dataset }) => dataset.batchField ?? '').filter(isBatchField);
}
