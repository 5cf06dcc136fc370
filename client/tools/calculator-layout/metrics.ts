import { formatBoxCalculatorNumber } from '../box-numbers/shown';
import type { DecimalAlignmentMetrics } from '../services';

/** Characters that are as wide as two digits. */
const wide = /[\u1100-\u115f\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe10-\ufe6f\uff00-\uff60\uffe0-\uffe6]/;

export function boxCalculatorNoteWidthCh(note: string): number {
  let width = 2;
  for (const character of note) width += wide.test(character) ? 2 : 1;
  return Math.max(10, width);
}

export const defaultInputWidthCh = (mode: string): number => (mode === 'box' ? 4.2 : 7);

export function boxCalculatorInputWidthCh(text: string, mode: string): number {
  return Math.max(defaultInputWidthCh(mode), text.length + 1);
}

interface DecimalParts {
  integerLength: number;
  fractionLength: number;
  hasMark: boolean;
}

function split(text: string, mark: number): DecimalParts {
  const hasMark = mark >= 0;
  const integerLength = hasMark ? mark : text.length;
  return { integerLength, fractionLength: hasMark ? text.length - mark - 1 : 0, hasMark };
}

function storedParts(value: unknown): DecimalParts {
  const text = formatBoxCalculatorNumber(value);
  const parts = split(text, text.indexOf(','));
  return { ...parts, hasMark: false };
}

/** Points part the thousands, but for a field in hand, where one may be the decimal mark. */
function shownParts(value: unknown, isEdited: boolean): DecimalParts {
  const text = String(value ?? '');
  const comma = text.lastIndexOf(',');
  return split(text, comma < 0 && isEdited ? text.lastIndexOf('.') : comma);
}

/** How far each number of a column must be moved for the commas to stand one under another, in widths of a digit. */
export function boxCalculatorDecimalAlignmentMetrics(
  values: readonly unknown[],
  displayed = false,
  editing: readonly boolean[] = [],
): DecimalAlignmentMetrics {
  const parts = values.map((value, index) =>
    displayed ? shownParts(value, editing[index] ?? false) : storedParts(value),
  );
  const maxIntegerLength = Math.max(0, ...parts.map(({ integerLength }) => integerLength));
  const maxFractionLength = Math.max(0, ...parts.map(({ fractionLength }) => fractionLength));
  const hasDecimals = maxFractionLength > 0 || parts.some(({ hasMark }) => hasMark);
  const items = parts.map(({ integerLength, fractionLength, hasMark }) => ({
    integerLength,
    fractionLength,
    leftPad: maxIntegerLength - integerLength,
    // A number without a comma keeps the room for one.
    rightPad: maxFractionLength - fractionLength + (displayed && hasDecimals && !hasMark ? 1 : 0),
  }));
  const widthCh = maxIntegerLength + (hasDecimals ? 1 + maxFractionLength : 0) + 2;
  return { maxIntegerLength, maxFractionLength, widthCh, items };
}

const clearAbove = 16;
const clearBelow = 36;

/** How far to scroll for the element to stand clear of the keyboard: down is positive. */
export function boxCalculatorKeyboardScrollDelta(
  { top, bottom }: Pick<DOMRect, 'top' | 'bottom'>,
  viewport: Partial<Pick<VisualViewport, 'height' | 'offsetTop'>> | null,
  innerHeight: number,
): number {
  const viewportTop = Math.max(0, viewport?.offsetTop ?? 0);
  const visibleTop = viewportTop + clearAbove;
  const visibleBottom = viewportTop + (viewport?.height || innerHeight) - clearBelow;
  if (bottom > visibleBottom) return Math.ceil(bottom - visibleBottom);
  return top < visibleTop ? Math.floor(top - visibleTop) : 0;
}
