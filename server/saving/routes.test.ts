/*
 * Tests how products are saved over HTTP: creating, patching, the editor's combined save, and what
 * becomes of a save that is repeated, cut off or based on outdated data. The tests share one shop
 * and one signed-in owner, but most open a new product of their own and so don't meet each other's
 * changes. A request id stands for one operation, which is why a test reuses an id only where the
 * repetition itself matters. Where HTTP can't bring about a state or show it, the shop's SQLite
 * file is opened directly.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { PosProduct, PosProductEditorContext, PosProductEditorDetails, ProductPhoto } from '../../contract/editor';
import { type InquiryRow, inquiryPaths } from '../../contract/inquiry';
import type { PosProductEditorSaveReply, PosProductSaveReply, UnfinishedSaves } from '../../contract/saving';
import { demoResource } from '../demo';
import { startTestShop, type TestShop, Visitor } from '../shop-under-test';
import { testPaths } from '../test-controls';

let shop: TestShop;
let owner: Visitor;

beforeAll(async () => {
  vi.stubEnv('TEST_CONTROLS', '1');
  shop = await startTestShop();
  owner = await shop.signedIn();
});
afterAll(async () => {
  vi.unstubAllEnvs();
  await shop.close();
});

const products = '/api/pos-products';
/**
 * Raised before use, so the first product has 7790000000001. The fixed barcodes used below lie
 * well outside the few that a run reaches.
 */
let codes = 7790000000000;

/** A new product each time, opened as the editor opens it. */
async function openNewProduct(extra: object = {}): Promise<PosProductEditorContext> {
  codes += 1;
  const barcode = String(codes);
  const created = await owner.post(products, newProduct(barcode, extra));
  // Checked here, so that a failed create shows as such and not as a puzzling failure later in the
  // test.
  expect(created.status).toBe(200);
  return (await owner.get<PosProductEditorContext>(`${products}/${barcode}/editor-context?generation=g1`)).body;
}

/**
 * The request id follows from the barcode, so posting the same barcode twice with these defaults
 * is a repetition of one operation, not a second create. `extra` comes last and can replace any
 * field, the id included.
 */
const newProduct = (barcode: string, extra: object = {}) => ({
  barcode,
  name: 'ACEITE DE GIRASOL',
  retail_price: 3190,
  cost_price: 2125.43,
  unit_code: 'ml',
  specification: 900,
  print_label: false,
  request_id: `single-${barcode}`,
  ...extra,
});

const readProduct = async (barcode: string): Promise<PosProduct> =>
  (await owner.get<PosProduct>(`${products}/${barcode}`)).body;

/**
 * Sends the state that the given context has seen: `updated_at` for the product, `version` for the
 * details. A test makes an outdated save by passing an old context. `change` goes into the
 * product, `beside` to the top level, where the fields of the details belong.
 */
const editorSave = ({ product, details }: PosProductEditorContext, request_id: string, change: object, beside = {}) =>
  owner.post<PosProductEditorSaveReply>(`${products}/${product.barcode}/editor-save`, {
    request_id,
    gid: details.gid,
    resource: details.resource,
    version: details.version,
    product: { expected_updated_at: product.updated_at, ...change },
    ...beside,
  });

