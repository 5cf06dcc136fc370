/*
 * Unpacks a drawn picture into plain dots for a phone's printer, one bit each with 1 for white,
 * and sends them as base64. Rows are inflated and freed of their filter byte first; a landscape
 * label is then turned a quarter to the left, which swaps width and height.
 */
import { promisify } from 'node:util';
import { inflate } from 'node:zlib';
import { bytesInRow, type Dots } from '../../../client/label-print/drawing/dots';
import type { LabelDots, LabelPaper } from '../../../contract/label-print';
import { type DotPicture, partsOf } from '../drawing/dot-picture';

const unpack = promisify(inflate);

/** As the phone's printer takes them: what is printed sideways is turned to the left. */
export async function labelDots(png: DotPicture, { orientation }: LabelPaper): Promise<LabelDots> {
  const upright = await dotsOf(png);
  const { width, height, bits } = orientation === 'landscape' ? turnedLeft(upright) : upright;
  return { width, height, white_bits_base64: Buffer.from(bits).toString('base64') };
}

async function dotsOf(png: DotPicture): Promise<Dots> {
  const { width, height, rows } = partsOf(png);
  const filtered = await unpack(rows);
  const length = bytesInRow(width);
  const bits = new Uint8Array(length * height);
  // Before each row stands its filter.
  for (let row = 0; row < height; row += 1) {
    // With 10 dots a row has 2 bytes and its filter 1, so rows start at 1, 4 and 7. The filter
    // byte is skipped and not applied, so the picture's rows must be written with filter 0.
    const from = row * (length + 1) + 1;
    bits.set(filtered.subarray(from, from + length), row * length);
  }
  return { width, height, bits };
}

function turnedLeft({ width, height, bits }: Dots): Dots {
  const length = bytesInRow(width);
  // Starts all white, padding included, because the loops below do nothing but clear bits for ink.
  const turned: Dots = { width: height, height: width, bits: new Uint8Array(bytesInRow(height) * width).fill(0xff) };
  for (let y = 0; y < height; y += 1) {
    for (let byte = 0; byte < length; byte += 1) {
      const eight = bits[y * length + byte] ?? 0xff;
      // A byte that is white throughout is passed over at once. The limit at `width` keeps padding
      // bits from being read as dots of a further column.
      for (let x = byte * 8; eight !== 0xff && x < Math.min(width, byte * 8 + 8); x += 1) {
        if (eight & (0x80 >> (x & 7))) continue;
        // The right edge becomes the top row. Of a picture 10 wide and 3 high, the dot at x 9, y 2
        // goes to row 0, byte 0, where mask 0x20 turns 0xff into 0xdf.
        const place = (width - 1 - x) * bytesInRow(height) + (y >> 3);
        turned.bits[place] = (turned.bits[place] ?? 0xff) & ~(0x80 >> (y & 7));
      }
    }
  }
  return turned;
}
