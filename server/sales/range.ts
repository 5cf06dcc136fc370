import type { Day, Month } from '../../contract/values';
import { invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';
import { addDays, daysFrom, instantOfMinute, isDay } from '../store/store-time';

/** Both included. */
export interface DayRange {
  first: Day;
  last: Day;
}

export function readDays(query: Fields): DayRange {
  const first = query.text('start_date');
  const last = query.text('end_date');
  if (!isDay(first) || !isDay(last) || first > last) throw invalidInput('请选择正确的开始和结束日期。', 'start_date');
  return { first, last };
}

/** The pages offer the last ten years and the begun one. */
const mostDays = 11 * 366;

/** Of a report, which has a figure for each day or month. */
export function readReportDays(query: Fields): DayRange {
  const days = readDays(query);
  if (daysFrom(days.first, days.last) > mostDays)
    throw invalidInput('日期范围太长，一次最多查询10年，请缩短后再查。', 'start_date');
  return days;
}

/** As sales are dated, "YYYY-MM-DD HH:MM:SS"; both included. */
export interface TimeRange {
  from: string;
  to: string;
}

export interface SalesRange extends DayRange, TimeRange {
  /** The days of which nothing is left out. */
  whole: DayRange | undefined;
  /** What is left of the first and the last day. */
  parts: TimeRange[];
}

/** Days, or minutes within them. */
export function readSalesRange(query: Fields): SalesRange {
  const { first, last } = readReportDays(query);
  const from = `${readMinute(query, 'start_at') ?? `${first} 00:00`}:00`;
  const to = `${readMinute(query, 'end_at') ?? `${last} 23:59`}:59`;
  if (from > to || from.slice(0, 10) !== first || to.slice(0, 10) !== last)
    throw invalidInput('开始时间要早于结束时间，并与日期一致。', 'start_at');
  return { first, last, from, to, ...inDays({ from, to }) };
}

const readMinute = (query: Fields, name: string): string | undefined => {
  const minute = query.optionalText(name);
  if (minute === undefined) return undefined;
  // Refuses what is none.
  instantOfMinute(minute);
  return minute.replace('T', ' ');
};

/** The months, "YYYY-MM", of which nothing is left out, and what is left of others. */
export function inMonths({ from, to }: TimeRange): { whole: TimeRange | undefined; parts: TimeRange[] } {
  const [first, last] = [from.slice(0, 7), to.slice(0, 7)];
  const whole = {
    from: from === `${first}-01 00:00:00` ? first : monthAfter(first, 1),
    to: to === `${lastDayOf(last)} 23:59:59` ? last : monthAfter(last, -1),
  };
  if (whole.from > whole.to) return { whole: undefined, parts: [{ from, to }] };
  return {
    whole,
    parts: [
      ...(whole.from === first ? [] : [{ from, to: `${lastDayOf(first)} 23:59:59` }]),
      ...(whole.to === last ? [] : [{ from: `${last}-01 00:00:00`, to }]),
    ],
  };
}

export const monthAfter = (month: Month, months: number): Month => {
  const [year = 0, number = 0] = month.split('-').map(Number);
  return new Date(Date.UTC(year, number - 1 + months, 1)).toISOString().slice(0, 7);
};

export function monthsBetween(first: Day, last: Day): Month[] {
  const months = [first.slice(0, 7)];
  for (let month = monthAfter(first.slice(0, 7), 1); month <= last.slice(0, 7); month = monthAfter(month, 1))
    months.push(month);
  return months;
}

export const lastDayOf = (month: Month): Day => addDays(`${monthAfter(month, 1)}-01`, -1);

function inDays({ from, to }: TimeRange): Pick<SalesRange, 'whole' | 'parts'> {
  const [firstDay, lastDay] = [from.slice(0, 10), to.slice(0, 10)];
  const beginsWhole = from.endsWith(' 00:00:00');
  const endsWhole = to.endsWith(' 23:59:59');
  if (firstDay === lastDay && !(beginsWhole && endsWhole)) return { whole: undefined, parts: [{ from, to }] };
  const whole = {
    first: beginsWhole ? firstDay : addDays(firstDay, 1),
    last: endsWhole ? lastDay : addDays(lastDay, -1),
  };
  return {
    whole: whole.first > whole.last ? undefined : whole,
    parts: [
      ...(beginsWhole ? [] : [{ from, to: `${firstDay} 23:59:59` }]),
      ...(endsWhole ? [] : [{ from: `${lastDay} 00:00:00`, to }]),
    ],
  };
}