test('a create whose answer was lost in a crash is answered again and done once', async () => {
  // The server that dies and the one started after it work on this same directory, so the second
  // finds exactly what the first had written.
  const dataDir = mkdtempSync(join(tmpdir(), 'crash-'));
  // The server dies when it begins to answer: everything before that is done.
  const script = `
    import { ServerResponse } from 'node:http';
    import { startServer } from './server/start.ts';
    const { writeHead } = ServerResponse.prototype;
    ServerResponse.prototype.writeHead = function (...head) {
      if (this.req.method === 'POST' && this.req.url === '${products}') process.kill(process.pid, 'SIGKILL');
      return writeHead.apply(this, head);
    };
    const shop = await startServer({ port: 0, hostPort: 'any', dataDir: ${JSON.stringify(dataDir)}, clientDir: '/nowhere',
      demoPassword: 'prueba-4820', demoProducts: 5 });
    console.log(shop.url);`;
  // Needs a process of its own, because the SIGKILL ends whichever process runs the server; inside
  // the test it would end the test run.
  const server = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', script]);
  try {
    // The script prints its address only once the server has started, so the first output is both
    // the signal to go on and the place to connect to. Port 0 lets the system choose a free port.
    const [url] = await once(server.stdout, 'data');
    const visitor = new Visitor(String(url).trim());
    await visitor.signIn('demo', 'device');
    const create = newProduct('7791234567898', { inventory_delta: '12', inventory_reason: '进货' });
    // Both waits start together. A listener for 'exit' added after the request had failed could
    // come too late and wait forever.
    await Promise.all([once(server, 'exit'), expect(visitor.post(products, create)).rejects.toThrow()]);

    const restarted = await startTestShop({ dataDir });
    const again = await (await restarted.signedIn()).post<PosProductSaveReply>(products, create);
    // The stock tells how often the create was done: once gives 12, twice would give 24.
    expect(again).toMatchObject({ status: 200, body: { product: { barcode: '7791234567898', stock: 12 } } });
    await restarted.stop();
  } finally {
    // When something fails before the crash, the child is still running and would outlive the
    // test. It has to end before its directory is removed.
    server.kill('SIGKILL');
    rmSync(dataDir, { recursive: true, force: true });
  }
});

test('the same save again changes nothing; its id with other content is refused', async () => {
  const { product } = await openNewProduct({ inventory_delta: '5' });
  const change = { inventory_delta: '3', expected_updated_at: product.updated_at, request_id: 'once' };
  const path = `${products}/${product.barcode}`;
  const first = await owner.send('PATCH', path, change);
  expect(first).toMatchObject({ status: 200, body: { product: { stock: 8 } } });
  // The repetition carries the timestamp from before the first save and still isn't refused as
  // outdated: the id is recognised and the first answer given again.
  expect((await owner.send('PATCH', path, change)).body).toEqual(first.body);
  expect(await owner.send('PATCH', path, { ...change, inventory_delta: '4' })).toMatchObject({
    status: 409,
    body: { code: 'REQUEST_CHANGED' },
  });
  // 5 + 3 = 8. A repeated save would have made it 11, and the refused one with 4 would have made
  // it 12.
  expect((await readProduct(product.barcode)).stock).toBe(8);
});

test('a save of an outdated product is refused and writes nothing', async () => {
  const seen = await openNewProduct();
  expect((await editorSave(seen, 'first', { retail_price: 3300 })).status).toBe(200);
  // `seen` still holds the timestamp from before the first save, so this one is outdated.
  // nothingWritten in editor-save.ts gives such a refusal the code BASE_FAILED.
  const late = await editorSave(seen, 'second', { retail_price: 2900, name: 'OTRO' }, { note: 'tarde' });
  // Without this code the editor would wait for the outcome and refuse every other input.
  expect(late).toMatchObject({ status: 409, body: { code: 'BASE_FAILED' } });
  // 3190 is the price before the first save. Neither the 2900 nor the new name has arrived, so the
  // refusal covers the save as a whole.
  expect(await readProduct(seen.barcode)).toMatchObject({
    retail_price: 3300,
    last_price: 3190,
    name: seen.product.name,
  });

  // Under this id something was.
  const changed = await editorSave(seen, 'first', { retail_price: 2900 });
  // Here nothingWritten passes the refusal on unchanged: a save was written under this id, and
  // BASE_FAILED would deny that.
  expect(changed).toMatchObject({ status: 409, body: { code: 'REQUEST_CHANGED' } });

  // Only the product is read again. The id 'second' can be used with new content, because the
  // refused save left nothing recorded under it.
  const corrected = { ...seen, product: await readProduct(seen.barcode) };
  expect((await editorSave(corrected, 'second', { retail_price: 2900 })).status).toBe(200);
});

