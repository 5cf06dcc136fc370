/*
 * Settles a period a second time in exact fractions, so that the real settlement can be compared
 * with it. Days in halves and whole days are counted by separate functions, because they treat
 * lateness, holidays and full periods differently. Both hand what they counted to `slipOf`, which
 * turns it into money in the same way for either. Apart from the deduction for each purchase
 * nothing is rounded. The status lists and formulas are written out again here, so a changed rule
 * of pay has to be changed in both places.
 */
import type {
  DayStatus,
  PayrollAttendanceDay,
  PayrollInput,
  PayrollRules,
  PayrollWholeDay,
} from '../../../contract/payroll-settlement';
import { Fraction } from '../../core/prices/exact-under-test';

/** Wages reckoned slowly, as on paper, in exact fractions. It shares nothing with the real settlement. */

interface Terms extends Omit<PayrollInput, 'attendance' | 'rules'> {
  /**
   * Complete rules within their limits: nothing is filled in or clamped here.
   */
  rules: PayrollRules;
}
export interface HalfDayPeriod extends Terms {
  attendance: PayrollAttendanceDay[];
}
export interface WholeDayPeriod extends Terms {
  attendance: PayrollWholeDay[];
}

/**
 * The amounts that are compared; each has to be a numeric field of the payroll result under the
 * same name.
 */
type Line =
  | 'basePay'
  | 'presentismo'
  | 'overtimePay'
  | 'makeupPay'
  | 'holidayExtra'
  | 'purchaseTotal'
  | 'gross'
  | 'lateDeduction'
  | 'totalDeductions'
  | 'netBeforeCap'
  | 'carryoverDeduction'
  | 'net';
export type ExactSlip = Record<Line, Fraction>;

/**
 * These three lists decide what a status is worth. A plain `rest` is in none of them: it earns
 * nothing by itself, but takes nothing from a whole month either.
 */
const atWork: DayStatus[] = ['work', 'holiday_work', 'overtime'];
const paidAtHome: DayStatus[] = ['fixed_paid_rest', 'paid_leave', 'comp_rest', 'holiday_off'];
const keptBack: DayStatus[] = ['fixed_unpaid_rest', 'unpaid_leave', 'absent'];

const none = Fraction.of(0);
const smaller = (a: Fraction, b: Fraction): Fraction => (a.compare(b) < 0 ? a : b);
const atLeastNone = (amount: Fraction): Fraction => (amount.compare(0) < 0 ? none : amount);
const total = (amounts: readonly (Fraction | number)[]): Fraction =>
  amounts.reduce<Fraction>((sum, amount) => sum.plus(amount), none);

/**
 * A monthly wage of 300,000 with a divisor of 30 and 8 hours gives 10,000 a day and 1250 an hour.
 */
function wagesOf({ payBasis, baseAmount, rules }: Terms): { ofDay: Fraction; ofHour: Fraction } {
  const base = Fraction.of(baseAmount);
  if (payBasis === 'hourly') return { ofDay: base.times(rules.standardHours), ofHour: base };
  const ofDay = payBasis === 'monthly' ? base.over(rules.monthlyDivisor) : base;
  return { ofDay, ofHour: ofDay.over(rules.standardHours) };
}

/** Lateness that is left, and made-up hours that are paid. */
function madeUp(late: Fraction, hours: Fraction, rules: PayrollRules): { late: Fraction; hours: Fraction } {
  // With 90 minutes late and 2 hours made up, 90 minutes are set off: no lateness is left, and
  // half an hour is still paid.
  if (!rules.makeupOffsetsLate) return { late, hours };
  const minutes = smaller(hours.times(60), late);
  return { late: late.minus(minutes), hours: hours.minus(minutes.over(60)) };
}

