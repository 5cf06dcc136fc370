/*
 * Opens the editor for a barcode that has no product yet. A click on the prompt leads to
 * openNewPosProduct, which first looks whether the product belongs elsewhere: a creation still
 * waiting, the offline editor, or one kept here. If not, the form is emptied, the dialog is shown
 * at once, and categories and units are filled in when they arrive. Since the user can move on
 * during that wait, showNewProduct hands out a test that the later steps ask before they touch the
 * form.
 */
import { type CurrencyTest, holdCurrent } from '../../core/current';
import { $, html, setHtml } from '../../core/dom';
import { isAndroidOfflineProductLookup, isWindowsFullCatalogMode } from '../../core/host/mode';
import { editorDialog, editorField, editorForm, setEditorStatus } from '../../core/navigation/product-editor';
import { showFailure } from '../../core/requests/show-failure';
import { provide, services } from '../../core/services';
import { presentPlace } from '../../core/sessions/product-place';
import { state } from '../../core/state';
import { isPhoneLayout } from '../../ui/phone-layout';
import { fillPosProductSelects } from '../choices/fill-selects';
import { endEditorWork } from '../opening/close';
import { setPosEditorDataReady, setPosEditorMode } from '../opening/modes';
import { loadProductPhotos } from '../opening/turn-to-product';
import { rememberShownInput } from '../opening/typed-input';
import { fillNewProduct } from './fill';

/**
 * The checks all come before clearForNewProduct, so a refusal or a detour leaves the form's
 * contents as they were. The offline way is tried before the read-only refusal, which therefore
 * stops just those products that would need the connected database.
 */
async function openNewPosProduct(barcode: string): Promise<void> {
  const saving = window.VarnoProductBackgroundSave;
  // The steps below reuse the same dialog and form, so a save that is still closing has to finish
  // first.
  if (saving?.isClosing()) await saving.waitForClose();
  if (await services.openWaitingCreation(barcode)) return;
  if (services.usingChosenDatabaseBackup() || isAndroidOfflineProductLookup()) {
    await services.openOfflineNewProduct(barcode);
    return;
  }
  if (await isKeptHere(barcode)) return;
  if (isWindowsFullCatalogMode() && services.databaseBackupReadOnly()) {
    services.notice('现在用的是只读备份，不能新建商品，请先重新连接商品数据库', true);
    return;
  }
  clearForNewProduct(barcode);
  const isCurrent = showNewProduct(barcode);
  // Not awaited: the form need not wait for it.
  void window.VarnoUsdPurchase?.load();
  try {
    await letItBeFilled(barcode, isCurrent);
  } catch (error) {
    // A failure that arrives after the user has moved on is dropped, or its message would stand
    // over another product.
    if (!isCurrent()) return;
    setPosEditorDataReady(false);
    services.updateSecondRetailPermission();
    const message = error instanceof Error ? error.message : String(error);
    setEditorStatus(message);
    services.notice(message, true);
  }
}

/** Created while there was no database, it only has to be sent. */
async function isKeptHere(barcode: string): Promise<boolean> {
  // Where nobody can tell, the database refuses the second one.
  return services.offlineNewProductScope() !== null && services.tryOpenOfflineNewProduct(barcode).catch(() => false);
}

/** Nothing of the last product stays, and the form is a new one's. */
function clearForNewProduct(barcode: string): void {
  window.VarnoProductReadTiming?.reset();
  services.captureInquiryEditorReturn();
  window.VarnoSupplierDirectory?.reset();
  window.VarnoProductEditorDetails?.reset();
  endEditorWork();
  Object.assign(state, { posProductMetadata: null, posProductMetadataKey: '' });
  editorForm()?.reset();
  const status = editorField<HTMLSelectElement>('product_form');
  // A form reset restores values but not the disabled flag, so both are set here.
  if (status) Object.assign(status, { disabled: false, value: 'NORMAL' });
  services.updatePosProductNamePreview();
  setPosEditorMode('create', barcode);
  setPosEditorDataReady(false);
  // Empties the choices of the last product; the real ones follow with the metadata.
  fillPosProductSelects({ categories: [], subcategories: [], units: [] });
  services.resetSecondRetailSuggestion();
  services.renderPosEditorUpdatedAt(null);
  for (const figure of ['posEditorGid', 'posEditorInternalCode', 'posEditorLastPrice']) {
    $(`#${figure}`)?.replaceChildren('—');
  }
  // Last, so that what is remembered is the emptied form and not the previous product.
  rememberShownInput();
}

