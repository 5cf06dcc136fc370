/*
 * Fixes how typed numbers are read in either convention, how they are written for showing and for
 * editing, and how halves are rounded. Contradictory marks have to give null, not a guess.
 */
import { expect, test } from 'vitest';
import { editingNumber, formatNumber, parseNumber, round2 } from './argentine-numbers';

// A single point before three digits groups them, so "1.234" is 1234, but "0.375" starts with a
// zero and stays a fraction. A single comma is the decimal mark: "1,234" is 1.234.
test.each<[unknown, number | null]>([
  ['1.234,5', 1234.5],
  ['1,234.5', 1234.5],
  ['1.234.567,89', 1234567.89],
  ['$ 1.234,50', 1234.5],
  ['ARS 12', 12],
  ['ars7', 7],
  ['1.234', 1234],
  ['1.23', 1.23],
  ['1,234', 1.234],
  ['0.375', 0.375],
  ['1 234,5', 1234.5],
  [',5', 0.5],
  ['5,', 5],
  ['5.', 5],
  ['-,5', -0.5],
  ['$-5', -5],
  [12.5, 12.5],
  [Number.NaN, null],
  ['12,345,678', null],
  ['1234.567,8', null],
  ['12,3.4', null],
  ['1.2.3', null],
  ['+5', null],
  ['1e3', null],
  ['−5', null],
  ['$ARS5', null],
  ['-', null],
  [',', null],
  ['', null],
  [null, null],
])('reads %j as %j', (typed, number) => {
  expect(parseNumber(typed)).toBe(number);
});

test.each<[unknown, string, string]>([
  ['12.345,5', '12.345,50', '12345,50'],
  [12345.5, '12.345,50', '12345,50'],
  [1234, '1.234', '1234'],
  [7, '7', '7'],
  [1.125, '1,125', '1,125'],
  [0.1 + 0.2, '0,30', '0,30'],
  [-1234.5, '-1.234,50', '-1234,50'],
  [-0, '0', '0'],
  ['abc', '', ''],
])('shows %j as %s and edits it as %s', (value, shown, edited) => {
  expect(formatNumber(value)).toBe(shown);
  expect(editingNumber(value)).toBe(edited);
});

test.each<[unknown, unknown]>([
  [1.005, 1.01],
  [2.675, 2.68],
  [-1.005, -1],
  [0.0000001, 0],
  [999999999.995, 1000000000],
  [Number.NaN, Number.NaN],
  ['2.5', '2.5'],
])('rounds %j to %j', (value, rounded) => {
  expect(round2(value)).toBe(rounded);
});
