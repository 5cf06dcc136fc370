/*
 * Draws the ready layouts with the real drawing code and checks the pictures: codes are read back,
 * texts must fit, and photos and offers must change what they should. One temporary database
 * serves all tests; it is filled once, closed before anything is drawn from it, and removed at the
 * end. The tests share the list of products. The last test gives these another gid, while the
 * photo 'bottle' is stored for the old one, so tests that need that photo come before it.
 */
import { rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createCanvas, loadImage } from '@napi-rs/canvas';
import Database from 'better-sqlite3';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { DetailedProduct } from '../../../contract/editor';
import { type TemplateKind, templateKinds } from '../../../contract/label-print';
import { prepareStore } from '../../store/content';
import { readDetailedProducts } from '../../store/product-records';
import { codesOn } from '../drawing/codes-under-test';
import { type DrawnLabel, drawLabels } from '../drawing/draw-labels';
import { readyLayout } from './ready-layout';

/**
 * The process id keeps test runs that go on at the same time from using one another's database.
 */
const file = join(tmpdir(), `ready-labels-${process.pid}.db`);
const longName = '特级初榨橄榄油礼盒装节日限量版 ACEITE DE OLIVA EXTRA VIRGEN PRIMERA PRENSADA EN FRÍO 500 ML';
/** Every way in which a product may use the room of its label. */
let products: DetailedProduct[];
beforeAll(() => {
  const store = new Database(file);
  prepareStore(store, 20, Date.now());
  const [product] = readDetailedProducts(
    store,
    store.prepare<[], string>('SELECT barcode FROM products').pluck().all(),
  );
  if (!product) throw new Error('The shop has no products.');
  const usual = { ...product, barcode: '7793017017545', retail_price: 2899, promotion_price: null };
  // In turn: no offer; a carton code of 14 digits with an offer from 12 pieces on; a name and
  // prices far longer than usual, with an offer from the first piece.
  products = [
    usual,
    { ...usual, barcode: '17790070418135', promotion_start_quantity: 12, promotion_price: 2499.5 },
    { ...usual, name: longName, retail_price: 9999999.5, promotion_start_quantity: 1, promotion_price: 8888888.5 },
  ];
  const photo = createCanvas(60, 80);
  photo.getContext('2d').fillRect(10, 10, 40, 60);
  // All three products keep the gid of `usual`, so this one row is the photo of each.
  store.prepare('INSERT INTO product_photos VALUES (?, ?, ?)').run(usual.gid, 'bottle', photo.toBuffer('image/jpeg'));
  store.close();
});
afterAll(() => {
  // SQLite may leave its write-ahead log and shared memory beside the database; `force` lets those
  // pass that don't exist.
  for (const end of ['', '-wal', '-shm']) rmSync(file + end, { force: true });
});

/**
 * Labels are expected in the order of `products`; the comparisons by index below rely on it.
 */
async function labelsOf(kind: TemplateKind, width_mm: number, height_mm: number, photo: string | null = null) {
  const { labels } = await drawLabels('lin', {
    profile: {
      paper: { width_mm, height_mm, margin_mm: 0, dpi: 203, orientation: 'portrait', detection: 'continuous' },
      fonts: { name: 9, price: 20, specification: 7 },
      design_layout: readyLayout({ template_kind: kind, width_mm, height_mm }),
    },
    labels: products.map((product) => ({ product, copies: 1, photo })),
    store: file,
  });
  return labels;
}

/**
 * An empty error becomes an empty array, which `flatMap` drops, so labels without a problem leave
 * nothing in the list.
 */
const errorsOf = (labels: readonly DrawnLabel[]): string[] => labels.flatMap(({ error }) => error || []);

// At 40 mm the bars take the whole 38.2 mm inside the edges: the least 12 mm for notes would leave
// them 26.2, under the 34 that a carton code needs. From 50 mm on the notes stand beside the bars.
test.each([
  [40, 30],
  [50, 30],
  [58, 32],
  [60, 40],
  [80, 50],
])('the barcode of every kind of label can be read on %d × %d mm', async (width, height) => {
  for (const kind of templateKinds) {
    const labels = await labelsOf(kind, width, height, 'bottle');
    expect(errorsOf(labels)).toEqual([]);
    const read = await Promise.all(labels.map(async ({ png }) => (await codesOn(png)).map(({ text }) => text)));
    // Exactly one code for each label: a missing one fails as well as a second or a misread one.
    expect(read).toEqual(products.map(({ barcode }) => [barcode]));
  }
});

