/*
 * Checks the presets against one fixed Sunday, 2026-03-01, where a week ends just as a month
 * begins.
 */
import { expect, test } from 'vitest';
import { shopToday } from '../../ui/dates/buenos-aires-time';
import { presetDays } from './days';

test.each([
  ['today', '2026-03-01', '2026-03-01'],
  ['yesterday', '2026-02-28', '2026-02-28'],
  // A Sunday, the last day of its week
  ['week', '2026-02-23', '2026-03-01'],
  ['7', '2026-02-23', '2026-03-01'],
  ['month', '2026-03-01', '2026-03-01'],
  ['30', '2026-01-31', '2026-03-01'],
])('%s is from %s to %s', (preset, start, end) => {
  expect(presetDays(preset, '2026-03-01')).toEqual({ start, end });
});

test('the day is that of the shop, not of the device', () => {
  // Buenos Aires is three hours behind UTC, so there it is still 23:59:59 on 1 March.
  expect(shopToday(new Date('2026-03-02T02:59:59Z'))).toBe('2026-03-01');
});
