/*
 * Checks the scrolling arithmetic on plain numbers, without a page.
 */
import { expect, test } from 'vitest';
import { distanceToFollow, distanceToShow, visibleSpan } from './rules';

const visible = { top: 100, bottom: 500 };

test('what is left of the screen is what all boxes leave, less the margin', () => {
  // The top is 20 + 12 and the bottom 400 - 12; a box without a top doesn't limit it.
  expect(visibleSpan([{ top: 0, bottom: 800 }, { top: 20, bottom: 450 }, { bottom: 400 }], 12)).toEqual({
    top: 32,
    bottom: 388,
  });
  // The margins would put the bottom at 8, above the top at 12.
  expect(visibleSpan([{ top: 0, bottom: 20 }], 12)).toBeNull();
});

test.each([
  ['in view', 200, 240, 0],
  ['below', 480, 524, 24],
  ['above', 60, 104, -40],
  ['too high for the room', 50, 700, 200],
])('a box that is %s scrolls by the least', (_, top, bottom, distance) => {
  expect(distanceToShow({ top, bottom }, visible)).toBe(distance);
});

// A field of 40 px leaves 360 of the 400 px free. A new row rests 0.45 of that, 162 px, below the
// top: 350 - 162 = 188.
test.each([
  ['in the same row, in view', 400, 440, true, 0],
  ['in the same row, half covered', 480, 520, true, 20],
  ['in a new row near the end', 450, 490, false, 188],
  ['in a new row near the start', 120, 160, false, 0],
  ['above the view', 80, 120, false, -20],
  ['too high for the room', 150, 700, true, 50],
])('the editor follows a field %s', (_, top, bottom, isSameRow, distance) => {
  expect(distanceToFollow({ top, bottom }, visible, isSameRow)).toBeCloseTo(distance);
});
