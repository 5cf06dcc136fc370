/*
 * Runs both swipe rules on the same movements, showing that a movement can begin as a swipe
 * without counting as a whole one.
 */
import { expect, test } from 'vitest';
import { isWholeSwipe, swipeBegins } from './skip-rules';

const start = { x: 100, y: 100 };
const moved = (x: number, y: number) => ({ x: start.x + x, y: start.y + y });

// For 20 across and 5 down the length is about 20.6, below the 23 required.
test.each([
  ['a wobble', 6, 4, 'not yet', false],
  ['a swipe to the left', -30, 5, 'yes', true],
  ['a short one', 14, 0, 'yes', false],
  ['a short one that drifts', 20, 5, 'yes', false],
  ['a steep one', 20, 40, 'no', false],
  ['scrolling', 3, 60, 'no', false],
])('%s', (_, x, y, begins, isWhole) => {
  expect([swipeBegins(start, moved(x, y)), isWholeSwipe(start, moved(x, y))]).toEqual([begins, isWhole]);
});
