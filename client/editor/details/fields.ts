import { $ } from '../../core/dom';
import { editorDialog, editorForm } from '../../core/navigation/product-editor';
import { state } from '../../core/state';
import { linkedSuppliers } from '../../core/values/linked-suppliers';
import { decimalTextOf } from '../../ui/numbers/field-value';
import { changeField, reasonField, refreshInventoryReasons } from '../stock/reasons';
import { formatStock } from '../stock/rules';
import { hasEditableStock, shown } from './shown';

/** The fields beside the product record: what they show, and when they may be changed. */

const supplierField = (): HTMLInputElement | null => $('#posEditorSupplierSearch');
const netQuantityField = (): HTMLInputElement | null => $('#posNetQuantity');
const netUnitField = (): HTMLSelectElement | null => $('#posNetUnit');
const chineseNameField = (): HTMLInputElement | null => $('#posEditorChineseName');
const netSection = (): HTMLDetailsElement | null => $('#posNetComparison');

export const comparisonText = '按整包售价和门店地区计算；预览不会修改售价或打印。';

/** A legacy database keeps the Chinese name in the product record. */
export const productOwnsChineseName = (): boolean => editorForm()?.dataset.legacyNames === 'true';

export function isNewProduct(): boolean {
  return shown.newProductControls && editorDialog()?.open === true && editorForm()?.dataset.mode === 'create';
}

export interface TypedDetails {
  /** Null where the supplier can't be typed. */
  supplier: string | null;
  netQuantity: string;
  netUnit: string;
  chineseName: string;
  stockChange: string;
  reason: string;
}

export function typedDetails(): TypedDetails {
  return {
    supplier: supplierField()?.value.trim() ?? null,
    netQuantity: decimalTextOf(netQuantityField()),
    netUnit: netUnitField()?.value ?? '',
    chineseName: chineseNameField()?.value.trim() ?? '',
    stockChange: decimalTextOf(changeField()),
    reason: reasonField()?.value.trim() ?? '',
  };
}

function allow(control: HTMLInputElement | HTMLSelectElement | HTMLButtonElement | null, isAllowed: boolean): void {
  if (control) control.disabled = !isAllowed;
}

/** Beside a product from the phone's copy, of which the database has told nothing yet. */
const showsCopiedDetails = (): boolean => shown.detail === null && Boolean(state.offlineProductBase);

const hasCopiedStock = (): boolean => Number.isFinite(state.offlineProductBase?.stock);

/** Such a change is sent later as a whole; one that the phone keeps by itself holds neither stock nor net content. */
export const mayChangeCopiedStock = (): boolean => showsCopiedDetails() && editorForm()?.dataset.keptDraft !== 'true';

/** The names of those of the shop's suppliers that the product has: beside them none can be typed. */
function suppliersOfProduct(): string {
  if (isNewProduct()) return '';
  return linkedSuppliers((showsCopiedDetails() && state.offlineProductBase) || shown.loadedProduct || {});
}

/** Called after every change of what is shown, and when the form says that its product is ready. */
export function refreshDetailFields(): void {
  const { detail, busy, pendingSave, recovery } = shown;
  const form = editorForm()?.dataset ?? {};
  const isCopied = showsCopiedDetails();
  const isCurrent = shown.isCurrent();
  const isNew = isNewProduct();
  const isSettled = pendingSave === null && recovery === null;
  const suppliers = suppliersOfProduct();
  const isRead = isCopied || (detail !== null && !detail.inventory_only && isCurrent);
  const mayNameSupplier = (isNew && form.offlineCreate === 'true') || (isRead && !suppliers);
  showLinkedSuppliers(suppliers);
  const mayNameChinese = productOwnsChineseName() || (detail !== null && !detail.inventory_only && !shown.baseOnly);
  allow(supplierField(), !busy && mayNameSupplier);
  allow($('#posEditorSupplierMode'), !busy && mayNameSupplier);
  const isKnown = isCopied || (detail !== null && isCurrent && mayNameChinese);
  allow(chineseNameField(), !busy && isSettled && (isNew || isKnown));
  const hasFreeStock = (isNew && !form.createdBarcode) || (mayChangeCopiedStock() && hasCopiedStock());
  allow(changeField(), !busy && isSettled && (hasFreeStock || (hasEditableStock(shown) && isCurrent)));
  allow(reasonField(), !busy && isSettled && (hasFreeStock || (form.mode === 'edit' && form.productLoaded === 'true')));
  refreshInventoryReasons();
}

