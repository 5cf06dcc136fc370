import { batchProductEditDialog } from '../batch-changes-state/dialogs';

/** What a batch can change, in the order in which it is checked and sent. */
export const batchFieldLabels = {
  similar_code: '价格联动',
  specification: '规格',
  unit_code: '单位',
  carton_price: '整箱价',
  carton_quantity: '箱规',
  cost_price: '成本价',
  total_fee_percent: '总费用',
  profit_percent: '利润',
  retail_price: '零售价',
  category_code: '一级分类',
  subcategory_code: '二级分类',
  product_form: '商品状态',
  supplier_selection: '供应商',
  pallet_carton_count: '每个托盘箱数',
  package_weight_kg: '单包重量（kg）',
  carton_length_cm: '箱长（cm）',
  carton_width_cm: '箱宽（cm）',
  carton_height_cm: '箱高（cm）',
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
