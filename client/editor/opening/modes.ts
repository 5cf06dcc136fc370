/*
 * Turns the one shared product form towards another product or mode, and shows or hides the
 * overlay while a product loads. A turn goes through setPosEditorMode: whoever borrowed the editor
 * is told to leave, the last product's marks go, and then mode and barcode are written into the
 * form's dataset, where other code reads which product is open. The save keys follow separately
 * through setPosEditorDataReady, so a form can carry a barcode while its values are still being
 * read. The wish for labels is kept outside the form and outlasts each turn.
 */
import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { editorDialog, editorField, editorForm } from '../../core/navigation/product-editor';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { forgetCategoryBinding } from '../choices/category-binding';
import { rememberProductShop } from '../product-shop';
import type { EditorMode } from '../services';
import { cancelPriceFocusAfterScan } from './after-scan';

/** What the form remembers of one product; the next one starts without it. */
const productMarks = [
  'backupFirstPhase',
  'backupFirstUsdPreview',
  'correctedSave',
  'createdBarcode',
  'hardwareScan',
  'initialCategory',
  'initialSubcategory',
  'initialNameFocusDone',
  'keptDraft',
  'localNewBarcode',
  'offlineCreate',
  'offlineCreateScope',
  'offlineDraft',
  'posCartonPriceBasis',
  'readOnly',
  'similarCodeSupported',
];

/**
 * Holds one callback at a time: registering another replaces the waiting one without calling it.
 */
let leaveView: (() => void) | null = null;

/** For a view that borrows the editor: done when the editor turns to something else. */
export function onLeavingEditorView(leave: () => void): void {
  leaveView = leave;
}

/**
 * The slot is emptied before the callback runs. A callback that comes back here is then not run
 * twice, and one that it registers itself isn't wiped afterwards.
 */
export function leaveEditorView(): void {
  const leave = leaveView;
  leaveView = null;
  leave?.();
}

/** Without these the editor shows a product of the database. */
export function clearProductMarks(): void {
  const form = editorForm();
  if (form) for (const mark of productMarks) delete form.dataset[mark];
  // These two marks can stand on the dialog as well as on the form, so they are removed there even
  // when the form is absent.
  delete editorDialog()?.dataset.offlineDraft;
  delete editorDialog()?.dataset.offlineCreate;
  state.offlineProductBase = null;
}

/** On the phone the keys say what they do with the label; elsewhere they simply save. */
export function restoreSaveKeys(): void {
  if (isAndroidApp()) window.VarnoAndroidProductActions?.sync();
  else for (const label of document.querySelectorAll('#posProductEditor [data-save-label]')) label.textContent = '保存';
}

const labelTick = (): HTMLInputElement | null => $('#posPrintAfterSaveDesktop');

/** Whether saves ask for a label: with a delivery's new prices they all do, so the tick isn't the product's. */
let wantsLabels = false;

/**
 * The lookahead keeps the last digit: '00123' becomes '123', and '000' becomes '0' instead of an
 * empty text.
 */
const withoutLeadingZeros = (barcode: string): string => barcode.replace(/^0+(?=\d)/, '');

function showSubject(mode: EditorMode, barcode: string): void {
  const heading = $('#posEditorBarcode');
  if (heading) heading.textContent = barcode || '—';
  const title = $('#posEditorTitle');
  if (title) title.textContent = mode === 'create' ? '新建商品' : '商品';
  const input = editorField('barcode');
  // The field is filled in edit mode too, although its row is hidden there.
  if (input) Object.assign(input, { disabled: false, required: true, value: barcode });
  $('#posEditorBarcodeField')?.classList.toggle('hidden', mode !== 'create');
  for (const part of document.querySelectorAll('#posProductEditor .pos-editor-existing-only')) {
    part.classList.toggle('not-for-new-products', mode === 'create');
  }
  if (mode === 'create') services.resetPosSales();
}

/** Where the cells stand, for whoever places further ones among them. */
export function arrangeForMode(form: HTMLFormElement, mode: EditorMode): void {
  services.arrangePosEditorFields(mode);
  form.dispatchEvent(new CustomEvent('poseditorlayoutchange', { bubbles: true }));
}

