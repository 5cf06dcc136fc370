/*
 * Checks with plain boxes how far down a toast has to go.
 */
import { expect, test } from 'vitest';
import { type Box, freeTop } from './free-place';

const box = (left: number, top: number, width: number, height: number): Box => ({
  left,
  top,
  right: left + width,
  bottom: top + height,
});
/**
 * Spans 400 to 830 across and 12 to 70 down; boxes that merely touch these edges don't count as
 * covered.
 */
const toast = box(400, 12, 430, 58);

// In the last case the box at 60 pushes the toast to 80 + 8 = 88, where it meets the one at 100
// and goes on to 140 + 8 = 148. The boxes come unsorted on purpose of that case.
test.each<[string, Box[], number]>([
  ['stays where nothing is in its way', [box(0, 0, 300, 64), box(830, 0, 100, 64), box(400, 70, 430, 48)], 12],
  ['goes below what it would cover', [box(600, 40, 100, 48)], 96],
  ['and below what stands there', [box(400, 100, 430, 40), box(400, 60, 430, 20)], 148],
])('%s', (_, kept, top) => {
  expect(freeTop(toast, kept)).toBe(top);
});
