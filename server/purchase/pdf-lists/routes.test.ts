/*
 * Runs a whole test shop and goes through its routes as a visitor would: uploads printed PDFs,
 * waits for the reading in the background, binds codes to products, confirms taxes and looks at
 * the resulting offers. Shop, printer, products and file are set up once, and lists and bindings
 * stay from test to test; a region of its own keeps a test's lists apart. The last test restarts
 * the shop and puts the new one in its place.
 */
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { createDeflate } from 'node:zlib';
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type CrawlerOverview, crawlerPaths } from '../../../contract/crawlers';
import { type PdfCatalog, type PdfItem, type PdfUploaded, priceListPaths } from '../../../contract/price-lists';
import { type PurchaseResultRow, purchasePaths, type ResultRun } from '../../../contract/purchase';
import { demoResource } from '../../demo';
import { startTestShop, type TestShop, type Visitor } from '../../shop-under-test';
import { openPrinter, type PrintedItem } from './print-list-under-test';
import { ListReading } from './reading';
import { addList } from './records';

const lists = priceListPaths.pdfCatalogs;
let printer: Awaited<ReturnType<typeof openPrinter>>;
let shop: TestShop;
let owner: Visitor;
let products: { barcode: string; name: string }[];
let file: Buffer;

beforeAll(async () => {
  // Only Date is faked: the clock can be set days ahead while the timers that waits and the server
  // need stay real.
  vi.useFakeTimers({ toFake: ['Date'] });
  [printer, shop] = await Promise.all([openPrinter(), startTestShop()]);
  owner = await shop.signedIn();
  products = (await owner.get<typeof products>('/api/catalog/products/recent?limit=30&offset=0')).body;
  // printed stands further down, but hooks run only after the whole module has been evaluated.
  file = await printer.printList(printed);
});
afterAll(async () => {
  vi.useRealTimers();
  await printer.close();
  await shop.close();
});

const printed: PrintedItem[] = Array.from({ length: 25 }, (_, index) => ({
  ...{ code: `${501 + index}`, name: `ARTICULO ${index}`, units: 12, price: '1.000,00' },
}));

/**
 * Sends the form with usual values, which texts can replace one by one; detail is what a refusal
 * says.
 */
const upload = (content: Buffer | string, texts: Record<string, string> = {}, by = owner) => {
  const sent = new FormData();
  const usual = { template: 'luvik-v1', supplier: 'luvik', region: 'BS AS', valid_from: '', valid_to: '' };
  for (const [name, value] of Object.entries({ ...usual, ...texts })) sent.set(name, value);
  sent.set('file', new Blob([new Uint8Array(Buffer.from(content))]), 'Lista diciembre.pdf');
  return by.post<PdfUploaded & { detail: string }>(lists, sent);
};
const list = async (id: string): Promise<PdfCatalog> => (await owner.get<PdfCatalog>(`${lists}/${id}`)).body;
/**
 * The upload answers before the reading is done, so this waits for ready; a list that fails lets
 * the wait run out.
 */
async function uploaded(content = file, region = 'BS AS'): Promise<string> {
  const { body } = await upload(content, { region });
  await vi.waitFor(async () => expect((await list(body.id)).status).toBe('ready'));
  return body.id;
}
const confirm = (id: string, body: object) => owner.send('PUT', `${lists}/${id}/pricing`, body);
const bind = (sku: string, barcode = '') =>
  owner.post(purchasePaths.skuBindings, { supplier_key: sku, barcodes: [barcode], primary_barcode: barcode });

/**
 * Gives code, unit price, least quantity and barcode of each offer, or nothing while the region
 * has no run.
 */
async function offers(region: string): Promise<[string, number, number, string][]> {
  const runs = (await owner.get<ResultRun[]>(purchasePaths.resultRuns)).body;
  const run = runs.find(({ supplier, branch }) => supplier === 'luvik' && branch === `PDF ${region}`);
  if (!run) return [];
  const query = 'include_store_metrics=false&store_metric_fields=&limit=1000&offset=0&sort=ean&direction=asc';
  const { body } = await owner.get<PurchaseResultRow[]>(`${purchasePaths.results}?${query}&run_id=${run.id}`);
  return body.map((row) => [row.display_code, row.unit_price, row.min_quantity, row.match_barcode]);
}

test('what is bound stands in the analysis once the taxes are confirmed', async () => {
  const [first, second] = products.map(({ barcode }) => barcode);
  const id = await uploaded();
  expect(await list(id)).toMatchObject({ name: 'Lista diciembre', item_count: 25, unbound_count: 25, page_count: 1 });
  await bind('502', first);
  // Bound, but without confirmed taxes: no offer yet.
  expect(await offers('BS AS')).toEqual([]);
  expect((await confirm(id, { tax_mode: 'excluded', tax_rate: 0.105 })).status).toBe(200);
  // 1000 with 10.5% on top is 1105; the 12 in a box become the least quantity.
  expect(await offers('BS AS')).toEqual([['502', 1105, 12, first]]);
  expect((await owner.get<CrawlerOverview>(crawlerPaths.crawlers)).body.latest_runs).toEqual({});
  // A binding made after the confirmation brings its offer without a second one.
  await bind('503', second);
  expect(await offers('BS AS')).toEqual([
    ['502', 1105, 12, first],
    ['503', 1105, 12, second],
  ]);
  // Without 502 and 503 there are 23 unbound articles: 501 and then 504 to 525. Skipping 20 leaves
  // the last three, though the limit would allow 21.
  const { body } = await owner.get<PdfItem[]>(`${lists}/${id}/items?offset=20&limit=21`);
  expect(body.map(({ code }) => code)).toEqual(['523', '524', '525']);
  expect((await owner.get(`${lists}/${id}/unbound-count`)).body).toEqual({ total: 23 });

  // A newer list of the same region changes no offer until it is confirmed; then it takes the
  // place of the former one.
  const next = await uploaded(await printer.printList(printed.map((item) => ({ ...item, price: '900,00' }))));
  expect((await offers('BS AS')).map(([, price]) => price)).toEqual([1105, 1105]);
  await confirm(next, { tax_mode: 'included', tax_rate: 0 });
  expect((await offers('BS AS')).map(([, price]) => price)).toEqual([900, 900]);
  // The rate of 0 sent with included taxes isn't stored: the 0.21 from before stays.
  expect([(await list(id)).is_offered, (await list(next)).tax_rate]).toEqual([false, 0.21]);

  // Eight days later a list without dates is no longer offered, and even a new binding brings
  // nothing back. Confirming again does, with 504 now among the offers.
  vi.setSystemTime(Date.now() + 8 * 86_400_000);
  expect((await list(next)).is_offered).toBe(false);
  await bind('504', products[2]?.barcode);
  expect(await offers('BS AS')).toEqual([]);
  await confirm(next, { tax_mode: 'included', tax_rate: 0 });
  expect((await offers('BS AS')).map(([code]) => code)).toEqual(['502', '503', '504']);
});