export function setPosEditorMode(mode: EditorMode, barcode: string): void {
  const form = editorForm();
  if (!form) return;
  services.resetProductPromotionCard(mode, barcode);
  services.setPosLegacyNameFields(form, false);
  leaveEditorView();
  cancelPriceFocusAfterScan();
  forgetCategoryBinding(form);
  window.VarnoProductEditorContext?.reset();
  // This has to precede the scan mark set further down, since hardwareScan is among the marks it
  // deletes.
  clearProductMarks();
  restoreSaveKeys();
  const tick = labelTick();
  if (tick) tick.checked = wantsLabels;
  form.dataset.mode = mode;
  rememberProductShop(form);
  const scanned = state.hardwareScannedBarcode;
  // Scanners and the database may differ in leading zeros: a scanned '0123' counts as the product
  // '123'. An empty scan marks nothing.
  if (mode === 'edit' && scanned && withoutLeadingZeros(scanned) === withoutLeadingZeros(barcode)) {
    form.dataset.hardwareScan = 'true';
  }
  arrangeForMode(form, mode);
  services.resetNewProductDefaults(mode);
  form.dataset.barcode = barcode;
  services.clearRetailEndingConfirmation();
  services.syncRetailEndingConfirmation();
  services.resetPosReferencePrice();
  showSubject(mode, barcode);
  services.setPosPriceToolPanel('');
  services.resetSecondRetailSuggestion();
  services.refreshPosEnterKeyHints();
}

export function setPosEditorDataReady(ready: boolean): void {
  const form = editorForm();
  if (!form) return;
  // Stored as the text 'true' or 'false'. Both are truthy, so a reader has to compare the text.
  form.dataset.productLoaded = String(ready);
  for (const key of form.querySelectorAll<HTMLButtonElement>('[data-pos-save]')) key.disabled = !ready;
  window.VarnoAndroidProductActions?.sync();
  window.VarnoAndroidDeferredSave?.sync();
  // The context is looked up by the barcode the form carries now, and the timing is marked only if
  // that context allows saving.
  const context = ready ? window.VarnoProductEditorContext?.peek(form.dataset.barcode ?? '') : null;
  if (context?.save_ready) window.VarnoProductReadTiming?.capture()?.markSaveReady();
}

export function showPosProductLoading(connectionMode = ''): void {
  const overlay = $('#posProductLoadingOverlay');
  if (!overlay) return;
  const isFarAway = isAndroidApp() && connectionMode === 'remote';
  const texts = isFarAway
    ? ['正在从门店电脑读取商品…', '手机不在门店网络里，可能要多等几秒']
    : ['正在读取商品信息…', '请稍候，商品资料完整后会自动打开'];
  // The index pairs each part with its text: 0 is the title, 1 the hint.
  for (const [index, part] of ['title', 'hint'].entries()) {
    const line = overlay.querySelector(`[data-product-loading-${part}]`);
    if (line) line.textContent = texts[index] ?? '';
  }
  overlay.classList.remove('hidden');
  overlay.ariaHidden = 'false';
}

export function hidePosProductLoading(): void {
  const overlay = $('#posProductLoadingOverlay');
  if (!overlay) return;
  overlay.classList.add('hidden');
  overlay.ariaHidden = 'true';
  // Taken out of the page and not just hidden, so the next loading doesn't begin with this
  // product's preview.
  overlay.querySelector('[data-product-cache-preview]')?.remove();
}

async function clearPosPromotion(): Promise<void> {
  const isConfirmed = await services.showVarnoConfirm({
    icon: '惠',
    title: '清除这件商品的促销',
    message: '促销起量和优惠单价都会变成 0，保存商品后生效。',
    confirmText: '清除促销',
    cancelText: '取消',
  });
  if (!isConfirmed) return;
  const [quantity, price] = [editorField('promotion_start_quantity'), editorField('promotion_price')];
  if (quantity) quantity.value = '0';
  services.setPosMoneyField(price, 0);
  // Values set by script raise no event. The changes are announced once both fields hold 0, so no
  // listener meets a cleared quantity beside the old price.
  for (const field of [quantity, price]) field?.dispatchEvent(new Event('change', { bubbles: true }));
  services.notice('促销已清除，保存商品后生效');
}

export function startEditorModes(): void {
  provide({
    setPosEditorDataReady,
    showPosProductLoading,
    hidePosProductLoading,
    onLeavingEditorView,
  });
  $('#clearPosPromotion')?.addEventListener('click', () => void clearPosPromotion());
  const tick = labelTick();
  // Setting the tick in setPosEditorMode raises no change event, so wantsLabels changes only
  // through the control itself.
  tick?.addEventListener('change', () => {
    wantsLabels = tick.checked;
  });
}
