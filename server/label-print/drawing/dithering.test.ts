/*
 * Checks that a picture of two flat greys becomes black beside white in different light, by
 * counting the printed dots of each half.
 */
import { expect, test } from 'vitest';
import { ditheredDots, type Picture } from './dithering';

const width = 64;
const height = 32;

/** Each half of one grey. */
function halves(left: number, right: number): Picture {
  const data = new Uint8ClampedArray(width * height * 4);
  for (let dot = 0; dot < width * height; dot += 1)
    data.fill(dot % width < width / 2 ? left : right, dot * 4, dot * 4 + 4);
  return { width, height, data };
}

/** How much of each half is printed, from 0 to 1. */
function inkIn(picture: Picture): [left: number, right: number] {
  const { bits } = ditheredDots(picture);
  const ink: [number, number] = [0, 0];
  // A row of 64 dots is 8 bytes, the first 4 of them the left half. A cleared bit is ink and adds
  // 2 / 2048, so all 1024 dots of a half make 1.
  for (const [place, byte] of bits.entries())
    for (let bit = 0; bit < 8; bit += 1) if (!(byte & (1 << bit))) ink[place % 8 < 4 ? 0 : 1] += 2 / (width * height);
  return ink;
}

test.each([
  ['in good light', 0, 255],
  ['in a dim shop', 40, 70],
  ['against the window', 190, 230],
])('a pack photographed %s is black on white', (_light, pack, wall) => {
  const [dark, light] = inkIn(halves(pack, wall));
  expect(dark).toBeGreaterThan(0.95);
  expect(light).toBeLessThan(0.05);
});
