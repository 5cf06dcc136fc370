/*
 * Brings the rows of the current mode from `sheet` to the page. `renderTable` is for another mode,
 * notes shown or hidden, and rows that come or go: it fits the row elements, headings and buttons,
 * then hands on to `refreshTable`. That one calculates all rows and writes numbers, errors, locks,
 * alignment and total, without adding or removing elements. Both rely on `drawn` matching the
 * current rows by position, so a change in the number of rows needs `renderTable`.
 */
import { $ } from '../../core/dom';
import { isWindowsFullCatalogMode } from '../../core/host/mode';
import {
  boxCalculatorEditableRowIndex,
  boxCalculatorRowHasAnyValue,
  boxCalculatorRowHasInput,
  boxCalculatorVisibleColumns,
  calculateBoxCalculatorRows,
  decimalPlacesOf,
  fieldsOfMode,
} from '../box-numbers/rows';
import { formatBoxCalculatorNumber } from '../box-numbers/shown';
import { boxCalculatorInputError, parseBoxCalculatorNumber } from '../box-numbers/typed';
import { shownAmountInWords } from '../box-numbers/words';
import { alignDecimals } from '../calculator-layout/alignment';
import { measureTable, shareColumnWidths, type TableMeasures } from '../calculator-layout/column-widths';
import { boxCalculatorInputWidth, boxCalculatorNoteInputWidth } from '../calculator-layout/input-width';
import type { CalculatedBoxRow } from '../services';
import { showText } from './cell-fields';
import { createRow, type RowElements } from './row-elements';
import { columnHeadings, currentRows, sheet } from './sheet';
import { showTotal } from './total';

export const tableElement = (): HTMLTableElement | null => $<HTMLTableElement>('#boxCalculatorTable');
export const tableBody = (): HTMLElement | null => $('#boxCalculatorRows');

/**
 * An element belongs to a position and not to certain data: when the first of three rows is
 * deleted, the third element goes and the other two are written anew.
 */
const drawn: RowElements[] = [];

/** The text of a field that nobody is editing. */
export function shownText(text: string, decimalPlaces: number): string {
  // Text with an error stays as typed, so that the user can see and mend it; 1250,5 with two
  // places becomes 1.250,50.
  return boxCalculatorInputError(text) ? text : formatBoxCalculatorNumber(text, decimalPlaces);
}

/**
 * The first error in the order of the fields, or an empty string. It goes by the mode of the
 * sheet, so the row must have been calculated for that mode.
 */
export const errorOf = (row: CalculatedBoxRow): string =>
  fieldsOfMode(sheet.mode)
    .map((field) => boxCalculatorInputError(row[field]))
    .find(Boolean) ?? '';

function drawRows(count: number): void {
  while (drawn.length > count) drawn.pop()?.row.remove();
  while (drawn.length < count) {
    const elements = createRow();
    drawn.push(elements);
    tableBody()?.append(elements.row);
  }
}

function label(elements: RowElements, position: number): void {
  // The labels also name the position, but an element keeps its position for as long as it exists,
  // because rows are added and removed at the end only. The mode alone tells whether they are out
  // of date.
  if (elements.labelledFor === sheet.mode) return;
  elements.labelledFor = sheet.mode;
  const headings = columnHeadings(sheet.mode);
  elements.note.ariaLabel = `第 ${position} 行备注`;
  elements.fields.boxes.ariaLabel = `第 ${position} 行${headings.boxes}`;
  elements.fields.units.ariaLabel = `第 ${position} 行${headings.units}`;
  elements.fields.unitPrice.ariaLabel = `第 ${position} 行${headings['unit-price']}`;
  elements.remove.ariaLabel = `删除此行，第 ${position} 行`;
}

function showNote(note: HTMLInputElement, text: string): void {
  // A field without a width of its own has not been measured yet, and needs it even if its text
  // stays the same, as a blank note does.
  const isNew = !note.style.width;
  // Of a note in hand the last letters may not be chosen yet.
  const changed = note !== document.activeElement && showText(note, text);
  if (sheet.showsNotes[sheet.mode] && (isNew || changed)) boxCalculatorNoteInputWidth(note);
}

function showRow(elements: RowElements, row: CalculatedBoxRow, decimalPlaces: number): void {
  const hasInput = boxCalculatorRowHasInput(row);
  const isNegative = row.subtotal < 0;
  showNote(elements.note, row.product);
  for (const field of fieldsOfMode(sheet.mode)) {
    const input = elements.fields[field];
    const text = row[field];
    const error = boxCalculatorInputError(text);
    // The field in hand shows the plain text, 12345, and the others the formatted one, 12.345.
    // Formatting it during typing would put separators between the keystrokes.
    showText(input, input === document.activeElement ? text : shownText(text, decimalPlaces));
    // In a row with input a blank field counts as 0, and the placeholder says so.
    const placeholder = hasInput ? '0' : '';
    if (input.placeholder !== placeholder) input.placeholder = placeholder;
    // A negative subtotal marks the whole row. Otherwise a field is marked for its own sign: in -2
    // × -3 both are, though the result is 6. Text that gives no number counts as 0 here.
    input.classList.toggle('negative', isNegative || (parseBoxCalculatorNumber(text) ?? 0) < 0);
    // The message doubles as the memory of what was set last; an empty error makes the field valid
    // again.
    if (input.validationMessage !== error) {
      input.ariaInvalid = error ? 'true' : null;
      input.setCustomValidity(error);
    }
    boxCalculatorInputWidth(input, sheet.mode);
  }
  // A row without input shows no subtotal at all, not a zero.
  const subtotal = hasInput ? formatBoxCalculatorNumber(row.subtotal, decimalPlaces) : '';
  if (elements.subtotal.textContent !== subtotal) elements.subtotal.textContent = subtotal;
  elements.subtotal.classList.toggle('negative', isNegative);
}

