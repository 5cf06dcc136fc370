import { addDays, deviceTime } from '../../ui/dates/values';

const longestDays = 365;
const msPerDay = 86_400_000;

const todayHere = (): string => deviceTime().slice(0, 10);

/** An activity ends tomorrow at the earliest and a year from today at the latest. */
const limits = (): { min: string; max: string } => ({
  min: addDays(todayHere(), 1),
  max: addDays(todayHere(), longestDays),
});

/** The end that an activity has stays allowed as long as it goes on: on its last day, too, a wrong price can be put right. */
const isKept = (end: string, former: string): boolean => end === former && end >= todayHere();

/** For the calendar, with the end that the activity has. */
export function promotionEndDateLimits(former: string): { min: string; max: string } {
  const { min, max } = limits();
  if (!isKept(former, former)) return { min, max };
  return { min: former < min ? former : min, max: former > max ? former : max };
}

/** NaN where a date is missing. */
export const daysBetween = (start: string, end: string): number =>
  start && end ? (Date.parse(end) - Date.parse(start)) / msPerDay : Number.NaN;

/** What is wrong with a period; empty for a good one, and for one without an end or a beginning. */
export function promotionPeriodMessage(start: string | null, end: string | null, former: string): string {
  const days = daysBetween(start ?? '', end ?? '');
  if (days < 0) return '结束日期不能早于开始日期';
  if (!end || isKept(end, former)) return '';
  const { min, max } = limits();
  if (end < min) return `最早可选 ${min}`;
  if (end > max) return `最晚可选 ${max}`;
  return days > longestDays ? `活动最长${longestDays}天，请把结束日期改早` : '';
}
