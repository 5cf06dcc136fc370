/*
 * Turns chosen sales into the points of a chart. Queries first sum the sales into maps keyed by a
 * text for the time: a half hour, a day or a month. The point builders then go through the times
 * to be shown and look each one up, so a time without sales still gets a point, with zeros.
 * Amounts stay in cents in the maps and are divided by 100 when a point is made. Keys and lookups
 * must be written in exactly the same form.
 */
import type { Database } from 'better-sqlite3';
import type { SalesPoint } from '../../contract/sales';
import type { Cents, Day } from '../../contract/values';
import { storeTime } from '../store/store-time';
import type { ChosenSales } from './chosen-sales';
import type { TimeRange } from './range';

interface Sold {
  slot: string;
  amount: Cents;
  receipts: number;
}

/**
 * A time without sales has no entry; readers must take undefined as zero.
 */
type SoldBySlot = ReadonlyMap<string, Sold>;

const bySlot = (rows: readonly Sold[]): SoldBySlot => new Map(rows.map((row) => [row.slot, row]));

/** By "YYYY-MM-DD" or "YYYY-MM". */
export function soldByDate(db: Database, { counted }: ChosenSales, unit: 'day' | 'month'): SoldBySlot {
  // The first seven characters of "2026-03-05" are its month, "2026-03".
  const slot = unit === 'day' ? 'day' : 'substr(day, 1, 7)';
  return bySlot(
    db
      .prepare<unknown[], Sold>(
        `SELECT ${slot} AS slot, sum(amount_cents) AS amount, sum(receipts) AS receipts FROM ${counted.sql} GROUP BY slot`,
      )
      .all(...counted.values),
  );
}

/** By half hours, "YYYY-MM-DD HH:00" and "…:30"; for a few days. */
export function soldByHalfHour(db: Database, { receipts }: ChosenSales): SoldBySlot {
  // The first 14 characters reach past the hour's colon: "2026-03-05 14:47:10" becomes "2026-03-05
  // 14:" and then "30".
  return bySlot(
    db
      .prepare<unknown[], Sold>(
        `SELECT substr(sold_at, 1, 14) || iif(substr(sold_at, 15, 2) < '30', '00', '30') AS slot,
           sum(amount_cents) AS amount, count(*) AS receipts
         FROM sales ${receipts.sql} GROUP BY slot`,
      )
      .all(...receipts.values),
  );
}

/** Minutes since midnight. */
interface OpeningHours {
  from: number;
  to: number;
}

/**
 * Reads by position, so the text must start like "2026-03-05 14:30", which gives 870.
 */
const minutesOf = (slot: string): number => Number(slot.slice(11, 13)) * 60 + Number(slot.slice(14, 16));

/** The usual hours of a shop, and whole ones around everything that was sold before or after them. */
export function openingHours(...days: readonly SoldBySlot[]): OpeningHours {
  const times = days.flatMap((sold) => [...sold.keys()].map(minutesOf));
  // A first sale in the 07:30 slot moves the opening to 07:00. One in the 22:00 slot lasts until
  // 22:30, so closing moves to 23:00. Without sales, 08:00 to 22:00 remains.
  return {
    from: Math.floor(Math.min(8 * 60, ...times) / 60) * 60,
    to: Math.ceil(Math.max(22 * 60, ...times.map((time) => time + 30)) / 60) * 60,
  };
}

/** Those that the range touches. */
export const hoursWithin = ({ from, to }: OpeningHours, range: TimeRange): OpeningHours => ({
  from: Math.max(from, Math.floor(minutesOf(range.from) / 60) * 60),
  to: Math.min(to, Math.ceil((minutesOf(range.to) + 1) / 60) * 60),
});

/**
 * Midnight at the end of a day, 1440, becomes "24:00" and does not wrap to "00:00".
 */
const clockText = (minutes: number): string =>
  `${String(Math.floor(minutes / 60)).padStart(2, '0')}:${String(minutes % 60).padStart(2, '0')}`;

interface TimesOfDay {
  day: Day;
  /**
   * Both ends must lie a whole number of steps apart, as the number of points is their distance
   * divided by the step.
   */
  hours: OpeningHours;
  /** The length of a point's time in minutes. */
  step: 30 | 60;
  now: number;
}