test('a number that is taken away is gone from the product and from the lists, and 0 is still a number', async () => {
  const seen = await openNewProduct({ profit_percent: 30, safe_stock: 6 });
  // null takes a number away, while 0 is stored as a value. `after_tax_price` isn't sent, yet it
  // goes along with the cost price.
  const { body } = await editorSave(seen, 'emptied', { cost_price: null, safe_stock: null, profit_percent: 0 });
  expect(body.product).toMatchObject({ cost_price: null, after_tax_price: null, safe_stock: null, profit_percent: 0 });
  expect(await readProduct(seen.barcode)).toEqual(body.product);
  // With a limit of 1 this relies on the product just saved being the first in the recent list.
  const list = await owner.get<InquiryRow[]>(`${inquiryPaths.recent}?limit=1&offset=0`);
  expect(list.body[0]).toMatchObject({ barcode: seen.barcode, cost_price: null, after_tax_price: null });
});

test('the combined save writes the product, its stock and its details, and a second read shows them', async () => {
  // The stock starts at 2, which the save names as expected, and -3 takes it to -1. That is
  // accepted only because the save confirms a negative stock; without the confirmation the same
  // change is refused, as a case further down shows.
  const seen = await openNewProduct({ inventory_delta: '2' });
  const { body } = await editorSave(
    seen,
    'combined',
    { retail_price: 3290, inventory_delta: '-3', inventory_expected_stock: '2', confirm_negative_stock: true },
    {
      supplier: { source: 'CUSTOM', name: 'DON ZENÓN' },
      net_quantity: '0.9',
      net_unit: 'L',
      note: 'frágil',
      chinese_name: '葵花籽油',
    },
  );
  const details = await owner.get<PosProductEditorDetails>(`${products}/${seen.barcode}/editor-details?scope=full`);
  // The reply of the save has to equal a fresh read, for the details as for the product below,
  // since the next save builds on the versions in it.
  expect(details.body).toEqual(body.editor_details);
  expect(details.body).toMatchObject({
    ...{ stock: -1, note: 'frágil', chinese_name: '葵花籽油', net_quantity: '0.9', net_unit: 'L' },
    supplier: { name: 'DON ZENÓN' },
  });
  expect(await readProduct(seen.barcode)).toEqual(body.product);
  expect(body.product).toMatchObject({ retail_price: 3290, supplier_name: 'DON ZENÓN' });
});

test('a save cut off after the product is listed until it comes again, whoever sends it, and is done once', async () => {
  const seen = await openNewProduct({ inventory_delta: '2' });
  const path = `${products}/${seen.barcode}`;
  const manager = await shop.signedIn('LINMEI');
  const listed = async () => (await manager.get<UnfinishedSaves>(`${path}/editor-saves`)).body.items;
  // Sends the same id and content whenever it is called: first to be cut off, later as the retry
  // of somebody who never heard the outcome.
  const save = () =>
    editorSave(
      seen,
      'cut-off',
      { retail_price: 3290, inventory_delta: '5' },
      { note: 'frágil', chinese_name: '葵花籽油' },
    );
  // `times: 1` spends the fault on the first save, so the saves that follow run normally.
  await owner.post(testPaths.faults, { path: 'editor-save$', kind: 'half-saved', times: 1 });
  await expect(save()).rejects.toThrow();
  // The product part is done, with the new price and 2 + 5 = 7 in stock, but the Chinese name
  // belongs to the details and is still empty.
  expect(await readProduct(seen.barcode)).toMatchObject({ retail_price: 3290, stock: 7, chinese_name: '' });

  // The manager sees the save although the owner began it, and may complete it.
  const [begun] = await listed();
  expect(begun).toMatchObject({ request_id: 'cut-off', state: 'unfinished', can_complete: true });
  const { product, details } = (await owner.get<PosProductEditorContext>(`${path}/editor-context`)).body;
  expect(details.recovery).toEqual([begun]);
  const reader = await shop.signedIn('CARLOS');
  // CARLOS may read but not write, so no unfinished save is offered to him.
  expect((await reader.get(`${path}/editor-details`)).body).toMatchObject({ recovery: [] });
  // Carries the product and details as just read, so being outdated can't be the reason for the
  // refusal: the unfinished save has to be completed first.
  const other = await editorSave({ ...seen, product, details }, 'another', { retail_price: 1 });
  expect(other).toMatchObject({ status: 409, body: { code: 'BASE_FAILED' } });

  // Sends the payload as it was kept. Completing may only add the details; applying the stock
  // change again would give 12 instead of 7.
  const completed = await manager.post(`${path}/editor-saves/replay`, begun?.payload);
  expect(completed).toMatchObject({
    status: 200,
    body: { product: { retail_price: 3290, stock: 7 }, editor_details: { note: 'frágil', recovery: [] } },
  });
  // The owner began the save and the manager completed it, yet each gets the same answer on
  // sending it again. For this, completeSave wraps the sender's saveOnce in one for the account
  // that began.
  expect((await save()).body).toEqual(completed.body);
  expect((await manager.post(`${path}/editor-save`, begun?.payload)).body).toEqual(completed.body);
  expect(await listed()).toEqual([]);
});

