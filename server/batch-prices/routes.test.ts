/*
 * Runs the batch price routes against a test shop, from preview to save, and checks the replies
 * and the stored products. The shop, the owner's session and the list of barcodes are made once
 * and shared, so what one test saves is still there for the next. Some tests also open the store's
 * SQLite file directly, to set up or read rows that they need.
 */
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type BatchPreview, type BatchSaveReply, catalogPaths } from '../../contract/catalog';
import { editorPaths, type PosProduct } from '../../contract/editor';
import { type InquiryRow, inquiryPaths } from '../../contract/inquiry';
import type { SupplierRecord } from '../../contract/suppliers';
import { demoResource } from '../demo';
import { type Answer, startTestShop, type TestShop, type Visitor } from '../shop-under-test';

let shop: TestShop;
let owner: Visitor;
let barcodes: string[];

beforeAll(async () => {
  shop = await startTestShop();
  owner = await shop.signedIn();
  // The tests below reach up to the 51st barcode, so the list has to hold at least that many.
  const all = await owner.get<InquiryRow[]>(`${inquiryPaths.list}?limit=60`);
  barcodes = all.body.map(({ barcode }) => barcode);
});
afterAll(() => shop.close());

async function read(codes: string[]): Promise<PosProduct[]> {
  return (await owner.post<{ items: PosProduct[] }>(inquiryPaths.batchRead, { barcodes: codes })).body.items;
}

/**
 * The null values leave purchase and retail prices alone, so a test about other fields can pass
 * this rule as it is.
 */
const noPrices = { mode: 'fixed', basis: null, linked_value: null, retail_value: null, retail_rounding: 'none' };
const tenPercent = { ...noPrices, mode: 'percent', retail_value: '10', retail_rounding: 'ten' };

const preview = (codes: string[], extra = {}, visitor = owner): Promise<Answer<BatchPreview>> =>
  visitor.post(catalogPaths.batchPreview, { barcodes: codes, rule: tenPercent, validate_below_cost: true, ...extra });

const save = ({ body }: { body: BatchPreview }, extra = {}, visitor = owner): Promise<Answer<BatchSaveReply>> =>
  visitor.post(catalogPaths.batchSave, {
    preview_id: body.preview_id,
    print_label: false,
    confirm_below_cost: false,
    ...extra,
  });

/** Changes a product as another device does. */
async function change(barcode: string, values: object): Promise<void> {
  // The update carries the version just read, and the request id contains it, so a later change to
  // the same product goes out under a new id.
  const [product] = await read([barcode]);
  const version = { expected_updated_at: product?.updated_at, request_id: `${barcode} ${product?.updated_at}` };
  const { status } = await owner.send('PATCH', editorPaths.product + barcode, { ...values, ...version });
  expect(status).toBe(200);
}

test('fifty products are saved as they were shown, and once', async () => {
  const chosen = barcodes.slice(0, 50);
  const before = await read(chosen);
  const shown = await preview(chosen);
  expect(await read(chosen)).toEqual(before);
  // The same sum in plain numbers: 1234 becomes 1357.4, then 136 tens, so 1360.
  const expected = before.map(({ retail_price }) => Math.round((retail_price * 1.1) / 10) * 10);
  expect(shown.body.items.map(({ changes }) => changes.retail_price)).toEqual(expected);
  expect([shown.body.total_count, shown.body.modified_count, shown.body.error_count]).toEqual([50, 50, 0]);

  expect(await save(shown)).toMatchObject({ body: { replayed: false, saved_count: 50, label_count: 0 } });
  // The route forgets the preview after the first save, so this reply has to come from the outcome
  // kept under the preview's id.
  expect(await save(shown)).toMatchObject({ body: { replayed: true, saved_count: 50 } });
  expect((await read(chosen)).map(({ retail_price }) => retail_price)).toEqual(expected);
  expect((await preview(barcodes.slice(0, 51))).status).toBe(400);
});

test('a product that was saved since the preview refuses the whole batch, and is named', async () => {
  const chosen = barcodes.slice(0, 3);
  const shown = await preview(chosen);
  await change(chosen[1] ?? '', { name: 'YERBA NUEVA' });
  const before = await read(chosen);
  expect(await save(shown)).toMatchObject({
    status: 409,
    body: { detail: expect.stringMatching(/“.+”在预览后被别人改过/) },
  });
  expect(await read(chosen)).toEqual(before);
});

test('products that something is wrong with stand first, and hold up the others', async () => {
  const chosen = barcodes.slice(3, 5);
  await change(chosen[0] ?? '', { carton_quantity: 12 });
  await change(chosen[1] ?? '', { carton_quantity: 0 });
  // For the first product the carton price gives a cost of 60000 / 12 = 5000. The second has no
  // carton quantity to divide by, so it is refused and moves to the front.
  const shown = await preview(chosen, { rule: { ...noPrices, basis: 'carton', linked_value: '60000' } });
  expect(shown.body.items.map(({ barcode, errors }) => [barcode, errors.length])).toEqual([
    [chosen[1], 1],
    [chosen[0], 0],
  ]);
  // The confirmation is sent so that a price below cost cannot be the reason for the 400.
  expect((await save(shown, { confirm_below_cost: true })).status).toBe(400);
});