export function settleHalfDaysExactly(period: HalfDayPeriod): ExactSlip {
  const { rules, attendance, startDate, endDate } = period;
  const wage = wagesOf(period);
  const halves = attendance.flatMap((day) => [day.firstTurnoStatus, day.secondTurnoStatus]);
  // Each half counts for 0.5, so a day with one half at work and one absent adds to both sums.
  const daysOf = (known: DayStatus[]): Fraction =>
    Fraction.of(halves.filter((status) => known.includes(status)).length).over(2);

  // A date is the last of its month if the day after it is a first. Dates without a time are read
  // as UTC, so adding 24 hours can't slip over a change of the clock.
  const dayAfter = new Date(Date.parse(endDate) + 86_400_000).toISOString();
  // The limit on the days shuts out longer spans that also run from a first to a month's end, such
  // as January and February together with 59 days.
  const isMonth = startDate.endsWith('-01') && dayAfter.endsWith('-01T00:00:00.000Z') && attendance.length < 32;
  let basePay = daysOf([...atWork, ...paidAtHome]).times(wage.ofDay);
  // By the hour only days at work are paid, each as the standard hours; paid rest and leave earn
  // nothing.
  if (period.payBasis === 'hourly') basePay = daysOf(atWork).times(wage.ofDay);
  else if (period.payBasis === 'monthly' && period.cycle === 'monthly' && isMonth)
    basePay = atLeastNone(Fraction.of(period.baseAmount).minus(daysOf(keptBack).times(wage.ofDay)));

  const late = total(attendance.map((day) => day.lateMinutes));
  const left = madeUp(late, total(attendance.map((day) => day.makeupHours)), rules);
  // Forgiven minutes are taken from the lateness of the whole period at once. The holiday extra
  // leaves out one ordinary wage, which the base pay already holds.
  return slipOf(period, {
    basePay,
    absentDays: daysOf(['absent']),
    late: left.late,
    chargedMinutes: atLeastNone(left.late.minus(rules.lateGraceMinutes * attendance.length)),
    overtimeHours: total(attendance.map((day) => day.overtimeHours)),
    makeupHours: left.hours,
    holidayExtra: daysOf(['holiday_work']).times(wage.ofDay).times(Fraction.of(rules.holidayMultiplier).minus(1)),
  });
}

export function settleWholeDaysExactly(period: WholeDayPeriod): ExactSlip {
  const { rules, attendance, cycle } = period;
  const wage = wagesOf(period);
  const isPaid = ({ status }: PayrollWholeDay): boolean => [...atWork, ...paidAtHome].includes(status);

  // How many days a full period is credited with, whatever number of days it really has.
  const target = {
    monthly: Fraction.of(rules.monthlyDivisor),
    semi_monthly: Fraction.of(rules.monthlyDivisor).over(2),
    weekly: Fraction.of(7),
    biweekly: Fraction.of(14),
    daily: Fraction.of(1),
  }[cycle];
  let earnedDays = 0;
  let missedWeeks = 0;
  // Weeks are counted in sevens from the first day of the period, not by the calendar, so the last
  // one may be shorter.
  for (let first = 0; first < attendance.length; first += 7) {
    const week = attendance.slice(first, first + 7);
    const paidDays = week.filter(isPaid).length;
    // A short week can't be asked for the weekly minimum: there every day that isn't `rest` has to
    // be paid.
    const enough = week.length === 7 ? rules.weeklyMinimumDays : week.filter(({ status }) => status !== 'rest').length;
    const isEnough = rules.weeklyMinimumDays > 0 && paidDays >= enough;
    // A week that reaches the minimum earns its rest days too: five paid days with a minimum of 5
    // count as 7. With a minimum of 0 no week passes, and paid days count singly.
    earnedDays += isEnough ? week.length : paidDays;
    if (!isEnough) missedWeeks += 1;
  }
  // Without a missed week, 31 days of a monthly cycle still count as the divisor, say 30. After a
  // missed one the earned days count, up to that same number.
  const creditedDays = missedWeeks ? smaller(target, Fraction.of(earnedDays)) : target;

  const hours = { regular: none, overtime: none, holiday: none, plannedOnHolidays: none };
  const lateness = { late: none, charged: none, makeup: none };
  for (const day of attendance) {
    const planned = Fraction.of(day.plannedHours);
    const worked = Fraction.of(day.workedHours);
    if (day.status === 'paid_leave' || day.status === 'holiday_off') hours.regular = hours.regular.plus(planned);
    else if (isPaid(day)) hours.regular = hours.regular.plus(smaller(worked, planned));
    // All hours of a worked holiday go here, so those beyond the plan become holiday extra and not
    // overtime.
    if (day.status === 'holiday_work') {
      hours.holiday = hours.holiday.plus(worked);
      hours.plannedOnHolidays = hours.plannedOnHolidays.plus(planned);
    } else if (atWork.includes(day.status)) hours.overtime = hours.overtime.plus(atLeastNone(worked.minus(planned)));
    // Set off day by day: hours made up on one day don't pay for lateness on another, and unused
    // forgiven minutes lapse with their day.
    const left = madeUp(Fraction.of(day.lateMinutes), Fraction.of(day.makeupHours), rules);
    lateness.late = lateness.late.plus(left.late);
    lateness.charged = lateness.charged.plus(atLeastNone(left.late.minus(rules.lateGraceMinutes)));
    lateness.makeup = lateness.makeup.plus(left.hours);
  }

  // With a multiplier of 2.5, ten holiday hours on a plan of eight add 1.5 × 10 + 2 = 17 hourly
  // wages. Planned and worked hours are compared over all holidays together.
  return slipOf(period, {
    basePay: period.payBasis === 'hourly' ? hours.regular.times(wage.ofHour) : creditedDays.times(wage.ofDay),
    absentDays: Fraction.of(attendance.filter(({ status }) => status === 'absent').length),
    late: lateness.late,
    chargedMinutes: lateness.charged,
    overtimeHours: hours.overtime,
    makeupHours: lateness.makeup,
    holidayExtra: Fraction.of(rules.holidayMultiplier)
      .minus(1)
      .times(hours.holiday)
      .plus(atLeastNone(hours.holiday.minus(hours.plannedOnHolidays)))
      .times(wage.ofHour),
  });
}

