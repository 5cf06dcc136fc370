/*
 * Sends labels through `printOnPaper` to a real print system of the test's own and compares what
 * the printers received with the pictures that were drawn. For the label printer the dots are
 * compared row by row, for the office printer the places of the barcodes on the page. The tests in
 * the first block share one server and its four printers, and the last of them stops it, so their
 * order matters. The second block needs no print system and runs everywhere.
 */
import { inflateSync } from 'node:zlib';
import Database from 'better-sqlite3';
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from 'vitest';
import type { DetailedProduct } from '../../../contract/editor';
import type { LabelLayout, LabelObject } from '../../../contract/label-layout';
import type { LabelPaper } from '../../../contract/label-print';
import { prepareStore } from '../../store/content';
import { readDetailedProducts } from '../../store/product-records';
import { codesOn } from '../drawing/codes-under-test';
import { type DotPicture, partsOf } from '../drawing/dot-picture';
import { drawLabels } from '../drawing/draw-labels';
import { isPaperWaiting, takePaperBack } from './print-system';
import { hasPrintSystem, pageOnPaper, rowsOnLabel, TestPrintSystem } from './print-system-under-test';
import { type PrintOutcome, printNotice, printOnPaper, printQueues } from './printers';

/**
 * The cast lets two fields stand for a whole shop. With `demoShop` false, the lists expected below
 * hold the system's printers and nothing else.
 */
const shop = { dataDir: '', settings: { demoShop: false } } as Parameters<typeof printQueues>[0];
const paper: LabelPaper = {
  ...{ width_mm: 58, height_mm: 35, margin_mm: 1, dpi: 203, orientation: 'portrait', detection: 'gap', gap_mm: 2 },
};

const fonts = { name: 9, price: 20, specification: 7 };
let product: DetailedProduct;
let png: DotPicture;
// One product and its picture are drawn once and serve all the tests; `printOn` reads `png` when
// it is called, so it can be defined before this has run.
beforeAll(async () => {
  const store = new Database(':memory:');
  prepareStore(store, 20, Date.now());
  const [first] = readDetailedProducts(store, store.prepare<[], string>('SELECT barcode FROM products').pluck().all());
  if (!first) throw new Error('The shop is empty.');
  product = first;
  const { labels } = await drawLabels('lin', { profile: { paper, fonts }, labels: [{ product, copies: 1 }] });
  png = labels[0]?.png ?? new Uint8Array();
});

const printOn = (queue: string, changes: Partial<LabelPaper> = {}): Promise<PrintOutcome> =>
  printOnPaper(shop, { queue, title: '价签', paper: { ...paper, ...changes }, pictures: [{ png, copies: 1 }] });

/** As the printer gets them: 1 is black. */
function rowsOf(picture: DotPicture): string[] {
  const { height, rows } = partsOf(picture);
  // Each row of a PNG begins with a byte that names its filter, which `+ 1` below skips; the rest
  // are dots only if the row is unfiltered. In the PNG 1 is white, so the bits are inverted to
  // match the printer's. A label 58 mm wide has 464 dots at 203 dpi: 58 bytes and the filter's, 59
  // a row.
  const bytes = inflateSync(rows);
  const length = bytes.length / height;
  return Array.from({ length: height }, (_, row) =>
    Buffer.from(bytes.subarray(row * length + 1, (row + 1) * length).map((byte) => ~byte))
      .toString('hex')
      .toUpperCase(),
  );
}

/**
 * Three columns of 70 mm fill the 210 mm of the paper's width, and eight rows of 37 mm take 296 of
 * its 297 mm.
 */
const sheetOf = (columns: number, rows: number, ...objects: LabelObject[]): LabelLayout => ({
  schema: 1,
  paper: { width_mm: 210, height_mm: 297, margin_mm: 0, orientation: 'portrait' },
  label: { width_mm: 70, height_mm: 37 },
  grid: { rows, columns },
  objects,
});

/** In millimetres from the paper's upper left corner, from top to bottom. */
async function placesOfCodes(page: Uint8Array | undefined): Promise<number[][]> {
  const codes = await codesOn(page);
  // The 300 is the resolution of both pages compared, so 300 dots are 25.4 mm. Codes whose heights
  // differ by less than half a millimetre count as one row and are sorted from left to right;
  // otherwise a dot's difference could shuffle them.
  return codes
    .map(({ position: { topLeft } }) => [topLeft.y, topLeft.x].map((dots) => (dots * 25.4) / 300))
    .sort(([y = 0, x = 0], [otherY = 0, otherX = 0]) => Math.round(y - otherY) || x - otherX);
}

