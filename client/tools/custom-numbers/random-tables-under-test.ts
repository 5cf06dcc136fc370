/*
 * Draws random tables and reckons each one twice: with calculate, and step by step with a separate
 * Fraction class. Both outcomes are brought to the same plain form, hundredths as text, and
 * compared. A table depends on its seed alone, so a failure can be drawn again from the seed in
 * its message.
 */
import { Chance } from '../../core/chance-under-test';
import { Fraction } from '../../core/prices/exact-under-test';
import type { CustomCalculatorColumn, CustomCalculatorRow } from '../services';
import { calculate } from './calculate';

/** Tables as people type them, held against a plain calculation with fractions. */

interface Table {
  rows: CustomCalculatorRow[];
  columns: CustomCalculatorColumn[];
  decimals: number | null;
}

function typed(chance: Chance): string {
  // The upper bound is drawn first, so that zeros and small numbers turn up beside ten-digit ones;
  // a bound of 0 always gives 0, which leads to divisions by zero.
  const whole = chance.whole(0, chance.oneOf([0, 9, 999, 9_999_999_999]));
  // Padded to two digits: 5 becomes "05", not five tenths.
  const fraction = chance.happens(2) ? '' : chance.oneOf([',', '.']) + String(chance.whole(0, 99)).padStart(2, '0');
  return (chance.happens(8) ? '-' : '') + whole + fraction;
}

const sometimesTyped = (chance: Chance): string => (chance.happens(40) ? '' : typed(chance));

function randomTable(seed: number): Table {
  // The order of the draws below is part of what a seed means: another order gives other tables
  // for the same seeds.
  const chance = new Chance(seed);
  const columns = Array.from({ length: chance.whole(0, 4) }, (_, index) => ({
    id: `c${index}`,
    op: chance.oneOf(['add', 'subtract', 'multiply', 'divide'] as const),
    fixed: chance.happens(4),
  }));
  const rows = Array.from({ length: chance.whole(1, 5) }, () => ({
    base: sometimesTyped(chance),
    values: Object.fromEntries(columns.map(({ id }) => [id, sometimesTyped(chance)])),
  }));
  return { rows, columns, decimals: chance.happens(5) ? null : chance.whole(-3, 4) };
}

/**
 * One replacement is enough, since `typed` puts at most one mark into a number.
 */
const numberOf = (text: string): Fraction => Fraction.of(text.replace(',', '.'));

const steps = {
  add: (value: Fraction, by: Fraction) => value.plus(by),
  subtract: (value: Fraction, by: Fraction) => value.minus(by),
  multiply: (value: Fraction, by: Fraction) => value.times(by),
  divide: (value: Fraction, by: Fraction) => value.over(by),
};

/** Halves away from zero. */
function rounded(value: Fraction, decimals: number): Fraction {
  const unit = Fraction.of(10n ** BigInt(Math.abs(decimals)));
  const scaled = decimals < 0 ? value.over(unit) : value.times(unit);
  // A negative value is rounded without its sign: -2,5 goes to 2,5, to 3 and back to -3, while
  // rounding it half up directly would give -2.
  const whole = scaled.compare(0) < 0 ? -scaled.times(-1).roundHalfUp() : scaled.roundHalfUp();
  return decimals < 0 ? unit.times(whole) : Fraction.of(whole).over(unit);
}

/** Null for a row that lacks a value; "÷ 0" for one that can't be reckoned. */
function plainResult({ rows, columns, decimals }: Table, row: CustomCalculatorRow): Fraction | null | '÷ 0' {
  const operands = columns.map(({ id, fixed }) => (fixed ? rows[0] : row)?.values[id] ?? '');
  if (!row.base) return null;
  let value = numberOf(row.base);
  for (const [index, { op }] of columns.entries()) {
    const operand = operands[index];
    // Gap and zero divisor are looked for in the same order as in calculate: whichever comes first
    // from the left decides.
    if (!operand) return null;
    if (op === 'divide' && numberOf(operand).compare(0) === 0) return '÷ 0';
    value = steps[op](value, numberOf(operand));
  }
  return decimals === null ? value : rounded(value, decimals);
}

/** In hundredths, read back from "-1.234,50" and "1.234". */
function shownCents(text: string): string {
  // "-1.234,50" becomes "-123450" and "1.234" becomes "123400", so it doesn't matter whether a
  // table shows decimals. Dashes and messages come back unchanged.
  const [whole = '', cents = '00'] = text.replaceAll('.', '').split(',');
  return /^-?\d+$/.test(whole) && /^\d\d$/.test(cents) ? String(BigInt(whole + cents)) : text;
}

/**
 * Rounded once more, because a result may have four decimals or be unrounded while the table shows
 * two.
 */
const centsOf = (value: Fraction): string => String(rounded(value, 2).times(100).roundDown());

function plainTexts(table: Table): string[] {
  const results = table.rows.map((row) => plainResult(table, row));
  const isBroken = results.includes('÷ 0');
  let sum = Fraction.of(0);
  for (const result of results) if (result instanceof Fraction) sum = sum.plus(result);
  const texts = results.map((result, index) => {
    if (result instanceof Fraction) return centsOf(result);
    // A zero divisor passes through as it is; only null is split into a dash for a missing operand
    // and a blank for a missing base.
    return result ?? (table.rows[index]?.base ? '—' : '');
  });
  return [...texts, isBroken ? '无法汇总' : centsOf(sum)];
}

/** Tables that show other results, each with the seed that draws it again. */
export function wronglyCalculated(firstSeed: number, tables: number): string[] {
  const wrong: string[] = [];
  for (let seed = firstSeed; seed < firstSeed + tables; seed += 1) {
    const table = randomTable(seed);
    const { items, total } = calculate(table.rows, table.columns, table.decimals);
    // Division by zero is the only error these tables can cause, since all drawn texts are numbers
    // or empty, so any error counts as that.
    const is = [...items.map(({ text, error }) => (error ? '÷ 0' : shownCents(text))), shownCents(total)];
    const should = plainTexts(table);
    if (is.join() !== should.join()) wrong.push(`SEED=${seed} ${JSON.stringify(table)}: ${is} for ${should}`);
  }
  return wrong;
}