test.each([
  { change: { inventory_delta: '-3' }, status: 400, why: 'nobody confirmed a negative stock' },
  { change: { inventory_delta: '1', inventory_expected_stock: '7' }, status: 409, why: 'the stock has moved' },
  { change: { inventory_delta: '0.00005' }, status: 400, why: 'it has more than four decimals' },
])('a change of the stock is refused when $why', async ({ change, status }) => {
  // The barcode in the id keeps the cases apart, as each opens a new product. The stock starts at
  // 2: the first case would end at -1, the second expects 7.
  const seen = await openNewProduct({ inventory_delta: '2' });
  expect((await editorSave(seen, `stock-${seen.barcode}`, { retail_price: 1, ...change })).status).toBe(status);
  // Compares the whole product, so the price of 1, which is acceptable by itself, must not have
  // been written either.
  expect(await readProduct(seen.barcode)).toEqual(seen.product);
});

test('net content and photo that follow a save leave the version on which the next save relies', async () => {
  const { product, details } = await openNewProduct();
  const path = `${products}/${product.barcode}`;
  const { gid, resource, version } = details;
  const net = { gid, resource, version, net_quantity: '900', net_unit: 'mL' };
  expect(await owner.send('PATCH', `${path}/editor-details?scope=net`, net)).toMatchObject({
    status: 200,
    body: { version: version + 1, net_quantity: '900' },
  });
  // This request has no id by which a repetition could be recognised. Sent again, it merely
  // carries a version that its first run has raised, and is refused.
  expect((await owner.send('PATCH', `${path}/editor-details?scope=net`, net)).status).toBe(409);

  const { body: photo } = await owner.get<ProductPhoto>(`${path}/photo`);
  const upload = {
    ...{ gid, resource, version: photo.version, image_revision: photo.image_revision, request_id: 'a'.repeat(32) },
    image_base64: Buffer.from([0xff, 0xd8, 0xff, 0xe0, 1, 2]).toString('base64'),
  };
  const saved = await owner.post<ProductPhoto>(`${path}/photo`, upload);
  expect(saved.body.image).toBe(`data:image/jpeg;base64,${upload.image_base64}`);
  // Unlike the net content, the upload has a request id, so the repetition gets the first answer
  // again, image included.
  expect((await owner.post(`${path}/photo`, upload)).body).toEqual(saved.body);
  const db = new BetterSqlite3(`${shop.dataDir}/stores/${demoResource}.db`);
  const replies = db.prepare<[string], string>('SELECT reply FROM first_replies WHERE operation_id = ?').pluck();
  // The reply kept for repetitions must do without the image, although the repeated answer above
  // contains it.
  expect(replies.get(upload.request_id), 'kept for weeks').not.toContain(upload.image_base64);
  db.close();
  // A product save sends this timestamp as `expected_updated_at`. If net content or photo moved
  // it, the next save from an open editor would be refused as outdated.
  expect((await readProduct(product.barcode)).updated_at).toBe(product.updated_at);
});

