/*
 * Pins down which periods a comparison covers and how their dates are shortened, with fixed days
 * instead of the clock's.
 */
import { expect, test } from 'vitest';
import { salesCategoryComparisonRanges, salesCategorySummaryDate } from './periods';

const texts = (...query: Parameters<typeof salesCategoryComparisonRanges>): string[] =>
  salesCategoryComparisonRanges(...query).map(({ label, range_text }) => `${label} ${range_text}`);

test('periods are whole, but for the present one, which ends today', () => {
  // Date counts months from 0, so this is Wednesday, 12 March; the present week began on Monday
  // the 10th.
  expect(texts(4, 'week', new Date(2025, 2, 12))).toEqual([
    '前3周 2025-02-17 至 2025-02-23',
    '前2周 2025-02-24 至 2025-03-02',
    '上周 2025-03-03 至 2025-03-09',
    '本周 2025-03-10 至 2025-03-12',
  ]);
  // A month that has no 31st.
  expect(texts(2, 'month', new Date(2025, 2, 31))).toEqual([
    '上月 2025-02-01 至 2025-02-28',
    '本月 2025-03-01 至 2025-03-31',
  ]);
  // Days yield two periods although five are asked for, and a minute before midnight still counts
  // as the same day.
  expect(texts(5, 'day', new Date(2025, 0, 1, 23, 59))).toEqual(['昨天 2024-12-31', '今天 2025-01-01']);
  expect(texts(2, 'year', new Date(2025, 1, 3))[0]).toBe('去年 2024-01-01 至 2024-12-31');
});

test.each([
  ['2025-03-01', '2025-03-01', '2025-03-01'],
  ['2025-03-01', '2025-03-31', '2025-03-01–03-31'],
  ['2024-12-30', '2025-01-05', '24/12-30–25/01-05'],
])('%s to %s in short', (start_date, end_date, text) => {
  // A single day is written once, and the years appear at both ends only if they differ.
  expect(salesCategorySummaryDate({ start_date, end_date })).toBe(text);
});
