/*
 * Keeps the set of chosen barcodes and makes everything that hangs on it follow. A press on a row
 * and a change of its box both go through toggleBatchSelection, while the buttons for all and none
 * replace the whole set. Either way ends in selectionChanged, so no preview outlives the choice it
 * was made for.
 */
import { mostBatchProducts } from '../../../contract/catalog';
import { invalidateBatchPreview } from '../batch-changes-state/preview-validity';
import { batchScopeCurrent } from '../batch-changes-state/scope';
import { showBatchStatus } from '../batch-changes-state/status';
import { batch } from '../batch-changes-state/workspace';
import { listedBatchBarcodes, renderBatchList } from './list';

/** Which of the products are to be changed together. */

function selectionChanged(): void {
  invalidateBatchPreview();
  renderBatchList();
  showBatchStatus('');
}

/** False when the choice stays as it was. */
function toggleBatchSelection(barcode: string, isSelected: boolean): boolean {
  // Called without a generation, batchScopeCurrent compares the present one with itself, so here
  // it asks only whether the workspace is open and its context unchanged.
  if (!batchScopeCurrent() || batch.busy || batch.saving || !batch.products.has(barcode)) return false;
  // Only a barcode that is new to the set counts against the limit: with a full set, taking one
  // off or choosing one again still passes.
  if (isSelected && !batch.selected.has(barcode) && batch.selected.size >= mostBatchProducts) {
    showBatchStatus(`一次最多修改 ${mostBatchProducts} 件商品，请先改完这一批`, true);
    return false;
  }
  if (isSelected) batch.selected.add(barcode);
  else batch.selected.delete(barcode);
  selectionChanged();
  return true;
}

/**
 * Checks no limit itself; selectEveryBatchProduct does so before it calls.
 */
export function selectBatchProducts(barcodes: readonly string[]): void {
  batch.selected.clear();
  for (const barcode of barcodes) batch.selected.add(barcode);
  selectionChanged();
}

export function selectEveryBatchProduct(): void {
  const shown = listedBatchBarcodes();
  // All or nothing: a list that is too long leaves the present choice untouched.
  if (shown.length > mostBatchProducts) {
    showBatchStatus(`列表里有 ${shown.length} 件商品，一次最多修改 ${mostBatchProducts} 件，请逐件勾选`, true);
  } else selectBatchProducts(shown);
}

const rowAround = (target: Element): HTMLElement | null => target.closest<HTMLElement>('[data-batch-listed]');

/** The whole row takes the press, but for what can be pressed in it. */
function pressRow(event: MouseEvent): void {
  const { target } = event;
  // A press on the box itself is left to followBox. Handled here as well, it would be switched
  // twice and end where it began.
  if (!(target instanceof Element) || target.closest('input, select, textarea, button, a, [contenteditable]')) return;
  const barcode = rowAround(target)?.dataset.batchListed;
  if (!barcode) return;
  event.preventDefault();
  event.stopPropagation();
  toggleBatchSelection(barcode, !batch.selected.has(barcode));
}

function followBox({ target }: Event): void {
  const barcode = target instanceof HTMLInputElement && target.dataset.batchSelect;
  if (!barcode) return;
  // The browser has already flipped the box when this runs. If the choice is refused, for instance
  // one product beyond the limit, the box goes back to what the set says; setting it by script
  // fires no further change event.
  if (!toggleBatchSelection(barcode, target.checked)) target.checked = batch.selected.has(barcode);
}

export function followBatchSelection(list: HTMLElement): void {
  list.addEventListener('click', pressRow);
  list.addEventListener('change', followBox);
}
