/*
 * Pins the drawn range at the top, far down, past the end of a short list, and in a view without
 * height.
 */
import { expect, it } from 'vitest';
import { bounds } from './bounds';

it.each([
  [1000, 0, 480, 48, 0, 32],
  [1000, 4800, 480, 48, 90, 122],
  [5, 0, 480, 48, 0, 5],
  [5, 9000, 480, 48, 5, 5],
  [1000, -200, 0, 48, 0, 23],
])('of %i rows scrolled by %i in a view of %i, each %i high, those from %i to %i are drawn', (...given) => {
  const [total, scrolled, view, height, start, end] = given;
  expect(bounds(total, scrolled, view, height)).toEqual({ start, end });
});
