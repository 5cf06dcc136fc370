/*
 * Sets the period of a query beside as many earlier ones as it asks for, each with its curve,
 * total and holidays. The ranges are reckoned first, the oldest at the front; then one of three
 * functions draws all curves by hour, day or month, and labels and totals are put to them by
 * index. Receipts that are looked for stand in temporary tables of the connection, so a period's
 * sales must be read before the next period is chosen.
 */
import type { Database } from 'better-sqlite3';
import type { Holiday, PeriodComparison, SalesPeriod, SalesPoint } from '../../contract/sales';
import type { Day } from '../../contract/values';
import { yearHolidays } from '../calendar/holidays';
import { Fields } from '../requests/input';
import { addDays, daysFrom, isDay, storeDay } from '../store/store-time';
import { ChosenSales } from './chosen-sales';
import {
  openingHours,
  pointOfDay,
  pointOfMonth,
  pointsOfDay,
  soldByDate,
  soldByHalfHour,
  totalOf,
  weekdayName,
} from './points';
import { type DayRange, monthsBetween, readReportDays } from './range';

type Unit = PeriodComparison['unit'];

/** What a period is called, and by what its curve is drawn. Those of months are whole years. */
const units = {
  day: { now: '今天', before: '昨天', name: '天', granularity: 'hour' },
  week: { now: '本周', before: '上周', name: '周', granularity: 'day' },
  month: { now: '今年', before: '去年', name: '年', granularity: 'month' },
} as const satisfies Record<Unit, unknown>;

/** The period of the query and those before it, the oldest first. */
export function comparePeriods(db: Database, query: Fields, now: number): PeriodComparison {
  const latest = readReportDays(query);
  const count = query.whole('period_count', { min: 2, max: 12 });
  const unit = query.has('unit') ? query.oneOf('unit', ['day', 'month']) : 'week';
  // With a count of 3 the periods lie 2, 1 and 0 steps back, so the last is the one asked for.
  const ranges = Array.from({ length: count }, (_, index) => periodBefore(latest, unit, count - 1 - index));
  const periods = ranges.map((range) => ({
    range,
    // As it is counted: receipts are looked for in one period at a time.
    get chosen() {
      // The query's other conditions stay, only the days are replaced. Each reading of `chosen`
      // looks for the receipts anew and empties the tables of the one before: read it once for a
      // period and use it at once.
      return new ChosenSales(db, new Fields({ ...query.values, start_date: range.first, end_date: range.last }));
    },
  }));
  const curves = { day: byHour, week: byDay, month: byMonth }[unit](db, periods, now);
  const today = storeDay(now);
  return {
    unit,
    granularity: units[unit].granularity,
    periods: ranges.map((range, index): SalesPeriod => {
      const points = curves[index] ?? [];
      return {
        is_current: range.first <= today && today <= range.last,
        ...labelsOf(range, unit, count - 1 - index),
        start_date: range.first,
        end_date: range.last,
        sale_amount: totalOf(points),
        holidays: unit === 'month' ? [] : holidaysWithin(range),
        points,
      };
    }),
  };
}

function periodBefore({ first, last }: DayRange, unit: Unit, count: number): DayRange {
  if (unit === 'month') return { first: yearsBefore(first, count), last: yearsBefore(last, count) };
  // Weeks move by 7 days, so weekdays match even if the range is shorter. Days move by the length
  // of the range: 3 days, 2 steps back, begin 6 days earlier, and no two periods overlap.
  const days = (unit === 'week' ? 7 : daysFrom(first, last) + 1) * count;
  return { first: addDays(first, -days), last: addDays(last, -days) };
}

function yearsBefore(day: Day, years: number): Day {
  const year = String(Number(day.slice(0, 4)) - years).padStart(4, '0');
  const same = year + day.slice(4);
  // Only 29 February can be missing in another year: 2024-02-29 becomes 2023-02-28.
  return isDay(same) ? same : `${year}-02-28`;
}

function labelsOf({ first }: DayRange, unit: Unit, count: number): Pick<SalesPeriod, 'label' | 'detail_label'> {
  const { now, before, name } = units[unit];
  // 0 and 1 steps back have words of their own; from 2 on the number is put in, as in 前2周.
  const label = [now, before][count] ?? `前${count}${name}`;
  return { label, detail_label: { day: weekdayName(first), week: label, month: `${first.slice(0, 4)}年` }[unit] };
}

interface Period {
  range: DayRange;
  chosen: ChosenSales;
}

function byHour(db: Database, periods: readonly Period[], now: number): SalesPoint[][] {
  const sold = periods.map(({ chosen }) => soldByHalfHour(db, chosen));
  // Taken from all periods together, so that every curve has the same hours and they can be laid
  // over each other.
  const hours = openingHours(...sold);
  return periods.map(({ range }, index) =>
    withHolidays(range, pointsOfDay(sold[index] ?? new Map(), { day: range.first, hours, step: 60, now })),
  );
}

const byDay = (db: Database, periods: readonly Period[], now: number): SalesPoint[][] =>
  periods.map(({ range, chosen }) => {
    const { first, last } = range;
    const sold = soldByDate(db, chosen, 'day');
    // Both ends count: Monday to Sunday are 6 days apart and make 7 points.
    const points = Array.from({ length: daysFrom(first, last) + 1 }, (_, position) =>
      pointOfDay(sold, addDays(first, position), position, now),
    );
    return withHolidays(range, points);
  });

const byMonth = (db: Database, periods: readonly Period[], now: number): SalesPoint[][] =>
  periods.map(({ range: { first, last }, chosen }) => {
    const sold = soldByDate(db, chosen, 'month');
    return monthsBetween(first, last).map((month, position) => pointOfMonth(sold, month, position, now));
  });

function withHolidays(range: DayRange, points: readonly SalesPoint[]): SalesPoint[] {
  const holidays = holidaysWithin(range);
  return points.map((point) => ({ ...point, holidays: holidays.filter(({ date }) => date === point.date) }));
}

function holidaysWithin({ first, last }: DayRange): Holiday[] {
  // A week over New Year needs the holidays of both years; the dates then cut them to the range.
  // The zeros only satisfy the type.
  const [firstYear = 0, lastYear = 0] = [first, last].map((day) => Number(day.slice(0, 4)));
  return Array.from({ length: lastYear - firstYear + 1 }, (_, years) => yearHolidays(firstYear + years).items)
    .flat()
    .filter(({ date, is_national_holiday }) => is_national_holiday && date >= first && date <= last)
    .map(({ date, chinese_name }) => ({ date, name: chinese_name }));
}
