/*
 * Takes what is typed in the table's fields into the shared sheet and moves the focus onwards.
 * Each input event finds its row and column, has its text normalized, writes the same text to
 * field and row, and then refreshes the whole table, as one value can change every row. A line
 * break goes on to the next field and may add a row. The listeners sit on the table body, so rows
 * drawn later need none of their own.
 */
import { type Typing, typeOn } from '../../ui/numbers/typed-keys';
import { bindCells, isComposing, isLineBreak, keepCaret, noteWithin } from '../box-calculator/cell-fields';
import { nextBoxCalculatorInput } from '../box-numbers/rows';
import { normalizeBoxCalculatorKeyedDecimal } from '../box-numbers/typed';
import { keepInView } from '../calculator-layout/keyboard';
import { normalizeInput } from '../custom-numbers/texts';
import type { CustomCalculatorRow } from '../services';
import { baseColumn, noteColumn } from './row-elements';
import { addRow, rowHasAnyValue, sheet } from './sheet';
import { openInputs, refreshTable, renderRows, rowOf } from './table';

const columnOf = (input: HTMLInputElement): string => input.closest('td')?.dataset.column ?? '';

/**
 * The run of keys typed so far at the end of a field; the entry goes when the field itself is
 * gone.
 */
const typings = new WeakMap<HTMLInputElement, Typing>();
/**
 * More than stays in the field: normalizeInput cuts the shown text to two decimals afterwards.
 */
const mostDecimals = 12;

/** A second mark shows that the first one stands between the thousands: "1.460,50" isn't 1,46. Null but for such keys. */
function typeAtEnd(input: HTMLInputElement, event: Event, before: string): string | null {
  const typing = typings.get(input);
  // Taken out first and put back only for a key that continues the run, so a deletion, a paste or
  // a key in the middle ends it.
  typings.delete(input);
  const key = event instanceof InputEvent && event.inputType === 'insertText' ? event.data : null;
  // With "12" before and the key 3, only "123" counts as typed at the end; "312" is left to
  // readTyped.
  if (!key || !/^[\d.,]$/.test(key) || input.value !== before + key) return null;
  const { keys, shown } = typeOn(typing, before, key, [mostDecimals]);
  const text = normalizeInput(shown, before);
  typings.set(input, { keys, shown: text });
  return text;
}

function readTyped(input: HTMLInputElement, event: Event, before: string): string {
  // Works on the field itself, so the value may be read only after it.
  normalizeBoxCalculatorKeyedDecimal(input, event);
  return normalizeInput(input.value, before);
}

/** A key that can't belong to a number changes nothing. */
function takeNumber(input: HTMLInputElement, event: Event, row: CustomCalculatorRow, column: string): void {
  // The field has already changed when the event arrives; the text from before is still in the
  // sheet.
  const before = column === baseColumn ? row.base : (row.values[column] ?? '');
  const text = typeAtEnd(input, event, before) ?? readTyped(input, event, before);
  // Field and row must hold the same text, or typeAtEnd would not recognize the next key as
  // following on.
  keepCaret(input, text);
  if (column === baseColumn) row.base = text;
  else row.values[column] = text;
}

function typed(event: Event): void {
  const { target } = event;
  // While letters are being composed nothing is taken over; compositionend brings the finished
  // text here.
  if (!(target instanceof HTMLInputElement) || target.readOnly || isComposing(event)) return;
  const row = sheet.rows[rowOf(target)];
  const column = columnOf(target);
  if (!row) return;
  if (column === noteColumn) {
    keepCaret(target, noteWithin(target.value));
    row.note = target.value;
  } else takeNumber(target, event, row, column);
  refreshTable();
  // Comes after the value is stored, because nextInput asks whether this row has any value.
  if (isLineBreak(event)) moveOn(target);
}

/** After the last field comes a new row, unless this one is still blank. */
function nextInput(current: HTMLInputElement): HTMLInputElement | null {
  const inputs = openInputs();
  const next = nextBoxCalculatorInput(inputs, current);
  const row = sheet.rows[rowOf(current)];
  if (next || current !== inputs.at(-1) || !row || !rowHasAnyValue(row)) return next;
  addRow();
  renderRows();
  // The fields are asked for again, as the earlier list doesn't have those of the new row, which
  // is taken to be the sheet's last.
  return openInputs().find((input) => rowOf(input) === sheet.rows.length - 1) ?? null;
}

function moveOn(current: HTMLInputElement): void {
  if (document.activeElement !== current || current.readOnly) return;
  const next = nextInput(current);
  // The browser's own scrolling is held back; the focus leads to `entered`, which calls
  // keepInView.
  next?.focus({ preventScroll: true });
}

/** From "12.345" to what was typed. */
function entered({ target }: FocusEvent): void {
  if (!(target instanceof HTMLInputElement)) return;
  refreshTable();
  if (!target.readOnly) keepInView(target);
}

export function bindTyping(body: HTMLElement): void {
  body.addEventListener('input', typed);
  body.addEventListener('compositionend', typed);
  body.addEventListener('focusin', entered);
  // By now the field is no longer the active element, so the refresh gives it the formatted
  // number.
  body.addEventListener('focusout', refreshTable);
  bindCells(body, moveOn);
}
