import type { HolidayRecord } from '../../../contract/calendar';
import { separator } from '../days';

/** What sort of day a record tells of: the class of its labels, the words for it, and whether the calendar shows it. */

const bridgeDay = '桥假';

export const isChinese = ({ country }: HolidayRecord): boolean => country === 'china';
const isBridgeDay = ({ holiday_type }: HolidayRecord): boolean => holiday_type === 'tourism_non_working';

/** The style of its labels, and the order of records that share a day. */
export function typeKey(record: HolidayRecord): string {
  if (isChinese(record)) {
    if (record.holiday_type === 'china_remembrance') return 'china-remembrance';
    return record.holiday_type === 'china_solar_term' ? 'china-solar-term' : 'china-traditional';
  }
  if (record.is_national_holiday) return 'national';
  return isBridgeDay(record) ? 'tourism' : 'nonworking';
}

/** Its short form ends at the separator. */
export function typeLabel(record: HolidayRecord): string {
  if (isChinese(record)) {
    if (record.is_national_holiday) return '中国法定节假日';
    if (record.holiday_type === 'china_remembrance') return '中国重大历史纪念日';
    return record.holiday_type === 'china_solar_term' ? '中国节气' : '中国传统节日';
  }
  if (isBridgeDay(record)) return `桥假${separator}不是法定节假日，由雇主决定是否上班`;
  if (record.is_national_holiday) return `阿根廷法定节假日${separator}休息照领工资，上班领双倍`;
  return record.holiday_type === 'non_working' ? `非工作日${separator}由雇主决定是否上班` : '阿根廷节日';
}

/** For lists, which have no room for the explanation. */
export const shortTypeLabel = (record: HolidayRecord): string => typeLabel(record).split(separator)[0] ?? '';

export function eventName(record: HolidayRecord): string {
  if (isBridgeDay(record)) return bridgeDay;
  return (record.short_name || record.chinese_name || '').replaceAll('旅游桥假', bridgeDay);
}

/** With the anniversary, where there is one. */
export const eventTitle = (record: HolidayRecord): string =>
  [eventName(record), record.anniversary_label].filter(Boolean).join(separator);

/** Days on which some work and others don't are left to payroll. */
export const isVisibleCalendarHoliday = (record: HolidayRecord): boolean =>
  isChinese(record) || record.is_national_holiday || isBridgeDay(record);

/** On one day, remembrance comes before solar terms and festivals. */
export const byDateAndKind = (one: HolidayRecord, other: HolidayRecord): number =>
  compare(one.date, other.date) || compare(typeKey(one), typeKey(other));

const compare = (one: string, other: string): number => Number(one > other) - Number(one < other);
