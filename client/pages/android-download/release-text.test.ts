/*
 * Pins the texts for sizes and times, including input that is neither.
 */
import { expect, test } from 'vitest';
import { packageSizeText, releaseTimeText } from './release-text';

test.each([
  [0, '未知'],
  [undefined, '未知'],
  ['many', '未知'],
  [52_428_800, '50.0 MB'],
])('a size of %s reads %s', (size, text) => {
  expect(packageSizeText(size)).toBe(text);
});

test('a release time that is none reads so, and midnight is 00', () => {
  expect(releaseTimeText('soon')).toBe('未知');
  // Months count from 0, so 8 is September; the date is built in local time, as it is shown.
  expect(releaseTimeText(new Date(2026, 8, 7, 0, 5).toISOString())).toBe('2026/09/07 00:05');
});
