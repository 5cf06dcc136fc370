import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { editorDialog } from '../../core/navigation/product-editor';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { isDesktopPosShortcutEnvironment } from '../surroundings';
import { clearProductMarks, hidePosProductLoading, leaveEditorView, restoreSaveKeys } from './modes';

/** The read of the product being opened: it ends with the editor. */
export const productRead: { controller: AbortController | null } = { controller: null };

/** Everything begun for the product that was open is out of date from now on. */
export function endEditorWork(): void {
  window.VarnoBackupFirstProduct?.reset();
  state.posProductLoadToken += 1;
  state.posEditorOpenGeneration = (state.posEditorOpenGeneration ?? 0) + 1;
}

/** The dialog goes, but not the user's work in it: another product or a document follows at once. */
export function closeForWhatFollows(dialog: HTMLDialogElement): void {
  state.posEditorCloseSkipCount = (state.posEditorCloseSkipCount ?? 0) + 1;
  dialog.close();
}

let isAnnounced = false;

function closePosProductEditor(): void {
  leaveEditorView();
  productRead.controller?.abort();
  productRead.controller = null;
  state.posProductOpenPromise = null;
  window.VarnoProductBackgroundSave?.beforeClose();
  endEditorWork();
  const dialog = editorDialog();
  if (dialog?.open) {
    isAnnounced = true;
    dialog.close();
  }
  hidePosProductLoading();
  endProduct();
  services.setPosPriceToolPanel('');
  services.resetPosReferencePrice();
  services.resetSecondRetailSuggestion();
  services.resetPosEditorStartPosition();
  returnToInquiry();
  // A phone back in the shop returns to its network once nothing is being edited.
  setTimeout(() => services.applyPendingAndroidLanRecovery().catch(() => {}));
}

function endProduct(): void {
  window.VarnoProductReadTiming?.reset();
  window.VarnoSupplierDirectory?.reset();
  window.VarnoProductEditorDetails?.reset();
  services.setPosEditorDataReady(false);
  services.cancelPosEditorMobileAlignment();
  services.cancelPosEditorStepScroll();
  clearProductMarks();
  restoreSaveKeys();
}

function returnToInquiry(): void {
  services.finishAutoBarcodeCreation();
  void services.restoreInquiryAfterProductEditor();
  if (isAndroidApp()) window.VarnoAndroidInquiryFocus?.returned();
  else services.returnCursorToSearch();
}

/** The browser may close a dialog by itself, without asking. */
function finishClosing(dialog: HTMLDialogElement): void {
  const skipped = state.posEditorCloseSkipCount ?? 0;
  if (skipped > 0) {
    state.posEditorCloseSkipCount = skipped - 1;
    return;
  }
  const wasAnnounced = isAnnounced;
  isAnnounced = false;
  if (wasAnnounced || dialog.open) return;
  // What was typed is still in the fields.
  if (services.hasTypedProductInput()) dialog.showModal();
  void services.leavePosProductEditor();
}

/** Only the user's own key closes the editor where they have chosen another than Escape. */
function answerEscape(event: Event): void {
  if (event.target !== event.currentTarget) return;
  event.preventDefault();
  const { close } = services.currentPosShortcutSettings();
  if (!isDesktopPosShortcutEnvironment() || !close || close === 'Escape') void services.leavePosProductEditor();
}

/** A press that began in a field and ended outside selects text. */
function closeByBackdrop(dialog: HTMLDialogElement): void {
  let beganOutside = false;
  dialog.addEventListener('pointerdown', ({ target }) => {
    beganOutside = target === dialog;
  });
  dialog.addEventListener('click', ({ target }) => {
    if (target === dialog && beganOutside) void services.leavePosProductEditor();
  });
}

const closeKeys = [
  '#closePosProductEditor',
  '#cancelPosProductEditor',
  '#cancelPosProductEditorDesktop',
  '[data-close-pos-editor]',
].join();

export function startClosingEditor(): void {
  provide({
    closePosProductEditor,
    cancelPosProductLoading: () => services.closePosProductEditor(),
  });
  const dialog = editorDialog();
  if (!dialog) return;
  for (const key of document.querySelectorAll(closeKeys)) {
    key.addEventListener('click', () => void services.leavePosProductEditor());
  }
  $('[data-cancel-product-loading]')?.addEventListener('click', () => services.cancelPosProductLoading());
  closeByBackdrop(dialog);
  dialog.addEventListener('cancel', answerEscape);
  dialog.addEventListener('close', () => finishClosing(dialog));
}
