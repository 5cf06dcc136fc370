import { groupedByPointsWithComma } from '../../ui/numbers/argentine-numbers';
import { plainSigns } from '../../ui/numbers/plain-signs';
import { writeKeyedMark } from './keyed-mark';

const oneMark = /^-?(?:\d+[.,]?\d*|[.,]\d+)$/;
/** "1.234.567" */
export const groupedWithoutMark = /^[+-]?\d{1,3}(?:\.\d{3}){2,}$/;

const textOf = (value: unknown): string => String(value ?? '').trim();

/**
 * "1.234,5" and "12.5" as numbers; null when blank or malformed. A single mark is always the decimal one, because users
 * type either: 1.234 is a little more than one.
 */
export function parseBoxCalculatorNumber(value: unknown): number | null {
  const text = plainSigns(textOf(value)).replace(/[^\d.,-]/g, '');
  const plain = groupedByPointsWithComma.test(text) ? text.replaceAll('.', '') : oneMark.test(text) ? text : null;
  const number = plain === null ? Number.NaN : Number(plain.replace(',', '.'));
  return Number.isFinite(number) ? number : null;
}

/** What to tell about a text that is no number; empty when there is nothing to tell. */
export function boxCalculatorInputError(value: unknown): string {
  const isWrong = textOf(value) !== '' && parseBoxCalculatorNumber(value) === null;
  return isWrong ? '小数分隔符只能有一个，请检查输入' : '';
}

function decimalMarkAt(text: string): number {
  const comma = text.lastIndexOf(',');
  const point = text.lastIndexOf('.');
  if (comma >= 0) return Math.max(comma, point);
  return groupedWithoutMark.test(text) ? -1 : point;
}

/** Leaves out the digits before the decimal mark that are too many. */
export function limitBoxCalculatorIntegerDigits(value: string, maxDigits = 10): string {
  const mark = decimalMarkAt(value);
  const end = mark < 0 ? value.length : mark;
  let digits = 0;
  const kept = value.slice(0, end).replace(/\d/g, (digit) => {
    digits += 1;
    return digits > maxDigits ? '' : digit;
  });
  return kept + value.slice(end);
}

/** Keypads have a point where the Argentine comma belongs. */
export function normalizeBoxCalculatorKeyedDecimal(input: HTMLInputElement, event: Event): void {
  writeKeyedMark(input, event, ',');
}
