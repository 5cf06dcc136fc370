import { buenosAiresTime } from './buenos-aires-time';

const unknown = '未知';
const betweenDateAndTime = '\u00a0\u00a0';

const written = /^(\d{4})[-/](\d{1,2})[-/](\d{1,2})(?:[T\s]+(\d{1,2}):(\d{2}))?(.*)$/s;
const zoned = /(?:Z|[+-]\d{2}:?\d{2})$/i;
/** What may stand between the minutes and the zone of an instant. */
const instantEnd = /^(:\d{2}(?:\.\d+)?)?\s*(?:(Z)|([+-]\d{2}):?(\d{2}))$/i;

/**
 * How people read a date wherever nothing shorter is asked for: "2024-05-07", with two no-break spaces and "09:05" behind
 * it when there is a time. Times with a zone become the shop's.
 */
export function displayInquiryUpdateDate(value: unknown): string {
  const text = String(value ?? '').trim();
  const parts = written.exec(text);
  if (!parts) return unknown;
  const [, year = '', month = '', day = '', hour, minute, rest = ''] = parts;
  if (!isCalendarDay(Number(year), Number(month), Number(day))) return unknown;
  const date = `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`;
  if (hour === undefined || minute === undefined) return date;
  if (Number(hour) > 23 || Number(minute) > 59) return unknown;
  const time = `${hour.padStart(2, '0')}:${minute}`;
  return zoned.test(text) ? shopTime(date, time, rest) : `${date}${betweenDateAndTime}${time}`;
}

function isCalendarDay(year: number, month: number, day: number): boolean {
  const date = new Date(Date.UTC(year, month - 1, day));
  return year >= 1900 && date.getUTCMonth() === month - 1 && date.getUTCDate() === day;
}

function shopTime(date: string, time: string, end: string): string {
  const parts = instantEnd.exec(end);
  if (!parts) return unknown;
  const [, seconds = '', utc, hours, minutes] = parts;
  const instant = new Date(`${date}T${time}${seconds}${utc ? 'Z' : `${hours}:${minutes}`}`);
  if (Number.isNaN(instant.getTime())) return unknown;
  return buenosAiresTime(instant).slice(0, 16).replace('T', betweenDateAndTime);
}
