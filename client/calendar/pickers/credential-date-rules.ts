import type { Day, Month } from '../../../contract/values';
import { addDays, daysInMonth, isDay, leadingDays } from '../../ui/dates/values';
import { daysBetween } from '../days';

const mostDays = 365_000;
export const lastYear = 9999;
export const yearsOnPage = 12;

/** Whole weeks from Monday on, with the neighbouring months' days; nothing after the last day that can be written. */
export function daysOnPage(month: Month): Day[] {
  const lead = leadingDays(month);
  const count = Math.ceil((lead + daysInMonth(month)) / 7) * 7;
  const first = `${month}-01`;
  return Array.from({ length: count }, (_, index) => addDays(first, index - lead)).filter(isDay);
}

/** The day of a date input's value, with or without a time. */
export const dayOfValue = (value: string): Day | '' => (isDay(value.slice(0, 10)) ? value.slice(0, 10) : '');

/** How long it holds, in days; empty where that has no answer. */
export function validityDays(issued: Day | '', expiry: Day): string {
  return issued && issued <= expiry ? String(daysBetween(issued, expiry)) : '';
}

type ToldExpiry = { readonly day: Day } | { readonly refusal: string };

/** The last day of what holds for a typed number of days. */
export function expiryAfter(issued: Day | '', days: string): ToldExpiry {
  if (!issued) return { refusal: '请先选择发证日期，再填有效天数。' };
  if (!/^\d+$/.test(days) || Number(days) > mostDays) return { refusal: `有效天数请填 0 到 ${mostDays} 的整数。` };
  const day = addDays(issued, Number(days));
  return isDay(day) ? { day } : { refusal: '这个到期日期太远了，请填少一些天数。' };
}

interface Limits {
  /** Of the credential, when it is the expiry that is chosen. */
  readonly issued: Day | '';
  readonly min: string;
  readonly max: string;
}

/** What speaks against a date. */
export function refusalOfDate(day: Day, { issued, min, max }: Limits): string {
  if (day < '1000') return '请核对年份。';
  if (issued && day < issued) return '到期日期不能早于发证日期，请重新选择。';
  const isAllowed = !(min && day < min.slice(0, 10)) && !(max && day > max.slice(0, 10));
  return isAllowed ? '' : '超出可选范围，请重新选择。';
}

/** The years of a page that begins with this one. */
export function yearsFrom(first: number): number[] {
  const count = Math.min(yearsOnPage, lastYear - first + 1);
  return Array.from({ length: count }, (_, index) => first + index);
}

export const firstYearOfPage = (first: number): number => Math.min(lastYear - yearsOnPage + 1, Math.max(1, first));
