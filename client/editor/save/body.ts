import { type PosProduct, type ProductForm, productForms } from '../../../contract/editor';
import type { PosProductFields } from '../../../contract/saving';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { decimalTextOf } from '../../ui/numbers/field-value';
import { applyPosCategorySaveBinding } from '../choices/category-binding';

/** What the form says of the product, as the database takes it. */
export type ProductBody = Partial<PosProductFields> & { barcode?: string; expected_updated_at?: string | null };

const quantities = [
  'total_fee_percent',
  'profit_percent',
  'safe_stock',
  'carton_quantity',
  'promotion_start_quantity',
] as const;
const prices = ['cost_price', 'carton_price', 'promotion_price'] as const;
type OptionalNumber = (typeof quantities)[number] | (typeof prices)[number];

/** Null where they are empty. */
const packing = [
  'pallet_carton_count',
  'package_weight_kg',
  'carton_length_cm',
  'carton_width_cm',
  'carton_height_cm',
] as const;

const control = <T extends Element = HTMLInputElement>(form: HTMLFormElement, name: string): T | null =>
  form.querySelector<T>(`[name="${name}"]`);

const textOf = (form: HTMLFormElement, name: string): string => control(form, name)?.value.trim() ?? '';

const isProductForm = (value: string | undefined): value is ProductForm => productForms.some((form) => form === value);

/** Accented letters stay as they are typed. */
export const withCapitals = (name: string): string => name.trim().replace(/[a-z]+/g, (text) => text.toUpperCase());

/** The choice is named by its number too: a code may have been given to another category since. */
function chosenId(form: HTMLFormElement, name: string): number | undefined {
  const option = control<HTMLSelectElement>(form, name)?.selectedOptions[0];
  const id = Number(option?.dataset.id);
  return Number.isFinite(id) && id > 0 ? id : undefined;
}

interface BodyOptions {
  isCreate: boolean;
  barcode: string;
  printLabel: boolean;
  /** What the form was filled with. */
  base?: Partial<PosProduct> | null;
}

/** Throws with a message for the user when a name or the category can't be saved as it is. */
export function productBodyOf(
  form: HTMLFormElement,
  { isCreate, barcode, printLabel, base = state.onlineProductDraftBase?.product ?? null }: BodyOptions,
): ProductBody {
  const status = control<HTMLSelectElement>(form, 'product_form')?.value;
  const name = withCapitals(textOf(form, 'name'));
  const body: ProductBody = {
    barcode,
    name,
    category_code: textOf(form, 'category_code'),
    subcategory_code: textOf(form, 'subcategory_code'),
    specification: services.posEditorNumber(textOf(form, 'specification')),
    unit_code: control(form, 'unit_code')?.dataset.unitCode ?? '',
    retail_price: services.getPosMoneyNumber(control(form, 'retail_price')) ?? 0,
    additional_info: textOf(form, 'additional_info'),
    short_name: textOf(form, 'short_name'),
    print_label: printLabel,
  };
  if (isProductForm(status)) body.product_form = status;
  const [categoryId, subcategoryId] = ['category_code', 'subcategory_code'].map((code) => chosenId(form, code));
  if (categoryId) body.expected_category_id = categoryId;
  if (subcategoryId) body.expected_subcategory_id = subcategoryId;
  services.posLegacyNameChanges(form, body);
  if (isCreate) body.name = name;
  addNumbers(form, body, base);
  return body;
}

/** Takes away what the product came with. No safe stock is shown for 0. */
function isEmptied(form: HTMLFormElement, name: OptionalNumber, base: Partial<PosProduct> | null): boolean {
  const stored = base?.[name] ?? null;
  const wasShown = name === 'safe_stock' ? Boolean(stored) : stored !== null;
  return wasShown && form.dataset.mode === 'edit' && control(form, name)?.value.trim() === '';
}

function numberOf(form: HTMLFormElement, name: OptionalNumber): number | null {
  if (name === 'cost_price') return services.posEditorCostForCalculation();
  if (name === 'carton_price' || name === 'promotion_price') return services.getPosMoneyNumber(control(form, name));
  const text = textOf(form, name);
  return text ? services.posEditorNumber(text) : null;
}

/** A field that was empty and still is says nothing. */
function addNumbers(form: HTMLFormElement, body: ProductBody, base: Partial<PosProduct> | null): void {
  for (const name of [...quantities, ...prices]) {
    const number = numberOf(form, name);
    if (number !== null || isEmptied(form, name, base)) body[name] = number;
  }
  for (const name of packing) {
    const field = control(form, name);
    if (field) body[name] = field.value.trim() ? services.posEditorNumber(field.value.trim()) : null;
  }
}

/** A new product names its barcode and an edit the version that was seen. */
export function finishBody(form: HTMLFormElement, body: ProductBody, isCreate: boolean): void {
  if (!isCreate) {
    delete body.barcode;
    body.expected_updated_at = control(form, 'expected_updated_at')?.value || null;
  }
  applyPosCategorySaveBinding(form, body, isCreate);
}

/** False when the user doesn't want a stock below zero. */
export async function addFirstStock(body: ProductBody): Promise<boolean> {
  const text = decimalTextOf($<HTMLInputElement>('#posInventoryDelta'));
  if (!text) return true;
  if (!/^-?\d+(?:\.\d{1,4})?$/.test(text)) throw new FirstStockError('初始库存请填写数字，最多 4 位小数');
  if (Number(text) === 0) return true;
  body.inventory_delta = text;
  body.inventory_reason = $<HTMLInputElement>('#posInventoryReason')?.value.trim() ?? '';
  if (Number(text) > 0) return true;
  body.confirm_negative_stock = true;
  return services.showVarnoConfirm({
    icon: '库',
    title: '初始库存小于 0',
    message: `新商品初始库存将为 ${text}，请确认没有填错。`,
    confirmText: '确认保存',
  });
}

/** Said beside the keys alone. */
export class FirstStockError extends Error {}
