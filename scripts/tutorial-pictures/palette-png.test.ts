/*
 * Encodes a drawn picture with a palette, decodes it again with the canvas library and compares
 * the dots before and after. Two large plain areas stand for frequent colours, and a strip of 200
 * narrow columns for soft edges.
 */
import { createCanvas, loadImage } from '@napi-rs/canvas';
import { expect, test } from 'vitest';
import { palettePng } from './palette-png';

test('a picture keeps its size and its frequent colours, and soft edges stay close to theirs', async () => {
  const [width, height] = [301, 40];
  const drawn = createCanvas(width, height).getContext('2d');
  drawn.fillStyle = '#fffaf3';
  drawn.fillRect(0, 0, width, height);
  drawn.fillStyle = '#ffffff';
  drawn.fillRect(0, 0, 100, height);
  // Each column has a colour of its own, more than the palette can hold.
  for (let x = 0; x < 200; x += 1) {
    drawn.fillStyle = `rgb(${x} ${255 - x} 80)`;
    drawn.fillRect(100 + x, 0, 1, 10);
  }
  const before = drawn.getImageData(0, 0, width, height).data;
  const picture = await loadImage(palettePng({ width, height, dots: before }));
  expect([picture.width, picture.height]).toEqual([width, height]);
  const shown = createCanvas(width, height).getContext('2d');
  shown.drawImage(picture, 0, 0);
  const after = shown.getImageData(0, 0, width, height).data;
  // Four bytes make a dot: (50, 20) begins at (20 × 301 + 50) × 4 = 24280. Both dots checked below
  // lie under the strip, which is 10 high.
  const at = (x: number, y: number): number[] => [...after.slice((y * width + x) * 4, (y * width + x) * 4 + 4)];
  expect([at(50, 20), at(200, 20)]).toEqual([
    [255, 255, 255, 255],
    [255, 250, 243, 255],
  ]);
  // Columns up to four apart have a squared distance of at most 32, below the 50 that earns a
  // palette entry of its own, so they are merged and shift slightly.
  expect(Math.max(...after.map((value, index) => Math.abs(value - (before[index] ?? 0))))).toBeLessThanOrEqual(8);
});
