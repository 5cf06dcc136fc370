/*
 * Checks that release dates with slashes are read month first and that their zone is converted.
 */
import { expect, test } from 'vitest';
import { formatReleaseTime } from './update-time';

/** Shown with two no-break spaces between date and time. */
const shown = (text: string): string => text.replace(' ', '\u00a0\u00a0');

test('release dates with slashes have the month first', () => {
  expect(formatReleaseTime('5/7/2024 10:15 -03:00')).toBe(shown('2024-05-07 10:15'));
  expect(formatReleaseTime('5/7/2024 10:15 +00:00')).toBe(shown('2024-05-07 07:15'));
  // Read month first, 25 is no month; day and month aren't swapped to save it.
  expect(formatReleaseTime('25/12/2024')).toBe('未知');
  expect(formatReleaseTime(0)).toBe('未知');
});