// 10 × 10 mm gets the name and the price alone, 30 × 17 is the smallest size with all the rest, 32
// × 60 has the photo above the texts, and at 210 × 210 upper limits apply, such as 12 mm for the
// black band.
test.each([
  [10, 10],
  [30, 17],
  [32, 60],
  [210, 210],
])('no name and no price is too long for a label of %d × %d mm', async (width, height) => {
  for (const kind of templateKinds) expect(errorsOf(await labelsOf(kind, width, height, 'bottle'))).toEqual([]);
});

test('a code too long for its bars is written out', async () => {
  const [usual] = products;
  const codes = ['7793017017545', 'INTERNO-4711-ROJO'];
  const { labels } = await drawLabels('lin', {
    profile: {
      paper: { width_mm: 40, height_mm: 30, margin_mm: 0, dpi: 203, orientation: 'portrait', detection: 'continuous' },
      fonts: { name: 9, price: 20, specification: 7 },
      design_layout: readyLayout({ template_kind: 'normal', width_mm: 40, height_mm: 30 }),
    },
    labels: codes.map((barcode) => ({ product: { ...(usual as DetailedProduct), barcode }, copies: 1 })),
  });
  expect(errorsOf(labels)).toEqual([]);
  // The first code shows that bars can be read from this very layout, so the 0 of the second comes
  // from its 17 characters. The layout's `may_be_text` is what lets it be written without an
  // error.
  expect(await Promise.all(labels.map(async ({ png }) => (await codesOn(png)).length))).toEqual([1, 0]);
});

test('without a photo a label is as large as one that shows none, and without an offer it is an ordinary one', async () => {
  const [withPhoto, without, plain, ordinary] = await Promise.all([
    labelsOf('promo', 50, 30, 'bottle'),
    labelsOf('promo', 50, 30),
    labelsOf('promo_plain', 50, 30),
    labelsOf('normal', 50, 30),
  ]);
  expect(without).toEqual(plain);
  // The first product has no offer and must look like the ordinary label; the second has one and
  // must not.
  expect(without[0]).toEqual(ordinary[0]);
  expect(without[1]).not.toEqual(ordinary[1]);
  for (const [place, label] of withPhoto.entries()) expect(label).not.toEqual(without[place]);
});

test('the handheld’s own printer reaches all of its label: nothing is outside the middle 48 mm', async () => {
  for (const { png } of await labelsOf('promo', 58, 32, 'bottle')) {
    const picture = await loadImage(Buffer.from(png ?? []));
    const pen = createCanvas(picture.width, picture.height).getContext('2d');
    pen.drawImage(picture, 0, 0);
    // At 203 dpi 40 dots are 5 mm, just what the head leaves out at each side: (58 − 48) / 2. The
    // canvas starts out transparent, so 255 in all four channels means opaque white.
    for (const left of [0, picture.width - 40])
      expect(pen.getImageData(left, 0, 40, picture.height).data.every((value) => value === 255)).toBe(true);
  }
});

test('a file of a few bytes that calls itself a picture of gigabytes is no photo', async () => {
  const picture = Buffer.from(createCanvas(60, 80).toBuffer('image/jpeg'));
  // In a baseline JPEG the marker FFC0 is followed by two bytes of length and one of precision, so
  // the height is at 5 and the width at 7. Both become 7000 while the data remain those of 60 ×
  // 80.
  const sides = picture.indexOf(Buffer.from('ffc0', 'hex')) + 5;
  for (const side of [sides, sides + 2]) picture.writeUInt16BE(7000, side);
  const store = new Database(file);
  const { gid } = store.prepare<[], { gid: number }>('SELECT gid FROM products ORDER BY gid DESC').get() ?? { gid: 0 };
  store.prepare('INSERT INTO product_photos VALUES (?, ?, ?)').run(gid, 'giant', picture);
  store.close();
  // The photo is stored for this gid, so every product has to carry it; otherwise the labels would
  // be equal merely because no photo was found.
  products = products.map((product) => ({ ...product, gid }));
  expect(await labelsOf('promo', 50, 30, 'giant')).toEqual(await labelsOf('promo', 50, 30));
});
