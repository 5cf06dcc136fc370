import { cpclQuestion, openCpclReader } from './cpcl';
import { changeFaults, faultsOf, takePaper } from './faults';
import { labelDotsOf, onlyMiddle } from './ink';
import type { LabelPrinter } from './label-printer';
import { keepLabel, labels } from './printed-labels';
import type { PrinterParts, Sheet } from './reader';
import { openTsplReader, tsplQuestion } from './tspl';

type PrinterDetails = Omit<LabelPrinter, 'tail' | 'send' | 'state' | 'papers'> & {
  /** How much of its paper's width the print head reaches; else all of it. */
  headMm?: number;
};

const languages = {
  TSPL: { open: openTsplReader, question: tsplQuestion },
  CPCL: { open: openCpclReader, question: cpclQuestion },
};
/** Over the air. */
const bytesPerMs = { classic: 200, ble: 40 };
/** How long a phone looks for a printer that it doesn't find. */
const searchMs = 1000;
/** Its labels lie there before the phone hears that it has them. */
const answerMs = 20;
const dotsPerMm = 8;
const dotsBurntPerMs = 1.2;

const wait = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));
const never = (): Promise<never> => new Promise(() => {});

async function reach(id: string): Promise<void> {
  const { isOff, isAway, delayMs = 0 } = faultsOf(id);
  if (isAway) await wait(searchMs);
  if (isOff || isAway) throw new Error('连不上打印机，请确认它开着，并且就在旁边。');
  await wait(delayMs);
}

/** As far as it came when the power failed half-way. */
function firstHalf(sheets: readonly Sheet[]): { sheet: Sheet; isCutOff: boolean }[] {
  let rows = sheets.reduce((sum, { height }) => sum + height, 0) / 2;
  return sheets.flatMap((sheet) => {
    if (rows <= 0) return [];
    const burnt = Math.floor(rows) * sheet.width;
    rows -= sheet.height;
    return { sheet: { ...sheet, dots: sheet.dots.map((dot, place) => (place < burnt ? dot : 0)) }, isCutOff: rows < 0 };
  });
}

/** A label printer that knows nothing but the bytes that it is sent. Labels that it has no paper for are lost. */
export function openPrinter({ headMm, ...about }: PrinterDetails): LabelPrinter {
  const { id } = about;
  const { open, question } = languages[about.language];
  let sheets: Sheet[] = [];
  let isAsked = false;
  let busyUntil = 0;
  const parts: PrinterParts = {
    putOut: (sheet) => void sheets.push(sheet),
    tellCondition() {
      isAsked = true;
    },
  };
  let hear = open(parts);

  function putOut(sheet: Sheet, source: string, sentAt: number, isCutOff = false): void {
    if (!takePaper(id)) return;
    const ink = headMm ? onlyMiddle(sheet, headMm * dotsPerMm) : sheet;
    const { detection } = sheet;
    keepLabel({ printer: id, source, sentAt, detection, ...labelDotsOf(ink), ...(isCutOff && { isCutOff }) });
    busyUntil = Math.max(busyUntil, Date.now()) + sheet.height / dotsBurntPerMs;
  }

  return {
    ...about,
    tail: about.address.slice(-5),
    get papers() {
      return labels.filter(({ printer }) => printer === id);
    },
    async send(bytes, source = '') {
      await reach(id);
      const sentAt = Date.now();
      const { diesHalfway, isSilent } = faultsOf(id);
      await wait((bytes.length / bytesPerMs[about.mode]) * (diesHalfway ? 0.5 : 1));
      sheets = [];
      hear(bytes);
      if (diesHalfway) {
        for (const { sheet, isCutOff } of firstHalf(sheets)) putOut(sheet, source, sentAt, isCutOff);
        changeFaults(id, { isOff: true });
        // What it had heard is forgotten.
        hear = open(parts);
        throw new Error('打印机断开了');
      }
      for (const sheet of sheets) putOut(sheet, source, sentAt);
      await (isSilent ? never() : wait(answerMs));
    },
    async state() {
      await reach(id);
      isAsked = false;
      hear(new TextEncoder().encode(question));
      const { isCoverOpen, labelsLeft, isSilent } = faultsOf(id);
      // In the middle of a picture the question is taken for a part of it.
      if (isSilent || !isAsked) return never();
      if (isCoverOpen) return 'cover_open';
      if (labelsLeft === 0) return 'no_paper';
      return Date.now() < busyUntil ? 'printing' : 'ready';
    },
  };
}
