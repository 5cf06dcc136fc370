import type { Pen } from './pen';

/** Black and white, as a printer takes it. */
export interface Dots {
  width: number;
  height: number;
  /**
   * Row by row, each beginning with a new byte; the first dot is a byte's highest bit. 1 is white, also in what a row's last
   * byte has left over.
   */
  bits: Uint8Array<ArrayBuffer>;
}

/** The sum of red, green and blue below which a dot is printed. */
const darkBelow = 384;
/** Of red, green, blue and cover, whatever their order. */
const white = 0xffffffff;

export const bytesInRow = (width: number): number => Math.ceil(width / 8);

export function dotsIn(pen: Pen, width: number, height: number): Dots {
  const { data } = pen.getImageData(0, 0, width, height);
  const whole = new Uint32Array(data.buffer, data.byteOffset, width * height);
  const rowLength = bytesInRow(width);
  const bits = new Uint8Array(rowLength * height).fill(0xff);
  for (let y = 0, dot = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1, dot += 1) {
      // Most of a label is white, and quickly passed over.
      if (whole[dot] === white || !isDark(data, dot * 4)) continue;
      const place = y * rowLength + (x >> 3);
      bits[place] = (bits[place] ?? 0) & ~(0x80 >> (x & 7));
    }
  }
  return { width, height, bits };
}

/** The dark ones, with their upper left corner there. */
export function drawDots(pen: Pen, { width, height, bits }: Dots, left: number, top: number): void {
  const isInk = (x: number, y: number): boolean =>
    ((bits[y * bytesInRow(width) + (x >> 3)] ?? 0xff) & (0x80 >> (x & 7))) === 0;
  pen.fillStyle = '#000000';
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) {
      const start = x;
      while (x < width && isInk(x, y)) x += 1;
      if (x > start) pen.fillRect(left + start, top + y, x - start, 1);
    }
  }
}

const isDark = (data: Uint8ClampedArray, at: number): boolean =>
  (data[at] ?? 0) + (data[at + 1] ?? 0) + (data[at + 2] ?? 0) < darkBelow;

/** Left, top, right and bottom; the last two lie just outside. */
export type InkBounds = [number, number, number, number];

/** Null where nothing is dark. */
export function inkWithin(
  pen: Pen,
  { x: left, y: top, width, height }: { x: number; y: number; width: number; height: number },
): InkBounds | null {
  const { data } = pen.getImageData(left, top, width, height);
  const ink: InkBounds = [Infinity, Infinity, -1, -1];
  for (let at = 0; at < data.length; at += 4) {
    if (!isDark(data, at)) continue;
    const x = left + ((at / 4) % width);
    const y = top + Math.floor(at / 4 / width);
    ink[0] = Math.min(ink[0], x);
    ink[1] = Math.min(ink[1], y);
    ink[2] = Math.max(ink[2], x + 1);
    ink[3] = Math.max(ink[3], y + 1);
  }
  return ink[2] === -1 ? null : ink;
}
