/*
 * Checks the arithmetic for the size of a photo and the reading of its turn from an inline
 * transform, without a page.
 */
import { expect, test } from 'vitest';
import { fitPhoto, turnOf } from './fit';

const photo = { width: 400, height: 300 };

// The margin takes 12 from each side: 1176 × 800 are left, and the smaller of 1176 / 400 and 800 /
// 300 gives 1066.67 × 800. On its side the photo is measured as 300 × 400, so the factor is 2. A
// stage of 5 × 5 counts as 1 × 1.
test.each([
  ['upright', '', { width: 1188, height: 812 }, { width: 1066.67, height: 800 }],
  ['on its side', 'rotate(-90deg)', { width: 1188, height: 812 }, { width: 800, height: 600 }],
  ['upside down', 'rotate(180deg)', { width: 412, height: 1000 }, { width: 400, height: 300 }],
  ['without room', '', { width: 5, height: 5 }, { width: 1, height: 0.75 }],
])('a photo fills its stage %s', (_, transform, stage, expected) => {
  const { width, height } = fitPhoto(photo, stage, turnOf(transform));
  expect({ width: Number(width.toFixed(2)), height: Number(height.toFixed(2)) }).toEqual(expected);
});

// A part that the transform lacks counts as no turn and no mirroring.
test('a turn is read from the transform, mirrored or not', () => {
  expect(turnOf('rotate(-12.5deg) scaleX(-1)')).toEqual({ degrees: -12.5, mirror: -1 });
  expect(turnOf('scaleX(1) translateX(3px)')).toEqual({ degrees: 0, mirror: 1 });
});
