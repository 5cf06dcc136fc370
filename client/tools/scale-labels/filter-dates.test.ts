/*
 * Checks which chosen days are refused, with what text and at which field, and which moments the
 * days become; today is a fixed day.
 */
import { expect, test } from 'vitest';
import { dateProblems, momentsOf } from './filter-dates';

const today = '2026-03-09';

test.each([
  ['no days', '', '', '', ''],
  ['one day', '2026-03-08', '2026-03-08', '', ''],
  ['up to today', '2026-01-01', today, '', ''],
  ['a start after the end', '2026-03-08', '2026-03-07', '开始日期不能晚于结束日期。', ''],
  ['a start tomorrow', '2026-03-10', '', '开始日期不能晚于今天。', ''],
  ['an end tomorrow', '', '2026-03-10', '', '结束日期不能晚于今天。'],
])('%s', (_, start, end, ofStart, ofEnd) => {
  expect(dateProblems(start, end, today)).toEqual({ start: ofStart, end: ofEnd });
});

test('a day ends with the next one, also at the end of February', () => {
  // 2026 is no leap year, so the day after 28 February is 1 March.
  expect(momentsOf('2026-02-28', '2026-02-28')).toEqual({
    start: '2026-02-28T00:00:00-03:00',
    end: '2026-03-01T00:00:00-03:00',
  });
  expect(momentsOf('', '')).toEqual({});
});
