import type { PromotionRule } from '../../../contract/promotions';

/** A moment by the device's clock, in the texts that rules are written in. */
export interface MomentParts {
  /** "2026-05-01" */
  date: string;
  /** "09:05:00" */
  time: string;
  /** 0 is Sunday. */
  weekday: number;
}

const twoDigits = (value: number): string => String(value).padStart(2, '0');

export function dateTimeParts(moment: Date): MomentParts {
  const day = [moment.getFullYear(), moment.getMonth() + 1, moment.getDate()];
  const time = [moment.getHours(), moment.getMinutes(), moment.getSeconds()];
  return { date: day.map(twoDigits).join('-'), time: time.map(twoDigits).join(':'), weekday: moment.getDay() };
}

/** Texts of one form compare as what they say; an end that isn't given bounds nothing. */
const isWithin = (value: string, first?: string | null, last?: string | null): boolean =>
  !(first && value < first) && !(last && value > last);

export function isInForce(rule: PromotionRule | null | undefined, { date, time, weekday }: MomentParts): boolean {
  if (!rule?.type || !isWithin(date, rule.starts_on, rule.ends_on)) return false;
  const { schedule } = rule;
  if (!Array.isArray(schedule) || schedule.length === 0) return true;
  const isOpen = schedule.some(
    (slot) =>
      Number(slot.weekday) === weekday &&
      isWithin(date, slot.starts_on, slot.ends_on) &&
      isWithin(time, slot.starts_at, slot.ends_at),
  );
  return isOpen || isLapsedFullWeekSchedule(rule, date);
}

export const isPromotionActive = (rule: PromotionRule | null | undefined, moment = new Date()): boolean =>
  isInForce(rule, dateTimeParts(moment));

/** Discounts that another program stored have ids of this form, whole pesos for prices, and hours that lag behind. */
export const isNumberedQuantityDiscount = ({ id }: PromotionRule): boolean =>
  /^quantity_discount:\d+:[^:]+$/.test(String(id));

/** Such a discount may keep a week of whole days that have all ended; then its own first and last day decide. */
function isLapsedFullWeekSchedule(rule: PromotionRule, date: string): boolean {
  const slots = rule.schedule ?? [];
  const weekdays = new Set(slots.map((slot) => Number(slot.weekday)));
  return (
    isNumberedQuantityDiscount(rule) &&
    slots.length === 7 &&
    [0, 1, 2, 3, 4, 5, 6].every((weekday) => weekdays.has(weekday)) &&
    slots.every(
      ({ starts_at, ends_at, ends_on }) =>
        (!starts_at || starts_at === '00:00:00') && (!ends_at || ends_at === '23:59:59') && ends_on && ends_on < date,
    )
  );
}
