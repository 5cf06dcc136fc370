import { type Decimal, decimalParts, over, times, unitsOf } from '../../core/prices/decimals';
import { groupThousands } from '../../ui/numbers/amounts';
import { bareNumber } from '../../ui/numbers/plain-signs';
import type { DollarConversion, DollarPrices, UsdPurchaseCore } from '../services';

/**
 * Dollars and pesos as exact fractions: what is typed with three decimals gives the same pesos on every device, and
 * after it was saved and read back. What is missing or unreadable is null, and so is everything reckoned from it.
 */

type Exact = Decimal;

/** A first group of zeros groups nothing: 0.750 is three quarters. */
const groupedWhole = /^(?!0+\.)\d{1,3}(?:\.\d{3})+$/;
const withComma = /^(?!0+\.)\d+(?:\.\d{3})*,\d{0,12}$/;
const plain = /^\d+(?:\.\d{0,12})?$/;

/** A decimal as it is stored: "12.50". */
export function stored(value: unknown): Exact | null {
  return /\s/.test(String(value ?? '')) ? null : decimalParts(value);
}

/** The same number with a point as its decimal mark; null when it is none. */
function plainText(typed: string): string | null {
  if (typed.includes(',')) return withComma.test(typed) ? typed.replaceAll('.', '').replace(',', '.') : null;
  return groupedWhole.test(typed) ? typed.replaceAll('.', '') : typed;
}

/** What a person typed: "1.500,25", and "12.5" too. */
export function input(typed: unknown): Exact | null {
  const text = plainText(bareNumber(String(typed ?? '')));
  return text !== null && plain.test(text) ? stored(text.replace(/\.$/, '')) : null;
}

export function multiply(one: Exact | null, other: Exact | null): Exact | null {
  return one && other && times(one, other);
}

export function divide(dividend: Exact | null, divisor: Exact | null): Exact | null {
  return dividend && divisor && divisor.n > 0n ? over(dividend, divisor) : null;
}

export function equal(one: Exact | null, other: Exact | null): boolean {
  return one !== null && other !== null && one.n * other.d === other.n * one.d;
}

/** Rounded half up; without zeros at the end. */
export function decimal(value: Exact | null, decimals = 12): string | null {
  if (!value) return null;
  const digits = String(unitsOf(value, decimals)).padStart(decimals + 1, '0');
  if (decimals === 0) return digits;
  return `${digits.slice(0, -decimals)}.${digits.slice(-decimals)}`.replace(/\.?0+$/, '');
}

export function format(value: Exact | null, decimals = 12, isGrouped = true): string {
  const [whole = '', fraction] = decimal(value, decimals)?.split('.') ?? [];
  return (isGrouped ? groupThousands(whole) : whole) + (fraction ? `,${fraction}` : '');
}

/** What a piece costs in dollars, and it and its carton in pesos. Nothing is rounded yet. */
export function convert({ cost, carton, quantity, rate, source }: DollarPrices): DollarConversion {
  const unit = source === 'carton' ? divide(carton, quantity) : cost;
  return { unit, cartonARS: multiply(carton, rate), costARS: multiply(unit, rate) };
}

function decimalsTyped(text: string): number {
  const typed = text.trim();
  if (groupedWhole.test(typed)) return 0;
  const mark = typed.lastIndexOf(typed.includes(',') ? ',' : '.');
  return mark < 0 ? 0 : typed.length - mark - 1;
}

export const ratePrecisionAllowed = (text: string): boolean => decimalsTyped(text) <= 2;
/** Dollars are written with a tenth of a cent. */
export const dollarPrecisionAllowed = (text: string): boolean => decimalsTyped(text) <= 3;

export const arithmetic: UsdPurchaseCore = {
  stored,
  input,
  multiply,
  divide,
  equal,
  decimal,
  format,
  convert,
  ratePrecisionAllowed,
};
