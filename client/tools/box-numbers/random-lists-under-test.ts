/*
 * Draws random totals and rows from a seed and lists those where the calculator disagrees with a
 * second way of reckoning. Totals are put into words, and a small reader here turns the words back
 * into figures. Rows are multiplied again as exact fractions. An empty list means that no
 * difference was found; otherwise each entry names its seed, so that the run can be repeated.
 */
import { Chance } from '../../core/chance-under-test';
import { Fraction } from '../../core/prices/exact-under-test';
import type { BoxCalculatorRow } from '../services';
import { calculateBoxCalculatorRows, fieldsOfMode } from './rows';
import { boxCalculatorChineseAmount } from './words';

/** Deliveries of up to a billion pesos a row, held against exact fractions, and their sums read back from the words. */

const digits = '零一二三四五六七八九';
const units: Record<string, bigint> = { 十: 10n, 百: 100n, 千: 1000n };

/** Below ten thousand. */
function readGroup(words: string): bigint {
  let sum = 0n;
  let digit = 0n;
  for (const word of words) {
    const unit = units[word];
    if (unit === undefined) digit = BigInt(digits.indexOf(word));
    else {
      // A unit without a digit before it counts once, so 十 alone is 10. In 一百一十 the first 一 makes
      // 100 and the second 10, together 110. A 零 only sets the digit back to nothing.
      sum += (digit || 1n) * unit;
      digit = 0n;
    }
  }
  return sum + digit;
}

function readInteger(words: string): bigint {
  // The order matters: 万亿 contains 亿, and found as 亿 it would leave a 万 that readGroup can't read.
  // What follows the unit is read in the same way: 一亿零一万 is 1 × 10^8 plus 1 × 10^4.
  for (const [unit, value] of [
    ['万亿', 10n ** 12n],
    ['亿', 10n ** 8n],
    ['万', 10n ** 4n],
  ] as const) {
    const at = words.indexOf(unit);
    if (at >= 0) return readGroup(words.slice(0, at)) * value + readInteger(words.slice(at + unit.length));
  }
  return readGroup(words);
}

/** As somebody reads it aloud: 负一十二 点 三四 is "-12.34". */
function readAmount(text: string): string {
  const [integer = '', decimals = ''] = text.replaceAll(' ', '').replace('负', '').split('点');
  // Words leave out zeros at the end, so 点五 gives "5" and is filled up to "50"; without 点 it
  // becomes "00".
  const fraction = [...decimals].map((word) => digits.indexOf(word)).join('');
  return `${text.startsWith('负') ? '-' : ''}${readInteger(integer)}.${fraction.padEnd(2, '0')}`;
}

/** Totals whose words say another number. */
export function wronglySpoken(seed: number, count: number): string[] {
  const chance = new Chance(seed);
  const wrong: string[] = [];
  for (let index = 0; index < count; index += 1) {
    // The power of ten is drawn before the number below it, so that short totals turn up as well
    // as long ones.
    const whole = chance.whole(0, 10 ** chance.whole(0, 13) - 1);
    // Zeros are what makes the words difficult.
    const sparse = [...String(whole)].map((digit) => (chance.happens(2) ? '0' : digit)).join('');
    // Going through Number drops zeros at the front: "0012" becomes 12.
    const amount = `${chance.happens(5) ? '-' : ''}${Number(sparse)}.${String(chance.whole(0, 99)).padStart(2, '0')}`;
    const words = boxCalculatorChineseAmount(amount);
    // Zero is expected without its minus, while "-0.05" keeps it.
    if (readAmount(words) !== amount.replace(/^-(?=0\.00$)/, '')) wrong.push(`${amount}: ${words} (seed ${seed})`);
  }
  return wrong;
}

function randomRow(chance: Chance): BoxCalculatorRow {
  const decimals = (): string => (chance.happens(2) ? '' : `,${String(chance.whole(0, 99)).padStart(2, '0')}`);
  return {
    product: '',
    boxes: `${chance.whole(0, 99)}${decimals()}`,
    units: `${chance.whole(0, 99)}${decimals()}`,
    unitPrice: `${chance.happens(9) ? '-' : ''}${chance.whole(0, 10 ** chance.whole(1, 5))}${decimals()}`,
  };
}

/** Rows that are more than a cent away from what exact fractions say. */
export function wronglyReckoned(seed: number, count: number): string[] {
  const chance = new Chance(seed);
  const wrong: string[] = [];
  for (let index = 0; index < count; index += 1) {
    const row = randomRow(chance);
    const mode = chance.oneOf(['add', 'multiply', 'box']);
    const [calculated] = calculateBoxCalculatorRows([row], mode);
    // Replacing one comma is enough, as randomRow writes no grouping points.
    const factors = fieldsOfMode(mode).map((field) => Fraction.of(row[field].replace(',', '.')));
    const exact = factors.reduce((product, factor) => product.times(factor), Fraction.of(1));
    const error = exact.plus(Fraction.of(String(-(calculated?.subtotal ?? 0))));
    // Rounding to cents alone may differ by half a cent; a whole one leaves room for binary
    // fractions too.
    const isOff = error.compare('0.01') > 0 || error.compare('-0.01') < 0;
    if (isOff) wrong.push(`${mode} ${JSON.stringify(row)}: ${calculated?.subtotal} (seed ${seed})`);
  }
  return wrong;
}
