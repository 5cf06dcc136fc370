import { bytesInRow, type Dots } from '../../../client/label-print/drawing/dots';

/** Four bytes a dot: red, green, blue and cover. */
export interface Picture {
  width: number;
  height: number;
  data: Uint8ClampedArray;
}

/** Of all dots: so many may become quite black, and as many quite white. */
const clipped = 0.03;
/** A printed dot is larger than its place, and makes the whole darker. */
const dotGain = 0.72;
/** How much a dot's difference from those around it counts. */
const sharpness = 0.9;

/** A photo in black dots on white, with enough contrast to be known on a shelf. */
export function ditheredDots({ width, height, data }: Picture): Dots {
  const light = sharpened(stretched(lightOf(data)), width, height);
  const bits = new Uint8Array(bytesInRow(width) * height).fill(0xff);
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) {
      const at = y * width + x;
      const value = light[at] ?? 1;
      const isWhite = value >= 0.5;
      if (!isWhite) {
        const place = y * bytesInRow(width) + (x >> 3);
        bits[place] = (bits[place] ?? 0) & ~(0x80 >> (x & 7));
      }
      // Six of eight parts: what is nearly white stays white, without single dots like dirt.
      const part = (value - (isWhite ? 1 : 0)) / 8;
      for (const [right, down] of neighbours) {
        const isInside = x + right >= 0 && x + right < width && y + down < height;
        if (isInside) light[at + down * width + right] = (light[at + down * width + right] ?? 0) + part;
      }
    }
  }
  return { width, height, bits };
}

const neighbours = [
  [1, 0],
  [2, 0],
  [-1, 1],
  [0, 1],
  [1, 1],
  [0, 2],
] as const;

/** As the eye sees it, from 0 to 1. */
function lightOf(data: Uint8ClampedArray): Float32Array {
  const light = new Float32Array(data.length / 4);
  for (let dot = 0, at = 0; dot < light.length; dot += 1, at += 4)
    light[dot] = (0.299 * (data[at] ?? 0) + 0.587 * (data[at + 1] ?? 0) + 0.114 * (data[at + 2] ?? 0)) / 255;
  return light;
}

/** From black to white, whatever light the photo was taken in. */
function stretched(light: Float32Array): Float32Array {
  const sorted = light.toSorted();
  const darkest = sorted[Math.floor(clipped * (sorted.length - 1))] ?? 0;
  const lightest = sorted[Math.ceil((1 - clipped) * (sorted.length - 1))] ?? 1;
  const range = Math.max(0.1, lightest - darkest);
  return light.map((value) => Math.min(1, Math.max(0, (value - darkest) / range)) ** dotGain);
}

/** Edges and letters on a pack would be lost between the dots. */
function sharpened(light: Float32Array, width: number, height: number): Float32Array {
  const at = (x: number, y: number): number =>
    light[Math.min(height - 1, Math.max(0, y)) * width + Math.min(width - 1, Math.max(0, x))] ?? 1;
  return light.map((value, place) => {
    const x = place % width;
    const y = (place - x) / width;
    const around = (at(x - 1, y) + at(x + 1, y) + at(x, y - 1) + at(x, y + 1)) / 4;
    return Math.min(1, Math.max(0, value + sharpness * (value - around)));
  });
}
