import type { LabelDots } from '../../contract/label-print';

/** A label as the print head burns it: a byte for each dot, 1 where it is black. */
export interface Ink {
  width: number;
  height: number;
  dots: Uint8Array<ArrayBuffer>;
}

export const blankInk = (width: number, height: number): Ink => ({
  width,
  height,
  dots: new Uint8Array(width * height),
});

/** A picture's bytes, eight dots in each; letters because commands come as text. */
export interface Bitmap {
  x: number;
  y: number;
  /** In bytes. */
  rowLength: number;
  height: number;
  letters: string;
}

/** What becomes of a dot: 1 is black. */
type Mixing = (before: number, drawn: number) => number;

/** What reaches beyond the label is lost. */
export function drawBitmap(ink: Ink, bitmap: Bitmap, black: 0 | 1, mix: Mixing): void {
  const { x: left, y: top, rowLength, letters } = bitmap;
  const right = Math.min(ink.width, left + rowLength * 8);
  const bottom = Math.min(ink.height, top + bitmap.height);
  for (let y = top; y < bottom; y += 1) {
    for (let x = left; x < right; x += 1) {
      const column = x - left;
      const bit = (letters.charCodeAt((y - top) * rowLength + (column >> 3)) >> (7 - (column & 7))) & 1;
      const place = y * ink.width + x;
      ink.dots[place] = mix(ink.dots[place] ?? 0, bit === black ? 1 : 0);
    }
  }
}

export function inkOf({ width, height, white_bits_base64: bits }: LabelDots): Ink {
  const ink = blankInk(width, height);
  const bitmap = { x: 0, y: 0, rowLength: Math.ceil(width / 8), height, letters: atob(bits) };
  drawBitmap(ink, bitmap, 0, (_, drawn) => drawn);
  return ink;
}

/** Row by row, the highest bit first; what a row's last byte has left over is white. */
export function lettersOf({ width, height, dots }: Ink, black: 0 | 1): string {
  const rowLength = Math.ceil(width / 8);
  const bytes = new Uint8Array(rowLength * height).fill(black ? 0 : 0xff);
  for (let y = 0, dot = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1, dot += 1) {
      const place = y * rowLength + (x >> 3);
      if (dots[dot]) bytes[place] = (bytes[place] ?? 0) ^ (0x80 >> (x & 7));
    }
  }
  return asLetters(bytes);
}

export const labelDotsOf = (ink: Ink): LabelDots => ({
  width: ink.width,
  height: ink.height,
  white_bits_base64: btoa(lettersOf(ink, 0)),
});

/** Labels that lie on their side on the roll leave the printer turned to the left. */
export function turnedLeft({ width, height, dots }: Ink): Ink {
  const turned = blankInk(height, width);
  dots.forEach((dot, place) => {
    const x = place % width;
    const y = (place - x) / width;
    turned.dots[(width - 1 - x) * height + y] = dot;
  });
  return turned;
}

/** Where the print head doesn't reach, the paper stays white. */
export function onlyMiddle(ink: Ink, reach: number): Ink {
  const edge = Math.max(0, (ink.width - reach) / 2);
  const isReached = (column: number): boolean => column >= edge && column < ink.width - edge;
  return { ...ink, dots: ink.dots.map((dot, place) => (isReached(place % ink.width) ? dot : 0)) };
}

/** A letter for each byte. */
export function asLetters(bytes: Uint8Array): string {
  const parts: string[] = [];
  // As many as fit into one call everywhere.
  for (let from = 0; from < bytes.length; from += 8192)
    parts.push(String.fromCharCode(...bytes.subarray(from, from + 8192)));
  return parts.join('');
}
