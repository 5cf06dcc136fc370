/*
 * Checks ranges for a 700-pixel box: 19 rows fill it, and 10 spare ones go on either side.
 */
import { expect, it } from 'vitest';
import { windowsMarketWindow } from './row-window';

it.each([
  [1000, 0, [0, 39]],
  [1000, 3800, [90, 129]],
  [10, 0, [0, 10]],
  [1000, -50, [0, 39]],
])('of %d rows, scrolled by %d pixels, those from %j are drawn', (count, scrolled, expected) => {
  expect(windowsMarketWindow(count, scrolled, 700)).toEqual(expected);
});
