import { $, type FormControl, isFormControl } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { linkedSuppliers } from '../../core/values/linked-suppliers';
import { writeShownText } from '../../ui/numbers/shown-text';
import { requestedProduct } from '../pending-saves-review/compared-fields';
import type { FieldSnapshot, ProductSaveJob, SaveFields } from '../queue/job';
import { equal } from '../staged/equality';
import { changedFieldsText } from '../staged/texts';

/** Puts what the phone wrote down of an editor into the editor's form. */

const nothingToChoose = { categories: [], subcategories: [], units: [] };
type Values = Readonly<Record<string, unknown>>;
type Lists = Parameters<typeof services.fillPosProductSelects>[0];

/** What a product's codes stand for, also without the database. */
export const knownLists = (): Lists | null =>
  services.cachedPosProductMetadata() ?? services.offlineProductDraftContext()?.metadata ?? null;

/** A choice that the lists no longer know is still shown. */
function offer(select: HTMLSelectElement, value: string): void {
  if (value && ![...select.options].some((option) => option.value === value)) select.add(new Option(value, value));
}

function write(control: unknown, value: unknown): void {
  if (!isFormControl(control) || value === undefined || control.type === 'file') return;
  const text = value === null ? '' : String(value);
  if (control instanceof HTMLSelectElement) offer(control, text);
  control.value = text;
}

function controlOf(form: HTMLFormElement, { id, name }: FieldSnapshot): FormControl | null {
  const control = id ? document.getElementById(id) : form.elements.namedItem(name);
  return isFormControl(control) && control.form === form && control.name === name ? control : null;
}

function writeSnapshot(form: HTMLFormElement, snapshot: readonly FieldSnapshot[]): void {
  for (const item of snapshot) {
    if (!item.name || item.name === 'barcode') continue;
    const control = controlOf(form, item);
    if (!control || control.type === 'file') continue;
    if (control instanceof HTMLSelectElement) offer(control, item.value);
    writeShownText(control, item.value);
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
  fillDetails({ ...detailsOf(job), ...job.followups.netContent });
  resumeSuppliers(job);
  showPhoto(job);
  tellLoaded(form);
  // What the fields showed then may have been dollars.
  window.VarnoUsdPurchase?.resumePrices(product);
}

const codes = ['category_code', 'unit_code', 'subcategory_code'];

/** What the user changed of the product itself. */
function changesOf({ base, followups, request }: ProductSaveJob): Values {
  const before: Values = { ...base };
  const wanted = followups.deferredEdit?.changes ?? services.productAsStored(before, requestedProduct({ request }));
  return Object.fromEntries(Object.entries(wanted).filter(([name, value]) => !equal(name, before[name], value)));
}

const shownProduct = (): Values => ({ ...(state.onlineProductDraftBase?.product ?? state.offlineProductBase) });

/** Of what the user changed, what somebody else has changed too since then, with the values of today; else empty. */
export function changedByOthers(job: ProductSaveJob): string {
  const before: Values = { ...job.base };
  const now = shownProduct();
  const isTaken = ([name, wanted]: [string, unknown]): boolean =>
    Object.hasOwn(before, name) && !equal(name, now[name], before[name]) && !equal(name, now[name], wanted);
  const taken = Object.entries(changesOf(job)).filter(isTaken);
  return changedFieldsText(
    taken.map(([name]) => name),
    now,
  );
}

/** Over the product as it is now: only what the user changed, for others may have changed the rest. */
export function fillChanges(form: HTMLFormElement, job: ProductSaveJob, lists: Lists | null): void {
  const changes = changesOf(job);
  if (codes.some((code) => code in changes)) chooseCodes(lists, { ...shownProduct(), ...changes });
  writeSnapshot(
    form,
    job.snapshot.filter(({ name }) => name in changes && name !== 'unit_code'),
  );
  fillDetails(detailsOf(job));
  resumeSuppliers(job);
  tellLoaded(form);
  window.VarnoUsdPurchase?.resumePrices(changes);
}

function resumeSuppliers({ request, followups: { deferredEdit } }: ProductSaveJob): void {
  const { supplier_changes }: SaveFields = deferredEdit?.changes ?? requestedProduct({ request });
  window.VarnoSupplierDirectory?.resumeChanges?.(supplier_changes);
}

/** What stands beside the product's own fields; absent where the user left it alone. */
type Details = Pick<
  SaveFields,
  'chinese_name' | 'supplier' | 'net_quantity' | 'inventory_delta' | 'inventory_reason'
> & {
  net_unit?: string | null;
};

function detailsOf({ request, followups: { deferredEdit: edit } }: ProductSaveJob): Details {
  const { chinese_name, supplier, net_quantity, net_unit }: SaveFields = edit?.extensions ?? request.body;
  const { inventory_delta, inventory_reason }: SaveFields = edit
    ? { inventory_delta: edit.inventory?.delta, inventory_reason: edit.inventory?.reason }
    : requestedProduct({ request });
  return { chinese_name, supplier, net_quantity, net_unit, inventory_delta, inventory_reason };
}

/** A supplier's name that was typed for a product whose suppliers are chosen from the list; else empty. */
export const supplierNotTyped = (job: ProductSaveJob): string =>
  linkedSuppliers(shownProduct()) ? (detailsOf(job).supplier?.name ?? '') : '';

function fillDetails({ supplier, ...details }: Details): void {
  write($('#posEditorChineseName'), details.chinese_name);
  const isTyped = supplier !== undefined && !linkedSuppliers(shownProduct());
  write($('#posEditorSupplierSearch'), isTyped ? (supplier?.name ?? '') : undefined);
  write($('#posNetUnit'), details.net_unit);
  write($('#posInventoryReason'), details.inventory_reason);
  writeNumber($('#posNetQuantity'), details.net_quantity);
  writeNumber($('#posInventoryDelta'), details.inventory_delta);
}

/** As it is stored: "0.500" is a half, and gets its comma. */
function writeNumber(field: HTMLElement | null, value: unknown): void {
  write(field, value);
  window.VarnoArgentinaNumbers?.refreshForm(field?.parentElement, true);
}

function showPhoto({ followups: { image } }: ProductSaveJob): void {
  if (!image) return;
  const photo = { name: '', type: 'image/jpeg', ...image };
  window.VarnoProductEditorDetails?.restoreNewProductImage?.(photo).catch((error: unknown) => {
    console.warn('手机保存的照片不能显示：', error);
  });
}
