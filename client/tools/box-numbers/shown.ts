import { quantity } from '../../ui/numbers/amounts';
import { parseBoxCalculatorNumber } from './typed';

/** "12.345,5"; with decimal places given, always two: "12.345,50". Empty for what is no number. */
export function formatBoxCalculatorNumber(value: unknown, decimalPlaces = 0): string {
  const number = typeof value === 'number' ? value : parseBoxCalculatorNumber(value);
  if (number === null || !Number.isFinite(number)) return '';
  return quantity(number, { atLeast: decimalPlaces === 0 ? 0 : 2, atMost: 2 });
}

/** "5,0" has a decimal although it is a whole number. */
function hasDecimals(text: string): boolean {
  const number = parseBoxCalculatorNumber(text);
  const [, decimals = ''] = text.split(text.includes(',') ? ',' : '.');
  return number !== null && (!Number.isInteger(number) || /\d/.test(decimals));
}

/** One number with decimals gives them to the whole table, so that its commas stand one under another. */
export function tableDecimalPlaces(texts: Iterable<string>): number {
  for (const text of texts) if (hasDecimals(text)) return 2;
  return 0;
}
