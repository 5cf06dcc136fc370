/*
 * Tests a simulated printer in a real browser page, from the bytes it is sent to the papers,
 * counts and answers that come of them. Faults and counts lie in `localStorage` and the labels in
 * one shared array, so both are emptied before each test and a new printer is opened.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { LabelDots, LabelPaper } from '../../contract/label-print';
import { changeFaults, faultsOf, type PrinterFaults } from './faults';
import { type Ink, inkOf, labelDotsOf } from './ink';
import { labelBytes } from './label-bytes';
import type { LabelPrinter } from './label-printer';
import { labelCounts, labels } from './printed-labels';
import { openPrinter } from './printer';

const about = { name: 'Etiquetadora', address: 'DC:0D:30:52:A1:4F', bonded: true } as const;
const paper: LabelPaper = {
  ...{ width_mm: 58, height_mm: 2, margin_mm: 0, dpi: 203, orientation: 'portrait', detection: 'continuous' },
};
/**
 * Black all over, so that missing ink can be counted: 58 mm are 464 columns and 2 mm are 16 rows.
 */
const black: Ink = { width: 464, height: 16, dots: new Uint8Array(464 * 16).fill(1) };
const label = labelDotsOf(black);

let printer: LabelPrinter;
beforeEach(() => {
  localStorage.clear();
  // Emptied in place, because other modules hold this same array.
  labels.length = 0;
  printer = openPrinter({ ...about, id: 'belt', mode: 'classic', language: 'TSPL' });
});

/**
 * Replaces all the printer's faults instead of adding to them, so an empty object makes it well
 * again.
 */
const setFaults = (faults: PrinterFaults): void => changeFaults(printer.id, faults);
const print = (copies: number, source = 'job'): Promise<void> =>
  printer.send(labelBytes('TSPL', label, paper, copies), source);

/** How many dots are black. */
const inkIn = (dots: LabelDots): number => inkOf(dots).dots.reduce((sum, dot) => sum + dot, 0);

test('labels lie there as pictures and are counted for what they were printed for', async () => {
  await print(2, 'job-1');
  await print(1, 'job-2');
  // Equal labels share a hash, so two copies are one entry with the count 2.
  expect(Object.entries(labelCounts()).map(([source, counts]) => [source, Object.values(counts)])).toEqual([
    ['job-1', [2]],
    ['job-2', [1]],
  ]);
  const [first] = printer.papers;
  const picture = await createImageBitmap(await (await fetch(`data:image/png;base64,${first?.picture}`)).blob());
  expect([picture.width, picture.height, first && inkIn(first)]).toEqual([464, 16, 464 * 16]);
});

test('a handheld’s own printer reaches the middle 48 of 58 mm', async () => {
  printer = openPrinter({ ...about, id: 'own', mode: 'classic', language: 'TSPL', builtin: true, headMm: 48 });
  await print(1);
  const { dots } = inkOf(printer.papers[0] ?? label);
  // 48 mm are 384 dots, which leaves (464 − 384) / 2 = 40 white columns on either side: 40 to 423
  // are printed.
  expect([0, 39, 40, 423, 424, 463].map((column) => dots[column])).toEqual([0, 0, 1, 1, 0, 0]);
});

test('labels without paper are lost, and a new roll goes on with what is sent then', async () => {
  setFaults({ labelsLeft: 2 });
  await print(3);
  // Sending succeeds even though the third label found no paper; only `state` tells of it.
  expect([printer.papers.length, await printer.state()]).toEqual([2, 'no_paper']);
  setFaults({});
  await print(1);
  // Three and not four: the lost label isn't made up for when there is paper again.
  expect(printer.papers).toHaveLength(3);
});

test('a battery that is spent half-way leaves a label that ends in the middle', async () => {
  setFaults({ diesHalfway: true });
  await expect(print(3)).rejects.toThrow('断开');
  // Half of three labels is one and a half: a whole one with 16 black rows, then one with 8 that
  // is marked as cut off. The third never starts.
  expect(printer.papers.map((sheet) => [inkIn(sheet) / 464, sheet.isCutOff])).toEqual([
    [16, undefined],
    [8, true],
  ]);
  // The fault is used up and leaves the printer switched off, so asking for its condition fails
  // too.
  expect(faultsOf(printer.id)).toEqual({ isOff: true });
  await expect(printer.state()).rejects.toThrow('连不上');
});

test('some printers put out everything and never answer', async () => {
  setFaults({ isSilent: true });
  const answered = vi.fn();
  // Not awaited, as neither promise settles. `answered` stands for success and failure alike, so a
  // rejection would be noticed as well.
  void print(2).then(answered, answered);
  void printer.state().then(answered, answered);
  await vi.waitFor(() => expect(printer.papers).toHaveLength(2));
  expect(answered).not.toHaveBeenCalled();
});
