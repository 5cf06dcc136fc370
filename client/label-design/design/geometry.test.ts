/*
 * Checks moving, pulling and scaling of label objects by the box that results, in millimetres. A
 * box is written down as if the object weren't turned, so the cases with a rotation show boxes
 * that differ from what is seen on the label.
 */
import { expect, test } from 'vitest';
import type { LabelObject, TextObject } from '../../../contract/label-layout';
import { moved, type Pull, resized, scaled } from './geometry';

const label = { width_mm: 60, height_mm: 40 };
const text = (change: Partial<TextObject> = {}): TextObject => ({
  ...{ type: 'text', id: 'a', x_mm: 20, y_mm: 10, width_mm: 20, height_mm: 10 },
  ...change,
});
const boxOf = ({ x_mm, y_mm, width_mm, height_mm }: LabelObject): number[] => [x_mm, y_mm, width_mm, height_mm];

test.each<[string, number, number, number[]]>([
  ['freely', 1.5, -2, [21.5, 8, 20, 10]],
  ['to the left upper corner', -99, -99, [0, 0, 20, 10]],
  ['to the right lower corner', 99, 99, [40, 30, 20, 10]],
])('an object moves %s', (_, x, y, box) => {
  expect(boxOf(moved(text(), x, y, label))).toEqual(box);
});

test('a turned object is cut off nowhere', () => {
  // Lying upright, a length of 50 is cut to the label's height of 40. The box then starts at 15,
  // because (40 - 10) / 2 of the length reaches out above it.
  const upright = text({ rotation: 90, width_mm: 50 });
  expect(boxOf(moved(upright, 0, 99, label))).toEqual([20, 15, 40, 10]);
  expect(boxOf(moved(text({ rotation: 270 }), 0, 99, label))).toEqual([20, 25, 20, 10]);
});

// Pulled past its right side, the object keeps the smallest width, 0.3, and that side stays at 40:
// hence 39.7.
test.each<[string, number, Pull, number, number, number[]]>([
  ['right lower corner', 0, { across: 1, down: 1 }, 5, 3, [20, 10, 25, 13]],
  ['left side', 0, { across: -1, down: 0 }, -5, 3, [15, 10, 25, 10]],
  ['right lower corner, beyond the label', 0, { across: 1, down: 1 }, 99, 99, [20, 10, 40, 30]],
  ['left side, beyond the other one', 0, { across: -1, down: 0 }, 50, 0, [39.7, 10, 0.3, 10]],
  // Turned to the right, what was its right side lies below: pulled down, the object gets longer.
  ['lower end of a turned object', 90, { across: 1, down: 0 }, 0, 4, [18, 12, 24, 10]],
  ['right side of a turned object', 90, { across: 0, down: -1 }, 4, 0, [22, 8, 20, 14]],
])('the %s follows the mouse and the other sides stay', (_, rotation, pull, x, y, box) => {
  expect(boxOf(resized(text({ rotation }), pull, x, y, label))).toEqual(box);
});

test('what lies on a label grows with it, also when it was turned', () => {
  // Width doubles and height grows by 1.5. The font takes the smaller factor, 10 to 15; the turned
  // object's width follows the label's height, 20 to 30.
  const objects = [text({ font_size_pt: 10 }), text({ rotation: 90 })];
  const [upright, turned] = scaled(objects, label, { width_mm: 120, height_mm: 60 });
  expect(upright).toMatchObject({ x_mm: 40, y_mm: 15, width_mm: 40, height_mm: 15, font_size_pt: 15 });
  expect(turned).toMatchObject({ x_mm: 45, y_mm: 12.5, width_mm: 30, height_mm: 20 });
});
