/*
 * Turns a period whose days have a status for each half into a full payroll result. The wage and
 * the days are checked first, then rules and days are brought within their limits, and only these
 * bounded values are counted. Statuses become days, hours and minutes, which `amountsOf` turns
 * into money. Unrounded figures go into that step, and rounding is left to the fields of the
 * result, so that small errors don't grow.
 */
import type {
  DayStatus,
  PayrollAttendanceDay,
  PayrollAttendanceSummary,
  PayrollInput,
  PayrollResult,
} from '../../../contract/payroll-settlement';
import { daysInMonth } from '../../ui/dates/values';
import { afterMakeup, amountsOf, ratesOf } from './amounts';
import { clampNumber, payrollNumber, round2, sum } from './numbers';
import { normalizePayrollRules } from './rules';
import { keyOf, statuses } from './tables';

/** Settles days that have a status for each half. Fails with what the user should know. */
export function settleHalfDays(input: PayrollInput): PayrollResult {
  // Text with grouping commas is accepted. What can't be read becomes 0 and is refused with the
  // same message as a wage of nothing.
  const baseAmount = payrollNumber(input.baseAmount);
  if (baseAmount <= 0) throw new Error('请输入大于 0 的基础工资');
  if (!input.attendance.length) throw new Error('本期还没有出勤日期，请先设置开始和结束日期');

  const rules = normalizePayrollRules(input.rules);
  const attendance = input.attendance.map(boundedDay);
  const { dailyRate, hourlyRate } = ratesOf(input.payBasis, baseAmount, rules);

  // Both halves of every day in one list: each match counts for half a day, so 27 matching halves
  // are 13.5 days.
  const halves = attendance.flatMap((day) => [day.firstTurnoStatus, day.secondTurnoStatus]);
  const daysThat = (applies: (status: DayStatus) => boolean | undefined): number => halves.filter(applies).length / 2;
  const daysOf = (status: DayStatus): number => daysThat((half) => half === status);
  const creditedDays = daysThat((status) => statuses[status].paid);
  const workedDays = daysThat((status) => statuses[status].present);
  // Hours follow from the status and the standard day; the `actualHours` of a day aren't used for
  // pay.
  const regularHours = workedDays * rules.standardHours;

  const absenceDays = daysOf('absent');
  const unpaidFixedRestDays = daysOf('fixed_unpaid_rest');
  const unpaidLeaveDays = daysOf('unpaid_leave');

  const makeupHours = sum(attendance, (day) => day.makeupHours);
  const overtimeHours = sum(attendance, (day) => day.overtimeHours);
  const holidayHours = daysThat((status) => statuses[status].holiday) * rules.standardHours;
  const allLateMinutes = sum(attendance, (day) => day.lateMinutes);
  const { lateMinutes, payableMakeupHours } = afterMakeup(allLateMinutes, makeupHours, rules);
  // Forgiven for the whole period together: a day without lateness leaves its minutes to the others.
  const deductibleLateMinutes = Math.max(0, lateMinutes - rules.lateGraceMinutes * attendance.length);
  const fullCycle = isWholeMonth(input);

  // Days come in halves, so they need no rounding.
  const summary: PayrollAttendanceSummary = {
    plannedDays: attendance.length,
    workedDays,
    paidFixedRestDays: daysOf('fixed_paid_rest'),
    unpaidFixedRestDays,
    paidLeaveDays: daysOf('paid_leave'),
    unpaidLeaveDays,
    absenceDays,
    compRestDays: daysOf('comp_rest'),
    lateMinutes: round2(allLateMinutes),
    overtimeHours: round2(overtimeHours),
    holidayHours: round2(holidayHours),
    makeupHours: round2(makeupHours),
  };
  // The input is spread first, so that the completed rules and the bounded days replace the ones
  // that were given.
  return {
    ...input,
    rules,
    attendance,
    summary,
    dailyRate: round2(dailyRate),
    hourlyRate: round2(hourlyRate),
    creditedDays,
    paidDays: creditedDays,
    absenceDays,
    regularHours: round2(regularHours),
    overtimeHours: summary.overtimeHours,
    holidayHours: summary.holidayHours,
    lateDeductionMinutes: round2(deductibleLateMinutes),
    makeupHours: summary.makeupHours,
    fullCycle,
    ...amountsOf(input, rules, {
      basePay: basePay(),
      hourlyRate,
      absenceDays,
      lateMinutes,
      deductibleLateMinutes,
      overtimeHours,
      payableMakeupHours,
      holidayExtra: holidayHours * hourlyRate * (rules.holidayMultiplier - 1),
      purchases: input.purchases.filter(({ amount }) => payrollNumber(amount) > 0),
    }),
  };

  // Hours at work already include worked holidays, which is why the holiday extra above is
  // reckoned with the multiplier less one.
  function basePay(): number {
    if (input.payBasis === 'hourly') return regularHours * hourlyRate;
    // A month of 31 days, all worked, pays 500,000 and not 31 / 30 of it. The other way round, 31
    // absences at a thirtieth each would exceed the wage, hence the floor of 0 below.
    if (!fullCycle) return creditedDays * dailyRate;
    // A whole month earns the whole wage, however many days it has.
    return Math.max(0, baseAmount - (unpaidFixedRestDays + unpaidLeaveDays + absenceDays) * dailyRate);
  }
}

/**
 * Makes a copy, so the caller's days stay as they were. A half without a known status counts as
 * absent, numbers that can't be read become 0, and 2000 minutes late become 1440.
 */
function boundedDay<Day extends Partial<PayrollAttendanceDay>>(day: Day) {
  return {
    ...day,
    firstTurnoStatus: keyOf(statuses, day.firstTurnoStatus, 'absent'),
    secondTurnoStatus: keyOf(statuses, day.secondTurnoStatus, 'absent'),
    plannedHours: clampNumber(day.plannedHours, 0, 24),
    actualHours: clampNumber(day.actualHours, 0, 24),
    lateMinutes: clampNumber(day.lateMinutes, 0, 1440),
    overtimeHours: clampNumber(day.overtimeHours, 0, 24),
    makeupHours: clampNumber(day.makeupHours, 0, 24),
  };
}

/** Where the end isn't known, what begins on the first is taken for the whole month. */
function isWholeMonth({ payBasis, cycle, startDate, endDate }: PayrollInput): boolean {
  // Only the dates decide; the number of attendance days isn't looked at. A period from the second
  // to the last of a month is paid by its days.
  if (payBasis !== 'monthly' || cycle !== 'monthly' || !/^\d{4}-\d{2}-01$/.test(startDate)) return false;
  const month = startDate.slice(0, 7);
  return !/^\d{4}-\d{2}-\d{2}$/.test(endDate) || endDate === `${month}-${daysInMonth(month)}`;
}
