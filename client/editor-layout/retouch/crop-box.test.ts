/*
 * Checks the crop arithmetic on plain numbers, without a canvas. Drags start at (100, 50), but
 * only moving and drawing a new box depend on that start; a dragged corner goes to the finger
 * itself.
 */
import { expect, test } from 'vitest';
import { type CropMode, dragBox, modeAt, moveBox, wholePhoto } from './crop-box';

const photo = { width: 200, height: 100 };
/**
 * Its right edge is at 150 and its bottom at 80: dragging `nw` can bring left to 150 - 8 = 142 and
 * top to 80 - 8 = 72.
 */
const box = { x: 50, y: 20, w: 100, h: 60 };

test.each<[string, CropMode, { x: number; y: number }, object]>([
  ['a corner stops short of the opposite one', 'nw', { x: 190, y: 95 }, { x: 142, y: 72, w: 8, h: 8 }],
  ['a corner stays inside the photo', 'se', { x: 200, y: 100 }, { x: 50, y: 20, w: 150, h: 80 }],
  ['only its own edges follow a corner', 'ne', { x: 120, y: 40 }, { x: 50, y: 40, w: 70, h: 40 }],
  ['a box that is moved keeps its size', 'move', { x: 200, y: 0 }, { x: 100, y: 0, w: 100, h: 60 }],
  ['a new box spans to the finger, whichever way', 'new', { x: 10, y: 30 }, { x: 10, y: 30, w: 90, h: 20 }],
  ['a new box is never too small to hold', 'new', { x: 101, y: 50 }, { x: 100, y: 50, w: 8, h: 8 }],
])('%s', (_, mode, to, expected) => {
  expect(dragBox({ p: { x: 100, y: 50 }, box, mode }, to, photo)).toEqual(expected);
});

test('a tiny photo can only be kept whole', () => {
  const tiny = { width: 5, height: 5 };
  const whole = wholePhoto(tiny);
  // The smallest side drops to 5 here, so the left edge is held between 0 and 5 - 5 = 0.
  expect(dragBox({ p: { x: 0, y: 0 }, box: whole, mode: 'nw' }, { x: 4, y: 4 }, tiny)).toEqual(whole);
  expect(moveBox(whole, { x: 3, y: 3 }, tiny)).toEqual(whole);
});

test.each<[string, { x: number; y: number }, CropMode]>([
  ['a corner within reach', { x: 60, y: 30 }, 'nw'],
  ['the inside', { x: 100, y: 50 }, 'move'],
  ['the outside', { x: 10, y: 90 }, 'new'],
])('a press takes hold of %s', (_, point, mode) => {
  expect(modeAt(point, box, { x: 22, y: 22 })).toBe(mode);
});

test('of two corners within reach the one that makes a small box larger again is taken', () => {
  // All four corners are within 22 of the point, so the last in the list wins.
  expect(modeAt({ x: 54, y: 24 }, { x: 50, y: 20, w: 8, h: 8 }, { x: 22, y: 22 })).toBe('se');
});
