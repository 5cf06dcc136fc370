/*
 * Carries what is typed in the table's inputs over to the rows behind them, and moves the focus on
 * from field to field. Listeners on the body serve the inputs inside it, also those rendered
 * later. An input event shortens the text, stores it in its row and then refreshes the table; a
 * line break afterwards leads to the next field. Leaving a field tidies a note and refreshes once
 * more.
 */
import {
  boxCalculatorRowHasAnyValue,
  type NumericField,
  nextBoxCalculatorInput,
  numericFields,
} from '../box-numbers/rows';
import { limitBoxCalculatorIntegerDigits, normalizeBoxCalculatorKeyedDecimal } from '../box-numbers/typed';
import { boxCalculatorNoteInputWidth } from '../calculator-layout/input-width';
import { keepInView } from '../calculator-layout/keyboard';
import type { BoxCalculatorRow } from '../services';
import { bindCells, isComposing, isLineBreak, keepCaret, noteWithin } from './cell-fields';
import { blankRow, currentRows } from './sheet';
import { openInputs, refreshTable, renderTable, rowOf, syncBoxCalculatorColumnWidths } from './table';

function numericFieldOf({ dataset }: HTMLInputElement): NumericField | null {
  // Null for the note, whose field name isn't among the numeric ones.
  return numericFields.find((field) => field === dataset.field) ?? null;
}

function takeNote(input: HTMLInputElement, row: BoxCalculatorRow): void {
  keepCaret(input, noteWithin(input.value));
  row.product = input.value;
  boxCalculatorNoteInputWidth(input);
  syncBoxCalculatorColumnWidths();
}

function take(input: HTMLInputElement, event: Event): void {
  const row = currentRows()[rowOf(input)];
  const field = numericFieldOf(input);
  if (!row) return;
  if (field) {
    // The mark comes first: it is looked for just before the caret, and the digit limit counts up
    // to it.
    normalizeBoxCalculatorKeyedDecimal(input, event);
    keepCaret(input, limitBoxCalculatorIntegerDigits(input.value));
    row[field] = input.value;
  } else takeNote(input, row);
  refreshTable();
}

/** Letters being composed aren't chosen yet; the end of it is the last that is heard of them. */
function typed(event: Event): void {
  const { target } = event;
  if (!(target instanceof HTMLInputElement) || isComposing(event)) return;
  take(target, event);
  // The row has to be filled by now, because a new one is added only after a row that isn't blank.
  if (isLineBreak(event)) moveToNextBoxCalculatorInput(target);
}

/** After the last field comes a new row, unless this one is still blank. */
function nextInput(current: HTMLInputElement): HTMLInputElement | null {
  const inputs = openInputs();
  const next = nextBoxCalculatorInput(inputs, current);
  const row = currentRows()[rowOf(current)];
  if (next || current !== inputs.at(-1) || !row || !boxCalculatorRowHasAnyValue(row)) return next;
  currentRows().push(blankRow());
  renderTable();
  // Looked up again after rendering, as the earlier list can't hold the new row's inputs. The
  // first one of the last row is taken.
  return openInputs().find((input) => rowOf(input) === currentRows().length - 1) ?? null;
}

function moveToNextBoxCalculatorInput(current: HTMLInputElement): void {
  // A field that no longer has the focus must not pull it elsewhere.
  if (document.activeElement !== current) return;
  const next = nextInput(current);
  next?.focus({ preventScroll: true });
  if (next && document.activeElement === next) keepInView(next);
}

/** From "12.345" to what was typed. */
function entered({ target }: FocusEvent): void {
  if (target instanceof HTMLInputElement && numericFieldOf(target)) refreshTable();
}

function left({ target }: FocusEvent): void {
  if (!(target instanceof HTMLInputElement)) return;
  const row = currentRows()[rowOf(target)];
  if (row && !numericFieldOf(target)) {
    // Only on leaving: trimming at each key would swallow the space between two words as it is
    // typed. "  a   b " becomes "a b".
    row.product = noteWithin(target.value).replace(/\s+/g, ' ').trim();
    target.value = row.product;
    boxCalculatorNoteInputWidth(target);
  }
  refreshTable();
}

export function bindTyping(body: HTMLElement): void {
  body.addEventListener('input', typed);
  body.addEventListener('compositionend', typed);
  // Unlike focus and blur, focusin and focusout bubble up to the body.
  body.addEventListener('focusin', entered);
  body.addEventListener('focusout', left);
  bindCells(body, moveToNextBoxCalculatorInput);
}
