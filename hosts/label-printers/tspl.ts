import { blankInk, drawBitmap } from './ink';
import { type Command, openReader, type PrinterParts, type Sheet } from './reader';

/** Eight dots a millimetre, which printers of this kind call 203 to the inch. */
const dotsPerUnit: Readonly<Record<string, number>> = { mm: 8, dot: 1, inch: 203 };

const length = '([\\d.]+)(?: (mm|dot))?';
const lengths = (name: string): RegExp => new RegExp(`^${name} ${length}, ?${length}\\r?\\n`);
const dotsOf = (value = '0', unit = 'inch'): number => Math.round(Number(value) * (dotsPerUnit[unit] ?? 0));

/** Later pictures cover, join or turn over what is there already. */
const mixings = [
  (_: number, drawn: number): number => drawn,
  (before: number, drawn: number): number => before | drawn,
  (before: number, drawn: number): number => before ^ drawn,
] as const;

/** Asks for the printer's condition. */
export const tsplQuestion = '\x1b!?';

/** A label printer that speaks TSPL. What it was told about its paper holds until it is told something else. */
export function openTsplReader({ putOut, tellCondition }: PrinterParts): (bytes: Uint8Array) => void {
  const paper = { width: 0, height: 0, detection: 'gap' as Sheet['detection'] };
  let origin = { x: 0, y: 0 };
  let ink = blankInk(0, 0);

  const commands: readonly Command[] = [
    {
      pattern: lengths('SIZE'),
      run([width, widthUnit, height, heightUnit]) {
        paper.width = dotsOf(width, widthUnit);
        paper.height = dotsOf(height, heightUnit);
      },
    },
    {
      pattern: lengths('GAP'),
      run([gap]) {
        paper.detection = Number(gap) ? 'gap' : 'continuous';
      },
    },
    {
      pattern: lengths('BLINE'),
      run() {
        paper.detection = 'black_mark';
      },
    },
    {
      pattern: /^REFERENCE (\d+), ?(\d+)\r?\n/,
      run([x, y]) {
        origin = { x: Number(x), y: Number(y) };
      },
    },
    // Which end of the label leaves the printer first, how dark and how fast: all the same once it is on the shelf.
    { pattern: /^(?:DIRECTION [01](?:, ?0)?|DENSITY \d+|SPEED [\d.]+)\r?\n/, run() {} },
    {
      pattern: /^CLS\r?\n/,
      run() {
        ink = blankInk(paper.width, paper.height);
      },
    },
    {
      pattern: /^BITMAP (\d+), ?(\d+), ?(\d+), ?(\d+), ?([012]),/,
      pictureLength: ([, , rowLength, height]) => Number(rowLength) * Number(height),
      run([x, y, rowLength, height, mode], letters) {
        const place = { x: origin.x + Number(x), y: origin.y + Number(y) };
        const bitmap = { ...place, rowLength: Number(rowLength), height: Number(height), letters };
        drawBitmap(ink, bitmap, 0, mixings[Number(mode)] ?? mixings[0]);
      },
    },
    {
      // So many sets of so many copies; the picture stays for the next time.
      pattern: /^PRINT (\d+)(?:, ?(\d+))?\r?\n/,
      run([sets, copies = '1']) {
        const { detection } = paper;
        for (let left = Number(sets) * Number(copies); left > 0; left -= 1)
          putOut({ ...ink, dots: ink.dots.slice(), detection });
      },
    },
  ];
  return openReader(commands, tsplQuestion, tellCondition);
}
