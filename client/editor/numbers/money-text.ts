import { quantity } from '../../ui/numbers/amounts';

/** Money as people type it on the shop's computer, and as they read it. */

// No thousands begin with a zero: "0.375" and "0,375" are less than one.
const groupedByPoints = /^-?[1-9]\d{0,2}(?:\.\d{3})+$/;
const commaDecimals = /^(?:[^,]*,\d{0,2}|-?0,\d*)$/;

/** The text with a point as its decimal mark and nothing between the thousands. */
function withoutGrouping(text: string): string {
  const comma = text.lastIndexOf(',');
  const point = text.lastIndexOf('.');
  if (comma >= 0 && (comma < point || (point < 0 && !commaDecimals.test(text)))) return text.replaceAll(',', '');
  if (comma >= 0) return text.replaceAll('.', '').replace(',', '.');
  return groupedByPoints.test(text) ? text.replaceAll('.', '') : text;
}

/** Reads "1.234,56", "1,234.56" and "$ 1.234"; null when it is no number. */
export function parseMoneyText(typed: string): number | null {
  // A mark whose key was pressed twice is still one: "12,,50" isn't a thousand.
  const text = typed.replace(/[^\d,.-]/g, '').replace(/([,.])\1+/g, '$1');
  const number = text ? Number(withoutGrouping(text)) : Number.NaN;
  return Number.isFinite(number) ? number : null;
}

/** "1.234,5"; two decimals at most. */
export function formatMoneyNumber(number: number): string {
  return quantity(number, { atMost: 2 });
}
