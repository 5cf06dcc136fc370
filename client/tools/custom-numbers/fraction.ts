import type { CustomCalculatorOperation, ExactFraction } from '../services';

/** Nothing is rounded on the way: 10 ÷ 3 × 3 is 10. */

function greatestCommonDivisor(a: bigint, b: bigint): bigint {
  let [greater, smaller] = [a, b];
  while (smaller) [greater, smaller] = [smaller, greater % smaller];
  return greater;
}

const absolute = (value: bigint): bigint => (value < 0n ? -value : value);

export function customCalculatorFraction(numerator: bigint, denominator = 1n): ExactFraction {
  if (denominator === 0n) throw new Error('不能除以 0');
  const divisor = greatestCommonDivisor(absolute(numerator), absolute(denominator));
  const signed = denominator < 0n ? -divisor : divisor;
  return { n: numerator / signed, d: denominator / signed };
}

export function applyCustomCalculatorOperation(
  a: ExactFraction,
  b: ExactFraction,
  op: CustomCalculatorOperation,
): ExactFraction {
  switch (op) {
    case 'add':
      return customCalculatorFraction(a.n * b.d + b.n * a.d, a.d * b.d);
    case 'subtract':
      return customCalculatorFraction(a.n * b.d - b.n * a.d, a.d * b.d);
    case 'multiply':
      return customCalculatorFraction(a.n * b.n, a.d * b.d);
    case 'divide':
      return customCalculatorFraction(a.n * b.d, a.d * b.n);
    default:
      throw new Error('没有这种运算');
  }
}

const mostPlaces = 10;

export const isRounding = (decimals: number): boolean => Number.isInteger(decimals) && Math.abs(decimals) <= mostPlaces;

/** To 2 for cents, 0 for whole numbers, -2 for hundreds; halves go away from zero. */
export function roundCustomCalculatorFraction(fraction: ExactFraction, decimals: number | null): ExactFraction {
  if (decimals === null) return fraction;
  if (!isRounding(decimals)) throw new Error('取整位数只能是 -10 到 10 的整数');
  const power = 10n ** BigInt(Math.abs(decimals));
  const [up, down] = decimals < 0 ? [1n, power] : [power, 1n];
  const numerator = absolute(fraction.n) * up;
  const denominator = fraction.d * down;
  const quotient = (2n * numerator + denominator) / (2n * denominator);
  return customCalculatorFraction((fraction.n < 0n ? -quotient : quotient) * down, up);
}
