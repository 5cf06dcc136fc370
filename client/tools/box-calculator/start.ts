/*
 * Starts the box calculator on its panel and answers its buttons: modes, notes, adding, deleting
 * and clearing rows. The handlers change `sheet` first and then have the table rendered from it,
 * while typing in the cells is left to `bindTyping`. The panel must be in the page before
 * `startBoxCalculator` runs; without panel, table body or scroller it binds nothing and puts
 * nothing on `window`.
 */
import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import {
  boxCalculatorEditableRowIndex,
  boxCalculatorRowHasAnyValue,
  boxCalculatorRowHasInput,
  boxCalculatorVisibleColumns,
  calculateBoxCalculatorRows,
  nextBoxCalculatorInput,
  resetBoxCalculatorModeRows,
} from '../box-numbers/rows';
import { formatBoxCalculatorNumber } from '../box-numbers/shown';
import { limitBoxCalculatorIntegerDigits, parseBoxCalculatorNumber } from '../box-numbers/typed';
import { boxCalculatorChineseAmount } from '../box-numbers/words';
import { boxCalculatorNoteInputWidth } from '../calculator-layout/input-width';
import { followKeyboard } from '../calculator-layout/keyboard';
import {
  boxCalculatorDecimalAlignmentMetrics,
  boxCalculatorInputWidthCh,
  boxCalculatorKeyboardScrollDelta,
  boxCalculatorNoteWidthCh,
} from '../calculator-layout/metrics';
import type { BoxCalculatorMode } from '../services';
import { bindClearDialog, openClearDialog } from './clear-dialog';
import { blankRow, currentRows, sheet } from './sheet';
import { getExportSnapshot } from './snapshot';
import { measureColumnsAnew, renderTable, rowOf, tableBody, tableElement } from './table';
import { bindTyping } from './typing';

let wasActivated = false;

/** At the first opening the desktop shell multiplies, and everybody else adds up. */
function activate(): void {
  const isDesktopShell = document.documentElement.classList.contains('windows-native-shell');
  // Rows that already hold something keep their mode, and later openings leave the mode as it was.
  if (!wasActivated && !isDesktopShell && !currentRows().some(boxCalculatorRowHasAnyValue)) sheet.mode = 'add';
  wasActivated = true;
  renderTable();
}

const isMode = (name: string | undefined): name is BoxCalculatorMode => name !== undefined && name in sheet.rows;

function clear(): void {
  // Only the current mode starts over, with one blank row; the others keep theirs.
  resetBoxCalculatorModeRows(sheet.rows, sheet.mode, () => [blankRow()]);
  renderTable();
}

function deleteRow(index: number): void {
  const rows = currentRows();
  // A mode never has fewer than one row. If the only one holds something, the user is asked
  // whether to clear it; if it is blank, nothing happens.
  if (rows.length === 1) {
    if (rows.some(boxCalculatorRowHasAnyValue)) openClearDialog();
    return;
  }
  rows.splice(index, 1);
  renderTable();
  // The key of the row that has taken its place, so that several can be deleted one after another
  const keys = tableBody()?.querySelectorAll<HTMLElement>('[data-delete-row]');
  // Looked up after rendering, because the number of keys has changed. With the last of three rows
  // deleted, index 2 is capped to 1, the new last row.
  keys?.[Math.min(index, rows.length - 1)]?.focus({ preventScroll: true });
}

/** On the whole panel, where the custom calculator takes these keys over while it is open. */
function pressed({ target }: MouseEvent): void {
  // The click may land on something inside the button.
  const button = target instanceof Element ? target.closest<HTMLElement>('button') : null;
  if (!button) return;
  const { calculatorMode } = button.dataset;
  if (isMode(calculatorMode)) sheet.mode = calculatorMode;
  else if (button.id === 'toggleBoxCalculatorNotes') sheet.showsNotes[sheet.mode] = !sheet.showsNotes[sheet.mode];
  else if (button.id === 'addBoxCalculatorRow') currentRows().push(blankRow());
  else return;
  // Reached only when the mode, the notes or the rows have changed; other buttons, such as the
  // delete keys, have returned before and are handled by their own listeners.
  renderTable();
}

/** Boxes, what is in them and what one costs, row by row, with the sum in figures and in words. */
export function startBoxCalculator(): void {
  const panel = $('#boxCalculator');
  const body = tableBody();
  const scroller = tableElement()?.closest('.box-calculator-table-scroll');
  if (!panel || !body || !scroller) return;
  window.LumatraBoxCalculator = {
    activate,
    getExportSnapshot,
    parseBoxCalculatorNumber,
    formatBoxCalculatorNumber,
    limitBoxCalculatorIntegerDigits,
    boxCalculatorChineseAmount,
    calculateBoxCalculatorRows,
    boxCalculatorVisibleColumns,
    boxCalculatorRowHasInput,
    boxCalculatorRowHasAnyValue,
    boxCalculatorEditableRowIndex,
    resetBoxCalculatorModeRows,
    nextBoxCalculatorInput,
    boxCalculatorKeyboardScrollDelta,
    boxCalculatorNoteWidthCh,
    boxCalculatorNoteInputWidth,
    boxCalculatorInputWidthCh,
    boxCalculatorDecimalAlignmentMetrics,
  };
  const hint = $('#boxCalculatorHint');
  // Shown in the Android app only.
  if (hint) hint.hidden = !isAndroidApp();
  bindTyping(body);
  panel.addEventListener('click', pressed);
  followKeyboard(panel);
  // One listener on the body also serves rows that are drawn later. The row is found by its place
  // at the time of the click, since places shift when others are deleted.
  body.addEventListener('click', ({ target }) => {
    if (target instanceof Element && target.closest('[data-delete-row]')) deleteRow(rowOf(target));
  });
  $('#clearBoxCalculator')?.addEventListener('click', openClearDialog);
  bindClearDialog(clear);
  // Measured widths no longer hold when the scroller changes its size, nor when fonts arrive whose
  // characters are wider or narrower.
  new ResizeObserver(measureColumnsAnew).observe(scroller);
  void document.fonts.ready.then(measureColumnsAnew);
  renderTable();
}
