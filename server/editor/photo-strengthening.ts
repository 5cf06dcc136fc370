const quantisation = 0xdb;
const scan = 0xda;
const markerStart = 0xff;

const gain = 1.15;

/**
 * The same JPEG picture with more contrast and stronger colours. A JPEG file keeps its picture as waves around a middle
 * grey, and tables of how much each wave counts: with larger tables the waves are higher, and nothing is encoded anew.
 */
export function strengthenPhoto(jpeg: Buffer): Buffer {
  const strong = Buffer.from(jpeg);
  let at = 2;
  while (at + 4 <= strong.length && strong[at] === markerStart && strong[at + 1] !== scan) {
    const end = at + 2 + strong.readUInt16BE(at + 2);
    if (strong[at + 1] === quantisation) strengthenTables(strong.subarray(at + 4, end));
    at = end;
  }
  return strong;
}

/** The first half of a table's first byte says whether its 64 values have one byte or two. */
function strengthenTables(tables: Buffer): void {
  let at = 0;
  while (at < tables.length) {
    const bytes = tables.readUInt8(at) >> 4 ? 2 : 1;
    at += 1;
    for (const end = at + 64 * bytes; at < end && at + bytes <= tables.length; at += bytes) {
      const value = Math.round(tables.readUIntBE(at, bytes) * gain);
      tables.writeUIntBE(Math.min(value, 256 ** bytes - 1), at, bytes);
    }
  }
}
