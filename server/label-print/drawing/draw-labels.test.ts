/*
 * Draws labels of the products in a new store in memory and judges the result mostly by what a
 * barcode reader finds in the pictures, by digests and by error messages. `paperOf` and `orderOf`
 * build the orders, so that a test names only what is special about it. The tests call
 * `drawLabels` directly, except the one about endless drawings, which needs `DrawingThreads` for
 * its askers and time limit. Errors come in two ways: a label that fails carries its own message,
 * while an order that can't be printed at all is refused as a whole.
 */
import { loadImage } from '@napi-rs/canvas';
import Database from 'better-sqlite3';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import type { DetailedProduct } from '../../../contract/editor';
import type { LabelLayout, LabelObject } from '../../../contract/label-layout';
import type { LabelPaper } from '../../../contract/label-print';
import { prepareStore } from '../../store/content';
import { readDetailedProducts } from '../../store/product-records';
import { codesOn } from './codes-under-test';
import type { DotPicture } from './dot-picture';
import { type DrawingOrder, drawLabels } from './draw-labels';
import { DrawingThreads } from './drawing-threads';

const textsOn = async (png: DotPicture | null): Promise<string[]> => (await codesOn(png)).map(({ text }) => text);

let products: DetailedProduct[];
beforeAll(() => {
  const store = new Database(':memory:');
  prepareStore(store, 120, Date.now());
  products = readDetailedProducts(store, store.prepare<[], string>('SELECT barcode FROM products').pluck().all());
});

const paperOf = (width_mm: number, height_mm: number, change: Partial<LabelPaper> = {}): LabelPaper => ({
  ...{ width_mm, height_mm, margin_mm: 1, dpi: 203, orientation: 'portrait', detection: 'gap', gap_mm: 2 },
  ...change,
});
/**
 * The default for `ordered` is read at each call, by which time `beforeAll` has filled `products`.
 */
const orderOf = (paper: LabelPaper, ordered = products, design_layout?: LabelLayout): DrawingOrder => ({
  profile: { paper, fonts: { name: 9, price: 20, specification: 7 }, design_layout },
  labels: ordered.map((product) => ({ product, copies: 1 })),
});

// These cases are built while the tests are collected, before `beforeAll` has run, so they can
// hold papers but no products.
test.each([
  paperOf(58, 35),
  paperOf(40, 30),
  paperOf(50, 25, { dpi: 300 }),
  paperOf(35, 58, { orientation: 'landscape' }),
])('a shop without templates gets labels whose barcodes can all be read: $width_mm × $height_mm mm', async (paper) => {
  // A barcode of 14 digits goes along, so that this length is read back as well.
  const carton = { ...products[0], barcode: '17790070418135' } as DetailedProduct;
  const { labels } = await drawLabels('lin', orderOf(paper, [...products, carton]));
  expect(labels.filter(({ error }) => error)).toEqual([]);
  const read = await Promise.all(labels.map(({ png }) => textsOn(png)));
  // Each picture has to give exactly one code, and the labels have to come in the order of the
  // products.
  expect(read).toEqual([...products, carton].map(({ barcode }) => [barcode]));
});

/** 24 labels on A4, each within a frame. */
const sheet: LabelLayout = {
  schema: 1,
  paper: { width_mm: 210, height_mm: 297, margin_mm: 0, orientation: 'portrait' },
  label: { width_mm: 70, height_mm: 37 },
  grid: { rows: 8, columns: 3 },
  objects: [
    { type: 'rect', id: 'frame', x_mm: 0, y_mm: 0, width_mm: 70, height_mm: 37 },
    { type: 'barcode', id: 'code', x_mm: 10, y_mm: 10, width_mm: 50, height_mm: 15 },
  ],
};
const a4 = paperOf(210, 297, { margin_mm: 0, dpi: 300 });

