/*
 * Turns typed text into a padded day or a refusal that names the first wrong part: form, year,
 * month, then day.
 */
import { daysInMonth, twoDigits } from '../../ui/dates/values';

export type TypedDate = { readonly day: string } | { readonly refusal: string };

export const incompleteDate = '请填写完整日期，例如 2027-1-2。';

/**
 * The `\2` wants the same separator twice, so 2027-1/2 is refused.
 */
const separated = /^(\d{4})([-/.])(\d{1,2})\2(\d{1,2})$/;
/**
 * The empty group stands in for the separator, so both patterns number their parts alike.
 */
const joined = /^(\d{4})()(\d\d)(\d\d)$/;

/** Reads "2027-1-2", "2027/1/2" and "20270102". */
export function readTypedDate(text: string): TypedDate {
  const [, year, , month, day] = separated.exec(text.trim()) ?? joined.exec(text.trim()) ?? [];
  if (!year) return { refusal: incompleteDate };
  if (year === '0000') return { refusal: '没有0000年，请核对年份。' };
  if (Number(month) < 1 || Number(month) > 12) return { refusal: `没有${Number(month)}月，请核对月份。` };
  const monthText = `${year}-${twoDigits(Number(month))}`;
  if (Number(day) < 1 || Number(day) > daysInMonth(monthText)) {
    return { refusal: `${year}年${Number(month)}月没有${Number(day)}日，请核对日期。` };
  }
  return { day: `${monthText}-${twoDigits(Number(day))}` };
}
