import { groupThousands } from '../../ui/numbers/amounts';
import { groupedByPointsWithComma } from '../../ui/numbers/argentine-numbers';
import { bareNumber } from '../../ui/numbers/plain-signs';
import type { ExactFraction } from '../services';
import { customCalculatorFraction, roundCustomCalculatorFraction } from './fraction';

/** What is typed, and what is shown. */

const number = /^(-?)(?:(\d+)[.,]?(\d*)|[.,](\d+))$/;
const numberBeingTyped = /^-?\d*[.,]?\d*$/;
const surplusDigits = /(\d{10})\d+/;
const mostDecimals = 2;

/** "12,5" and "12.5"; null when nothing was typed. */
export function parseCustomCalculatorNumber(text: string | undefined): ExactFraction | null {
  if (!text) return null;
  const [, sign, whole = '', decimals = '', decimalsAlone = ''] = number.exec(text) ?? [];
  if (sign === undefined) throw new Error('输入格式错误');
  const fraction = decimals + decimalsAlone;
  return customCalculatorFraction(BigInt(`${sign}${whole}${fraction}`), 10n ** BigInt(fraction.length));
}

/** "1.234,50"; without decimals "1.234". */
export function formatCustomCalculatorFraction(value: ExactFraction, decimalMode: boolean): string {
  const { n, d } = roundCustomCalculatorFraction(value, decimalMode ? 2 : 0);
  const digits = String((n < 0n ? -n : n) * (decimalMode ? 100n / d : 1n));
  const sign = n < 0n ? '-' : '';
  if (!decimalMode) return sign + groupThousands(digits);
  const cents = digits.padStart(3, '0');
  return `${sign}${groupThousands(cents.slice(0, -2))},${cents.slice(-2)}`;
}

/** The text of a field being typed, with a comma; the fallback for what can't become a number. */
export function normalizeInput(value: string, fallback = ''): string {
  const typed = bareNumber(value);
  const text = groupedByPointsWithComma.test(typed) ? typed.replaceAll('.', '') : typed;
  if (!numberBeingTyped.test(text)) return fallback;
  const [whole = '', decimals] = text.replace('.', ',').split(',');
  const kept = whole.replace(surplusDigits, '$1');
  return decimals === undefined ? kept : `${kept},${decimals.slice(0, mostDecimals)}`;
}

/** A typed text as a field shows it that nobody is editing. */
export function shownNumber(text: string, decimalMode: boolean): string {
  try {
    const value = parseCustomCalculatorNumber(text);
    return value ? formatCustomCalculatorFraction(value, decimalMode) : '';
  } catch {
    // No number yet, such as a minus alone: it stays as typed, and the row's result says what is wrong.
    return text;
  }
}
