import type { LabelDots, LabelPaper } from '../../contract/label-print';
import { type Ink, inkOf, lettersOf, turnedLeft } from './ink';
import type { LabelPrinter } from './label-printer';

const bytesOf = (letters: string): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(letters, (letter) => letter.charCodeAt(0));
const lines = (...commands: readonly string[]): string => commands.map((command) => `${command}\r\n`).join('');

/** What a printer is sent for a label, in its own language. The label's dots stand upright, however the paper lies. */
export function labelBytes(
  language: LabelPrinter['language'],
  label: LabelDots,
  paper: LabelPaper,
  copies = 1,
): Uint8Array<ArrayBuffer> {
  const ink = paper.orientation === 'landscape' ? turnedLeft(inkOf(label)) : inkOf(label);
  return bytesOf((language === 'TSPL' ? tsplOf : cpclOf)(ink, paper, copies));
}

/** None at all would tell the printer that its roll has no ends of labels. */
const usualGapMm = 2;

function tsplOf(ink: Ink, { width_mm, height_mm, detection, gap_mm }: LabelPaper, copies: number): string {
  const gap = gap_mm || usualGapMm;
  const ends = {
    gap: `GAP ${gap} mm,0 mm`,
    black_mark: `BLINE ${gap} mm,0 mm`,
    continuous: 'GAP 0 mm,0 mm',
  }[detection];
  return lines(
    `SIZE ${width_mm} mm,${height_mm} mm`,
    ends,
    // Whoever printed before may have left others.
    'DIRECTION 0',
    'REFERENCE 0,0',
    'CLS',
    `BITMAP 0,0,${Math.ceil(ink.width / 8)},${ink.height},0,${lettersOf(ink, 0)}`,
    `PRINT 1,${copies}`,
  );
}

function cpclOf(ink: Ink, { detection }: LabelPaper, copies: number): string {
  const ends = { gap: ['GAP-SENSE', 'FORM'], black_mark: ['BAR-SENSE', 'FORM'], continuous: ['JOURNAL'] }[detection];
  return lines(
    `! 0 200 200 ${ink.height} ${copies}`,
    `PAGE-WIDTH ${ink.width}`,
    `CG ${Math.ceil(ink.width / 8)} ${ink.height} 0 0 ${lettersOf(ink, 1)}`,
    ...ends,
    'PRINT',
  );
}