test('a taken barcode is refused in words that the client knows', async () => {
  const { barcode } = await openNewProduct();
  // Needs an id of its own. With the default one this would repeat the first create and be
  // answered with its success.
  const reply = await owner.post(products, newProduct(barcode, { request_id: 'again' }));
  expect(reply).toMatchObject({ status: 409, body: { detail: expect.stringContaining('条码已存在') } });
});

test('a category chosen from an outdated list is refused', async () => {
  const { product } = await openNewProduct();
  const change = {
    ...{ category_code: '01', expected_category_snapshot: '0'.repeat(64) },
    ...{ expected_updated_at: product.updated_at, request_id: 'category' },
  };
  const path = `${products}/${product.barcode}`;
  expect((await owner.send('PATCH', path, change)).status).toBe(409);
  const { body } = await owner.get<{ category_snapshot: string }>('/api/pos-product-metadata');
  // The id stays the same while the content changes, which works because the refused attempt left
  // nothing recorded under it.
  const current = { ...change, expected_category_snapshot: body.category_snapshot };
  expect(await owner.send('PATCH', path, current)).toMatchObject({
    status: 200,
    body: { product: { category_code: '01' } },
  });
});

test('a list of categories stays valid as long as its names do', async () => {
  const list = async () => (await owner.get<{ category_snapshot: string }>('/api/pos-product-metadata')).body;
  const { category_snapshot } = await list();
  // Writes beside the running server, so the next read of the list has to notice a change that
  // didn't come through it.
  const changeTo = (assignment: string): void => {
    const db = new BetterSqlite3(`${shop.dataDir}/stores/${demoResource}.db`);
    db.prepare(`UPDATE categories SET ${assignment} WHERE code = '02'`).run();
    db.close();
  };
  // The snapshot depends on the names but not on the profit percentage, so a client may go on
  // using its list after this change.
  changeTo('default_profit_percent = 41');
  expect(await list()).toMatchObject({ category_snapshot });
  changeTo("name = name || '2'");
  expect(await list()).not.toMatchObject({ category_snapshot });
});

test('who may only read can not write', async () => {
  const { product } = await openNewProduct();
  const reader = await shop.signedIn('CARLOS');
  // Reading has to work first; otherwise the 403 below could just as well mean that he has no
  // access to the shop.
  expect((await reader.get(`${products}/${product.barcode}`)).status).toBe(200);
  const change = { retail_price: 1, expected_updated_at: product.updated_at, request_id: 'reader' };
  expect((await reader.send('PATCH', `${products}/${product.barcode}`, change)).status).toBe(403);
  expect((await reader.post(products, newProduct('7790000999999'))).status).toBe(403);
});

test('a product that another program gave a longer name than ours can still get a new price', async () => {
  const { product } = await openNewProduct();
  const short_name = 'Ñ'.repeat(300);
  const db = new BetterSqlite3(`${shop.dataDir}/stores/${demoResource}.db`);
  // Goes past the server, which refuses a changed name of such a length. `updated_at` isn't
  // touched, so the timestamp read above remains valid for both saves.
  db.prepare('UPDATE products SET short_name = ? WHERE barcode = ?').run(short_name, product.barcode);
  db.close();
  const save = (change: object, request_id: string) =>
    owner.send<PosProductSaveReply>('PATCH', `${products}/${product.barcode}`, {
      expected_updated_at: product.updated_at,
      request_id,
      ...change,
    });
  // One more character makes it a changed name of 301, and its length is refused. The unchanged
  // 300 pass in the next save, so the limit concerns only a name that differs from the stored one.
  expect((await save({ short_name: `${short_name}Ñ`, retail_price: 1 }, 'longer')).status).toBe(400);
  expect((await save({ short_name, retail_price: 3500 }, 'same')).body.product).toMatchObject({
    short_name,
    retail_price: 3500,
  });
});
