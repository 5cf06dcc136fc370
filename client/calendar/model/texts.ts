/*
 * Chooses the photo and the words for a holiday record. Chinese records are looked up by their
 * Chinese names and Argentine ones by the Spanish name; where a table has no entry, a general
 * photo or the record's own description steps in. The narrative for the dialog builds on the
 * description, but goes empty for religious holidays and becomes one fixed sentence for payroll.
 */
import type { HolidayRecord } from '../../../contract/calendar';
import { argentinaDescriptions, religiousHolidays } from '../texts/descriptions';
import { narratives } from '../texts/narratives';
import { argentinaPhotos, chinaPhotos } from '../texts/photos';
import { isChinese } from './kinds';

/**
 * For this day the narrative is passed over, so its description stands alone.
 */
const nationalDay = '中华人民共和国成立纪念日';
const forPayroll = '当天的工资按考勤状态和薪资规则计算。';

/** A file in the folder of the calendar's photos, or nothing. */
export function calendarPhotoFile(record: HolidayRecord | null | undefined): string {
  if (!record) return '';
  if (isChinese(record)) {
    const general = record.holiday_type === 'china_remembrance' ? 'remembrance.webp' : '';
    // The short name goes first: 除夕 is found under it, and the full name serves where the short
    // one is empty.
    return chinaPhotos[record.short_name || record.chinese_name] ?? general;
  }
  return argentinaPhotos[record.spanish_name] ?? generalArgentinePhoto(record);
}

/**
 * The order counts: a bridge day that is also flagged national keeps the tourism photo.
 */
function generalArgentinePhoto({ holiday_type, is_national_holiday }: HolidayRecord): string {
  if (holiday_type === 'tourism_non_working') return 'argentina-tourism.webp';
  if (holiday_type === 'non_working') return argentinaPhotos['Jueves Santo'] ?? '';
  if (is_national_holiday) return 'argentina-patriotic.webp';
  return argentinaPhotos['Día no laborable con fines turísticos'] ?? '';
}

/** As the value of `--holiday-photo`. */
export function holidayPhoto(record: HolidayRecord | null | undefined): string {
  const file = calendarPhotoFile(record);
  return file ? `url("/calendar-photos/${file}?v=207")` : 'none';
}

/** One or two paragraphs, with an empty line between them. */
export function detailDescription(record: HolidayRecord): string {
  const own = record.description_zh;
  // An Argentine text from the table replaces the description in the record; a Chinese record
  // keeps its own.
  const [first, second] = isChinese(record)
    ? [own, record.chinese_name === nationalDay ? '' : narratives[record.chinese_name]]
    : [argentinaDescriptions[record.spanish_name] ?? own, narratives[record.spanish_name]];
  return [first, second].filter(Boolean).join('\n\n');
}

export const isArgentinaReligiousHoliday = (record: HolidayRecord): boolean =>
  !isChinese(record) && religiousHolidays.has(record.spanish_name);

/** Compact: for payroll, which asks what the day means for the wages. */
export function detailNarrative(record: HolidayRecord, isCompact = false): string {
  // This comes before the compact form, so payroll gets no sentence for these days either.
  if (isArgentinaReligiousHoliday(record)) return '';
  return isCompact ? forPayroll : detailDescription(record);
}
