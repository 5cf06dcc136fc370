/**
 * Width times height, as the first frame of a JPEG tells; 0 for any other file. One of a few kilobytes may call itself a
 * picture of gigabytes, and would fill the computer that opens it.
 */
export function jpegPixels(file: Buffer): number {
  if (file[0] !== 0xff || file[1] !== 0xd8) return 0;
  for (let at = 2; at + 9 <= file.length; ) {
    const mark = file[at] === 0xff ? (file[at + 1] ?? 0) : 0;
    if (isFrame(mark)) return file.readUInt16BE(at + 5) * file.readUInt16BE(at + 7);
    // Whatever else stands between two parts is passed over.
    at += hasLength(mark) ? 2 + file.readUInt16BE(at + 2) : 1;
  }
  return 0;
}

const isFrame = (mark: number): boolean => mark >= 0xc0 && mark <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(mark);
const hasLength = (mark: number): boolean => mark >= 0xc4 && mark !== 0xff && !(mark >= 0xd0 && mark <= 0xd8);
