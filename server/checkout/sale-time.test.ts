/*
 * Checks timeOfSale with its three clocks given in whole days, each row putting the till's clock,
 * the opening and the shop's clock in another order.
 */
import { expect, test } from 'vitest';
import { timeOfSale } from './sale-time';

const day = 86_400_000;

// Till ahead: max(540, 499) is 540, capped by now at 500. Till behind: 135 is lifted to the
// opening at 499.
test.each<[string, [createdAt: number, openedAt: number, now: number], number]>([
  ['all clocks right', [500 * day, 499 * day, 501 * day], 500 * day],
  ['the till’s ahead', [540 * day, 499 * day, 500 * day], 500 * day],
  ['the till’s behind', [135 * day, 499 * day, 500 * day], 499 * day],
  ['the shop’s a year behind', [500 * day, 499 * day, 135 * day], 500 * day],
  ['the shop’s ahead when the till was opened', [500 * day, 540 * day, 501 * day], 501 * day],
])('a sale stands in the books of its day: %s', (_, clocks, expected) => {
  expect(timeOfSale(...clocks)).toBe(expected);
});