type Earned = Record<
  'basePay' | 'absentDays' | 'late' | 'chargedMinutes' | 'overtimeHours' | 'makeupHours' | 'holidayExtra',
  Fraction
>;

function slipOf(period: Terms, { basePay, holidayExtra, ...earned }: Earned): ExactSlip {
  const { rules } = period;
  const { ofHour } = wagesOf(period);
  // The bonus looks at lateness before any minutes are forgiven, so a late day can cost the bonus
  // without costing a deduction.
  const isReliable =
    earned.absentDays.compare(rules.presentismoMaxAbsences) <= 0 && earned.late.compare(rules.presentismoMaxLate) <= 0;
  const presentismo = isReliable ? basePay.times(rules.presentismoPercent).over(100) : none;
  const overtimePay = earned.overtimeHours.times(ofHour).times(rules.overtimeMultiplier);
  const makeupPay = earned.makeupHours.times(ofHour).times(rules.makeupMultiplier);
  const gross = total([basePay, presentismo, overtimePay, makeupPay, holidayExtra, period.otherBonus]);

  // Rounded one by one before they are added, as each purchase is a line of its own: 10.10 at 5 %
  // is 959.5 hundredths, thus 9.60.
  const purchases = period.purchases.map(({ amount, discount }) => {
    const percent = Fraction.of(100).minus(rules.purchaseDiscountEnabled ? discount : 0);
    // The amount in hundredths, times a hundredth for each percent.
    return Fraction.of(percent.times(amount).roundHalfUp()).over(100);
  });
  const purchaseTotal = total(purchases);
  const lateDeduction = earned.chargedMinutes.over(60).times(ofHour).times(rules.lateMultiplier);
  const totalDeductions = total([lateDeduction, purchaseTotal, period.otherDeduction]);
  const netBeforeCap = gross.minus(totalDeductions);
  return {
    ...{ basePay, presentismo, overtimePay, makeupPay, holidayExtra, purchaseTotal, gross, lateDeduction },
    ...{ totalDeductions, netBeforeCap, net: atLeastNone(netBeforeCap) },
    carryoverDeduction: atLeastNone(netBeforeCap.times(-1)),
  };
}
