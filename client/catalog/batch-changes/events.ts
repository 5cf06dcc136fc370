/*
 * Ties the page's events to the workspace. Buttons inside it are found by their data attributes
 * and run through the actions table. What belongs to the inquiry, such as its search keys, its
 * typing and its scans, is caught in the capture phase, before listeners deeper in the page hear
 * of it. These listeners stay when the workspace closes, so the ones that take something from the
 * inquiry look at batch.active first.
 */
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { closeBatchMenus } from '../batch-changes-choices/menus';
import { previewBatchChange } from '../batch-changes-preview/preview';
import { saveBatchChange } from '../batch-changes-preview/save';
import { pageSize } from '../batch-changes-search/list';
import { listIsSettled, lookupBatchBarcode } from '../batch-changes-search/reading';
import { scanBatchProducts } from '../batch-changes-search/scan';
import {
  batchSearchModeOf,
  runBatchSearchFromInput,
  searchBatchProducts,
  setBatchSearchMode,
} from '../batch-changes-search/search';
import { followBatchSelection, selectBatchProducts, selectEveryBatchProduct } from '../batch-changes-search/selection';
import { batchPricePreviewDialog, batchProductEditDialog } from '../batch-changes-state/dialogs';
import { showBatchStatus, visibleSearchInput } from '../batch-changes-state/status';
import { batch } from '../batch-changes-state/workspace';
import { cancelBatchSave, configureBatchEdit, discardBatchEdit, returnToBatchEdit } from './editing';
import { answerBatchKey } from './keys';
import { closeBatchWorkspace } from './opening';

/** What is pressed in the workspace, and what it takes from the inquiry while it is open. */

let isTurning = false;

async function turnPage(pages: number): Promise<void> {
  // A press while a page is being fetched is dropped, not queued.
  if (isTurning) return;
  isTurning = true;
  // The offset counts products, not pages. If a page held 20, going back from 20 would give 0, and
  // going back from 0 would give -20, which is raised to 0.
  await searchBatchProducts(Math.max(0, batch.pageOffset + pages * pageSize));
  isTurning = false;
}

/**
 * The names are those of dataset: data-batch-turn="-1" on a button becomes batchTurn and is called
 * with '-1'. A new button needs only its attribute and an entry here.
 */
const actions: { readonly [mark: string]: (value: string) => unknown } = {
  batchConfigure: () => configureBatchEdit(),
  batchAll: selectEveryBatchProduct,
  batchNone: () => selectBatchProducts([]),
  batchTurn: (pages) => turnPage(Number(pages)),
  batchEditCancel: discardBatchEdit,
  batchPreview: previewBatchChange,
  batchReturnEdit: returnToBatchEdit,
  batchCancel: cancelBatchSave,
  // 'true' gives (true, false), 'scan' gives (false, true), and any other value gives (false,
  // false).
  batchSave: (kind) => saveBatchChange(kind === 'true', kind === 'scan'),
};

function pressKey({ target }: MouseEvent): void {
  const button = target instanceof Element ? target.closest('button') : null;
  if (!button) return;
  // Stands before the test for busy, so that the workspace can be closed while a preview or a save
  // runs.
  if ('batchClose' in button.dataset) closeBatchWorkspace();
  if (batch.busy) return;
  // A button's other data attributes have no entry in the table and are passed over.
  for (const [mark, value] of Object.entries(button.dataset)) actions[mark]?.(value ?? '');
}

function chooseMode(name: string | undefined): void {
  const mode = batchSearchModeOf(name);
  if (!mode) {
    showBatchStatus('批量改价请使用关键词、条码或扫码查询商品', true);
    return;
  }
  // The mode has to be set before the search below starts, which is to run in the new one.
  setBatchSearchMode(mode);
  services.returnCursorToSearch();
  // Without a code there is nothing to look up yet.
  if (mode !== 'barcode' || visibleSearchInput()?.value.trim()) void runBatchSearchFromInput();
}

