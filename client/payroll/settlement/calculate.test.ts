/*
 * Checks what periods are paid by sending them through `calculate` and comparing what comes back
 * with fixed figures. One plain fortnight is the base, and each case lays its own changes over it.
 * Rules and purchases are also tried on their own, and at the end random periods are held against
 * exact fractions.
 */
import { expect, test } from 'vitest';
import type {
  DayStatus,
  PayrollAttendanceDay,
  PayrollInput,
  PayrollWholeDay,
} from '../../../contract/payroll-settlement';
import { seedOfTest } from '../../core/chance-under-test';
import { calculate } from './calculate';
import { purchaseDeduction } from './purchases';
import { wronglySettled } from './random-periods-under-test';
import { normalizePayrollRules } from './rules';

/**
 * Both halves get the same status unless `change`, which is spread last, gives the second another
 * one.
 */
const day = (first: DayStatus, change: Partial<PayrollAttendanceDay> = {}): PayrollAttendanceDay => ({
  ...{ date: '2026-03-02', weekday: 1, firstTurnoStatus: first, secondTurnoStatus: first, plannedHours: 8 },
  ...{ actualHours: 8, lateMinutes: 0, overtimeHours: 0, makeupHours: 0, note: '' },
  ...change,
});
/**
 * A `status` without a `firstTurnoStatus` sends the period to the settlement of whole days;
 * `calculate` looks at the first day alone to decide.
 */
const wholeDay = (status: DayStatus, change: Partial<PayrollWholeDay> = {}): PayrollWholeDay => ({
  ...{ date: '2026-03-02', status, plannedHours: 8, workedHours: 8, lateMinutes: 0, makeupHours: 0 },
  ...change,
});
/**
 * One object stands in each place, so a settlement that altered a day in place would alter the
 * others with it.
 */
const days = <Day>(count: number, one: Day): Day[] => Array.from({ length: count }, () => one);

/** A fortnight of a monthly wage of 500,000. */
const fortnight: PayrollInput = {
  ...{ employeeId: '7', employeeName: 'Lucía Fernández', position: '理货员（repositor）', cycle: 'biweekly' },
  ...{ startDate: '2026-03-02', endDate: '2026-03-15', payBasis: 'monthly', baseAmount: 500_000, rules: {} },
  ...{ attendance: days(14, day('work')), purchases: [], otherBonus: 0, otherDeduction: 0, note: '' },
};
/**
 * Of 28 days one and a half are missed. As a whole month that is 500,000 − 1.5 × 16,666.67 =
 * 475,000; paid by its days it is 26.5 × 16,666.67 = 441,666.67.
 */
const month: Partial<PayrollInput> = {
  ...{ cycle: 'monthly', startDate: '2026-02-01', endDate: '2026-02-28' },
  attendance: [...days(26, day('work')), day('absent'), day('unpaid_leave', { secondTurnoStatus: 'work' })],
};

test('a fortnight with lateness, overtime, half a worked holiday and a purchase', () => {
  const result = calculate({
    ...fortnight,
    attendance: [
      ...days(10, day('work')),
      day('work', { lateMinutes: 30, overtimeHours: 2 }),
      ...days(2, day('fixed_paid_rest')),
      day('holiday_work', { secondTurnoStatus: 'absent' }),
    ],
    purchases: [{ name: 'Arroz', amount: 10_000, discount: 10 }],
  });
  // An hour is 500,000 / 30 / 8 = 2083.33. Credited are 10 + 1 + 2 + 0.5 days, so 13.5 × 16,666.67
  // = 225,000. Two hours of overtime at 1.5 make 6250, and four holiday hours add their wage once
  // more, 8333.33. Half an hour late costs 1041.67.
  expect(result).toMatchObject({
    ...{ dailyRate: 16666.67, hourlyRate: 2083.33, creditedDays: 13.5, absenceDays: 0.5, holidayHours: 4 },
    ...{ basePay: 225_000, overtimePay: 6250, holidayExtra: 8333.33, lateDeduction: 1041.67, purchaseTotal: 9000 },
    ...{ gross: 239583.33, totalDeductions: 10041.67, net: 229541.67, presentismoEligible: false },
    summary: { plannedDays: 14, workedDays: 11.5, paidFixedRestDays: 2, lateMinutes: 30 },
  });
});

const late = (minutes: number, makeupHours = 0): Partial<PayrollInput> => ({
  attendance: [day('work', { lateMinutes: minutes, makeupHours }), ...days(13, day('work'))],
});

