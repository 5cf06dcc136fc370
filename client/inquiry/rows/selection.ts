import { isWindowsFullCatalogMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { nameSelectedRow, selectedRowId } from '../columns/table';
import { forgetDrawnRow } from './drawing';
import { renderedMarketRows } from './rows';
import { renderWindowsMarketViewport, showWindowsRow } from './viewport-windows';

/** The row that the arrow keys have chosen, and what opens it. */

/** Room for the table, and most likely a keyboard before it. */
const keyboardLayout = '(min-width: 761px)';
const fingerPointer = '(pointer: coarse)';

const barcodeOf = (row: HTMLElement): string => row.dataset.barcode ?? '';

/** The first step down chooses the first row, the first step up the last one. */
function stepFrom(current: number, step: number, count: number): number {
  const from = current < 0 && step < 0 ? count : current;
  return Math.min(count - 1, Math.max(0, from + step));
}

export function markSelectedRow(selected: HTMLElement | null): void {
  // There the marks tell what is chosen.
  if (state.batchRetailEditMode) return;
  for (const row of renderedMarketRows()) {
    const isSelected = row === selected;
    if (row.ariaSelected === String(isSelected)) continue;
    forgetDrawnRow(row);
    row.classList.toggle('is-keyboard-selected', isSelected);
    row.setAttribute('aria-selected', String(isSelected));
    if (isSelected) row.id = selectedRowId;
    else row.removeAttribute('id');
  }
  nameSelectedRow();
}

export function selectMarketRowByStep(step: number): void {
  // Whoever stands in the table goes along: Enter must open the row that is marked, or choose it.
  const follows = state.batchRetailEditMode || document.activeElement?.closest('#marketSearchBody') !== null;
  if (isWindowsFullCatalogMode()) stepThroughCatalogue(step);
  else stepThroughDrawnRows(step);
  const selected = renderedMarketRows().find((row) => barcodeOf(row) === state.marketSelectedBarcode);
  if (follows) selected?.querySelector<HTMLElement>('[tabindex]')?.focus({ preventScroll: true });
}

function stepThroughCatalogue(step: number): void {
  const { marketDisplayRows: rows } = state;
  if (rows.length === 0) return;
  const current = rows.findIndex(({ barcode }) => String(barcode) === state.marketSelectedBarcode);
  const next = stepFrom(current, step, rows.length);
  state.marketSelectedBarcode = String(rows[next]?.barcode ?? '');
  showWindowsRow(next);
  renderWindowsMarketViewport();
}

function stepThroughDrawnRows(step: number): void {
  const rows = renderedMarketRows();
  const current = rows.findIndex((row) => barcodeOf(row) === state.marketSelectedBarcode);
  const selected = rows[stepFrom(current, step, rows.length)];
  if (!selected) return;
  state.marketSelectedBarcode = barcodeOf(selected);
  markSelectedRow(selected);
  selected.scrollIntoView({ block: 'nearest' });
}

/** Opens the chosen product; false when there is none that can be opened. */
export function openSelectedMarketProduct(): boolean {
  const { marketSelectedBarcode: barcode } = state;
  if (!barcode || state.batchRetailEditMode || !matchMedia(keyboardLayout).matches) return false;
  if (isWindowsFullCatalogMode() && services.selectedDatabaseMayWrite()) {
    void services.openPosProductEditor(barcode);
    return true;
  }
  const row = renderedMarketRows().find((each) => barcodeOf(each) === barcode);
  const opened =
    row?.dataset.openProduct ?? row?.querySelector<HTMLElement>('[data-open-product]')?.dataset.openProduct;
  if (!opened) return false;
  void services.openPosProductEditor(opened);
  return true;
}

interface TouchingDevice {
  sourceCapabilities?: { firesTouchEvents: boolean } | null;
}

/** Whether a click came from a finger, which opens a product where a mouse only marks it. */
export function shouldOpenMarketProductOnTap(event: Event & TouchingDevice): boolean {
  return (
    (event instanceof PointerEvent && event.pointerType === 'touch') ||
    event.sourceCapabilities?.firesTouchEvents === true ||
    navigator.maxTouchPoints > 0 ||
    matchMedia(fingerPointer).matches
  );
}
