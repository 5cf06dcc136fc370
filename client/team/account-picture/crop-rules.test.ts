/*
 * Checks the crop geometry with plain numbers, without a canvas: the scale that covers the square,
 * the limits of the offsets, and pinching with two fingers.
 */
import { expect, test } from 'vitest';
import { type CropPlace, coveringScale, keepCovered, pinch } from './crop-rules';

const square = { width: 512, height: 512 };
const portrait = { width: 1000, height: 2000 };
const place = (changes: Partial<CropPlace> = {}): CropPlace => ({
  baseScale: coveringScale(portrait, square),
  zoom: 1,
  offsetX: 0,
  offsetY: 0,
  ...changes,
});

// The larger of the two side ratios wins: 512/100 = 5.12 against 512/128 = 4, so a small picture
// is enlarged.
test.each([
  [portrait, 0.512],
  [{ width: 2000, height: 1000 }, 0.512],
  [{ width: 100, height: 128 }, 5.12],
])('a picture of %o just covers the square', (image, scale) => {
  expect(coveringScale(image, square)).toBeCloseTo(scale);
});

// At zoom 1 the portrait measures 512 by 1024, which leaves 0 sideways and (1024 - 512) / 2 = 256
// up and down. At zoom 2 it leaves 256 and 768.
test.each([
  ['moves only up and down', { offsetX: 90, offsetY: 90 }, [0, 90]],
  ['stops at its edge', { offsetX: -90, offsetY: -900 }, [0, -256]],
  ['moves sideways once enlarged', { zoom: 2, offsetX: 900, offsetY: 900 }, [256, 768]],
])('a portrait %s', (_, moved, [x = 0, y = 0]) => {
  const { offsetX, offsetY } = keepCovered(place(moved), portrait, square);
  // closeTo allows for rounding and for the -0 that a limit of zero can give.
  expect([offsetX, offsetY]).toEqual([expect.closeTo(x), expect.closeTo(y)]);
});

const other = { x: -100, y: 0 };

test.each([
  // The finger goes from 100 to 300: twice the distance around a middle of 0, which itself moves by 100.
  ['around the middle', place(), 300, { zoom: 2, offsetX: 100 }],
  ['around a point beside the picture’s middle', place({ offsetX: 40 }), 300, { zoom: 2, offsetX: 180 }],
  ['no further than three times', place({ zoom: 2 }), 700, { zoom: 3, offsetX: 300 }],
  ['no smaller than the square', place(), -50, { zoom: 1, offsetX: -75 }],
])('two fingers enlarge %s', (_, before, x, expected) => {
  expect(pinch(before, { before: { x: 100, y: 0 }, now: { x, y: 0 }, other })).toMatchObject(expected);
});

test('fingers that begin on the same spot don’t lose the picture', () => {
  // The starting distance of 0 counts as 1, so the zoom would be 200 and is limited to 3.
  const { zoom, offsetX } = pinch(place(), { before: other, now: { x: 100, y: 0 }, other });
  expect([zoom, Number.isFinite(offsetX)]).toEqual([3, true]);
});