/** The ways to search and the camera's key serve the workspace while it is open. */
function takeInquiryKey(event: MouseEvent): void {
  const { target } = event;
  if (!batch.active || !(target instanceof Element)) return;
  const key = target.closest<HTMLElement>(
    '#priceSearch :is([data-set-inquiry-search], [data-open-supplier-item-search]), #openBarcodeScanner',
  );
  if (!key) return;
  // Taken even when the workspace is busy and does nothing with it; otherwise the inquiry would
  // change its own search underneath.
  event.preventDefault();
  event.stopPropagation();
  if (batch.busy) return;
  if (key.id === 'openBarcodeScanner') void scanBatchProducts(key);
  else chooseMode(key.dataset.setInquirySearch);
}

/** The product joins the list, wherever the cursor is. */
export function takeBatchScan(code: string): boolean {
  // False leaves the code to whoever else listens for scans.
  if (!batch.active || listIsSettled()) return false;
  // Not awaited: the answer says that the code was taken, not that a product was found.
  void lookupBatchBarcode(code);
  return true;
}

function takeTypedScan(event: CustomEvent<string>): void {
  // A scan that another listener has already claimed is left alone.
  if (event.defaultPrevented || !takeBatchScan(event.detail)) return;
  event.preventDefault();
  // Plain stopPropagation would still let other listeners on the document itself have the code.
  event.stopImmediatePropagation();
}

/** For another store, or for the inquiry's own way to change prices. */
function leaveForInquiry({ target }: Event): void {
  if (!(target instanceof Element)) return;
  // The event is not stopped, so the change of store still reaches the inquiry after the workspace
  // has closed.
  if (target.matches('#priceStoreSelect')) closeBatchWorkspace();
  if (!(target instanceof HTMLInputElement) || target.id !== 'batchRetailSwitch') return;
  // Read before closing, which gives the inquiry back and may draw the switch anew.
  const { checked } = target;
  closeBatchWorkspace();
  // Drawn anew with the inquiry, the switch would forget a press that nobody has answered yet.
  target.checked = checked;
}

function followInquiry(panel: HTMLElement): void {
  document.addEventListener('click', takeInquiryKey, true);
  document.addEventListener('keydown', answerBatchKey, true);
  document.addEventListener('varno:scan', takeTypedScan, true);
  // The inquiry would follow the typing with its own list.
  const keepTyping = (event: Event): void => {
    const isSearchBox =
      event.target instanceof Element && event.target.matches('#windowsInquiryInput, #globalSearchInput');
    // The text still lands in the box, as only the spreading of the event is stopped, not its
    // effect.
    if (batch.active && isSearchBox) event.stopPropagation();
  };
  panel.addEventListener('input', keepTyping, true);
  panel.addEventListener('compositionend', keepTyping, true);
  panel.addEventListener('change', leaveForInquiry, true);
  // Watching the class catches every way of leaving the panel. It also fires for other class
  // changes while the panel is inactive, so closeBatchWorkspace gets called with no workspace
  // open.
  new MutationObserver(() => {
    if (!panel.classList.contains('active')) closeBatchWorkspace();
  }).observe(panel, { attributeFilter: ['class'] });
}

function followDialogs(): void {
  const edit = batchProductEditDialog();
  edit?.addEventListener('cancel', (event) => {
    // Controls inside a dialog can send a cancel of their own that bubbles up here; only the
    // dialog's own one is held back.
    if (event.target === edit && batch.busy) event.preventDefault();
  });
  // Fires however the dialog was closed, so no way out has to think of the menus.
  edit?.addEventListener('close', closeBatchMenus);
  const preview = batchPricePreviewDialog();
  // The phone's back key says so too.
  preview?.addEventListener('cancel', (event) => {
    if (event.target !== preview) return;
    // The browser never closes the preview by itself: cancelBatchSave does it through
    // invalidateBatchPreview, or leaves it open while a save runs.
    event.preventDefault();
    cancelBatchSave();
  });
}

export function followBatchEvents(panel: HTMLElement, workspace: HTMLElement): void {
  workspace.addEventListener('click', pressKey);
  // Only this page can send the same save again.
  window.addEventListener('beforeunload', (event) => {
    if (batch.mayBeSaved) event.preventDefault();
  });
  const list = $('.batch-workspace-list');
  if (list) followBatchSelection(list);
  followInquiry(panel);
  followDialogs();
}
