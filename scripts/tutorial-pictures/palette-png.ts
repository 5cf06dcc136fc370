import { crc32, deflateSync } from 'node:zlib';

/** Red, green, blue and alpha of each dot, row by row. */
export interface Picture {
  width: number;
  height: number;
  dots: Uint8Array | Uint8ClampedArray;
}

const colourLimit = 128;
/** Squared distance from which two colours are two: letters keep their soft edges. */
const leastDistance = 50;

type Colour = readonly [red: number, green: number, blue: number];
const colourAt = (dots: Picture['dots'], at: number): Colour => [dots[at] ?? 0, dots[at + 1] ?? 0, dots[at + 2] ?? 0];
const keyOf = ([red, green, blue]: Colour): number => (red << 16) | (green << 8) | blue;
const distance = (one: Colour, other: Colour): number =>
  (one[0] - other[0]) ** 2 + (one[1] - other[1]) ** 2 + (one[2] - other[2]) ** 2;

/** A screen has few colours, so a PNG with a palette is a third of the usual one. The frequent colours stay exact. */
export function palettePng(picture: Picture): Buffer {
  const { width, height, dots } = picture;
  const counts = new Map<number, { colour: Colour; count: number }>();
  for (let at = 0; at < dots.length; at += 4) {
    const colour = colourAt(dots, at);
    const known = counts.get(keyOf(colour));
    if (known) known.count += 1;
    else counts.set(keyOf(colour), { colour, count: 1 });
  }
  const palette = paletteOf([...counts.values()].sort((one, other) => other.count - one.count));
  const places = new Map([...counts].map(([key, { colour }]) => [key, nearest(palette, colour)]));

  const rows = Buffer.alloc((width + 1) * height);
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) {
      // Each row begins with its filter: none.
      rows[y * (width + 1) + 1 + x] = places.get(keyOf(colourAt(dots, (y * width + x) * 4))) ?? 0;
    }
  }
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  header.set([8, 3], 8);
  return Buffer.concat([
    Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]),
    chunk('IHDR', header),
    chunk('PLTE', Buffer.from(palette.flat())),
    chunk('IDAT', deflateSync(rows, { level: 9, memLevel: 9 })),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

function paletteOf(byFrequency: readonly { colour: Colour }[]): Colour[] {
  const palette: Colour[] = [];
  for (const { colour } of byFrequency) {
    if (palette.every((chosen) => distance(chosen, colour) >= leastDistance)) palette.push(colour);
    if (palette.length === colourLimit) break;
  }
  return palette;
}

function nearest(palette: readonly Colour[], colour: Colour): number {
  const distances = palette.map((chosen) => distance(chosen, colour));
  return distances.indexOf(Math.min(...distances));
}

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type), data]);
  const length = Buffer.alloc(4);
  const check = Buffer.alloc(4);
  length.writeUInt32BE(data.length);
  check.writeUInt32BE(crc32(body));
  return Buffer.concat([length, body, check]);
}
