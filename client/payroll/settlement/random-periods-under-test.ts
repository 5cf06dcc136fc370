/*
 * Draws random periods from a seed, settles each with `calculate` and again in exact fractions,
 * and collects the amounts that disagree. Terms and rules are drawn in one place for both kinds of
 * period, and the attendance is added for the kind that is asked for. Every period has its own
 * `Chance`, so one that fails can be drawn again alone. That holds only while the draws keep their
 * order: another draw in between changes what the same seed yields.
 */
import type { DayStatus, PayrollRules } from '../../../contract/payroll-settlement';
import { Chance } from '../../core/chance-under-test';
import { addDays, daysInMonth } from '../../ui/dates/values';
import { calculate } from './calculate';
import {
  type ExactSlip,
  type HalfDayPeriod,
  settleHalfDaysExactly,
  settleWholeDaysExactly,
  type WholeDayPeriod,
} from './exact-settlement-under-test';
import { basisLabels, cycleLabels, statuses } from './tables';

/** Settlements of every kind, held against exact fractions. */

const keysOf = <Key extends string>(table: Readonly<Record<Key, unknown>>): Key[] => Object.keys(table) as Key[];

/** With the decimals that can be typed. */
const hundredths = (chance: Chance, most: number): number => chance.whole(0, most * 100) / 100;
/**
 * The condition is drawn first, so an amount uses up a further draw only when there is one.
 */
const sometimes = (chance: Chance, most: number): number => (chance.happens(4) ? hundredths(chance, most) : 0);

/**
 * The exact settlement reads these rules as they are, while `calculate` normalizes them. Each
 * value must therefore lie within the limits of the normalizing, or the two would reckon with
 * different rules. Pay basis and cycle are fixed here because both sides take them from the period
 * itself.
 */
const randomRules = (chance: Chance): PayrollRules => ({
  payBasis: 'monthly',
  cycle: 'monthly',
  monthlyDivisor: chance.oneOf([30, 30, 25, 26, 31]),
  standardHours: chance.oneOf([8, 8, 6, 7.5, 9.25]),
  restRuleType: 'weekly',
  weeklyRestDays: 1,
  monthlyRestDays: 0,
  fixedRestPaid: true,
  fixedRestWeekdays: [6],
  weeklyMinimumDays: chance.oneOf([0, 4, 5, 5.5]),
  presentismoPercent: chance.oneOf([0, 8.33, 10, 20]),
  presentismoMaxAbsences: chance.oneOf([0, 0.5, 2, 31]),
  presentismoMaxLate: chance.oneOf([0, 15, 60, 10_000]),
  lateGraceMinutes: chance.oneOf([0, 0, 5, 10]),
  lateMultiplier: chance.oneOf([0, 1, 1, 1.5]),
  overtimeMultiplier: chance.oneOf([1.5, 1.5, 2, 1.37]),
  holidayMultiplier: chance.oneOf([1, 2, 2, 2.5]),
  makeupMultiplier: chance.oneOf([1, 1, 1.25]),
  makeupOffsetsLate: !chance.happens(4),
  paidLeavePresentismo: true,
  purchaseDiscountEnabled: !chance.happens(4),
  purchaseDiscount: 0,
});

