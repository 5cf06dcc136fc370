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

/** Photos that are loaded step by step have about ten steps. Each costs as much as the whole, however short it is. */
const mostSteps = 100;

/** Whether it's a JPEG that is opened in a moment, as far as its steps go. */
export const hasFewSteps = (file: Buffer): boolean => jpegSteps(file) <= mostSteps;

/** In how many steps a JPEG is drawn. Phones may put a film behind its end, which doesn't count. */
function jpegSteps(file: Buffer): number {
  let steps = 0;
  for (let at = file.indexOf(0xff, 2); at >= 0 && at + 4 <= file.length; at = file.indexOf(0xff, at)) {
    const mark = file.readUInt8(at + 1);
    if (mark === 0xd9) break;
    if (mark === 0xda) steps += 1;
    // Within the drawing itself, 0xff stands before 0 or a mark without a length.
    at += mark === 0 || mark === 0xff || (mark >= 0xd0 && mark <= 0xd7) ? 1 : 2 + file.readUInt16BE(at + 2);
  }
  return steps;
}