test('the same file is there once in each region, and can be opened again', async () => {
  const id = await uploaded(file, 'Interior');
  // The space before the region is cut off, so this finds the same list.
  expect((await upload(file, { region: ' Interior' })).body).toEqual({ id, already_imported: true });
  expect((await upload(file, { region: 'Rosario' })).body.already_imported).toBe(false);
  const sent = await owner.request('GET', `${lists}/${id}/file`);
  expect(sent.headers.get('content-type')).toBe('application/pdf');
  expect(Buffer.from(await sent.arrayBuffer()).equals(file)).toBe(true);
});

test.each<[string, () => ReturnType<typeof upload>]>([
  ['不是 PDF', () => upload(Buffer.from('89504e470d0a1a0a0000', 'hex'))],
  ['不完整', () => upload(file.subarray(0, -6000))],
  ['请选择一份', () => upload('')],
  ['不能超过 20 MB', () => upload(Buffer.alloc(20 * 1024 * 1024 + 1))],
  ['不能早于', () => upload(file, { valid_from: '2026-12-31', valid_to: '2026-12-01' })],
  ['地区', () => upload(file, { region: ' ' })],
])('what is no price list is refused: %s', async (words, send) => {
  const { status, body } = await send();
  expect([status, body.detail]).toEqual([400, expect.stringContaining(words)]);
});

test('a file that can’t be read says why, and is read again when it is sent again', async () => {
  const letter = await printer.print('<p>Estimado cliente</p>');
  const { body } = await upload(letter);
  await vi.waitFor(async () => expect((await list(body.id)).error).toContain('没有找到商品'));
  expect((await confirm(body.id, { tax_mode: 'included', tax_rate: 0 })).status).toBe(409);
  // This upload removes the failed record first, so the file counts as new.
  expect((await upload(letter)).body).toMatchObject({ already_imported: false });
});

test('a small file that unpacks to more than the computer has is given up', async () => {
  // Packed bit by bit: what this process gave back meanwhile could hide what the reading takes.
  const megabyte = Buffer.alloc(1_000_000, ' ');
  // A megabyte of blanks, repeated 300 times, unpacks to 300 MB: twice the 150 MB that the reading
  // below may take.
  const blanks = await buffer(Readable.from(Array(300).fill(megabyte)).pipe(createDeflate({ level: 1 })));
  // A second connection to the shop's own database: the reading runs here with its low limit,
  // while the shop's route shows the outcome.
  const db = new BetterSqlite3(join(shop.dataDir, 'stores', `${demoResource}.db`));
  const sent = {
    supplier: 'luvik',
    template: 'luvik-v1',
    region: 'Salta',
    name: 'Lista',
    valid_from: null,
    valid_to: null,
  };
  const { id } = addList(db, { ...sent, sha256: '', content: pdfOf(blanks) });
  const reading = new ListReading(150_000_000);
  reading.begin('lin', db, id);
  await vi.waitFor(async () => expect((await list(String(id))).error).toContain('太大'));
  // The reading may write to db until it ends, so it has to be closed first.
  await reading.close();
  db.close();
});

/** One page, drawn by what is packed here. */
const pdfOf = (packed: Buffer): Buffer =>
  Buffer.concat([
    Buffer.from(`%PDF-1.5
      1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj
      2 0 obj << /Type /Pages /Count 1 /Kids [3 0 R] >> endobj
      3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 600 800] /Resources << >> /Contents 4 0 R >> endobj
      4 0 obj << /Length ${packed.length} /Filter /FlateDecode >> stream\n`),
    packed,
    Buffer.from('\nendstream endobj\ntrailer << /Root 1 0 R >>\n%%EOF'),
  ]);

test('staff see no list', async () => {
  const by = await shop.signedIn('LINMEI');
  expect([(await by.get(lists)).status, (await upload(file, {}, by)).status]).toEqual([403, 403]);
});

test('a list that was being read when the server ended says so', async () => {
  // One article fewer makes it a file that the shop doesn't know yet, so a reading begins.
  const { body } = await upload(await printer.printList(printed.slice(1)));
  await shop.stop();
  // The same data directory brings back the list left as parsing; afterAll then closes this shop.
  shop = await startTestShop({ dataDir: shop.dataDir });
  owner = await shop.signedIn();
  const { status, error } = await list(body.id);
  expect([status, error]).toEqual(['failed', expect.stringContaining('重新导入')]);
});
