// Writes the font in client/ui/look/decimal-comma.css, whose only letter is a point that looks like a comma:
//   node --import tsx scripts/draw-decimal-comma.ts
import { writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const unitsPerEm = 1000;
const advance = 255;
/**
 * In font units, with y growing upwards from the baseline: the tail hangs 125 below it.
 */
const comma: readonly [x: number, y: number][] = [
  [80, 105],
  [180, 105],
  [180, 10],
  [125, -125],
  [65, -125],
  [105, 0],
  [80, 0],
];

/** Negative numbers as fonts write them. */
function shorts(...numbers: number[]): Buffer {
  const bytes = new DataView(new ArrayBuffer(numbers.length * 2));
  // DataView writes the high byte first unless told otherwise, which is the order fonts need. A
  // value such as 0xffff keeps its 16 bits here, though it is read back as -1.
  for (const [index, number] of numbers.entries()) bytes.setInt16(index * 2, number);
  return Buffer.from(bytes.buffer);
}

function longs(...numbers: number[]): Buffer {
  const bytes = new DataView(new ArrayBuffer(numbers.length * 4));
  for (const [index, number] of numbers.entries()) bytes.setUint32(index * 4, number);
  return Buffer.from(bytes.buffer);
}

/**
 * Fills up with zeros to a multiple of four. The outer remainder keeps a length that fits already
 * from growing: 49 gets 3 bytes, 52 none.
 */
const filled = (bytes: Buffer): Buffer => Buffer.concat([bytes, Buffer.alloc((4 - (bytes.length % 4)) % 4)]);

/**
 * A glyph stores each point as its distance from the one before, the first from 0. For x that
 * gives 80, 100, 0, -55, -60, 40, -25.
 */
const steps = (axis: 0 | 1): number[] => comma.map((point, index) => point[axis] - (comma[index - 1]?.[axis] ?? 0));
const xs = comma.map(([x]) => x);
const ys = comma.map(([, y]) => y);
const box = [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)] as const;

/**
 * One flag byte for each of the seven points makes the length odd: 14 + 7 + 28 = 49, filled to 52.
 * The loca table holds half the length, 26, so it has to be even.
 */
const glyphs = filled(
  Buffer.concat([
    shorts(1, ...box, comma.length - 1, 0),
    Buffer.from(comma.map(() => 1)),
    shorts(...steps(0), ...steps(1)),
  ]),
);

/** By name, as a font must have them. */
const tables: Readonly<Record<string, Buffer>> = {
  'OS/2': Buffer.concat([
    shorts(4, advance, 400, 5, 0, ...Array<number>(11).fill(0)),
    Buffer.alloc(10 + 16 + 4),
    shorts(64, 46, 46, 800, -200, 0, 900, 200),
    Buffer.alloc(8),
    shorts(500, 700, 0, 32, 1),
  ]),
  // The point, and the end that every such list has
  cmap: shorts(0, 1, 3, 1, 0, 12, 4, 32, 0, 4, 4, 1, 0, 46, 0xffff, 0, 46, 0xffff, 1 - 46, 1, 0, 0),
  glyf: glyphs,
  head: Buffer.concat([
    longs(0x10000, 0x10000, 0, 0x5f0f3cf5),
    shorts(3, unitsPerEm),
    Buffer.alloc(16),
    shorts(...box, 0, 8, 2, 0, 0),
  ]),
  hhea: Buffer.concat([
    longs(0x10000),
    shorts(800, -200, 0, advance, box[0], advance - box[2], box[2], 1, 0, 0, 0, 0, 0, 0, 0, 2),
  ]),
  hmtx: shorts(advance, 0, advance, box[0]),
  loca: shorts(0, 0, glyphs.length / 2),
  maxp: Buffer.concat([
    longs(0x10000),
    shorts(2, comma.length, 1, ...Array<number>(2).fill(0), 1, ...Array<number>(8).fill(0)),
  ]),
  name: shorts(0, 0, 6),
  post: Buffer.concat([longs(0x30000), Buffer.alloc(28)]),
};

const names = Object.keys(tables);
/**
 * Where the first table starts: after a header of 12 bytes and 16 for each entry of the directory,
 * so at 172 for ten tables.
 */
let place = 12 + names.length * 16;
/**
 * The three numbers after the count follow from the largest power of two within it: 8 × 16 = 128,
 * the exponent 3, and the rest, 160 - 128 = 32. They hold for 8 to 15 tables.
 */
const directory: Buffer[] = [longs(0x10000), shorts(names.length, 128, 3, names.length * 16 - 128)];
const contents: Buffer[] = [];
for (const [name, table] of Object.entries(tables)) {
  const whole = filled(table);
  let sum = 0;
  // The sum is taken over the filled table, word by word, and >>> 0 keeps it within 32 bits. The
  // directory gets the length without the filling, while the place moves on by the whole.
  for (let at = 0; at < whole.length; at += 4) sum = (sum + whole.readUInt32BE(at)) >>> 0;
  directory.push(Buffer.from(name), longs(sum, place, table.length));
  contents.push(whole);
  place += whole.length;
}
const font = Buffer.concat([...directory, ...contents]).toString('base64');

const file = join(dirname(dirname(fileURLToPath(import.meta.url))), 'client/ui/look/decimal-comma.css');
writeFileSync(
  file,
  `/*
 * The browser's own number fields write their decimals behind a point where its language is Chinese, and a comma can't
 * be put there. Nothing else is a point in them, so this font draws it as a comma. Made by scripts/draw-decimal-comma.ts.
 */
@font-face {
  font-family: "Decimal comma";
  src: url("data:font/ttf;base64,${font}");
  unicode-range: U+2E;
}
input[type="number"] {
  font-family: "Decimal comma", var(--font);
}
`,
);