test('a sheet has its labels where they are to the tenth of a millimetre', async () => {
  const order = orderOf(a4, products.slice(0, 9), sheet);
  const { sheets = [] } = await drawLabels('lin', {
    ...order,
    labels: order.labels.map((label, index) => ({ ...label, copies: index === 0 ? 18 : 1 })),
  });
  // A sheet has 8 × 3 = 24 places, and 18 copies of the first product with one each of eight
  // others make 26 labels. The first sheet takes the 18 and products 1 to 6, the second has 7 and
  // 8. `places` holds the index of the label at each place.
  expect(sheets.map(({ places }) => places)).toEqual([
    [...Array(18).fill(0), 1, 2, 3, 4, 5, 6],
    [7, 8],
  ]);
  const [first, second] = sheets.map(({ png }) => png) as [DotPicture, DotPicture];
  expect((await textsOn(first)).length).toBe(24);
  // The reader may find the codes in any order, so both sides are sorted.
  expect((await textsOn(second)).sort()).toEqual([products[7]?.barcode, products[8]?.barcode].sort());

  const { width, height } = await loadImage(Buffer.from(first));
  const inMm = (dots: number): number => (dots * 25.4) / 300;
  // Dots are whole, so the size is only nearly right: 210 mm at 300 dpi are 2480.3 dots, and 2480
  // dots are 209.97 mm. `closeTo` with 1 digit allows less than 0.05 mm of difference.
  expect([inMm(width), inMm(height)]).toEqual([expect.closeTo(210, 1), expect.closeTo(297, 1)]);
  const [code] = await codesOn(second);
  // Both labels of the second sheet are in its top row, so whichever code is found first begins 10
  // mm from the edge.
  expect(inMm(code?.position.topLeft.y ?? 0)).toBeCloseTo(10, 0);
});

test('a preview and its job are the same dots, and another price or number of copies is another print', async () => {
  const order = orderOf(paperOf(58, 35), products.slice(0, 3));
  const [first, ...others] = order.labels as [DrawingOrder['labels'][0], ...DrawingOrder['labels']];
  const digestOf = async (labels: DrawingOrder['labels']): Promise<string> =>
    (await drawLabels('lin', { ...order, labels })).sha256;
  const digest = await digestOf([first, ...others]);
  const dearer = { ...first, product: { ...first.product, retail_price: first.product.retail_price + 10 } };
  // Three changes: a dearer first product, a second copy of it, and the order without it.
  const changes = await Promise.all([[dearer, ...others], [{ ...first, copies: 2 }, ...others], others].map(digestOf));
  expect(new Set([digest, ...changes]).size).toBe(4);
  // Drawing the same again must give the same digest, or a submit could never match its preview.
  expect(await digestOf([first, ...others])).toBe(digest);
});

test('a label that can’t be made says why and keeps the others from nothing but a common sheet', async () => {
  const [good, other] = products as [DetailedProduct, DetailedProduct];
  // The first twelve digits give a weighted sum of 95, so the check digit would have to be 5 and
  // not 6.
  const wrong = { ...other, barcode: '7793017017546' };
  const labels = await drawLabels('lin', orderOf(paperOf(58, 35), [good, wrong]));
  expect(labels.labels).toMatchObject([{ error: '' }, { png: null, error: '条码格式或校验位无效' }]);
  // On a common sheet the labels share one picture, so a single wrong one leaves no sheet at all.
  expect((await drawLabels('lin', orderOf(a4, [good, wrong], sheet))).sheets).toEqual([]);
});

test('posters for all offers of a week don’t fill the memory of the shop’s computer', async () => {
  // Node gives `maxRSS` in kilobytes, so dividing by a million makes gigabytes. It is the highest
  // use so far and never falls, so a short peak during the drawing is noticed too.
  const gigabytes = (): number => process.resourceUsage().maxRSS / 1e6;
  const before = gigabytes();
  // At four bytes a dot, an A4 page of 2480 × 3508 dots takes about 35 MB. Thirty of them held at
  // once would come to more than 1 GB.
  await drawLabels('lin', orderOf(a4, products.slice(0, 30)));
  expect(gigabytes() - before).toBeLessThan(1);
});

/**
 * 2000 characters that begin at 1000 pt and have to shrink until they fit, which takes a great
 * many measurements.
 */
