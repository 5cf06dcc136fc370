import { quantity } from '../../ui/numbers/amounts';
import { parseNumber } from '../../ui/numbers/argentine-numbers';
import { bareNumber } from '../../ui/numbers/plain-signs';

/** Money as people type it on the shop's computer, and as they read it. */

/** A price has two decimals at most: more digits behind a comma are thousands. "0,375" of a kilo is less than one. */
const groupedByCommas = /^-?(?!0,)\d+(?:,\d{3,})+$/;

/** Reads "1.234,56", "1,234.56" and "$ 1.234"; null when it is no number. */
export function parseMoneyText(typed: string): number | null {
  // A mark whose key was pressed twice is still one: "12,,50" isn't a thousand.
  const text = bareNumber(typed).replace(/([,.])\1+/g, '$1');
  return parseNumber(groupedByCommas.test(text) ? text.replaceAll(',', '') : text);
}

/** "1.234,5"; two decimals at most. */
export function formatMoneyNumber(number: number): string {
  return quantity(number, { atMost: 2 });
}
