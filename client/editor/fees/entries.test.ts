/*
 * Checks the rules for fee entries without a page: what a line takes while it is typed, how signs
 * are treated, and how texts become a total.
 */
import { expect, test } from 'vitest';
import { accepted, feeLines, isComplete, isTotal, mayStand, sumOfFees, withOtherSign } from './entries';

const plain = { kind: 'plain' } as const;
const signed = { kind: 'signed' } as const;

test.each([
  ['', plain, 'complete'],
  ['21', plain, 'complete'],
  ['1,5', plain, 'complete'],
  ['+,5 %', plain, 'complete'],
  ['99', plain, 'complete'],
  ['100', plain, 'refused'],
  ['99,5', plain, 'refused'],
  ['-2', plain, 'refused'],
  ['1,234', plain, 'refused'],
  ['1,2,', plain, 'refused'],
  ['12a', plain, 'refused'],
  ['+', plain, 'begun'],
  [',', plain, 'begun'],
  ['%', plain, 'refused'],
  ['-1000', signed, 'complete'],
  ['-', signed, 'begun'],
  ['10000', signed, 'refused'],
  ['1-', signed, 'refused'],
] as const)('%j in a %j line is %s', (text, line, state) => {
  // Complete is asked first, since a complete text may also stand; what is left over is only
  // begun.
  const found = isComplete(text, line) ? 'complete' : mayStand(text, line) ? 'begun' : 'refused';
  expect(found).toBe(state);
});

test('fees add up exactly, and a discount is taken off whatever its sign', () => {
  // In hundredths this is 2100 + 300 + 150 - 200 + 100 = 2450, so 24.5.
  expect(sumOfFees(['21', '3', '1,5', '2', '1', ''])).toEqual({ invalid: [], total: 24.5 });
  expect(sumOfFees(['0,1', '0.2', '', '-0,3', '', '-1 %']).total).toBe(-1);
  // Lone marks are reported by their index and add nothing, which leaves 21.
  expect(sumOfFees(['21', ',', '', '', '', '-'])).toEqual({ invalid: [1, 5], total: 21 });
});

test('a discount loses its sign, any other line may change it', () => {
  // Only index 3 is the discount, so "-2" becomes "2" there alone.
  expect(feeLines.map((line) => accepted('-2', line))).toEqual(['-2', '-2', '-2', '2', '-2', '-2']);
  expect(['5', '+5', '-5', ''].map(withOtherSign)).toEqual(['-5', '-5', '5', '-']);
});

test.each([
  [24.5, true],
  [-100, true],
  [1000.01, false],
  [21.005, false],
  [Number.NaN, false],
])('%d as a total: %s', (total, isTaken) => {
  // 21.005 is refused because it makes 2100.5 hundredths; the limits themselves, like -100, are
  // taken.
  expect(isTotal(total, { min: -100, max: 1000 })).toBe(isTaken);
});
