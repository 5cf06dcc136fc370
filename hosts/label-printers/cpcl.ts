import { type Bitmap, blankInk, drawBitmap } from './ink';
import { type Command, openReader, type PrinterParts, type Sheet } from './reader';

/** Of the print head: the labels of those who don't say how wide theirs are. */
const widest = 576;

interface Label {
  offset: number;
  width: number;
  height: number;
  copies: number;
  bitmaps: Bitmap[];
  detection: Sheet['detection'];
}

const labelOf = (offset: number, height: number, copies: number): Label => ({
  ...{ offset, height, copies, width: widest },
  ...{ bitmaps: [], detection: 'gap' },
});

const lettersOfHex = (digits: string): string =>
  digits.replace(/../g, (pair) => String.fromCharCode(Number.parseInt(pair, 16)));

/** Asks for the printer's condition. */
export const cpclQuestion = '\x1bh';

/** A label printer that speaks CPCL: it draws a label when it has heard all about it. */
export function openCpclReader({ putOut, tellCondition }: PrinterParts): (bytes: Uint8Array) => void {
  let label = labelOf(0, 0, 0);

  function addBitmap(values: readonly string[], letters: string): void {
    const [rowLength = 0, height = 0, x = 0, y = 0] = values.map(Number);
    if (letters.length !== rowLength * height) throw new Error('图片的数据与它的大小不一致');
    label.bitmaps.push({ x: label.offset + x, y, rowLength, height, letters });
  }

  function print(): void {
    const { width, height, detection } = label;
    for (let left = label.copies; left > 0; left -= 1) {
      const ink = blankInk(width, height);
      for (const bitmap of label.bitmaps) drawBitmap(ink, bitmap, 1, (before, drawn) => before | drawn);
      putOut({ ...ink, detection });
    }
    label = labelOf(0, 0, 0);
  }

  const detect = (detection: Sheet['detection']) => (): void => {
    label.detection = detection;
  };

  const commands: readonly Command[] = [
    {
      pattern: /^! (\d+) \d+ \d+ (\d+) (\d+)\r?\n/,
      run([offset, height, copies]) {
        label = labelOf(Number(offset), Number(height), Number(copies));
      },
    },
    {
      pattern: /^PAGE-WIDTH (\d+)\r?\n/,
      run([width]) {
        label.width = Number(width);
      },
    },
    {
      pattern: /^PAGE-HEIGHT (\d+)\r?\n/,
      run([height]) {
        label.height = Number(height);
      },
    },
    {
      pattern: /^CG (\d+) (\d+) (\d+) (\d+) /,
      pictureLength: ([rowLength, height]) => Number(rowLength) * Number(height),
      run: addBitmap,
    },
    {
      pattern: /^EG (\d+) (\d+) (\d+) (\d+) ([\dA-Fa-f]*)\r?\n/,
      run: ([rowLength = '', height = '', x = '', y = '', digits = '']) =>
        addBitmap([rowLength, height, x, y], lettersOfHex(digits)),
    },
    { pattern: /^GAP-SENSE\r?\n/, run: detect('gap') },
    { pattern: /^BAR-SENSE\r?\n/, run: detect('black_mark') },
    // It looks for no end of the label.
    { pattern: /^JOURNAL\r?\n/, run: detect('continuous') },
    // To the top of the next label, how dark and how fast.
    { pattern: /^(?:FORM|TONE \d+|SPEED \d+)\r?\n/, run() {} },
    { pattern: /^PRINT\r?\n/, run: print },
  ];
  return openReader(commands, cpclQuestion, tellCondition);
}