// Each expected object names only the fields its rule is about. Forgiven minutes show the
// difference between the two kinds of day: ten for each of 14 days leave 150 − 140 = 10, but day
// by day only the late one can use its ten, which leaves 140. On the holiday, ten hours count once
// more and the two beyond the plan again: 12 × 2083.33 = 25,000.
test.each<[string, Partial<PayrollInput>, object]>([
  ['a whole month earns the whole wage, less what was missed', month, { fullCycle: true, basePay: 475_000 }],
  [
    'so does a longer one',
    { ...month, startDate: '2026-03-01', endDate: '2026-03-31' },
    { fullCycle: true, basePay: 475_000 },
  ],
  [
    'ten days from the first are paid as ten days',
    { ...month, endDate: '2026-02-10', attendance: days(10, day('work')) },
    { fullCycle: false, basePay: 166666.67 },
  ],
  ['a month from the second is paid by its days', { ...month, startDate: '2026-02-02' }, { basePay: 441666.67 }],
  [
    'an hour’s wage is paid for hours at work alone',
    { payBasis: 'hourly', baseAmount: 2000, attendance: [day('work'), day('paid_leave')] },
    { basePay: 16_000, dailyRate: 16_000 },
  ],
  [
    'what is left to deduct is told, and nobody is paid less than nothing',
    { attendance: [day('rest')], otherBonus: 1000, otherDeduction: 1500 },
    { net: 0, netBeforeCap: -500, carryoverDeduction: 500 },
  ],
  ['made-up hours pay off lateness first', late(90, 1), { lateDeductionMinutes: 30, makeupPay: 0, makeupHours: 1 }],
  [
    'unless they are paid',
    { ...late(90, 1), rules: { makeupOffsetsLate: false } },
    { lateDeductionMinutes: 90, makeupPay: 2083.33 },
  ],
  [
    'minutes that are forgiven each day count for the whole period',
    { ...late(150), rules: { lateGraceMinutes: 10 } },
    { lateDeductionMinutes: 10 },
  ],
  [
    'but not where each day has one status',
    {
      attendance: [wholeDay('work', { lateMinutes: 150 }), ...days(13, wholeDay('work'))],
      rules: { lateGraceMinutes: 10 },
    },
    { lateDeductionMinutes: 140 },
  ],
  [
    'who has made up for all lateness, keeps the bonus',
    { ...late(59, 0.99), rules: { presentismoPercent: 10, presentismoMaxLate: 0 } },
    { presentismoEligible: true, presentismo: 23333.33 },
  ],
  [
    'five days of seven earn the week where that is enough',
    {
      cycle: 'weekly',
      attendance: [...days(5, wholeDay('work')), ...days(2, wholeDay('rest'))],
      rules: { weeklyMinimumDays: 5 },
    },
    { fullCycle: true, paidDays: 5, creditedDays: 7, passedSegments: 1, failedSegments: 0 },
  ],
  [
    'hours beyond the plan on a holiday earn the ordinary wage on top',
    { attendance: [wholeDay('holiday_work', { workedHours: 10 })] },
    { holidayHours: 10, holidayExtra: 25_000, overtimePay: 0 },
  ],
])('%s', (_rule, change, expected) => {
  // The spread replaces whole fields: a case with its own `attendance` or `rules` keeps nothing of
  // the fortnight's, and rules it doesn't name take their defaults.
  expect(calculate({ ...fortnight, ...change })).toMatchObject(expected);
});

// An empty attendance has no first day to look at, so it goes to the settlement of half days,
// which refuses it.
test.each<[string, Partial<PayrollInput>, string]>([
  ['a wage', { baseAmount: 0 }, '请输入大于 0 的基础工资'],
  ['days', { attendance: [] }, '本期还没有出勤日期，请先设置开始和结束日期'],
])('nothing is settled without %s', (_missing, change, message) => {
  expect(() => calculate({ ...fortnight, ...change })).toThrow(message);
});

test('rules that are left empty, too large or unknown become ones that can be reckoned with', () => {
  expect(normalizePayrollRules()).toMatchObject({ monthlyDivisor: 30, overtimeMultiplier: 1.5, cycle: 'biweekly' });
  const given = {
    monthlyDivisor: '',
    holidayMultiplier: 0.5,
    fixedRestWeekdays: [7, '3', 3, -1],
    payBasis: 'toString',
  };
  // An empty divisor becomes the lowest allowed, 1, and not the default of 30 that a missing one
  // gets. `toString` is inherited by ordinary objects, so a careless lookup would take it for a
  // known pay basis.
  expect(normalizePayrollRules(given)).toMatchObject({
    ...{ monthlyDivisor: 1, holidayMultiplier: 1, fixedRestWeekdays: [3], payBasis: 'monthly' },
  });
});

// A discount above 100 counts as 100, so nothing is kept back, and where discounts are off the
// full amount is.
test.each([
  [10_000, 150, true, 0],
  [10_000, 10, false, 10_000],
  // Half a centavo, which binary fractions lose.
  [10.1, 5, true, 9.6],
])('of a purchase of %d at %d %% discount (%s), %d are kept back', (amount, discount, isEnabled, deduction) => {
  expect(purchaseDeduction({ name: 'Arroz', amount, discount }, isEnabled)).toBe(deduction);
});

test('random periods are paid what exact fractions say', () => {
  // Both kinds of day start from the same seed. An empty list means that no amount was off;
  // otherwise its entries name the seeds to repeat.
  const seed = seedOfTest();
  expect(wronglySettled(seed, 1000, 'half')).toEqual([]);
  expect(wronglySettled(seed, 1000, 'whole')).toEqual([]);
});