const tooMuchText: LabelObject = {
  ...{ type: 'text', id: 'a', x_mm: 0, y_mm: 0, width_mm: 70, height_mm: 37, text: 'oferta de la semana '.repeat(100) },
  ...{ font_size_pt: 1000, auto_fit: true, word_wrap: true },
};

test('labels that would be drawn for hours hold up whoever wants them, and for two minutes only', async () => {
  const threads = new DrawingThreads();
  const one = orderOf(paperOf(58, 35), products.slice(0, 1));
  // All threads have begun, so that they really draw when their time is over.
  await Promise.all(['lin', 'ana', 'carlos'].map((asker) => threads.draw(asker, one, 'print')));
  // Only these two timers stand still. The threads go on drawing in real time, while the time
  // limit waits for the test to move the clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const endless = orderOf(a4, products, { ...sheet, objects: [tooMuchText] });
  // The expectations are attached at once and awaited later, so the rejections are already handled
  // when they come.
  const refused = ['lin', 'ana'].map((asker) =>
    expect(threads.draw(asker, endless, 'print')).rejects.toMatchObject({ status: 400 }),
  );
  const next = threads.draw('lin', one, 'print');
  // The clock hasn't moved yet, so this label has to come out while the endless orders of the two
  // others are still open.
  expect((await threads.draw('carlos', one, 'print')).labels[0]?.error).toBe('');
  vi.advanceTimersByTime(2 * 60_000);
  await Promise.all(refused);
  // The second order of the same asker has to be drawn as usual after the first was refused.
  expect((await next).labels[0]?.error).toBe('');
});

test('a text that would be set for a minute says so', async () => {
  const layout = { ...sheet, grid: { rows: 1, columns: 1 }, objects: [tooMuchText] };
  const { labels } = await drawLabels('lin', orderOf(a4, products.slice(0, 1), layout));
  // The limit on measuring in `canvas.ts` ends this one. The message lands in the label's `error`,
  // and the call itself doesn't reject.
  expect(labels[0]?.error).toContain('文字太多');
});

test('who looks at a label reads what doesn’t fit by its name', async () => {
  const price: LabelObject = {
    type: 'field',
    id: 'a',
    field: 'final_price',
    x_mm: 0,
    y_mm: 0,
    width_mm: 5,
    height_mm: 5,
  };
  const layout = { ...sheet, grid: { rows: 1, columns: 1 }, objects: [price] };
  const { labels } = await drawLabels('lin', orderOf(a4, products.slice(0, 1), layout));
  // The message names the field as people know it, and not the object's id `a`.
  expect(labels[0]?.error).toBe('文字放不下：售价');
});

test('what can’t be printed at all is refused', async () => {
  const refused = expect.objectContaining({ status: 400 });
  const font = { ...sheet.objects[0], type: 'text', text: 'a', font_family: 'nowhere' } as LabelLayout['objects'][0];
  await expect(drawLabels('lin', orderOf(a4, products, { ...sheet, objects: [font] }))).rejects.toEqual(refused);
  // The layout is made for A4 and the paper is 100 × 100 mm.
  await expect(drawLabels('lin', orderOf(paperOf(100, 100), products, sheet))).rejects.toEqual(refused);
  const order = orderOf(a4, products, sheet);
  const tooMany = { ...order, labels: order.labels.map((label) => ({ ...label, copies: 100 })) };
  // At 24 places a sheet, 100 sheets hold 2400 labels, which 25 products with 100 copies each
  // already exceed. This check throws before there is a promise, unlike the two above, which
  // reject.
  expect(() => drawLabels('lin', tooMany)).toThrow('一次最多打印 100 张纸');
  const { profile, labels } = orderOf(paperOf(210, 210, { dpi: 600 }));
  const forPhone = { profile: { ...profile, target_kind: 'ANDROID_BLUETOOTH' as const }, labels };
  // For a phone's printer the limit is counted in products and not in sheets.
  expect(() => drawLabels('lin', forPhone)).toThrow('一次最多打印 20 件商品');
});