function lock({ row, note, fields }: RowElements, isLocked: boolean): void {
  // The class remembers the state, so the fields are touched only when it changes.
  if (row.classList.contains('locked') === isLocked) return;
  row.classList.toggle('locked', isLocked);
  for (const input of [note, ...Object.values(fields)]) input.disabled = isLocked;
}

function showSummary(rows: readonly CalculatedBoxRow[], decimalPlaces: number): void {
  // One unreadable number anywhere replaces the total; a sum of the remaining rows is not shown.
  const error = rows.map(errorOf).find(Boolean);
  if (error) {
    showTotal('输入格式错误', error, false);
    return;
  }
  const total = rows.reduce((sum, { subtotal }) => sum + subtotal, 0);
  // Words and sign are both taken from the shown text, so they can't differ from the figures: 7
  // and -9 give -2, which is marked negative.
  const shown = formatBoxCalculatorNumber(total, decimalPlaces) || '0';
  showTotal(shown, shownAmountInWords(shown), shown.startsWith('-'));
}

/**
 * Null asks for a new measuring at the next sharing of widths. `refreshTable` alone keeps the
 * measures, so that a refresh does not measure again.
 */
let measures: TableMeasures | null = null;

/** In the desktop shell the columns share the width. */
export function syncBoxCalculatorColumnWidths(): void {
  const table = tableElement();
  const scroller = table?.closest<HTMLElement>('.box-calculator-table-scroll');
  if (!table || !scroller || !isWindowsFullCatalogMode()) return;
  measures ??= measureTable(table, scroller);
  shareColumnWidths(table, measures);
}

/** After anything but typing: another window, other columns, the fonts. */
export function measureColumnsAnew(): void {
  measures = null;
  syncBoxCalculatorColumnWidths();
}

function syncBoxCalculatorDecimalAlignment(): void {
  for (const field of fieldsOfMode(sheet.mode)) alignDecimals(drawn.map(({ fields }) => fields[field]));
  // When adding, a row is a single number and has no subtotal to align.
  if (sheet.mode !== 'add') alignDecimals(drawn.map(({ subtotal }) => subtotal));
  syncBoxCalculatorColumnWidths();
}

/** Whatever changes in one row can change how all of them show their numbers, and which of them is open. */
export function refreshTable(): void {
  const rows = calculateBoxCalculatorRows(currentRows(), sheet.mode);
  const decimalPlaces = decimalPlacesOf(rows);
  const openRow = boxCalculatorEditableRowIndex(rows);
  for (const [index, row] of rows.entries()) {
    const elements = drawn[index];
    if (!elements) continue;
    showRow(elements, row, decimalPlaces);
    // Rows behind the open one are locked while blank. One that holds something stays open even
    // behind a gap, so that it can still be edited or emptied.
    lock(elements, index > openRow && !boxCalculatorRowHasAnyValue(row));
    // The open row can lie behind the last one; then the last is marked.
    elements.row.classList.toggle('next', index === Math.min(openRow, rows.length - 1));
  }
  // Comes after the loop, because alignment compares the texts of all rows in a column.
  syncBoxCalculatorDecimalAlignment();
  showSummary(rows, decimalPlaces);
}

function showColumns(): void {
  const table = tableElement();
  if (!table) return;
  const headings = columnHeadings(sheet.mode);
  const shown = [
    ...boxCalculatorVisibleColumns(sheet.mode),
    ...(sheet.showsNotes[sheet.mode] ? ['note'] : []),
    'action',
  ];
  table.dataset.mode = sheet.mode;
  for (const cell of table.querySelectorAll<HTMLElement>('[data-column]')) {
    const column = cell.dataset.column ?? '';
    // `hidden` and `shown` being equal means the cell is in the wrong state, either hidden though
    // wanted or visible though not; flipping it mends both.
    if (cell.hidden === shown.includes(column)) cell.hidden = !cell.hidden;
    // A column without a heading, such as `action`, keeps the text it has.
    if (cell.matches('th') && headings[column]) cell.textContent = headings[column];
  }
}

function showChoices(): void {
  for (const button of document.querySelectorAll<HTMLElement>('#boxCalculator [data-calculator-mode]')) {
    const isChosen = button.dataset.calculatorMode === sheet.mode;
    button.classList.toggle('active', isChosen);
    button.ariaPressed = String(isChosen);
  }
  const notes = $('#toggleBoxCalculatorNotes');
  notes?.classList.toggle('active', sheet.showsNotes[sheet.mode]);
  if (notes) notes.ariaPressed = String(sheet.showsNotes[sheet.mode]);
}

/** After another mode, and after rows have come or gone. */
export function renderTable(): void {
  // The row elements come first: labels, hidden columns and numbers are all written into them.
  drawRows(currentRows().length);
  for (const [index, elements] of drawn.entries()) label(elements, index + 1);
  showColumns();
  showChoices();
  // Other columns need other measures. This has to happen before the refresh, which shares the
  // widths out at its end.
  measures = null;
  refreshTable();
}

/** The fields that can be typed into, row by row. */
export function openInputs(): HTMLInputElement[] {
  const fields = fieldsOfMode(sheet.mode);
  // In the order of the cells, the note first; the fields of locked rows drop out because they are
  // disabled.
  return drawn
    .flatMap((row) => [
      ...(sheet.showsNotes[sheet.mode] ? [row.note] : []),
      ...fields.map((field) => row.fields[field]),
    ])
    .filter((input) => !input.disabled);
}

export function rowOf(element: Element): number {
  const row = element.closest('tr');
  // Gives -1 for an element outside the drawn rows.
  return drawn.findIndex((elements) => elements.row === row);
}
