import { inflateRawSync } from 'node:zlib';

const signatures = { end: 0x06054b50, entry: 0x02014b50, file: 0x04034b50 };
const endLength = 22;

/**
 * Whether all that a ZIP file holds takes at most so many bytes. It is unpacked to see: a file of a few kilobytes may hold
 * gigabytes, and say that it doesn't.
 */
export function unpacksWithin(zip: Buffer, most: number): boolean {
  let left = most;
  for (const { packed, isPacked } of packedFiles(zip)) {
    left -= isPacked ? unpackedLength(packed, left) : packed.length;
    if (left < 0) return false;
  }
  return true;
}

function* packedFiles(zip: Buffer): Generator<{ packed: Buffer; isPacked: boolean }> {
  const end = endOfEntries(zip);
  let at = zip.readUInt32LE(end + 16);
  for (let count = zip.readUInt16LE(end + 10); count > 0; count -= 1) {
    const file = zip.readUInt32LE(at + 42);
    if (zip.readUInt32LE(at) !== signatures.entry || zip.readUInt32LE(file) !== signatures.file)
      throw new Error('This ZIP file is damaged.');
    const start = file + 30 + zip.readUInt16LE(file + 26) + zip.readUInt16LE(file + 28);
    const isPacked = zip.readUInt16LE(file + 8) !== 0;
    // Whoever reads the file unpacks to the end of the data, not to the length that stands here.
    yield { packed: isPacked ? zip.subarray(start) : zip.subarray(start, start + zip.readUInt32LE(at + 20)), isPacked };
    at += 46 + zip.readUInt16LE(at + 28) + zip.readUInt16LE(at + 30) + zip.readUInt16LE(at + 32);
  }
}

function endOfEntries(zip: Buffer): number {
  for (let at = zip.length - endLength; at >= 0; at -= 1) if (zip.readUInt32LE(at) === signatures.end) return at;
  throw new Error('This is no ZIP file.');
}

function unpackedLength(packed: Buffer, most: number): number {
  try {
    return inflateRawSync(packed, { maxOutputLength: Math.max(1, most) }).length;
  } catch (error) {
    if (error instanceof RangeError) return Number.POSITIVE_INFINITY;
    throw error;
  }
}
