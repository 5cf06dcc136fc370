import { $ } from '../../core/dom';
import { isAndroidOfflineProductLookup } from '../../core/host/mode';
import { barcodeOf, editorDialog, editorForm, isEditorOpen, modeOf } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { openDialogs } from '../../ui/dialogs/open-dialogs';

/** What lies between the user and the product that he has scanned goes out of the way, and nothing of it is lost. */

const lookAgainMs = 250;
const mostLooks = 120;

async function waitWhile(isBusy: () => boolean, failure: string, requireWanted = (): void => {}): Promise<void> {
  for (let looks = 0; isBusy(); looks += 1) {
    if (looks === mostLooks) throw new Error(failure);
    await new Promise((waited) => setTimeout(waited, lookAgainMs));
    requireWanted();
  }
}

/** What the page learns of the shop while it connects, its rights included, would end the search. */
const isConnecting = (): boolean =>
  !isAndroidOfflineProductLookup() &&
  (state.databaseDetectionPending !== false || Boolean(state.pendingLeaseVerification));

export const untilNothingConnects = (): Promise<void> => waitWhile(isConnecting, '商品数据库还没有连上，请稍后再扫。');

const isSaving = (): boolean =>
  window.OutageCheckout?.isPaymentBusy?.() === true ||
  state.batchRetailSaving ||
  state.posEditorSavePending === true ||
  window.VarnoProductBackgroundSave?.isClosing() === true;

export const mustWait = (): boolean => isConnecting() || isSaving();

export const untilNothingIsSaved = (requireWanted: () => void): Promise<void> =>
  waitWhile(isSaving, '上一步还没有保存完，请等它完成后再扫。', requireWanted);

/** The order stays in the till. */
export function putCheckoutAside(): void {
  const isOpen = $('#outageCheckoutDialog[open]') !== null;
  if (isOpen && window.OutageCheckout?.suspendForProductLookup?.() === false) {
    throw new Error('正在收款，请收完这单再扫。');
  }
}

export const isInEditor = (code: string): boolean =>
  isEditorOpen() && modeOf(editorForm()) === 'edit' && barcodeOf(editorForm()) === code;

/** Another product that is open, or on its way to the screen. */
export async function putProductAside(requireWanted: () => void): Promise<void> {
  if (!isEditorOpen() && !state.posProductOpenPromise) return;
  const saving = window.VarnoProductBackgroundSave;
  if (isEditorOpen() && saving?.suspendForNavigation() === false) {
    throw new Error('打开着的商品没有收好，请先关闭它。');
  }
  state.inquiryEditorReturn = null;
  services.closePosProductEditor();
  await saving?.waitForClose();
  requireWanted();
}

export const answerFirst = '请先关闭或完成当前窗口，再重新扫码';

/** It is asked once: whoever is past it without an answer scans in vain until the database is back. */
const offersBackup = (dialog: HTMLDialogElement): boolean =>
  dialog.matches('.lumatra-backup-choice') && !services.usingChosenDatabaseBackup();

export const isOfferedBackup = (): boolean => openDialogs().some(offersBackup);

/** The last one opened first, as the user would close them. */
export function closeWhatIsOpen(keepsEditor: boolean, requireWanted: () => void): void {
  for (const dialog of openDialogs().reverse()) {
    if (keepsEditor && dialog === editorDialog()) continue;
    const mayClose = !offersBackup(dialog) && dialog.dispatchEvent(new Event('cancel', { cancelable: true }));
    if (!mayClose && dialog.open) throw new Error(answerFirst);
    if (dialog.open) dialog.close();
    requireWanted();
  }
  // The category list goes one step at a time.
  let isListOpen = true;
  while (isListOpen) isListOpen = services.closeInquiryList();
}
