/*
 * Turns the choosing mode on and off and keeps the set of chosen barcodes. Turning it on waits for
 * the connection, makes sure of write access, enters the mode and then asks for the access once
 * more in the background. `state.batchRetailModeGeneration` goes up with each press on the switch
 * and each exit, and whatever was waiting under an older number gives up. The controls are drawn
 * from the state, so the state has to be set first.
 */
import { mostProductsAtOnce } from '../../../contract/inquiry';
import { connectionErrorText } from '../../core/connection-errors';
import { type CurrencyTest, holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { untilConnected } from '../../core/sessions/finding-shop';
import { state } from '../../core/state';
import { closeBatchRetailEditor, closeBatchRetailPreview } from './dialogs';

/** Choosing the products whose prices are to be changed together. */

const noWriteAccess = '这台设备现在不能修改商品价格，请检查数据库连接和权限。';

export const howToChoose = `点商品就能选中，最多 ${mostProductsAtOnce} 件，再一起改价`;

const modeSwitch = (): HTMLInputElement | null => $('#batchRetailSwitch');

/**
 * Throws instead of returning false, so that a refusal and a failed connection take the same way
 * out through `leaveModeFor`.
 */
function requireWriteAccess(): void {
  if (services.canUseSelectedDatabaseWrite()) return;
  // A connection that works gives its reason too, which explains no refusal.
  const { mode, reason } = state.databaseConnection ?? {};
  throw new Error((mode === 'unavailable' && reason) || noWriteAccess);
}

function leaveMode(): void {
  resetBatchRetailSelection({ exitMode: true });
  services.renderMarketSearchRows();
}

function leaveModeFor(error: unknown): void {
  leaveMode();
  services.notice(connectionErrorText(error) || noWriteAccess, true);
}

export async function toggleBatchRetailMode(): Promise<void> {
  const isOn = modeSwitch()?.checked === true;
  // Raised for both directions: switching off while the connection is still awaited cancels that
  // attempt to switch on.
  state.batchRetailModeGeneration += 1;
  if (!isOn) {
    leaveMode();
    return;
  }
  if (!services.requireOnlinePriceChange()) {
    // The mode was not entered, so drawing from the state puts the pressed switch back.
    renderBatchRetailControls();
    return;
  }
  const isCurrent = holdCurrent(() => state.batchRetailModeGeneration);
  try {
    await untilConnected();
    if (!isCurrent()) return;
    // The connection is synchronised here only when write access is lacking; otherwise the mode
    // starts at once and the background check follows.
    if (!services.canUseSelectedDatabaseWrite()) {
      if (state.databaseAccess) await services.syncSelectedDatabaseConnection(state.databaseAccess, { isCurrent });
      if (!isCurrent()) return;
      requireWriteAccess();
    }
  } catch (error) {
    if (isCurrent()) leaveModeFor(error);
    return;
  }
  // Set before the reset below, which draws the controls from it. That reset runs without
  // `exitMode` and leaves the generation alone, so `isCurrent` still holds for the background
  // check.
  state.batchRetailEditMode = true;
  state.marketSelectedBarcode = null;
  resetBatchRetailSelection();
  services.renderMarketSearchRows();
  services.notice(howToChoose, false, { tone: 'info' });
  queueMicrotask(() => {
    if (isCurrent()) void refreshBatchRetailAccessInBackground(isCurrent);
  });
}

/** The right to write may have been taken back since the page last asked. */
async function refreshBatchRetailAccessInBackground(isCurrent: CurrencyTest): Promise<void> {
  try {
    if (!state.databaseAccess) return;
    await services.syncSelectedDatabaseConnection(state.databaseAccess, { isCurrent });
    if (isCurrent() && state.batchRetailEditMode) requireWriteAccess();
  } catch (error) {
    if (isCurrent()) leaveModeFor(error);
  }
}

/** Where the focus is, when it is on the mark of a product. */
function focusedProduct(): string | undefined {
  return document.activeElement?.closest<HTMLElement>('#marketSearchBody [data-batch-product]')?.dataset.batchProduct;
}

function focusProduct(barcode: string): void {
  // Compares values instead of building a selector from the barcode, which would need escaping.
  for (const cell of document.querySelectorAll<HTMLElement>('#marketSearchBody [data-batch-product]')) {
    if (cell.dataset.batchProduct === barcode) cell.querySelector('button')?.focus({ preventScroll: true });
  }
}

export function toggleBatchRetailProduct(barcode: string): void {
  const code = String(barcode ?? '');
  const { batchSelectedBarcodes: chosen } = state;
  if (!code) return;
  // `delete` returns true when the product was chosen, and the press is then done. The limit is
  // thus checked only for adding, and a full selection can still be reduced.
  if (!chosen.delete(code)) {
    if (chosen.size >= mostProductsAtOnce) {
      services.notice(`一次最多选 ${mostProductsAtOnce} 件商品，请先改完这一批`, true);
      return;
    }
    chosen.add(code);
  }
  // The arrow keys go on from here.
  state.marketSelectedBarcode = code;
  // Has to be asked before the rows are drawn again, since a removed element loses the focus.
  const focused = focusedProduct();
  services.renderMarketSearchRows();
  // The row was made anew; the keyboard goes on from where it was.
  if (focused !== undefined) focusProduct(focused);
}

/**
 * Selection, products read and pending changes go together, so none of them can outlast the
 * others.
 */
export function resetBatchRetailSelection({ exitMode = false } = {}): void {
  state.batchSelectedBarcodes.clear();
  state.batchRetailProducts = [];
  state.batchPendingPriceChanges = [];
  if (exitMode) {
    state.batchRetailModeGeneration += 1;
    // Looked at before the mode is cleared in the next step: outside the mode, the row marked in
    // the normal list keeps its mark.
    if (state.batchRetailEditMode) state.marketSelectedBarcode = null;
    state.batchRetailEditMode = false;
    // Also raises the editor's generation, which ends a read or a question still open there.
    closeBatchRetailEditor();
    closeBatchRetailPreview();
  }
  renderBatchRetailControls();
}

export function renderBatchRetailControls(): void {
  const toggle = modeSwitch();
  const bar = $('#batchRetailSelectionBar');
  if (!toggle || !bar) return;
  const { batchRetailEditMode: isOn, batchSelectedBarcodes: chosen } = state;
  toggle.checked = isOn;
  bar.classList.toggle('hidden', !isOn);
  bar.closest('#priceSearch')?.classList.toggle('is-choosing-products', isOn);
  $('#batchRetailSelectedCount')?.replaceChildren(String(chosen.size));
  const opener = $<HTMLButtonElement>('#openBatchRetailEditor');
  if (opener) opener.disabled = chosen.size === 0;
}
