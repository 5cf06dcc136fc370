/*
 * Settles a period of whole days: rules and days are normalized first, then come rates, weekly
 * segments, credited days, hours and lateness, and amountsOf makes money of them. Reading the days
 * has to come first, because later steps look up flags by status and would fail on an unknown one.
 * The figures handed to amountsOf aren't rounded here; rounding happens on the way into the
 * result. The input isn't changed: its normalized rules and days replace the given ones in a new
 * object.
 */
import type {
  PayCycle,
  PayrollInput,
  PayrollResult,
  PayrollRules,
  PayrollWeek,
  PayrollWholeDay,
} from '../../../contract/payroll-settlement';
import { afterMakeup, amountsOf, ratesOf } from './amounts';
import { payrollNumber, round2, sum } from './numbers';
import { normalizePayrollRules } from './rules';
import { keyOf, statuses } from './tables';

/** Settles days that have one status each, as older periods do. */
export function settleWholeDays(input: PayrollInput): PayrollResult {
  const rules = normalizePayrollRules(input.rules);
  const attendance = input.attendance.map(readDay);
  const { dailyRate, hourlyRate } = ratesOf(input.payBasis, payrollNumber(input.baseAmount), rules);

  const paid = attendance.filter(isPaid);
  const weeks = weeklyThresholdSegments(attendance, rules.weeklyMinimumDays);
  const passedSegments = weeks.filter(({ passed }) => passed).length;
  // Without the length check a period with no days would count as full, since 0 equals 0. With no
  // weekly minimum no week passes, so the cycle isn't full either.
  const fullCycle = weeks.length > 0 && passedSegments === weeks.length;
  const targetDays = targetDaysOf(input.cycle, rules, attendance.length);
  // A passed week counts with all its days. With a minimum of 5, a week with 5 paid days and a
  // rest of 3 days with 2 paid out of 3 scheduled give 7 + 2 = 9.
  const earnedDays = rules.weeklyMinimumDays > 0 ? sum(weeks, (week) => week.creditedDays) : paid.length;
  // A full cycle is worth its target whatever its length: at a divisor of 30, a month of 28 days
  // and one of 31 are both credited 30. Otherwise the target is only the upper limit.
  const creditedDays = fullCycle ? targetDays : Math.min(targetDays, earnedDays);

  // Leave and holidays off count as planned, whatever was worked. Other days stop at the plan, so
  // that 10 hours on a planned 8 give 8 here and leave 2 for overtime or the holiday extra.
  const regularHours = sum(paid, ({ status, plannedHours, workedHours }) =>
    status === 'paid_leave' || status === 'holiday_off' ? plannedHours : Math.min(workedHours, plannedHours),
  );
  // The extra adds to the regular hours. By the hour, 10 hours on a planned 8 at a multiplier of 2
  // give 8 regular and 10 × 1 + 2 = 12 extra, together 20, which is 10 × 2.
  const holidays = attendance.filter(({ status }) => statuses[status].holiday);
  const holidayHours = sum(holidays, (day) => day.workedHours);
  const hoursBeyondPlan = Math.max(0, holidayHours - sum(holidays, (day) => day.plannedHours));
  const ordinary = attendance.filter(({ status }) => statuses[status].present && !statuses[status].holiday);
  const overtimeHours = sum(ordinary, (day) => Math.max(0, day.workedHours - day.plannedHours));

  // Each day is offset by its own make-up hours, and the grace is taken off each day: with 10
  // minutes of grace, 12 and 8 minutes late leave 2 to deduct.
  const lateness = attendance.map((day) => afterMakeup(day.lateMinutes, day.makeupHours, rules));
  const deductibleLateMinutes = sum(lateness, (day) => Math.max(0, day.lateMinutes - rules.lateGraceMinutes));
  const absenceDays = attendance.filter(({ status }) => statuses[status].absent).length;

  return {
    ...input,
    rules,
    attendance,
    dailyRate: round2(dailyRate),
    hourlyRate: round2(hourlyRate),
    targetDays,
    creditedDays: round2(creditedDays),
    paidDays: paid.length,
    absenceDays,
    regularHours: round2(regularHours),
    overtimeHours: round2(overtimeHours),
    holidayHours: round2(holidayHours),
    lateDeductionMinutes: round2(deductibleLateMinutes),
    makeupHours: round2(sum(attendance, (day) => day.makeupHours)),
    thresholdSegments: weeks,
    passedSegments,
    failedSegments: weeks.length - passedSegments,
    fullCycle,
    ...amountsOf(input, rules, {
      basePay: input.payBasis === 'hourly' ? regularHours * hourlyRate : creditedDays * dailyRate,
      hourlyRate,
      absenceDays,
      lateMinutes: sum(lateness, (day) => day.lateMinutes),
      deductibleLateMinutes,
      overtimeHours,
      payableMakeupHours: sum(lateness, (day) => day.payableMakeupHours),
      holidayExtra: (holidayHours * (rules.holidayMultiplier - 1) + hoursBeyondPlan) * hourlyRate,
      purchases: input.purchases,
    }),
  };
}

/**
 * An unknown or missing status becomes 'absent', so such a day is unpaid and counts as an absence.
 * Fields not named here are passed on as they came.
 */
function readDay<Day extends Partial<PayrollWholeDay>>(day: Day) {
  return {
    ...day,
    status: keyOf(statuses, day.status, 'absent'),
    plannedHours: payrollNumber(day.plannedHours),
    workedHours: payrollNumber(day.workedHours),
    lateMinutes: payrollNumber(day.lateMinutes),
    makeupHours: payrollNumber(day.makeupHours),
  };
}

const isPaid = ({ status }: Pick<PayrollWholeDay, 'status'>): boolean => Boolean(statuses[status].paid);

function targetDaysOf(cycle: PayCycle, { monthlyDivisor }: PayrollRules, days: number): number {
  const targets: Record<PayCycle, number> = {
    monthly: monthlyDivisor,
    semi_monthly: monthlyDivisor / 2,
    weekly: 7,
    biweekly: 14,
    daily: 1,
  };
  // The cycle comes straight from the input, not from the normalized rules, so one outside the
  // table falls back to the number of days given.
  return targets[cycle] ?? days;
}

/** Seven days at a time from the first of the period. Who has come often enough is paid for all of them. */
function weeklyThresholdSegments(
  attendance: readonly Pick<PayrollWholeDay, 'status'>[],
  minimumDays: number,
): PayrollWeek[] {
  const weeks = Array.from({ length: Math.ceil(attendance.length / 7) }, (_, index) =>
    attendance.slice(index * 7, index * 7 + 7),
  );
  return weeks.map((week) => {
    const days = week.length;
    const paid = week.filter(isPaid).length;
    // Only 'rest' is unscheduled; fixed rest days and leave still count.
    const scheduled = week.filter(({ status }) => status !== 'rest').length;
    const complete = days === 7;
    // The last days of a period may be too few to reach the minimum, so there every scheduled day
    // has to be paid: work, work, rest passes with 2 of 2 and is credited 3.
    const passed = minimumDays > 0 && paid >= (complete ? minimumDays : scheduled);
    return { days, paid, scheduled, complete, passed, creditedDays: passed ? days : paid };
  });
}
