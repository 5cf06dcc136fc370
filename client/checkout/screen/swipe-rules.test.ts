/*
 * Checks the verdict on a finished swipe at its limits and just beyond them, and the running
 * verdict on a finger that still moves.
 */
import { expect, test } from 'vitest';
import { type Course, courseOf, isSwipeBack } from './swipe-rules';

const start = { x: 200, y: 300 };
const at = (across: number, along: number) => ({ x: start.x + across, y: start.y + along });

// The row at the limits meets them all exactly: 1.8 times 40 is 72, the least way across.
test.each<[string, boolean, number, number, number]>([
  ['to the left', true, -80, 10, 300],
  ['to the right', true, 80, -10, 300],
  ['at the limits', true, 72, 40, 900],
  ['too short', false, 71, 0, 300],
  ['too slow', false, 80, 0, 901],
  ['too steep', false, 80, 45, 300],
])('a swipe %s leads back: %s', (_, leadsBack, across, along, tookMs) => {
  expect(isSwipeBack(start, at(across, along), tookMs)).toBe(leadsBack);
});

// At 60 across and 38 along a fresh finger wouldn't count as level, since 1.8 times 38 is 68.4; it
// stays level because it already was.
test.each<[string, Course, [number, number][]]>([
  [
    'that scrolls a list',
    'dropped',
    [
      [4, 12],
      [90, 12],
    ],
  ],
  [
    'that begins level and drifts',
    'level',
    [
      [15, 2],
      [60, 38],
    ],
  ],
  [
    'that drifts too far',
    'dropped',
    [
      [15, 2],
      [60, 41],
    ],
  ],
  ['that has hardly moved', 'undecided', [[14, 0]]],
])('a finger %s is %s', (_, course, way) => {
  let now: Course = 'undecided';
  for (const [across, along] of way) now = courseOf(now, start, at(across, along));
  expect(now).toBe(course);
});