export function pointsOfDay(sold: SoldBySlot, { day, hours: { from, to }, step, now }: TimesOfDay): SalesPoint[] {
  const clock = storeTime(now);
  // From 08:00 to 22:00 are 840 minutes: 14 points by the hour, 28 by the half hour.
  return Array.from({ length: (to - from) / step }, (_, index) => {
    const begins = from + index * step;
    const starts = clockText(begins);
    // The map knows only half hours, so a point of an hour adds two of them.
    const halves = [begins, ...(step === 60 ? [begins + 30] : [])].map((time) => sold.get(`${day} ${clockText(time)}`));
    // Positions are counted in hours: half-hour points stand at 0, 0.5, 1 and so share an axis
    // with hourly ones. A point that has already begun is not future.
    return {
      ...pointAt((index * step) / 60, added(halves), `${day} ${starts}` > clock),
      starts_at: `${day}T${starts}`,
      ends_at: `${day}T${clockText(begins + step)}`,
      hour: Math.floor(begins / 60),
      hour_label: starts,
      axis_label: starts,
      date: day,
      weekday: weekdayName(day),
      is_weekend: isWeekend(day),
      ordered_at: `${day}T${starts}:00-03:00`,
    };
  });
}

/** Where the last hour ends: the axis needs room for its second half. */
export function closingPoint(hours: readonly SalesPoint[]): SalesPoint[] {
  const last = hours.at(-1);
  // Without points there is no end to mark.
  if (!last?.ends_at) return [];
  const time = last.ends_at.slice(-5);
  const place = { position: last.position + 1, starts_at: last.ends_at, hour_label: time, axis_label: time };
  // Copied from the last point, but with its sales set to zero, or they would be counted twice.
  return [{ ...last, ...place, sale_amount: 0, receipt_count: 0, is_boundary: true }];
}

const weekdays = ['星期日', '星期一', '星期二', '星期三', '星期四', '星期五', '星期六'];

/**
 * Midnight UTC is read back in UTC, so the server's own time zone cannot shift the weekday.
 */
const weekdayOf = (day: Day): number => new Date(`${day}T00:00:00Z`).getUTCDay();
export const weekdayName = (day: Day): string => weekdays[weekdayOf(day)] ?? '';
const isWeekend = (day: Day): boolean => [0, 6].includes(weekdayOf(day));

/**
 * Today is not future: "2026-03-05" is the beginning of the clock's text and therefore sorts
 * before it.
 */
export const pointOfDay = (sold: SoldBySlot, day: Day, position: number, now: number): SalesPoint => ({
  ...pointAt(position, sold.get(day), day > storeTime(now)),
  date: day,
  axis_label: weekdayName(day).replace('星期', '周'),
  weekday: weekdayName(day),
  is_weekend: isWeekend(day),
  ordered_at: `${day}T00:00:00-03:00`,
});

/**
 * The running month is not future for the same reason as today in pointOfDay. Number turns "03"
 * into 3 for the label.
 */
export const pointOfMonth = (sold: SoldBySlot, month: string, position: number, now: number): SalesPoint => ({
  ...pointAt(position, sold.get(month), month > storeTime(now)),
  date: `${month}-01`,
  axis_label: `${Number(month.slice(5))}月`,
  ordered_at: `${month}-01T00:00:00-03:00`,
});

type Amount = Pick<Sold, 'amount' | 'receipts'>;

const added = (sold: readonly (Amount | undefined)[]): Amount =>
  sold.reduce<Amount>(
    (sum, one) => ({ amount: sum.amount + (one?.amount ?? 0), receipts: sum.receipts + (one?.receipts ?? 0) }),
    { amount: 0, receipts: 0 },
  );

const pointAt = (position: number, sold: Amount | undefined, is_future: boolean): SalesPoint => ({
  position,
  sale_amount: (sold?.amount ?? 0) / 100,
  receipt_count: sold?.receipts ?? 0,
  is_future,
  is_boundary: false,
  is_loaded: true,
  is_excluded: false,
});

/**
 * Adds in cents and rounds there, so that 0.1 and 0.2 give 0.3 without a trailing error.
 */
export const totalOf = (points: readonly SalesPoint[]): number =>
  Math.round(points.reduce((sum, { sale_amount }) => sum + sale_amount * 100, 0)) / 100;
