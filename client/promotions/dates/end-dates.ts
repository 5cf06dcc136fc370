import { addDays, deviceTime } from '../../ui/dates/values';

const longestDays = 365;
const msPerDay = 86_400_000;

/** An activity ends tomorrow at the earliest and a year from today at the latest. */
export function promotionEndDateLimits(today = deviceTime().slice(0, 10)): { min: string; max: string } {
  return { min: addDays(today, 1), max: addDays(today, longestDays) };
}

/** What is wrong with an end date; empty for a good one and for none. */
function promotionEndDateMessage(date: string | null, { min, max } = promotionEndDateLimits()): string {
  if (!date) return '';
  if (date < min) return `最早可选 ${min}`;
  return date > max ? `最晚可选 ${max}` : '';
}

/** NaN where a date is missing. */
export const daysBetween = (start: string, end: string): number =>
  start && end ? (Date.parse(end) - Date.parse(start)) / msPerDay : Number.NaN;

/** What is wrong with a period; empty for a good one, and for one without an end or a beginning. */
export function promotionPeriodMessage(start: string | null, end: string | null): string {
  const days = daysBetween(start ?? '', end ?? '');
  if (days < 0) return '结束日期不能早于开始日期';
  return promotionEndDateMessage(end) || (days > longestDays ? `活动最长${longestDays}天，请把结束日期改早` : '');
}
