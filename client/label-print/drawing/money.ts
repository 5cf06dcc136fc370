import { type Decimal, over, unitsOf } from '../../core/prices/decimals';

/** Prices on paper are reckoned exactly: a label that is a centavo off is a wrong price. */

const longestNumber = 80;

/** A signed plain decimal; nothing at all is 0. "1,5" and "1e3" are refused: better no label than a wrong price. */
export function readDecimal(value: unknown): Decimal {
  const text = String(value ?? '0');
  const [, sign, whole, decimals = ''] = /^([+-]?)(\d+)(?:\.(\d+))?$/.exec(text) ?? [];
  if (whole === undefined || text.length > longestNumber) throw new Error(`数字格式不正确：${text.slice(0, 20)}`);
  const n = BigInt(whole + decimals);
  return { n: sign === '-' ? -n : n, d: 10n ** BigInt(decimals.length) };
}

export function dividedBy(a: Decimal, b: Decimal): Decimal {
  if (b.n === 0n) throw new Error('商品资料里的除数为零，无法计算');
  return over(a, b);
}

/** "$ 1.234,56", or with a decimal point "$ 1,234.56". Halves of a centavo go away from zero. */
export function moneyText({ n, d }: Decimal, hasPoint = false): string {
  const sign = n < 0n ? '-' : '';
  const cents = unitsOf({ n: n < 0n ? -n : n, d }, 2);
  const [between, before] = hasPoint ? [',', '.'] : ['.', ','];
  const whole = String(cents / 100n).replace(/\B(?=(\d{3})+$)/g, between);
  return `$ ${sign}${whole}${before}${String(cents % 100n).padStart(2, '0')}`;
}

/** "$ 1.234" for "$ 1.234,00": the fewer digits, the larger they can be. */
export const withoutZeros = (money: string): string => money.replace(/,00(?!\d)/, '');