test('a price is held against the cost with its taxes, and one below it must be agreed to', async () => {
  const [barcode = ''] = barcodes;
  await change(barcode, { cost_price: 100, total_fee_percent: 21, retail_price: 200 });
  const priced = (retail: string) => preview([barcode], { rule: { ...noPrices, retail_value: retail } });
  const isBelow = async (retail: string) => (await priced(retail)).body.items[0]?.retail_below_cost;
  // The cost with its taxes is 100 × 1.21 = 121, so 120.99 lies below it and 121 itself does not.
  expect([await isBelow('120.99'), await isBelow('121')]).toEqual([true, false]);
  // An old price may lie below the new cost too.
  const dearer = await preview([barcode], { rule: { ...noPrices, basis: 'cost', linked_value: '170' } });
  // 170 × 1.21 = 205.7, which is above the present retail price of 200.
  expect(dearer.body.items[0]?.retail_below_cost).toBe(true);
  expect((await save(dearer)).status).toBe(400);
  // The refused save left the preview in place, so the same id can be sent again with the
  // confirmation.
  expect((await save(dearer, { confirm_below_cost: true })).status).toBe(200);
  const unchecked = await preview([barcode], { rule: { ...noPrices, retail_value: '90' }, validate_below_cost: false });
  expect((await save(unchecked)).status).toBe(200);
});

test('the labels of what was saved wait to be printed, each once', async () => {
  const chosen = barcodes.slice(5, 7);
  const agreed = { print_label: true, confirm_below_cost: true };
  const db = new BetterSqlite3(`${shop.dataDir}/stores/${demoResource}.db`);
  db.exec('DELETE FROM waiting_labels');
  await save(await preview(chosen), agreed);
  // The same two products are saved a second time with labels, yet two rows have to remain and not
  // four.
  const { body } = await save(await preview(chosen), agreed);
  expect(body.label_count).toBe(2);
  const waiting = db.prepare('SELECT barcode, updated_at FROM waiting_labels JOIN products USING (gid)').all();
  db.close();
  expect(waiting).toHaveLength(2);
  // The query asks for no order, so the rows are compared without one.
  expect(waiting).toEqual(
    expect.arrayContaining(body.items.map(({ barcode, updated_at }) => ({ barcode, updated_at }))),
  );
});

test('a subcategory is that of its category, though another category has one of the same code', async () => {
  const db = new BetterSqlite3(`${shop.dataDir}/stores/${demoResource}.db`);
  // Both categories get a subcategory with the code `x`, named after its parent, so the name shows
  // which of the two a product ended up in.
  db.exec(`INSERT INTO categories (parent_id, code, name, position, tax_rate_bp)
           SELECT id, 'x', 'of ' || code, 9, 2100 FROM categories WHERE code IN ('01', '02')`);
  db.close();
  const chosen = barcodes.slice(10, 40);
  const changes = { category_code: '02', subcategory_code: 'x' };
  // Puts all thirty products into category 02 first, so that the next preview finds the category
  // unchanged.
  const shown = await preview(chosen, { rule: noPrices, changes: { ...changes, subcategory_code: '0201' } });
  await save(shown);
  // Now the category stays, and only what is below it changes.
  const saved = await save(await preview(chosen, { rule: noPrices, changes }));
  expect(new Set(saved.body.items.map(({ subcategory }) => subcategory))).toEqual(new Set(['of 02']));
  expect(saved.body.saved_count).toBe(30);
  // Without a category, `x` could mean either of the two, and the request has to be refused.
  expect((await preview(chosen, { rule: noPrices, changes: { subcategory_code: 'x' } })).status).toBe(400);
});

test('a supplier takes the place of the one that a product had, also of one that was typed', async () => {
  const chosen = barcodes.slice(40, 42);
  const { items } = (await owner.get<{ items: SupplierRecord[] }>('/api/pos-suppliers?limit=50')).body;
  const [before] = await read(chosen);
  // Takes a supplier other than the first product's, so that assigning him is a real change.
  const supplier = items.find(({ name }) => name !== before?.supplier_name);
  const db = new BetterSqlite3(`${shop.dataDir}/stores/${demoResource}.db`);
  // The second product gets a typed supplier straight in its row, and that has to give way too.
  db.prepare(`UPDATE products SET custom_supplier = 'DON JOSÉ' WHERE barcode = ?`).run(chosen[1]);
  db.close();
  const changes = { supplier_selection: supplier, similar_code: 'yerba' };
  const saved = await save(await preview(chosen, { rule: noPrices, changes }));
  expect(saved.body.items.map(({ supplier_name }) => supplier_name)).toEqual([supplier?.name, supplier?.name]);
  // Nobody sees the difference.
  const again = await preview(chosen, { rule: noPrices, changes: { ...changes, similar_code: 'YERBA' } });
  expect(again.body).toMatchObject({ modified_count: 0, save_available: false, save_block_reason: 'NOTHING_CHANGED' });
});

test('a batch changes nothing but what it is for', async () => {
  const [product] = await read(barcodes.slice(50, 51));
  const changes = { similar_code: 'mate', inventory_delta: 500, name: 'OTRA COSA', is_disabled: true };
  const saved = await save(await preview(barcodes.slice(50, 51), { rule: noPrices, changes }));
  const { stock, name, is_disabled } = product ?? {};
  // The name, the stock change and the disabled flag sent above are not among the fields that a
  // rule batch reads.
  expect(saved.body.items[0]).toMatchObject({ similar_code: 'mate', stock, name, is_disabled });
});

test('a preview is for those to whom it was shown', async () => {
  const [employee, manager] = await Promise.all([shop.signedIn('CARLOS'), shop.signedIn('LINMEI')]);
  const shown = await preview(barcodes.slice(0, 1));
  expect((await preview(barcodes.slice(0, 1), {}, employee)).status).toBe(403);
  expect((await save(shown, {}, employee)).status).toBe(403);
  // The manager has the right that the employee lacks, but the preview was kept for the owner's
  // account.
  expect(await save(shown, {}, manager)).toMatchObject({ status: 409, body: { code: 'PREVIEW_EXPIRED' } });
});
