/*
 * Checks the reckoning of whole tables, the rounding, and what remains of typed keys. Small tables
 * are written as lines of text, and `shown` turns them into rows and gives back each row's result
 * with the sum last. The random tables at the end cover combinations nobody wrote down.
 */
import { expect, test } from 'vitest';
import { seedOfTest } from '../../core/chance-under-test';
import type { CustomCalculatorColumn, CustomCalculatorOperation } from '../services';
import { calculate } from './calculate';
import { customCalculatorFraction, roundCustomCalculatorFraction } from './fraction';
import { wronglyCalculated } from './random-tables-under-test';
import { normalizeInput, parseCustomCalculatorNumber } from './texts';

/**
 * The operation serves as the id too, so a table here can't have two columns with the same
 * operation: they would share one value.
 */
const column = (op: CustomCalculatorOperation, fixed = false): CustomCalculatorColumn => ({ id: op, op, fixed });

/** "10 5" is a row with the base 10 and 5 in the first column; "-" leaves a field empty. */
function shown(lines: string[], columns: CustomCalculatorColumn[], decimals?: number | null): string[] {
  const rows = lines.map((line) => {
    const [base = '', ...values] = line.split(' ').map((text) => (text === '-' ? '' : text));
    // Values that a line leaves out become empty texts, as in a field nobody has filled.
    return { base, values: Object.fromEntries(columns.map(({ id }, index) => [id, values[index] ?? ''])) };
  });
  const { items, total } = calculate(rows, columns, decimals);
  return [...items.map(({ text }) => text), total];
}

/**
 * Three times 3,33 is 9,99, but three exact thirds of 10 are 10, which tells rounding by row from
 * no rounding.
 */
const thirds = ['10 3', '10 3', '10 3'];

// In each case: name, lines, columns, decimals, and the expected texts with the sum last. A dash
// stands for a missing operand, an empty text for a missing base.
test.each([
  ['each row is rounded before the sum', thirds, [column('divide')], 2, ['3,33', '3,33', '3,33', '9,99']],
  ['nothing is rounded before the sum', thirds, [column('divide')], null, ['3,33', '3,33', '3,33', '10,00']],
  ['nothing is lost on the way', ['10 3 3'], [column('divide'), column('multiply')], 2, ['10', '10']],
  ['from left to right', ['10 5 2'], [column('add'), column('multiply')], 2, ['30', '30']],
  ['one value for all rows', ['10 5', '20'], [column('add', true)], 2, ['15', '25', '40']],
  ['a value is missing', ['10 5', '20', '-'], [column('add')], 2, ['15', '—', '', '15']],
  ['to hundreds', ['149', '151'], [], -2, ['100', '200', '300']],
  ['whole numbers', ['1234 2'], [column('multiply')], 2, ['2.468', '2.468']],
  ['one decimal gives all rows two', ['3', '1234,5 2'], [column('add')], 2, ['—', '1.236,50', '1.236,50']],
  ['a base is missing', ['- 1', '4 1'], [column('add')], 2, ['', '5', '5']],
])('%s', (_, lines, columns, decimals, texts) => {
  expect(shown(lines, columns, decimals)).toEqual(texts);
});

test('a row that can not be reckoned says why, and there is no sum without it', () => {
  const { items, total, error } = calculate(
    [
      { base: '8', values: { divide: '2' } },
      { base: '10', values: { divide: '0' } },
      { base: '-', values: { divide: '2' } },
    ],
    [column('divide')],
  );
  // The third row fails as well, for a minus alone is no number, yet the sum's error names only
  // the first row that failed.
  expect(items.map(({ text }) => text)).toEqual(['4', '不能除以 0', '输入格式错误']);
  expect([total, error]).toEqual(['无法汇总', '第 2 行：不能除以 0']);
});

test.each([
  ['-0,125', 2, '-0,13'],
  ['125', -1, '130'],
  ['124', -1, '120'],
  ['-,5', 0, '-1'],
])('%s to %i decimals is %s', (text, decimals, rounded) => {
  // Parsing gives null only for an empty text; the zero is there for the type.
  const value = parseCustomCalculatorNumber(text) ?? customCalculatorFraction(0n);
  // Both sides are in lowest terms, so equal values have equal parts: 125 to tens is 12,5 units,
  // goes to 13 and equals 130.
  expect(roundCustomCalculatorFraction(value, decimals)).toEqual(parseCustomCalculatorNumber(rounded));
});

// At most ten digits before the comma and two after it are kept. Where the text can't become a
// number, the fallback "before" returns.
test.each([
  ['1.234,567', '1234,56'],
  ['12.5', '12,5'],
  ['12345678901', '1234567890'],
  ['12345678901,234', '1234567890,23'],
  ['1 2', '12'],
  ['-', '-'],
  ['5,', '5,'],
  ['', ''],
  ['1.234.567', 'before'],
  ['1,2,3', 'before'],
  ['+5', 'before'],
])('the keys %j leave %j in the field', (typed, text) => {
  expect(normalizeInput(typed, 'before')).toBe(text);
});

test('random tables come to what exact fractions say', () => {
  const seed = seedOfTest();
  // Compared with an empty list, so that a failure prints the tables that went wrong.
  expect(wronglyCalculated(seed, 3_000)).toEqual([]);
});
