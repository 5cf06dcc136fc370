/*
 * Checks the six-month limit to the minute: exactly six months isn't old yet, 31 August reaches
 * back to the end of February, and an empty or unreadable time isn't old.
 */
import { expect, test } from 'vitest';
import { isProductUpdateOlderThanSixMonths } from './updated-at-age';

test.each([
  ['2025-08-31T10:00', '2025-02-28T09:59', true],
  ['2025-08-31T10:00', '2025-02-28T10:00', false],
  ['2024-08-31T10:00', '2024-02-29T09:59', true],
  ['2025-03-15T10:00', '2024-09-15T09:59', true],
  ['2025-03-15T10:00', '', false],
  ['2025-03-15T10:00', 'yesterday', false],
])('on %s a product changed at %j is old: %j', (now, updatedAt, isOld) => {
  expect(isProductUpdateOlderThanSixMonths(updatedAt, now)).toBe(isOld);
});
