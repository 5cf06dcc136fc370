import type { PromotionRule, PromotionSlot } from '../../../contract/promotions';

/** Days are numbered from Sunday, 0, and shown from Monday on. */
export const PROMOTION_WEEKDAY_ORDER: readonly number[] = [1, 2, 3, 4, 5, 6, 0];
/** After "周", from Sunday on. */
export const PROMOTION_WEEKDAY_CHARS = '日一二三四五六';

/** On which days an activity holds; other programs store only the hours that it holds in. */
export function promotionWeekdays({ weekdays, schedule }: Partial<PromotionRule>): readonly number[] {
  if (Array.isArray(weekdays)) return weekdays;
  return schedule?.length ? [...new Set(schedule.map(({ weekday }) => weekday))] : PROMOTION_WEEKDAY_ORDER;
}

/** "每天", or "周一、二、五" */
export function weekdayText(days: readonly number[]): string {
  const chosen = PROMOTION_WEEKDAY_ORDER.filter((day) => days.includes(day));
  if (chosen.length === 7) return '每天';
  return `周${chosen.map((day) => PROMOTION_WEEKDAY_CHARS[day]).join('、')}`;
}

/** "19:00–21:30"; empty for the whole day. */
export function slotHours({ starts_at, ends_at }: PromotionSlot): string {
  const from = (starts_at || '00:00').slice(0, 5);
  const isUntilMidnight = !ends_at || ends_at >= '23:59';
  // In a narrow column the two times stay together.
  return from === '00:00' && isUntilMidnight ? '' : `${from}–\u2060${isUntilMidnight ? '24:00' : ends_at.slice(0, 5)}`;
}

/** "只限周一、二 19:00–21:30"; empty for an offer that holds all day and every day. */
export function promotionLimits(rule: Partial<PromotionRule>): string {
  const schedule = rule.schedule ?? [];
  if (!schedule.some(slotHours)) {
    const days = promotionWeekdays(rule);
    return days.length < 7 ? `只限${weekdayText(days)}` : '';
  }
  const days = new Map<string, number[]>();
  for (const slot of schedule) {
    const hours = slotHours(slot) || '全天';
    days.set(hours, [...(days.get(hours) ?? []), slot.weekday]);
  }
  return `只限${[...days].map(([hours, weekdays]) => `${weekdayText(weekdays)} ${hours}`).join('；')}`;
}

/** "周一、二 2026-03-01 至 2026-04-01 08:00:00–12:00:00；周日 …": slots of the same dates and hours together. */
export function describePromotionSchedule(slots: readonly PromotionSlot[]): string {
  const days = new Map<string, number[]>();
  for (const { weekday, starts_on, ends_on, starts_at = '', ends_at = '' } of slots) {
    const period = `${[starts_on, ends_on].filter(Boolean).join(' 至 ')} ${starts_at}–${ends_at}`;
    days.set(period, [...(days.get(period) ?? []), weekday]);
  }
  return [...days].map(([period, weekdays]) => `${weekdayText(weekdays)} ${period.trim()}`).join('；');
}
