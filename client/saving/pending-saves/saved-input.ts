import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { requestedProduct } from '../pending-saves-review/compared-fields';
import type { FieldSnapshot, ProductSaveJob } from '../queue/job';

/** Puts what the phone wrote down of an editor into the editor's form. */

type Control = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

const nothingToChoose = { categories: [], subcategories: [], units: [] };
type Values = Readonly<Record<string, unknown>>;
type Lists = Parameters<typeof services.fillPosProductSelects>[0];

const isControl = (element: unknown): element is Control =>
  element instanceof HTMLInputElement || element instanceof HTMLSelectElement || element instanceof HTMLTextAreaElement;

/** A choice that the lists no longer know is still shown. */
function offer(select: HTMLSelectElement, value: string): void {
  if (value && ![...select.options].some((option) => option.value === value)) select.add(new Option(value, value));
}

function write(control: unknown, value: unknown): void {
  if (!isControl(control) || value === undefined || control.type === 'file') return;
  const text = value === null ? '' : String(value);
  if (control instanceof HTMLSelectElement) offer(control, text);
  control.value = text;
}

function controlOf(form: HTMLFormElement, { id, name }: FieldSnapshot): Control | null {
  const control = id ? document.getElementById(id) : form.elements.namedItem(name);
  return isControl(control) && control.form === form && control.name === name ? control : null;
}

function writeSnapshot(form: HTMLFormElement, snapshot: readonly FieldSnapshot[]): void {
  for (const item of snapshot) {
    if (!item.name || item.name === 'barcode') continue;
    const control = controlOf(form, item);
    write(control, item.value);
    if (control instanceof HTMLInputElement && typeof item.checked === 'boolean') control.checked = item.checked;
  }
}

function chooseCodes(lists: Lists | null, product: Values): void {
  const [category, unit, subcategory] = ['category_code', 'unit_code', 'subcategory_code'].map((name) =>
    String(product[name] ?? ''),
  );
  services.fillPosProductSelects(lists ?? nothingToChoose, category, unit, subcategory);
}

function tellLoaded(form: HTMLFormElement): void {
  services.updatePosProductNamePreview();
  services.updatePosCalculatedPrices();
  form.dispatchEvent(new CustomEvent('posproductloaded', { bubbles: true }));
}

/** A whole new product; `lists` are those that its codes are chosen from. */
export function fillNewProduct(form: HTMLFormElement, job: ProductSaveJob, lists: Lists | null): void {
  const product = requestedProduct(job);
  chooseCodes(lists, product);
  for (const [name, value] of Object.entries(product)) {
    const isValue = value === null || typeof value !== 'object';
    if (isValue && name !== 'unit_code') write(form.elements.namedItem(name), value);
  }
  writeSnapshot(form, job.snapshot);
  write(form.elements.namedItem('barcode'), job.barcode);
  fillDetails(job);
  tellLoaded(form);
}

const codes = ['category_code', 'unit_code', 'subcategory_code'];

/** Over the product as the database has it now: only what the user changed, for others may have changed the rest. */
export function fillChanges(form: HTMLFormElement, job: ProductSaveJob, lists: Lists | null): void {
  const before: Values = { ...job.base };
  const wanted: Values = job.followups.deferredEdit?.changes ?? requestedProduct(job);
  const changes = Object.entries(wanted).filter(([name, value]) => String(value ?? '') !== String(before[name] ?? ''));
  const names = new Set(changes.map(([name]) => name));
  if (codes.some((code) => names.has(code))) {
    const shown = state.onlineProductDraftBase?.product ?? state.offlineProductBase;
    chooseCodes(lists, { ...shown, ...Object.fromEntries(changes) });
  }
  writeSnapshot(
    form,
    job.snapshot.filter(({ name }) => names.has(name) && name !== 'unit_code'),
  );
  fillStagedDetails(job);
  tellLoaded(form);
}

/** These fields have no names in the form: they stand beside the product's own. */
function fillStagedDetails({ followups: { deferredEdit: edit }, snapshot }: ProductSaveJob): void {
  if (!edit) return;
  const { chinese_name, supplier, net_quantity } = edit.extensions;
  const changed = {
    posEditorChineseName: chinese_name !== undefined,
    posEditorSupplierSearch: supplier !== undefined,
    posNetQuantity: net_quantity !== undefined,
    posNetUnit: net_quantity !== undefined,
    posInventoryDelta: edit.inventory !== null,
    posInventoryReason: edit.inventory !== null,
  };
  for (const { id, value } of snapshot) {
    if (changed[id as keyof typeof changed]) write(document.getElementById(id), value);
  }
}

/** What the editor keeps beside the product's own fields. */
function fillDetails(job: ProductSaveJob): void {
  const { inventory_delta, inventory_reason } = requestedProduct(job);
  const { netContent, image } = job.followups;
  write($('#posInventoryDelta'), inventory_delta);
  write($('#posInventoryReason'), inventory_reason);
  write($('#posNetQuantity'), netContent?.net_quantity);
  write($('#posNetUnit'), netContent?.net_unit);
  if (!image) return;
  const photo = { name: '', type: 'image/jpeg', ...image };
  window.VarnoProductEditorDetails?.restoreNewProductImage?.(photo).catch((error: unknown) => {
    console.warn('手机保存的照片不能显示：', error);
  });
}
