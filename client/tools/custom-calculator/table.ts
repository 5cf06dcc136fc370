/*
 * Keeps the table on the page in step with the shared sheet. The drawn rows stand in the same
 * order as sheet.rows, so one index means the same row in both. renderTable starts anew when the
 * columns change and hands over to renderRows, which adds or drops rows, labels them and ends in
 * refreshTable. That one reckons everything again and writes into the fields that are already
 * there, so typing needs nothing more and keeps its focus.
 */
import { $, setHtml } from '../../core/dom';
import { showText } from '../box-calculator/cell-fields';
import { showTotal } from '../box-calculator/total';
import { shownAmountInWords } from '../box-numbers/words';
import { alignDecimals } from '../calculator-layout/alignment';
import { boxCalculatorNoteInputWidth } from '../calculator-layout/input-width';
import { calculate, valueUsed } from '../custom-numbers/calculate';
import { namedOperation } from '../custom-numbers/operations';
import { shownNumber } from '../custom-numbers/texts';
import type { CustomCalculationItem, CustomCalculationResult, CustomCalculatorRow } from '../services';
import { baseName, headMarkup, type RowElements, rowMaker } from './row-elements';
import { sheet } from './sheet';

export const tableElement = (): HTMLTableElement | null => $<HTMLTableElement>('#customCalculatorTable');
export const tableBody = (): HTMLElement | null => $('#customCalculatorRows');

let drawn: RowElements[] = [];
/**
 * Has to change together with `drawn`: the fields of a row are matched to sheet.columns by index
 * alone.
 */
let makeRow = rowMaker([], false);

/** What the row reckons with, from left to right. */
export const textsOf = (row: CustomCalculatorRow): string[] => [
  row.base,
  ...sheet.columns.map((column) => valueUsed(sheet.rows, row, column)),
];

function showNote(note: HTMLInputElement, text: string): void {
  // Of a note in hand the last letters may not be chosen yet.
  if (note !== document.activeElement) showText(note, text);
  // Runs for the note in hand too, since its text changes with each key.
  boxCalculatorNoteInputWidth(note);
}

function showRow(
  { note, numbers, result }: RowElements,
  row: CustomCalculatorRow,
  item: CustomCalculationItem,
  decimalMode: boolean,
): void {
  if (note) showNote(note, row.note ?? '');
  for (const [index, text] of textsOf(row).entries()) {
    const input = numbers[index];
    // The field in hand shows the text as typed, all others the formatted number: "1234,5" turns
    // into "1.234,50" once the focus is elsewhere.
    if (input) showText(input, input === document.activeElement ? text : shownNumber(text, decimalMode));
  }
  if (result.textContent !== item.text) result.textContent = item.text;
  result.classList.toggle('negative', Boolean(item.error) || item.text.startsWith('-'));
}

function showSum({ total, error }: CustomCalculationResult): void {
  // With an error the total is a message and no number, so the error stands where the words would
  // be.
  showTotal(total, error || shownAmountInWords(total), total.startsWith('-'));
}

/** Whatever changes in one row can change how all of them show their numbers. */
export function refreshTable(): void {
  const result = calculate(sheet.rows, sheet.columns, sheet.decimals);
  for (const [index, row] of sheet.rows.entries()) {
    // A row that is in the sheet but not drawn yet is passed over until renderRows has run.
    const elements = drawn[index];
    const item = result.items[index];
    if (elements && item) showRow(elements, row, item, result.decimalMode);
  }
  // Up to and including columns.length, because numbers[0] is the base and the operands follow it.
  for (let column = 0; column <= sheet.columns.length; column += 1) {
    alignDecimals(drawn.flatMap(({ numbers }) => numbers[column] ?? []));
  }
  showSum(result);
  // The bars beside the table are drawn anew when it scrolls.
  tableElement()?.parentElement?.dispatchEvent(new Event('scroll'));
}

function labelRow({ note, numbers, remove }: RowElements, index: number): void {
  const position = index + 1;
  if (note) note.ariaLabel = `第 ${position} 行备注`;
  remove.ariaLabel = `删除此行，第 ${position} 行`;
  const [base, ...operands] = numbers;
  if (base) base.ariaLabel = `第 ${position} 行${baseName}`;
  for (const [column, { op, fixed }] of sheet.columns.entries()) {
    const input = operands[column];
    if (!input) continue;
    // A fixed column takes its value from the first row, so only that row's field can be edited.
    // When the first row goes, the next one moves up to index 0 and its field opens.
    const isReference = fixed && index > 0;
    input.ariaLabel = `第 ${position} 行${namedOperation(op).name}${isReference ? '，同第 1 行' : ''}`;
    input.readOnly = isReference;
    input.tabIndex = isReference ? -1 : 0;
  }
}

/** After rows have come or gone. */
export function renderRows(): void {
  // Rows leave at the end, whichever row left the sheet: if the second of three is deleted, the
  // third element goes and refreshTable writes the old third row's texts into the second.
  while (drawn.length > sheet.rows.length) drawn.pop()?.row.remove();
  while (drawn.length < sheet.rows.length) {
    const elements = makeRow();
    drawn.push(elements);
    tableBody()?.append(elements.row);
  }
  // All rows are labelled again, since a deletion shifts the positions after it and may make
  // another row the first.
  for (const [index, elements] of drawn.entries()) labelRow(elements, index);
  refreshTable();
}

/** After the columns have changed. */
export function renderTable(): void {
  const { columns, showsNotes } = sheet;
  // First: a field that goes while it is in hand is left, which refreshes the rows that are drawn.
  drawn = [];
  makeRow = rowMaker(columns, showsNotes);
  setHtml($('#customCalculatorHead'), headMarkup(columns, showsNotes));
  tableBody()?.replaceChildren();
  renderRows();
  const notes = $('#toggleBoxCalculatorNotes');
  notes?.classList.toggle('active', showsNotes);
  if (notes) notes.ariaPressed = String(showsNotes);
}

/** The fields that can be typed into, row by row. */
export function openInputs(): HTMLInputElement[] {
  // The note comes before the numbers, as Enter walks through the fields in this order; fields
  // that only repeat the first row are left out.
  return drawn.flatMap(({ note, numbers }) => [...(note ? [note] : []), ...numbers]).filter((input) => !input.readOnly);
}

export function rowOf(element: Element): number {
  const row = element.closest('tr');
  // Gives -1 for an element outside the drawn rows, so that sheet.rows[rowOf(element)] is
  // undefined and callers can stop there.
  return drawn.findIndex((elements) => elements.row === row);
}
