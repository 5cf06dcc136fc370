import { quantity } from './amounts';
import { bareNumber } from './plain-signs';

const groupedByPoints = /^-?[1-9]\d{0,2}(?:\.\d{3})+$/;
/** "1.234.567,5" */
export const groupedByPointsWithComma = /^-?\d{1,3}(?:\.\d{3})+,\d*$/;
const groupedByCommasWithPoint = /^-?\d{1,3}(?:,\d{3})+\.\d*$/;
const oneComma = /^-?\d*,\d*$/;
const plainNumber = /^-?(?:\d+\.?\d*|\.\d+)$/;

/** The same number with a point as the decimal mark and no grouping; null when the marks contradict each other. */
function withoutGrouping(text: string): string | null {
  const comma = text.lastIndexOf(',');
  const point = text.lastIndexOf('.');
  if (comma >= 0 && point >= 0) {
    if (comma > point) {
      return groupedByPointsWithComma.test(text) ? text.replaceAll('.', '').replace(',', '.') : null;
    }
    return groupedByCommasWithPoint.test(text) ? text.replaceAll(',', '') : null;
  }
  if (comma >= 0) return oneComma.test(text) ? text.replace(',', '.') : null;
  return groupedByPoints.test(text) ? text.replaceAll('.', '') : text;
}

/** What a person typed or pasted, in either convention, as a plain decimal text: "1234.5"; null when it is no number. */
export function plainDecimal(typed: string): string | null {
  const text = bareNumber(typed);
  const plain = /^-?[\d.,]+$/.test(text) ? withoutGrouping(text) : null;
  return plain !== null && plainNumber.test(plain) ? plain : null;
}

/** Reads "1.234,5" and "1,234.5", also "$ 1.234,50" and "１.２３４，５". */
export function parseNumber(value: unknown): number | null {
  const plain = typeof value === 'number' ? value : plainDecimal(String(value ?? ''));
  const number = plain === null ? null : Number(plain);
  return Number.isFinite(number) ? number : null;
}

/** "1.234,50"; whole numbers without decimals. Empty for what is no number. */
export function formatNumber(value: unknown): string {
  const number = parseNumber(value);
  if (number === null) return '';
  return quantity(number, Number.isInteger(number) ? {} : { atLeast: 2, atMost: 12 });
}

/** The form for a field that is being edited: as `formatNumber`, without grouping points. */
export function editingNumber(value: unknown): string {
  return formatNumber(value).replaceAll('.', '');
}

/** Moves the decimal point on the shortest decimal text, where 1.005 is exactly that. */
function shiftPoint(value: number, places: number): number {
  const [mantissa, exponent = '0'] = String(value).split('e');
  return Number(`${mantissa}e${Number(exponent) + places}`);
}

/** Without the noise of binary fractions, which would make 115 a little less and round it down. */
export function exactAmount(amount: number): number {
  return Number(amount.toPrecision(14));
}

/** Two decimals, halves up: 1.005 gives 1.01. What is no finite number comes back as it is. */
export function round2(value: number): number;
export function round2(value: unknown): unknown;
export function round2(value: unknown): unknown {
  if (typeof value !== 'number' || !Number.isFinite(value)) return value;
  return shiftPoint(Math.round(shiftPoint(value, 2)), -2);
}
