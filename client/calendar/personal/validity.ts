import type { CalendarCredential } from '../../../contract/calendar';
import type { Day } from '../../../contract/values';
import { addDays, addMonths, daysInMonth, isDay, twoDigits } from '../../ui/dates/values';

/** How long a credential still holds, in words, and until when one of a given duration does. */

const wholeNumber = (value: unknown): number => {
  const number = Number(value);
  return Number.isFinite(number) ? Math.max(0, Math.floor(number)) : 0;
};

/** Nothing without a date or a duration. A month without the day of issue ends on its last. */
export function expiryFromDuration(issued: Day, years: unknown, months: unknown, days: unknown): Day | '' {
  const monthCount = wholeNumber(years) * 12 + wholeNumber(months);
  const dayCount = wholeNumber(days);
  if (!isDay(issued) || monthCount + dayCount === 0) return '';
  const month = addMonths(issued.slice(0, 7), monthCount);
  const day = Math.min(Number(issued.slice(8)), daysInMonth(month));
  return addDays(`${month}-${twoDigits(day)}`, dayCount);
}

/** To the minute, where the server says it. */
export function remainingTime({ remaining_minutes, remaining_days, is_expired }: CalendarCredential): string {
  if (typeof remaining_minutes !== 'number' || !Number.isFinite(remaining_minutes))
    return remainingDays(remaining_days);
  const minutes = Math.floor(Math.abs(remaining_minutes));
  const parts = [
    [Math.floor(minutes / 1440), '天'],
    [Math.floor((minutes % 1440) / 60), '小时'],
    [minutes % 60, '分钟'],
  ] as const;
  const duration = parts.filter(([count]) => count > 0).map(([count, unit]) => `${count} ${unit}`);
  if (duration.length === 0) return is_expired ? '已过期' : '现在到期';
  return [is_expired ? '已过期' : '剩余', ...duration].join(' ');
}

function remainingDays(days: number): string {
  if (days === 0) return '今天到期';
  return days < 0 ? `已过期 ${-days} 天` : `剩余 ${days} 天`;
}

export function credentialReminderTitle({ name, remaining_days: days }: CalendarCredential): string {
  const subject = name || '证件';
  if (days === 0) return `${subject}今天到期`;
  return days < 0 ? `${subject}已过期${-days}天` : `${subject}还有${days}天到期`;
}
