/*
 * Holds subtotals, the choice of the open row and the Chinese words against fixed cases, and then
 * against random ones.
 */
import { expect, test } from 'vitest';
import { seedOfTest } from '../../core/chance-under-test';
import { wronglyReckoned, wronglySpoken } from './random-lists-under-test';
import { boxCalculatorEditableRowIndex, boxCalculatorRowTemplate, calculateBoxCalculatorRows } from './rows';
import { boxCalculatorChineseAmount } from './words';

const row = (boxes: string, units = '', unitPrice = '') => ({ ...boxCalculatorRowTemplate, boxes, units, unitPrice });

// Halves round away from zero on both sides: 0,125 gives 0.13 and -0,125 gives -0.13. A blank or
// malformed factor makes the subtotal 0. The unknown mode "none" multiplies units by price, 3 × 4,
// and ignores the boxes.
test.each([
  ['add', row('-3,5', '9', '9'), -3.5],
  ['multiply', row('9', '0,125', '1'), 0.13],
  ['multiply', row('', '-0,125', '1'), -0.13],
  ['multiply', row('', '1,005', '1'), 1.01],
  ['box', row('40', '24', '1.250,5'), 1200480],
  ['box', row('40', '', '5'), 0],
  ['box', row('40', '1,,2', '5'), 0],
  ['none', row('9', '3', '4'), 12],
])('%s: %j makes %s', (mode, typed, subtotal) => {
  expect(calculateBoxCalculatorRows([typed], mode)).toEqual([{ ...typed, subtotal }]);
});

test('the first row without any value is the open one', () => {
  const note = { ...row(''), product: 'Yerba' };
  // A note alone fills a row, a space doesn't, so the third row is the open one. With no blank row
  // the answer is the index after the last.
  expect(boxCalculatorEditableRowIndex([row('1'), note, row(' '), row('3'), row('')])).toBe(2);
  expect(boxCalculatorEditableRowIndex([note])).toBe(1);
});

// Amounts are rounded to cents before they are spoken: "9,999" is read as ten. What is no number
// is read as zero.
test.each([
  [0, '零'],
  [10, '十'],
  [15, '一十五'],
  [110, '一百一十'],
  [1001, '一千零一'],
  [10010, '一万 零十'],
  [1234567, '一百二十三万 四千五百六十七'],
  [100010000, '一亿 零一万'],
  [123456789012, '一千二百三十四亿 五千六百七十八万 九千零一十二'],
  ['9,999', '十'],
  ['10000,5', '一万 点 五'],
  ['3,10', '三 点 一'],
  ['-0,05', '负零 点 零五'],
  ['-12,34', '负一十二 点 三四'],
  ['1,,2', '零'],
  [1_0000_0000_0000, '一万亿'],
])('%s is read %s', (amount, words) => {
  expect(boxCalculatorChineseAmount(amount)).toBe(words);
});

test('random deliveries cost what exact fractions say, and their words say the same number', () => {
  const seed = seedOfTest();
  expect(wronglyReckoned(seed, 5_000)).toEqual([]);
  expect(wronglySpoken(seed, 5_000)).toEqual([]);
});
