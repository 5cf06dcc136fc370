/*
 * Checks the arithmetic behind a drag with plain numbers, without a page.
 */
import { expect, test } from 'vitest';
import { goesAfter, movedTo, scrollSpeed } from './rules';

/**
 * The middle is at x 140 and y 220; the quarters of a cell end at y 210 and 230.
 */
const target = { left: 100, top: 200, width: 80, height: 40 };

test.each([
  ['upper half of a row', 110, 215, false, false],
  ['lower half of a row', 110, 225, false, true],
  ['middle band of a cell, left', 120, 220, true, false],
  ['middle band of a cell, right', 160, 220, true, true],
  ['top of a cell, right', 160, 205, true, false],
  ['bottom of a cell, left', 120, 235, true, true],
])('over the %s', (_, x, y, twoDimensional, after) => {
  expect(goesAfter({ x, y }, target, twoDimensional)).toBe(after);
});

// The index counts among the other items, after the moved one is taken out.
test('a row moves to a place among the others', () => {
  expect(movedTo(['a', 'b', 'c'], 'a', 2)).toEqual(['b', 'c', 'a']);
  expect(movedTo(['a', 'b'], 'new', 0)).toEqual(['new', 'a', 'b']);
});

// The zone is 46 px here, so 23 lies halfway into it and gives 23 / 46, or 0.5. Beyond the ends
// the speed stays at 1.
test.each([
  [300, 0],
  [23, -0.5],
  [-200, -1],
  [577, 0.5],
  [900, 1],
])('at %i of 600 px the list scrolls with a speed of %f', (y, speed) => {
  expect(scrollSpeed(y, 0, 600)).toBe(speed);
});