function randomTerms(chance: Chance): Omit<HalfDayPeriod, 'attendance'> & { dates: string[] } {
  // These years include leap years, so February comes with 28 and with 29 days.
  const month = `${chance.whole(2024, 2028)}-${String(chance.whole(1, 12)).padStart(2, '0')}`;
  const isMonth = chance.happens(3);
  // No start lies after the 28th, so the date exists in every month.
  const startDate = `${month}-${isMonth ? '01' : String(chance.whole(1, 28)).padStart(2, '0')}`;
  // Whole months get their true length, the others may run across a month's end. There is at least
  // one day, as an empty period would be refused.
  const days = isMonth ? daysInMonth(month) : chance.oneOf([1, 7, 14, 14, 15, chance.whole(1, 62)]);
  const payBasis = chance.oneOf(keysOf(basisLabels));
  // The cycle is drawn apart from the dates, so a monthly cycle also meets periods that are no
  // whole month. The added 0.01 keeps the wage above 0, which would make `calculate` throw.
  return {
    ...{ employeeId: 'e', employeeName: '', position: '', note: '' },
    cycle: chance.oneOf(keysOf(cycleLabels)),
    startDate,
    endDate: addDays(startDate, days - 1),
    payBasis,
    baseAmount: 0.01 + hundredths(chance, { monthly: 3_000_000, daily: 100_000, hourly: 15_000 }[payBasis]),
    rules: randomRules(chance),
    purchases: Array.from({ length: chance.whole(0, 6) }, () => ({
      name: 'Arroz',
      amount: hundredths(chance, 60_000),
      discount: chance.oneOf([0, 5, 10, 12.5, 15, 100]),
    })),
    otherBonus: sometimes(chance, 200_000),
    otherDeduction: sometimes(chance, 400_000),
    dates: Array.from({ length: days }, (_, index) => addDays(startDate, index)),
  };
}

/**
 * Drawn from the table itself, so a new status turns up here at once; if it is paid or kept back,
 * the lists of the exact settlement need it too.
 */
const randomStatus = (chance: Chance): DayStatus => (chance.happens(3) ? chance.oneOf(keysOf(statuses)) : 'work');

/**
 * Lateness, overtime and made-up hours stay far below the daily limits, so that clamping, which
 * the exact side doesn't do, changes nothing.
 */
function randomHalfDays(chance: Chance): HalfDayPeriod {
  const { dates, ...terms } = randomTerms(chance);
  const attendance = dates.map((date) => ({
    date,
    weekday: 0,
    firstTurnoStatus: randomStatus(chance),
    secondTurnoStatus: randomStatus(chance),
    plannedHours: 8,
    actualHours: 8,
    lateMinutes: chance.happens(4) ? chance.whole(1, 90) : 0,
    overtimeHours: sometimes(chance, 4),
    makeupHours: sometimes(chance, 1),
    note: '',
  }));
  return { ...terms, attendance };
}

/**
 * Up to twelve hours worked on a plan of eight give days below the plan as well as beyond it.
 */
function randomWholeDays(chance: Chance): WholeDayPeriod {
  const { dates, ...terms } = randomTerms(chance);
  const attendance = dates.map((date) => ({
    date,
    status: randomStatus(chance),
    plannedHours: 8,
    workedHours: chance.happens(3) ? hundredths(chance, 12) : 8,
    lateMinutes: chance.happens(4) ? chance.whole(1, 90) : 0,
    makeupHours: sometimes(chance, 1),
  }));
  return { ...terms, attendance };
}

/** Periods with an amount that is more than a cent away from what exact fractions say. */
export function wronglySettled(seed: number, count: number, days: 'half' | 'whole'): string[] {
  const wrong: string[] = [];
  for (let index = 0; index < count; index += 1) {
    // The period at `index` depends on `seed + index` alone: calling this with that sum as the
    // seed and a count of 1 repeats it.
    const chance = new Chance(seed + index);
    if (days === 'half') compare(seed + index, randomHalfDays(chance), settleHalfDaysExactly);
    else compare(seed + index, randomWholeDays(chance), settleWholeDaysExactly);
  }
  return wrong;

  function compare<Period extends HalfDayPeriod | WholeDayPeriod>(
    drawnFrom: number,
    period: Period,
    settleExactly: (period: Period) => ExactSlip,
  ): void {
    const result = calculate(period);
    const exact = settleExactly(period);
    // Only the amounts on the exact slip are compared; credited days, hours and the summary are
    // not.
    for (const line of keysOf(exact)) {
      // The text with two decimals is read as the decimal it shows, without the binary error of
      // the number. Against an exact 16,666.666…, the rounded 16,666.67 is off by a third of a
      // cent and passes, as does a difference of exactly one cent.
      const error = exact[line].minus(result[line].toFixed(2));
      if (error.compare('0.01') > 0 || error.compare('-0.01') < 0)
        wrong.push(`${line} is ${result[line]} in the period of ${days} days drawn from ${drawnFrom}`);
    }
  }
}
