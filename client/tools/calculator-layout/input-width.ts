/*
 * Widens the fields of the calculator's table, and the cells around them, to fit what is typed.
 * Notes are measured in pixels in their own font where that is possible, and numbers are counted
 * in digits. Both widths are also left in custom properties on the field.
 */
import { setStyle } from './alignment';
import { boxCalculatorInputWidthCh, boxCalculatorNoteWidthCh, defaultInputWidthCh } from './metrics';
import { textMeasure } from './text-width';

const leastNoteWidth = 100;
const besidesText = 8;
const besidesInput = 12;

function noteWidth(input: HTMLInputElement): string {
  const measure = textMeasure(getComputedStyle(input));
  if (!measure) return `${boxCalculatorNoteWidthCh(input.value)}ch`;
  // There is room for ten digits even in an empty note. If they measure 70 and the text 90, the
  // sum is 98, and the least width makes it 100.
  const widest = Math.max(measure('0000000000'), measure(input.value)) + besidesText;
  return `${Math.ceil(Math.max(leastNoteWidth, widest))}px`;
}

/** A note is always shown whole. */
export function boxCalculatorNoteInputWidth(input: HTMLInputElement): void {
  const width = noteWidth(input);
  setStyle(input, 'width', width);
  setStyle(input, '--box-note-input-width', width);
  const cell = input.closest('td');
  if (!cell) return;
  setStyle(cell, 'width', width);
  setStyle(cell, 'min-width', width);
}

/** A long number widens its cell. */
export function boxCalculatorInputWidth(input: HTMLInputElement, mode: string): void {
  const width = boxCalculatorInputWidthCh(input.value, mode);
  setStyle(input, '--box-input-width', `${width}ch`);
  const cell = input.closest('td');
  if (!cell) return;
  const isExpanded = input.value.trim() !== '' && width > defaultInputWidthCh(mode);
  if (cell.dataset.boxAutoExpanded !== String(isExpanded)) cell.dataset.boxAutoExpanded = String(isExpanded);
  // An empty value takes the property away, so the cell can become narrow again when the number
  // gets shorter.
  setStyle(cell, 'min-width', isExpanded ? `calc(${width}ch + ${besidesInput}px)` : '');
}
