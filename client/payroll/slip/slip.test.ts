/*
 * Checks the slip against real settlements: the helper runs calculate on a small period and passes
 * the result to slipOf, so a change in either can fail here. The shared period has a holiday with
 * overtime, a late day and a day with make-up time, which brings out many kinds of line. What a
 * test changes replaces whole fields: giving `attendance` drops all three days.
 */
import { expect, test } from 'vitest';
import type { DayStatus, PayrollInput, PayrollPurchase } from '../../../contract/payroll-settlement';
import { calculate } from '../settlement/calculate';
import { round2, sum } from '../settlement/numbers';
import { type Slip, slipOf } from './slip';

/**
 * Both halves of the day get the same status; `changes` comes last and wins.
 */
const day = (date: string, status: DayStatus, changes = {}) => ({
  ...{ date, weekday: 0, firstTurnoStatus: status, secondTurnoStatus: status, plannedHours: 8, actualHours: 8 },
  ...{ lateMinutes: 0, overtimeHours: 0, makeupHours: 0, note: '' },
  ...changes,
});

const rice: PayrollPurchase = { name: '大米 5 kg', amount: 10_000, discount: 10 };

function slip(changes: Partial<PayrollInput> = {}): Slip {
  return slipOf(
    calculate({
      ...{ employeeId: '1', employeeName: 'Lucía', position: '', note: '', cycle: 'weekly', payBasis: 'monthly' },
      ...{ startDate: '2026-05-01', endDate: '2026-05-03', baseAmount: 500_000, otherBonus: 0, otherDeduction: 0 },
      rules: {},
      attendance: [
        day('2026-05-01', 'holiday_work', { overtimeHours: 2 }),
        day('2026-05-02', 'work', { lateMinutes: 30 }),
        day('2026-05-03', 'work', { makeupHours: 1 }),
      ],
      purchases: [],
      ...changes,
    }),
  );
}

/**
 * Rounded, because adding decimals leaves tails far behind the centavo that toBe would reject.
 */
const added = ({ lines }: Slip): number => round2(sum(lines, ({ amount }) => amount));

test.each<[string, Partial<PayrollInput>]>([
  ['a bonus, a purchase and a deduction', { otherBonus: 50_000, otherDeduction: 1234.56, purchases: [rice] }],
  ['amounts that were each rounded', { baseAmount: 500_000.01, rules: { monthlyDivisor: 7, presentismoPercent: 3 } }],
  ['deductions beyond the wage', { otherDeduction: 900_000 }],
  ['more purchases than a sheet has room for', { purchases: Array.from({ length: 60 }, () => rice) }],
  ['a wage by the hour', { payBasis: 'hourly', baseAmount: 7200.33 }],
])('with %s the lines add up to what is paid', (_, changes) => {
  // The cases press on what could break the sum: rounded amounts, deductions above the wage, and
  // purchases that are folded into one line.
  const shown = slip(changes);
  expect(added(shown)).toBe(shown.net);
  expect(shown.lines.length).toBeLessThanOrEqual(15);
});

test('each line says in figures how it came about, and what came to nothing is left out', () => {
  const { lines } = slip({
    purchases: [rice, { name: '', amount: 500, discount: 0 }],
    rules: { presentismoPercent: 10 },
  });
  // The day is 500,000 ÷ 30 and the hour an eighth of it. One hour made up less 30 minutes late
  // leaves 0.5 h, so no line for lateness appears. The first seven lines sum to 69,458.34 and the
  // net is 69,458.33, hence −0.01. No-break spaces are replaced so that the expected texts can be
  // typed plainly.
  expect(lines.map(({ label, how, amount }) => `${label}: ${how}: ${amount}`.replace(/\u00a0/g, ' '))).toEqual([
    '基础工资: 3 天 / días × $ 16.666,67: 50000',
    '满勤奖: 10% × $ 50.000,00: 5000',
    '加班: 2 h × $ 2.083,33 × 1,5: 6250',
    '补工: 0,5 h × $ 2.083,33: 1041.67',
    '节假日增加: 8 h × $ 2.083,33: 16666.67',
    '大米 5 kg: $ 10.000,00 − 10%: -9000',
    '员工购物: : -500',
    '四舍五入: : -0.01',
  ]);
});

test('who has missed the bonus for presence sees that', () => {
  const { lines } = slip({ rules: { presentismoPercent: 10 }, attendance: [day('2026-05-01', 'absent')] });
  // A line that was dropped would be undefined here and fail too.
  expect(lines.find(({ label }) => label === '满勤奖')).toMatchObject({ how: '未满勤 / no corresponde', amount: 0 });
});
