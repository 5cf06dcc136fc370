/*
 * Opens and closes the workspace for changing many products at once; opening it while it is active
 * closes it. Both directions work on the shared `batch` state: they raise its counters, drop the
 * preview and forget the products. Opening borrows the inquiry and closing gives it back, so the
 * two calls have to stay paired.
 */
import { batchPriceWorkspace as inquiry } from '../../core/bridge/batch-price';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { resetBatchEditFields } from '../batch-changes-fields/form';
import { setBatchBusy } from '../batch-changes-preview/busy';
import { stopNameFitting } from '../batch-changes-search/name-fitting';
import { batchSearchModeOf, setBatchSearchMode } from '../batch-changes-search/search';
import { batchProductEditDialog } from '../batch-changes-state/dialogs';
import { invalidateBatchPreview } from '../batch-changes-state/preview-validity';
import { hideSearching, showBatchStatus } from '../batch-changes-state/status';
import { batch } from '../batch-changes-state/workspace';
import { borrowInquiry, giveInquiryBack } from './borrowed-inquiry';

function showWorkspace(isShown: boolean): void {
  const workspace = $('#batchPriceWorkspace');
  if (workspace) workspace.hidden = !isShown;
  $('#priceSearch')?.classList.toggle('batch-price-active', isShown);
  $('#batchRetailEditMode')?.setAttribute('aria-expanded', String(isShown));
}

/**
 * Empties the collections in place, so that whoever holds a reference to them sees them empty too.
 */
function forgetProducts(): void {
  batch.products.clear();
  batch.selected.clear();
  Object.assign(batch, { listed: [], pageOffset: 0, lastQuery: '', hasMore: false });
}

export function openBatchWorkspace(): void {
  if (batch.active) {
    closeBatchWorkspace();
    return;
  }
  if (!inquiry.canWrite()) return;
  // The inquiry's own way to change prices uses the same table.
  services.resetBatchRetailSelection({ exitMode: true });
  // Raised on opening and again on closing, so a number noted before either no longer equals the
  // current one.
  batch.generation += 1;
  batch.searchTicket += 1;
  batch.contextKey = inquiry.contextKey();
  forgetProducts();
  invalidateBatchPreview();
  borrowInquiry();
  batch.active = true;
  showWorkspace(true);
  setBatchSearchMode(batchSearchModeOf(inquiry.searchMode()) ?? 'keyword');
  resetBatchEditFields();
  batch.saving = false;
  setBatchBusy(false);
  showBatchStatus('');
  services.dismissInquirySearchKeyboard();
  services.returnCursorToSearch();
}

/** A save that is under way decides itself what comes after it. */
export function closeBatchWorkspace(): void {
  if (!batch.active || batch.saving) return;
  stopNameFitting();
  hideSearching();
  batchProductEditDialog()?.close();
  invalidateBatchPreview();
  batch.editGeneration += 1;
  batch.generation += 1;
  batch.searchTicket += 1;
  inquiry.stopScanner();
  batch.active = false;
  batch.busy = false;
  // Asked before the workspace is hidden, because a hidden element can lose the focus and the
  // answer would then be false.
  const hadFocus = $('#batchPriceWorkspace')?.contains(document.activeElement);
  showWorkspace(false);
  forgetProducts();
  giveInquiryBack();
  if (hadFocus) services.returnCursorToSearch();
}
