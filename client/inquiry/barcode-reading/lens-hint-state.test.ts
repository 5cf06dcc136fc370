/*
 * Feeds the hint's state with made-up moments instead of a clock, so that the exact millisecond at
 * which it turns can be checked.
 */
import { expect, test } from 'vitest';
import { createState } from './lens-hint-state';

const camera = { active: true, blocked: false, session: 'back camera', lastFound: 0 };

test('the hint comes after three seconds without a find, and each find begins the count anew', () => {
  const hint = createState();
  expect([0, 2999, 3000].map((now) => hint.update(camera, now))).toEqual([false, false, true]);
  // The count begins at the find, 3050, not at 3100 when it was noticed: 3050 + 3000 = 6050.
  expect([3100, 6049, 6050].map((now) => hint.update({ ...camera, lastFound: 3050 }, now))).toEqual([
    false,
    false,
    true,
  ]);
});

test.each([
  ['another message', { blocked: true }],
  ['a camera that has stopped', { active: false }],
  ['another camera', { session: 'front camera' }],
])('%s takes the hint away', (_, change) => {
  const hint = createState();
  hint.update(camera, 0);
  expect(hint.update(camera, 4000)).toBe(true);
  expect(hint.update({ ...camera, ...change }, 4100)).toBe(false);
  // Had the first count gone on, 4200 would be past the threshold.
  expect(hint.update(camera, 4200)).toBe(false);
});