describe.skipIf(!hasPrintSystem)('with a print system', () => {
  let system: TestPrintSystem;
  beforeAll(async () => {
    system = new TestPrintSystem();
    await system.addPrinter('etiquetas', 'zebra');
    await system.addPrinter('oficina', 'generic');
    // Nothing ever listens at this port.
    await system.addPrinter('apagada', 'zebra', 'socket://127.0.0.1:9');
    await system.addPrinter('pausada', 'zebra');
    await system.pause('pausada');
  });
  afterAll(() => system.remove());

  test('a label printer burns the dots of the preview', async () => {
    expect(await printOn('etiquetas')).toMatchObject({ status: 'SUBMITTED_TO_OS', message: '' });
    // `printed` waits until the queue is empty; the paper read any earlier could lack part of the
    // job.
    const burnt = rowsOnLabel(await system.printed('etiquetas'));
    expect(burnt).toHaveLength(280);
    // This driver begins with the second row.
    expect(burnt.slice(0, -1)).toEqual(rowsOf(png).slice(1));
  });

  test.each([
    ['gap', '^MNY'],
    ['black_mark', '^MNM'],
    ['continuous', '^MNN'],
  ] as const)('a label printer is told that its paper has %s', async (detection, command) => {
    await printOn('etiquetas', { detection });
    expect(await system.printed('etiquetas')).toContain(command);
  });

  test.each([
    [80, 50],
    [51, 38],
    [100, 50],
  ])('labels of %i × %i mm aren’t printed sideways', async (width_mm, height_mm) => {
    await printOn('etiquetas', { width_mm, height_mm });
    // The picture stays the 58 mm one; what counts is the width of the whole page. At 80 mm a row
    // has 160 digits, and 160 × 4 / 8 is 80. The precision of -1 allows up to 5 mm, still enough
    // to tell 51 from 38.
    const [row = ''] = rowsOnLabel(await system.printed('etiquetas'));
    // Four dots a digit, eight dots a millimetre.
    expect((row.length * 4) / 8).toBeCloseTo(width_mm, -1);
  });

  test('a sheet of 24 labels comes out of an office printer true to the millimetre', async () => {
    const a4: LabelPaper = { ...paper, width_mm: 210, height_mm: 297, margin_mm: 0, dpi: 300 };
    const code: LabelObject = { type: 'barcode', id: 'code', x_mm: 10, y_mm: 10, width_mm: 50, height_mm: 15 };
    const { sheets = [] } = await drawLabels('lin', {
      profile: { paper: a4, fonts, design_layout: sheetOf(3, 8, code) },
      labels: [{ product, copies: 24 }],
    });
    const pictures = sheets.map((sheet) => ({ png: sheet.png, copies: 1 }));
    await printOnPaper(shop, { queue: 'oficina', title: '价签', paper: a4, pictures });
    const printed = await placesOfCodes(await pageOnPaper(await system.printed('oficina'), 300));
    expect(printed).toHaveLength(24);
    // Closeness to 0 decimals means less than half a millimetre off, for each code in both
    // directions.
    expect(printed).toEqual(
      (await placesOfCodes(pictures[0]?.png)).map((place) => place.map((mm) => expect.closeTo(mm, 0))),
    );
  });

  test('only the paper that is no longer wanted is taken back', async () => {
    const jobs: string[] = [];
    // The printer is paused, so both jobs stay in its queue until they are taken back.
    for (const _ of ['unwanted', 'wanted']) jobs.push((await printOn('pausada')).systemJob ?? '');
    const [unwanted = '', wanted = ''] = jobs;
    // Somebody in the shop's network may call a printer as he likes.
    const others: string[] = [];
    // If the unwanted job is `pausada-7`, one printer is now called `pausada-7` and another `7`. A
    // cancellation that took the job's id for a printer's name would hit their jobs, which must
    // still be waiting afterwards.
    for (const name of [unwanted, unwanted.replace('pausada-', '')]) {
      await system.addPrinter(name, 'zebra');
      await system.pause(name);
      others.push((await printOn(name)).systemJob ?? '');
    }
    expect(await takePaperBack(unwanted)).toBe(true);
    expect(await Promise.all([unwanted, wanted, ...others].map(isPaperWaiting))).toEqual([false, true, true, true]);
    // The job is already gone, so a second attempt has nothing to cancel.
    expect(await takePaperBack(unwanted)).toBe(false);
    for (const job of [wanted, ...others]) await takePaperBack(job);
    // The next test expects exactly the four printers from the beginning.
    for (const name of [unwanted, unwanted.replace('pausada-', '')]) await system.removePrinter(name);
  });

  test('what keeps a printer from printing is known', async () => {
    expect(await printQueues(shop)).toEqual([
      { name: 'apagada', available: true },
      { name: 'etiquetas', available: true },
      { name: 'oficina', available: true },
      { name: 'pausada', available: false },
    ]);
    const { systemJob: paused = '' } = await printOn('pausada');
    expect(await printNotice(paused)).toContain('已暂停');
    const { systemJob = '' } = await printOn('apagada');
    expect(await printNotice(systemJob, true)).toContain('没有反应');
    await system.addPrinter('vieja', 'zebra');
    // Paused before printing, so the job is still waiting when its printer is removed.
    await system.pause('vieja');
    const { systemJob: left = '' } = await printOn('vieja');
    await system.removePrinter('vieja');
    expect(await printNotice(left)).toContain('已经没有这台打印机');
    expect(await printOn('nueva')).toMatchObject({
      status: 'FAILED_BEFORE_SUBMIT',
      message: expect.stringContaining('找不到'),
    });
    // Nothing can be printed from here on, so this has to stay at the end of the block. `remove`
    // copes with a server that has already ended.
    await system.stop();
    expect(await printOn('etiquetas')).toMatchObject({
      status: 'FAILED_BEFORE_SUBMIT',
      message: expect.stringContaining('没有运行'),
    });
    expect(await printNotice(systemJob)).toContain('没有运行');
    expect(await printQueues(shop)).toEqual([]);
  });
});

describe('without one', () => {
  afterEach(() => vi.unstubAllEnvs());
  test('there are no printers, and a job is known not to be sent', async () => {
    // With an empty PATH the commands can't be found, even on a computer that has them. The job
    // never left, so the status is a definite failure and not an uncertain delivery.
    vi.stubEnv('PATH', '');
    expect(await printQueues(shop)).toEqual([]);
    expect(await printOn('etiquetas')).toMatchObject({
      status: 'FAILED_BEFORE_SUBMIT',
      message: expect.stringContaining('没有安装'),
    });
  });
});
