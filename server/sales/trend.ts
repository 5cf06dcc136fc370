/*
 * Builds the sales curve of a chosen range. The distance between its first and last day decides
 * the step; the sums are then fetched by half hour, day or month and laid out as points. The total
 * is taken from the points that are sent. Only a single day gets a second curve, by half hours.
 */
import type { Database } from 'better-sqlite3';
import type { SalesPoint, SalesTrend } from '../../contract/sales';
import type { Fields } from '../requests/input';
import { addDays, daysFrom } from '../store/store-time';
import { ChosenSales } from './chosen-sales';
import { sentMinutes } from './documents';
import {
  closingPoint,
  hoursWithin,
  openingHours,
  pointOfDay,
  pointOfMonth,
  pointsOfDay,
  soldByDate,
  soldByHalfHour,
  totalOf,
} from './points';
import { monthsBetween } from './range';

/** More days than this are shown by months. */
const mostDays = 92;

/** Sales over time: a single day by hours, a longer range by days or months. */
export function salesTrend(db: Database, query: Fields, now: number): SalesTrend {
  const chosen = new ChosenSales(db, query);
  const { first, last } = chosen.range;
  const days = daysFrom(first, last);
  // `days` is the distance, not the count: 91 means 92 days with both ends included and is still
  // shown by days, while 92 turns to months.
  const granularity = days === 0 ? 'hour' : days < mostDays ? 'day' : 'month';
  const curves = granularity === 'hour' ? hours(db, chosen, now) : { points: dates(db, chosen, granularity, now) };
  return {
    start_date: first,
    end_date: last,
    granularity,
    as_of: new Date(now).toISOString(),
    sale_amount: totalOf(curves.points),
    ...curves,
    ...sentMinutes(query),
  };
}

function hours(db: Database, chosen: ChosenSales, now: number): Pick<SalesTrend, 'points' | 'half_hour_points'> {
  const sold = soldByHalfHour(db, chosen);
  const { first: day } = chosen.range;
  // The hours are settled once, so both curves cover the same part of the day.
  const shown = { day, hours: hoursWithin(openingHours(sold), chosen.range), now };
  const points = pointsOfDay(sold, { ...shown, step: 60 });
  // Taken from the hourly points and added to both curves, which therefore end alike.
  const closing = closingPoint(points);
  return {
    points: [...points, ...closing],
    half_hour_points: [...pointsOfDay(sold, { ...shown, step: 30 }), ...closing],
  };
}

function dates(db: Database, chosen: ChosenSales, unit: 'day' | 'month', now: number): SalesPoint[] {
  const { first, last } = chosen.range;
  const sold = soldByDate(db, chosen, unit);
  if (unit === 'month')
    return monthsBetween(first, last).map((month, position) => pointOfMonth(sold, month, position, now));
  // Goes through the range rather than the sums, so a day without a sum keeps its position. From
  // the 1st to the 3rd the distance is 2, hence three points.
  return Array.from({ length: daysFrom(first, last) + 1 }, (_, position) =>
    pointOfDay(sold, addDays(first, position), position, now),
  );
}
