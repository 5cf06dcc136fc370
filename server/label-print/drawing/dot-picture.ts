import { crc32, deflateSync } from 'node:zlib';
import { bytesInRow, type Dots } from '../../../client/label-print/drawing/dots';

/** A picture of exactly the dots that the printer gets, as PNG. */
export type DotPicture = Uint8Array;

const signature = Buffer.from('89504e470d0a1a0a', 'hex');
const dotsPerMetre = (dotsPerInch: number): number => Math.round(dotsPerInch / 0.0254);

/** A PNG of one bit a dot, which printing takes over as it is. */
export function pictureOf({ width, height, bits }: Dots, dotsPerInch: number): DotPicture {
  const head = Buffer.alloc(13);
  head.writeUInt32BE(width, 0);
  head.writeUInt32BE(height, 4);
  head.writeUInt8(1, 8);
  const size = Buffer.alloc(9);
  size.writeUInt32BE(dotsPerMetre(dotsPerInch), 0);
  size.writeUInt32BE(dotsPerMetre(dotsPerInch), 4);
  size.writeUInt8(1, 8);
  return Buffer.concat([
    signature,
    chunk('IHDR', head),
    chunk('pHYs', size),
    chunk('IDAT', deflateSync(inRows(bits, bytesInRow(width)), { level: 6 })),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

/** Each row begins with the filter that it went through: none. */
function inRows(bits: Uint8Array, length: number): Buffer {
  const rows = Buffer.alloc((bits.length / length) * (length + 1));
  for (let from = 0, to = 1; from < bits.length; from += length, to += length + 1)
    rows.set(bits.subarray(from, from + length), to);
  return rows;
}

function chunk(name: string, content: Uint8Array): Buffer {
  const framed = Buffer.alloc(content.length + 12);
  framed.writeUInt32BE(content.length, 0);
  framed.write(name, 4, 'latin1');
  framed.set(content, 8);
  framed.writeUInt32BE(crc32(framed.subarray(4, -4)), content.length + 8);
  return framed;
}

interface PictureParts {
  width: number;
  height: number;
  /** Its rows, compressed. */
  rows: Buffer;
}

/** What `pictureOf` has put together. */
export function partsOf(picture: DotPicture): PictureParts {
  const bytes = Buffer.from(picture.buffer, picture.byteOffset, picture.byteLength);
  const rows: Buffer[] = [];
  for (let at = signature.length; at < bytes.length; at += bytes.readUInt32BE(at) + 12) {
    if (bytes.toString('latin1', at + 4, at + 8) === 'IDAT')
      rows.push(bytes.subarray(at + 8, at + 8 + bytes.readUInt32BE(at)));
  }
  return { width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20), rows: Buffer.concat(rows) };
}
