/*
 * Checks what a form says about a credential, stores it through AccountCalendar and answers with
 * its state at a given `now`. The input alone is stored; days left, progress and expiry are worked
 * out at each reading, so they cannot go stale. Checking and showing both take their two instants
 * from one function, so they agree on when a credential ends. Adding, changing and listing all
 * answer in the same shape.
 */
import type { CalendarCredential, CalendarCredentialInput } from '../../contract/calendar';
import type { Id } from '../../contract/values';
import { invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';
import { searchable, searchWords } from '../store/search/words';
import { addDays, daysFrom, instantOf, instantOfMinute, storeDay } from '../store/store-time';
import { readDay } from './days';
import type { AccountCalendar, Item } from './items';

const minuteMs = 60_000;
/**
 * From 00:00 to 23:59 with both digits of the hour; 24:00 is refused.
 */
const timeOfDay = /^([01]\d|2[0-3]):[0-5]\d$/;

export function readCredential(fields: Fields): CalendarCredentialInput {
  // Either time may be left out; validity() then falls back on whole days.
  const time = (name: string): string =>
    fields.optionalText(name, { pattern: timeOfDay, message: '请选择正确的时间。' }) ?? '';
  const credential: CalendarCredentialInput = {
    name: fields.text('name', { max: 100, message: '请填写证件名称，最多 100 个字。' }),
    issued_date: readDay(fields, 'issued_date', '请选择发证日期。'),
    expiry_date: readDay(fields, 'expiry_date', '请选择到期日期。'),
    issued_time: time('issued_time'),
    expiry_time: time('expiry_time'),
    remind_days: fields.whole('remind_days', { min: 0, max: 3650, message: '提前提醒请填 0 到 3650 天。' }),
    notes: fields.optionalText('notes', { min: 0, max: 1000, message: '备注最多 1000 个字。' }) ?? '',
  };
  const { begins, ends } = validity(credential);
  // Equal instants are refused too, so credentialOf never divides by zero. One day for both dates
  // passes when no times are given, because the end is then the next midnight.
  if (ends <= begins) throw invalidInput('到期日期要晚于发证日期，请检查。', 'expiry_date');
  return credential;
}

/** Without times of day it holds from the first minute of the one day to the last of the other. */
function validity({ issued_date, issued_time, expiry_date, expiry_time }: CalendarCredentialInput) {
  // The end itself no longer counts: with expiry 2026-03-27 and no time, `ends` is 00:00 on the
  // 28th.
  return {
    begins: instantOfMinute(`${issued_date}T${issued_time || '00:00'}`),
    ends: expiry_time ? instantOfMinute(`${expiry_date}T${expiry_time}`) : instantOf(addDays(expiry_date, 1)),
  };
}

function credentialOf({ id, input }: Item<CalendarCredentialInput>, now: number): CalendarCredential {
  const { begins, ends } = validity(input);
  // Counted in store days, not hours: a credential that ran out at noon today is expired with 0
  // days left.
  const remaining_days = daysFrom(storeDay(now), input.expiry_date);
  // Below 0 before the issue and above 100 after the end, hence the clamp further down. Of the 36
  // hours from 00:00 on the 20th to 12:00 on the 21st, 18 make 50.
  const progress = Math.round(((now - begins) / (ends - begins)) * 100);
  // Minutes are there only when a time of expiry was given. They are cut towards zero, so 30
  // seconds before the end show 0 while is_expired is still false.
  return {
    ...input,
    id,
    remaining_days,
    ...(input.expiry_time && { remaining_minutes: Math.trunc((ends - now) / minuteMs) }),
    is_expired: now >= ends,
    progress_percent: Math.min(100, Math.max(0, progress)),
    reminder_due: remaining_days <= input.remind_days,
    calendar_date: input.expiry_date,
  };
}

/** Whatever runs out first comes first. */
export function credentialsOf(calendar: AccountCalendar, query: string, now: number): CalendarCredential[] {
  // Each word has to occur in the name or the notes, not all in the same one. Without words,
  // every() lets all credentials through.
  const words = searchWords(query);
  return calendar
    .items<CalendarCredentialInput>('credential')
    .filter(({ input }) => words.every((word) => searchable(`${input.name} ${input.notes}`).includes(word)))
    .map((item) => credentialOf(item, now))
    .sort((one, other) => one.expiry_date.localeCompare(other.expiry_date));
}

/**
 * Neither this nor changeCredential checks the credential again: it must have come through
 * readCredential.
 */
export const addCredential = (
  calendar: AccountCalendar,
  credential: CalendarCredentialInput,
  now: number,
): CalendarCredential => credentialOf(calendar.add('credential', credential, now), now);

/**
 * An unknown id throws in calendar.item, before anything is written.
 */
export const changeCredential = (
  calendar: AccountCalendar,
  id: Id,
  credential: CalendarCredentialInput,
  now: number,
): CalendarCredential => credentialOf(calendar.change(calendar.item('credential', id), credential), now);