/** Opens the emptied editor. The answer tells whether it still shows this product. */
function showNewProduct(barcode: string): CurrencyTest {
  const [dialog, form] = [editorDialog(), editorForm()];
  const isSame = holdCurrent(() => state.posProductLoadToken, presentPlace);
  // True while the load token and the place are unchanged, the dialog is open and the form still
  // creates. Closing the dialog is enough to make late answers stop.
  const isCurrent = (): boolean => isSame() && dialog?.open === true && form?.dataset.mode === 'create';
  setEditorStatus('正在读取分类和单位…');
  services.resetPosEditorStartPosition();
  // An open dialog is kept as it is, because showModal() can throw on one.
  if (!dialog?.open) dialog?.showModal();

  const details = window.VarnoProductEditorDetails;
  details?.enableNewProductControls();
  details?.enableNewProductNetContent();
  window.VarnoProductPhoto?.openDraft({ barcode }, isCurrent);
  services.resetPosEditorStartPosition();
  services.focusInitialNewPosEditorName();
  loadProductPhotos();
  return isCurrent;
}

async function letItBeFilled(barcode: string, isCurrent: CurrencyTest): Promise<void> {
  const metadata = await services.loadPosProductMetadata();
  // Metadata may come after the editor was closed or turned to another product; filling in then
  // would overwrite that one.
  if (!isCurrent()) return;
  const field = editorField('barcode');
  // A barcode typed or scanned during the wait wins over the one the editor was opened with.
  if (field && !field.value) field.value = barcode;
  fillNewProduct(metadata);
  const suppliers = window.VarnoSupplierDirectory;
  // Not awaited either; the same test tells the directory whether its answer is still wanted.
  void suppliers?.load({ canManage: services.canManagePosSuppliers(), isActive: isCurrent });
  setEditorStatus('');
  services.scheduleEditorReferencePrice();
  services.focusInitialNewPosEditorName();
}

function showNewProductPrompt(barcode: string, finding = '未查询到条码'): void {
  // Remembered even when the page has no place to show the prompt.
  services.rememberAndroidMissingProductPrompt(barcode);
  const status = $('#globalSearchStatus');
  if (!status) return;
  status.classList.remove('hidden');
  setHtml(
    status,
    html`<span>${finding} <b>${barcode}</b></span>
      <button class="key" type="button" data-dismiss-new-product>取消</button>
      <button class="key main" type="button" data-new-product="${barcode}">新建商品</button>`,
  );
  // By keyboard the next Enter creates the product; whoever types or scans on is back in the search box.
  if (document.activeElement?.matches('body, #globalSearchInput') && !isPhoneLayout()) {
    // The body is the active element when nothing has the focus; a cursor in some other field is
    // left there.
    status.querySelector<HTMLElement>('[data-new-product]')?.focus({ preventScroll: true });
  }
}

/**
 * Listens on the document because the buttons are written anew with each prompt; closest() also
 * catches a click on something inside a button.
 */
function answerPrompt({ target }: MouseEvent): void {
  if (!(target instanceof Element)) return;
  const offer = target.closest<HTMLElement>('[data-new-product]');
  if (offer) {
    const opened = services.openNewPosProduct(offer.dataset.newProduct ?? '');
    // openNewPosProduct reports a failed loading of the metadata itself; what its earlier steps
    // reject with ends here.
    opened.catch(showFailure);
  } else if (target.closest('[data-dismiss-new-product]')) {
    $('#globalSearchStatus')?.classList.add('hidden');
    services.rememberAndroidMissingProductPrompt('');
    services.returnCursorToSearch();
  }
}

/** The barcode that stands in the field is the one that is saved. */
function followBarcode(field: HTMLInputElement): void {
  // Keeps digits only, 32 at most: "77-9 12a" becomes "77912".
  const digits = field.value.replace(/\D/g, '').slice(0, 32);
  // Written only when it differs, since writing would move the caret while someone types.
  if (field.value !== digits) field.value = digits;
  const form = editorForm();
  // For an existing product the text is cleaned, but the form's own barcode stays.
  if (form?.dataset.mode !== 'create') return;
  form.dataset.barcode = digits;
  $('#posEditorBarcode')?.replaceChildren(digits || '—');
  services.scheduleEditorReferencePrice();
}

export function startNewProducts(): void {
  provide({
    openNewPosProduct,
    showNewProductPrompt,
    clearForNewProduct,
    showNewProduct,
    fillNewProduct,
    fillPosProductSelects,
  });
  const barcode = editorField('barcode');
  barcode?.addEventListener('input', () => followBarcode(barcode));
  // What stood there before is still in front of what the scanner has typed.
  barcode?.addEventListener('varno:scan', ({ detail: code }) => {
    barcode.value = code;
    // A value set by script fires no input event, so the form has to be told here.
    followBarcode(barcode);
  });
  document.addEventListener('click', answerPrompt);
}
