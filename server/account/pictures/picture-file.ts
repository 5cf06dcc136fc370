import { jpegPixels } from '../../requests/jpeg-pixels';

/** What a file says of itself before it is opened. Its name may say anything. */
export interface PictureFile {
  kind: 'jpeg' | 'png' | 'webp' | 'heic';
  /** Width times height. */
  pixels: number;
}

const heicBrands = new Set(['heic', 'heix', 'hevc', 'hevx', 'mif1', 'msf1']);

/** Null for a file of any other kind. */
export function pictureFile(file: Buffer): PictureFile | null {
  if (file.length < 30) return null;
  const text = (from: number, to: number): string => file.toString('latin1', from, to);
  if (file.readUInt16BE(0) === 0xffd8) return { kind: 'jpeg', pixels: jpegPixels(file) };
  if (text(0, 8) === '\x89PNG\r\n\x1a\n') return { kind: 'png', pixels: file.readUInt32BE(16) * file.readUInt32BE(20) };
  if (text(0, 4) === 'RIFF' && text(8, 12) === 'WEBP') return { kind: 'webp', pixels: webpPixels(file) };
  if (text(4, 8) === 'ftyp' && heicBrands.has(text(8, 12))) return { kind: 'heic', pixels: heicPixels(file) };
  return null;
}

function webpPixels(file: Buffer): number {
  const form = file.toString('latin1', 12, 16);
  if (form === 'VP8X') return (file.readUIntLE(24, 3) + 1) * (file.readUIntLE(27, 3) + 1);
  if (form === 'VP8 ') return (file.readUInt16LE(26) & 0x3fff) * (file.readUInt16LE(28) & 0x3fff);
  // Both sides stand in the same four bytes.
  const sides = file.readUInt32LE(21);
  return ((sides & 0x3fff) + 1) * (((sides >> 14) & 0x3fff) + 1);
}

/** The largest of the pictures that the file describes: tiles, previews and the whole. */
function heicPixels(file: Buffer): number {
  let most = 0;
  for (const description of boxesOf(file, 'meta'))
    for (let at = description.indexOf('ispe'); at >= 0; at = description.indexOf('ispe', at + 4)) {
      if (at + 16 > description.length) break;
      most = Math.max(most, description.readUInt32BE(at + 8) * description.readUInt32BE(at + 12));
    }
  return most;
}

/** The parts of this name. There is one, but whoever opens the file goes by the last. */
function boxesOf(file: Buffer, name: string): Buffer[] {
  const found: Buffer[] = [];
  for (let at = 0; at + 16 <= file.length; ) {
    const short = file.readUInt32BE(at);
    // 0 is the part that goes on to the end, 1 one whose length needs more digits.
    const length = short === 1 ? Number(file.readBigUInt64BE(at + 8)) : short || file.length;
    if (file.toString('latin1', at + 4, at + 8) === name) found.push(file.subarray(at, at + length));
    if (length < 8) break;
    at += length;
  }
  return found;
}