/** They stand where a name would be typed, but not as the field's own text: of them there is nothing to save. */
function showLinkedSuppliers(names: string): void {
  const field = supplierField();
  if (field) field.placeholder = names || '手动填写名称';
  $('#posEditorSupplierHint')?.replaceChildren(names && '连上商品数据库后才能改供应商');
}

export function allowNetContent(isAllowed: boolean, withPreview = isAllowed): void {
  allow(netQuantityField(), isAllowed);
  allow(netUnitField(), isAllowed);
  allow($('#previewPosNetComparison'), withPreview);
}

export function showStock(stock: unknown): void {
  for (const id of ['posEditorCurrentStock', 'posEditorStock']) {
    const figure = document.getElementById(id);
    figure?.classList.remove('loading', 'failed');
    figure?.replaceChildren(formatStock(stock));
  }
}

export function showStockState(state: 'loading' | 'failed' | ''): void {
  const figure = $('#posEditorCurrentStock');
  figure?.classList.toggle('loading', state === 'loading');
  figure?.replaceChildren({ loading: '', failed: '未读到', '': '—' }[state]);
}

/** Many databases number their products once. */
export function showCodes({ internal_code: code, gid }: { internal_code?: string; gid?: number }): void {
  $('#posEditorInternalCode')?.replaceChildren(code || '—');
  $('.pos-editor-gid')?.classList.toggle('hidden', code === String(gid));
}

export function showComparison(text: string): void {
  $('#posNetComparisonResult')?.replaceChildren(text);
}

/** Above the fields, as nothing can be saved before it; without a text there is nothing to say. */
export function tellLastSave(text: string, canComplete = false): void {
  const notice = $('#posUnfinishedSave');
  if (notice) notice.hidden = text === '';
  $('#posUnfinishedSaveText')?.replaceChildren(text);
  $('#recoverAndroidNetSave')?.classList.toggle('hidden', !canComplete);
  if (text) showComparison(text);
}

export interface DetailTexts {
  supplier: string;
  netQuantity: string;
  netUnit: string;
  /** Left alone when absent. */
  chineseName?: string;
}

export function writeDetails({ supplier, netQuantity, netUnit, chineseName }: DetailTexts): void {
  const texts = [
    [supplierField(), supplier],
    [netQuantityField(), netQuantity],
    [netUnitField(), netUnit],
  ] as const;
  for (const [field, text] of texts) if (field) field.value = text;
  if (chineseName !== undefined) writeChineseName(chineseName);
  // A stored "0.5" gets its comma.
  window.VarnoArgentinaNumbers?.refreshForm(netSection(), true);
  showGists();
}

export function writeChineseName(name: string): void {
  const field = chineseNameField();
  if (field) field.value = name;
}

export function clearInventoryFields(): void {
  const further = ['posInventoryCartonCount', 'posInventoryLooseQuantity'];
  for (const field of [changeField(), reasonField(), ...further.map((id) => $<HTMLInputElement>(`#${id}`))]) {
    if (field) field.value = '';
  }
  refreshInventoryReasons();
}

let visibilityBefore: HTMLElement['hidden'] | null = null;

/** Some layouts hide the section; for a new product it is needed. */
export function openNetSection(): void {
  const section = netSection();
  if (!section) return;
  visibilityBefore ??= section.hidden;
  section.hidden = false;
  section.open = true;
}

export function closeNetSection(): void {
  const section = netSection();
  if (!section) return;
  if (visibilityBefore !== null) section.hidden = visibilityBefore;
  visibilityBefore = null;
  section.open = false;
}

/** A closed section says in its heading what is in it. */
export function showGists(): void {
  const { supplier, netQuantity, netUnit } = typedDetails();
  // Where the shop's own suppliers take its place, they tell themselves who they are.
  const isSupplierChosen = supplierField()?.closest('.supplier-group-legacy-field');
  const perPallet = $<HTMLInputElement>('#posPalletCartonCount')?.value;
  const carton = ['Length', 'Width', 'Height'].map((side) => $<HTMLInputElement>(`#posCarton${side}Cm`)?.value);
  const gists = {
    ...(isSupplierChosen ? {} : { supplier: suppliersOfProduct() || supplier }),
    net: netQuantity && `${netQuantityField()?.value} ${netUnit}`,
    packaging: perPallet ? `每托盘 ${perPallet} 箱` : carton.every(Boolean) && `${carton.join(' × ')} cm`,
  };
  for (const [name, text] of Object.entries(gists)) $(`[data-fold-gist="${name}"]`)?.replaceChildren(text || '');
}
