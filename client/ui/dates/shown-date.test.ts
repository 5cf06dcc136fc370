/*
 * Checks which written dates `displayInquiryUpdateDate` can read, and that it answers the rest
 * with one fixed word.
 */
import { describe, expect, test } from 'vitest';
import { displayInquiryUpdateDate } from './shown-date';

/** Shown with two no-break spaces between date and time. */
const shown = (text: string): string => text.replace(' ', '\u00a0\u00a0');

describe('a date as people read it', () => {
  // Without a zone the time stays as written. With one it moves to three hours behind UTC, so
  // 02:30Z on 7 May reads 23:30 on 6 May. Seconds are cut off, not rounded.
  test.each([
    ['2024-5-7', '2024-05-07'],
    ['2024/05/07 9:05', '2024-05-07 09:05'],
    ['  2024-05-07T09:05:59.250 ', '2024-05-07 09:05'],
    ['2024-02-29', '2024-02-29'],
    ['2024-05-07T02:30:00Z', '2024-05-06 23:30'],
    ['2024-05-07  10:15:30.5-03:00', '2024-05-07 10:15'],
    ['2024/5/7 9:05+0000', '2024-05-07 06:05'],
  ])('%s reads %s', (text, expected) => {
    expect(displayInquiryUpdateDate(text)).toBe(shown(expected));
  });

  // An impossible part makes the whole value unknown; it must not roll over, as 29 February 2023
  // would into 1 March.
  test.each<[value: unknown, reason: string]>([
    ['', 'nothing'],
    [null, 'nothing'],
    [20240507, 'a bare number'],
    ['2023-02-29', 'a day that the year lacks'],
    ['2024-04-31 10:00', 'a 31 April'],
    ['1899-12-31', 'a year before 1900'],
    ['2024-13-01', 'a month 13'],
    ['2024-05-07 24:00', 'an hour 24'],
    ['2024-05-07 10:60', 'a minute 60'],
    ['2024-05-07 10:15 about noon Z', 'an unreadable instant'],
    ['2024-05-07T10:15:61Z', 'a second 61'],
  ])('%s, %s, is unknown', (value) => {
    expect(displayInquiryUpdateDate(value)).toBe('未知');
  });
});
