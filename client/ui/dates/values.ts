/**
 * The picker's arithmetic on texts in the form that inputs hold. Such texts sort by time, and no change of the clocks
 * can shift them.
 */

export interface DateFormat {
  readonly type: 'date' | 'month' | 'time' | 'datetime-local';
  /** The time goes down to the second. */
  readonly seconds: boolean;
}

/** A moment on the wall clock, "2026-03-09T18:30:00". */
export type Moment = string;

/** Both ends can be chosen. For a time either may be empty: no limit. */
export interface DateBounds {
  readonly min: string;
  readonly max: string;
}

export const twoDigits = (value: number): string => String(value).padStart(2, '0');
const fourDigits = (value: number): string => String(value).padStart(4, '0');
const yearOf = (text: string): number => Number(text.slice(0, 4));
const monthOf = (text: string): number => Number(text.slice(5, 7));

export function daysInMonth(month: string): number {
  const date = new Date(0);
  date.setUTCFullYear(yearOf(month), monthOf(month), 0);
  return date.getUTCDate();
}

/** Days before the first of the month in a week that starts on Monday. */
export function leadingDays(month: string): number {
  return (new Date(`${month}-01T00:00:00Z`).getUTCDay() + 6) % 7;
}

export function addDays(day: string, days: number): string {
  const date = new Date(`${day}T00:00:00Z`);
  date.setUTCDate(date.getUTCDate() + days);
  return date.toISOString().slice(0, 10);
}

export function addMonths(month: string, months: number): string {
  const index = yearOf(month) * 12 + monthOf(month) - 1 + months;
  return `${fourDigits(Math.floor(index / 12))}-${twoDigits((index % 12) + 1)}`;
}

export function isDay(text: string): boolean {
  return /^\d{4}-(0[1-9]|1[0-2])-\d\d$/.test(text) && Number(text.slice(8)) >= 1 && text.slice(8) <= lastDay(text);
}

const lastDay = (text: string): string => twoDigits(daysInMonth(text));

/** What an input's value says; the day that it doesn't say is taken from `now`, a time that it doesn't say is 0. */
export function momentOf(value: string, { type }: DateFormat, now: Moment): Moment {
  const [date = '', time = ''] = type === 'time' ? ['', value] : value.split('T');
  const day = type === 'month' ? `${date}-01` : date;
  const [hour = '', minute = '', second = ''] = time.split(':').map((part) => part.slice(0, 2));
  const clock = [hour, minute, second].map((part) => part.padStart(2, '0')).join(':');
  return `${isDay(day) ? day : now.slice(0, 10)}T${clock}`;
}

export function dateValue(moment: Moment, { type, seconds }: DateFormat): string {
  const end = seconds ? 19 : 16;
  switch (type) {
    case 'date':
      return moment.slice(0, 10);
    case 'month':
      return moment.slice(0, 7);
    case 'time':
      return moment.slice(11, end);
    case 'datetime-local':
      return moment.slice(0, end);
  }
}

/** Inputs leave out seconds that are 0. */
const withSeconds = (value: string): string => (/(^|T)\d\d:\d\d$/.test(value) ? `${value}:00` : value);

export function isEarlier(one: string, other: string): boolean {
  return withSeconds(one) < withSeconds(other);
}

export function isWithin(value: string, { min, max }: DateBounds): boolean {
  return !(min && isEarlier(value, min)) && !(max && isEarlier(max, value));
}

/** Whether day or month buttons of this value can be pressed: a bound counts as far as the button's own value goes. */
export function isOffered(value: string, { min, max }: DateBounds): boolean {
  return value >= min.slice(0, value.length) && value <= max.slice(0, value.length);
}

/**
 * Ten years back and five ahead, narrowed by the input's own limits. A value from before or after that, such as an old
 * hire date, widens the window to its year: opening the picker must not change it.
 */
export function baseBounds(
  { type }: DateFormat,
  input: { readonly value: string; readonly min: string; readonly max: string },
  year: number,
): DateBounds {
  if (type === 'time') return { min: input.min, max: input.max };
  const valueYear = yearOf(input.value) || year;
  const firstYear = fourDigits(Math.min(year - 10, valueYear));
  const lastYear = fourDigits(Math.max(year + 5, valueYear));
  const window = {
    date: { min: `${firstYear}-01-01`, max: `${lastYear}-12-31` },
    month: { min: `${firstYear}-01`, max: `${lastYear}-12` },
    'datetime-local': { min: `${firstYear}-01-01T00:00:00`, max: `${lastYear}-12-31T23:59:59` },
  }[type];
  return narrowed(window, input);
}

/** The stricter of two limits at each end. */
export function narrowed(bounds: DateBounds, { min = '', max = '' }: Partial<DateBounds>): DateBounds {
  return {
    min: min && (!bounds.min || isEarlier(bounds.min, min)) ? min : bounds.min,
    max: max && (!bounds.max || isEarlier(max, bounds.max)) ? max : bounds.max,
  };
}

export function clamped(moment: Moment, format: DateFormat, { min, max }: DateBounds): Moment {
  const value = dateValue(moment, format);
  if (min && isEarlier(value, min)) return momentOf(min, format, moment);
  if (max && isEarlier(max, value)) return momentOf(max, format, moment);
  return moment;
}

/** The same day of another month, or that month's last. */
export function movedToMonth(moment: Moment, month: string, { type }: DateFormat): Moment {
  const day = type === 'month' ? '01' : [moment.slice(8, 10), lastDay(month)].sort()[0];
  return `${month}-${day}${moment.slice(10)}`;
}

/** First and last month that the bounds leave in a year. */
export function monthsOfYear(year: number, { min, max }: DateBounds): [number, number] {
  return [year === yearOf(min) ? monthOf(min) : 1, year === yearOf(max) ? monthOf(max) : 12];
}

export const yearsOf = ({ min, max }: DateBounds): [number, number] => [yearOf(min), yearOf(max)];

/** The device's own clock. */
export function deviceTime(now = new Date()): Moment {
  const day = [fourDigits(now.getFullYear()), twoDigits(now.getMonth() + 1), twoDigits(now.getDate())].join('-');
  return `${day}T${[now.getHours(), now.getMinutes(), now.getSeconds()].map(twoDigits).join(':')}`;
}
