import type { Day } from '../../contract/values';
import { invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';
import { daysFrom, isDay } from '../store/store-time';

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

/** "YYYY-MM-DDTHH:MM" as sales are dated. */
export const readMinute = (query: Fields, name: string): string | undefined =>
  query
    .optionalText(name, { pattern: /^\d{4}-\d\d-\d\dT\d\d:\d\d$/, message: '请选择正确的开始和结束时间。' })
    ?.replace('T', ' ');
