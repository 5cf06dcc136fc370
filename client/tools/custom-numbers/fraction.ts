/*
 * Reckons with exact fractions of big integers. Every operation ends in customCalculatorFraction,
 * which brings the result to lowest terms with the sign in the numerator, so a whole number has
 * the denominator 1. Rounding is a step of its own that callers take at the end.
 */
import { over, plus, times, unitsOf } from '../../core/prices/decimals';
import type { CustomCalculatorOperation, ExactFraction } from '../services';

/** Nothing is rounded on the way: 10 ÷ 3 × 3 is 10. */

function greatestCommonDivisor(a: bigint, b: bigint): bigint {
  let [greater, smaller] = [a, b];
  // 10 and 4 become 4 and 2, then 2 and 0, which gives 2. With a numerator of 0 the denominator
  // itself comes out, so zero is 0/1.
  while (smaller) [greater, smaller] = [smaller, greater % smaller];
  return greater;
}

const absolute = (value: bigint): bigint => (value < 0n ? -value : value);

export function customCalculatorFraction(numerator: bigint, denominator = 1n): ExactFraction {
  if (denominator === 0n) throw new Error('不能除以 0');
  const divisor = greatestCommonDivisor(absolute(numerator), absolute(denominator));
  // Turns both signs when the denominator is negative: 6/-4 is divided by -2 and becomes -3/2.
  const signed = denominator < 0n ? -divisor : divisor;
  return { n: numerator / signed, d: denominator / signed };
}

const operations: Readonly<Record<CustomCalculatorOperation, typeof plus>> = {
  add: plus,
  subtract: (a, b) => plus(a, { n: -b.n, d: b.d }),
  multiply: times,
  divide: over,
};

export function applyCustomCalculatorOperation(
  a: ExactFraction,
  b: ExactFraction,
  op: CustomCalculatorOperation,
): ExactFraction {
  // Own keys only, or a name such as "toString" would be found on the prototype.
  if (!Object.hasOwn(operations, op)) throw new Error('没有这种运算');
  const { n, d } = operations[op](a, b);
  return customCalculatorFraction(n, d);
}

const mostPlaces = 10;

export const isRounding = (decimals: number): boolean => Number.isInteger(decimals) && Math.abs(decimals) <= mostPlaces;

/** To 2 for cents, 0 for whole numbers, -2 for hundreds; halves go away from zero. */
export function roundCustomCalculatorFraction(fraction: ExactFraction, decimals: number | null): ExactFraction {
  if (decimals === null) return fraction;
  if (!isRounding(decimals)) throw new Error('取整位数只能是 -10 到 10 的整数');
  const power = 10n ** BigInt(Math.abs(decimals));
  // 151 to hundreds is 2 units, times 100 is 200; 10/3 to two decimals is 333 units, over 100 is
  // 3,33.
  const units = unitsOf(fraction, decimals);
  return decimals < 0 ? customCalculatorFraction(units * power) : customCalculatorFraction(units, power);
}
