import type { Database } from 'better-sqlite3';
import type { SalesPoint, SalesTrend } from '../../contract/sales';
import type { Fields } from '../requests/input';
import { addDays, daysFrom, storeTime } from '../store/store-time';
import { readReportDays } from './range';
import { salesInRange } from './reports';

interface Sum {
  slot: string;
  sale_amount: number;
  receipt_count: number;
}

/** More days than this are shown by months. */
const mostDays = 92;
const opensAt = 8;
const closesAt = 22;

/** Sales over time: a single day by hours, a longer range by days or months. */
export function salesTrend(db: Database, query: Fields, now: number): SalesTrend {
  const { first: start_date, last: end_date } = readReportDays(query);
  const days = daysFrom(start_date, end_date);
  const granularity = days === 0 ? 'hour' : days < mostDays ? 'day' : 'month';
  const clock = storeTime(now);
  const sumsBy = (slot: string): Map<string, Sum> => {
    const filter = salesInRange(query);
    const sums = db
      .prepare<unknown[], Sum>(
        `SELECT ${slot} AS slot, sum(s.amount_cents) / 100.0 AS sale_amount, count(*) AS receipt_count
         FROM sales s JOIN cashiers c ON c.id = s.cashier_id ${filter.sql} GROUP BY slot`,
      )
      .all(...filter.values);
    return new Map(sums.map((sum) => [sum.slot, sum]));
  };
  const byHour = (minutes: 30 | 60): SalesPoint[] => {
    const minute = minutes === 60 ? `'00'` : `iif(substr(s.sold_at, 15, 2) < '30', '00', '30')`;
    const sums = sumsBy(`substr(s.sold_at, 12, 3) || ${minute}`);
    const count = ((closesAt - opensAt) * 60) / minutes;
    return Array.from({ length: count }, (_, index) => {
      const time = (part: number): string => {
        const at = opensAt * 60 + part * minutes;
        return `${String(Math.floor(at / 60)).padStart(2, '0')}:${String(at % 60).padStart(2, '0')}`;
      };
      const starts = time(index);
      return {
        ...pointAt((index * minutes) / 60, sums.get(starts), `${start_date} ${starts}` > clock),
        starts_at: `${start_date}T${starts}`,
        ends_at: `${start_date}T${time(index + 1)}`,
        hour: Number(starts.slice(0, 2)),
        hour_label: starts,
      };
    });
  };
  const points = granularity === 'hour' ? byHour(60) : byDate(granularity, start_date, end_date, sumsBy, clock);
  return {
    start_date,
    end_date,
    granularity,
    as_of: new Date(now).toISOString(),
    sale_amount: Math.round(points.reduce((sum, point) => sum + point.sale_amount, 0) * 100) / 100,
    points,
    ...(granularity === 'hour' ? { half_hour_points: byHour(30) } : {}),
    ...(query.has('start_at') ? { start_at: query.text('start_at') } : {}),
    ...(query.has('end_at') ? { end_at: query.text('end_at') } : {}),
  };
}

function byDate(
  granularity: 'day' | 'month',
  first: string,
  last: string,
  sumsBy: (slot: string) => Map<string, Sum>,
  clock: string,
): SalesPoint[] {
  const length = granularity === 'day' ? 10 : 7;
  const sums = sumsBy(`substr(s.sold_at, 1, ${length})`);
  const days = Array.from({ length: daysFrom(first, last) + 1 }, (_, count) => addDays(first, count));
  const slots = new Set(days.map((day) => day.slice(0, length)));
  return [...slots].map((slot, index) => ({
    ...pointAt(index, sums.get(slot), slot > clock),
    date: granularity === 'day' ? slot : `${slot}-01`,
    is_weekend: granularity === 'day' && [0, 6].includes(new Date(`${slot}T12:00:00Z`).getUTCDay()),
  }));
}

const pointAt = (position: number, sum: Sum | undefined, is_future: boolean): SalesPoint => ({
  position,
  sale_amount: sum?.sale_amount ?? 0,
  receipt_count: sum?.receipt_count ?? 0,
  is_future,
  is_boundary: false,
  is_loaded: true,
  is_excluded: false,
});
