/*
 * Checks the two pure functions behind swipes and keys, mostly with values at their limits.
 */
import { expect, test } from 'vitest';
import { dayForKey } from './keys';
import { swipeDirection } from './swipe';

// With 50 px up or down, 1.35 × 50 = 67.5 px to the side are needed: 70 pass, 60 don't.
test.each([
  ['52 px to the left', -52, 0, 1000, 'next'],
  ['52 px to the right', 52, 0, 1000, 'prev'],
  ['51 px', -51, 0, 100, null],
  ['too slowly', -200, 0, 1001, null],
  ['steeply', 60, 50, 100, null],
  ['slanting', 70, -50, 100, 'prev'],
])('a finger that moves %s', (_name, x, y, time, direction) => {
  expect(swipeDirection({ x: 0, y: 0, time: 0 }, { x, y, time })).toBe(direction);
});

// PageUp from 31 March stops at February's last day; Home on a Sunday goes back six days.
test.each([
  ['ArrowLeft', '2027-01-01', '2026-12-31'],
  ['ArrowDown', '2027-02-26', '2027-03-05'],
  ['Home', '2027-02-07', '2027-02-01'],
  ['End', '2027-02-01', '2027-02-07'],
  ['PageUp', '2027-03-31', '2027-02-28'],
  ['PageDown', '2026-12-31', '2027-01-31'],
  ['a', '2027-02-01', null],
])('%s leads from %s to %s', (key, from, to) => {
  expect(dayForKey(key, from)).toBe(to);
});
