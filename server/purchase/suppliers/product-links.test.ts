/*
 * Tests the links between products and suppliers through the server's own routes: creating and
 * saving products, the editor, the searches and the feed for phones. One shop and its list of
 * suppliers serve all tests; each makes its own products with newProduct and picks suppliers by
 * their place in the list. Where another program or an older state is needed, inStore writes
 * straight into the store's database, and open or codesOf then read what the editor would show.
 * Saves carry what the user saw before, so the tests can provoke conflicts by changing the store
 * in between.
 */
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { backupPaths, type ProductFeedPage } from '../../../contract/backup';
import type { PosProduct, PosProductEditorContext } from '../../../contract/editor';
import { type InquiryRow, inquiryPaths, type ProductCodeReply } from '../../../contract/inquiry';
import { purchasePaths } from '../../../contract/purchase';
import type { SupplierItems, SupplierListReply, SupplierRecord } from '../../../contract/suppliers';
import { demoResource } from '../../demo';
import { startTestShop, type TestShop, type Visitor } from '../../shop-under-test';

let shop: TestShop;
let owner: Visitor;
let suppliers: SupplierRecord[];
let products = 0;

beforeAll(async () => {
  shop = await startTestShop();
  owner = await shop.signedIn();
  suppliers = (await owner.get<SupplierListReply>(`${purchasePaths.suppliers}?limit=100`)).body.items;
});
afterAll(() => shop.close());

/**
 * The list is filled in beforeAll, so this can be called only from within a test. A missing place
 * throws at once instead of sending undefined fields.
 */
const supplier = (index: number): SupplierRecord => {
  const found = suppliers[index];
  if (!found) throw new Error(`no supplier ${index}`);
  return found;
};

interface Seen {
  item_code?: string;
  item_name?: string;
}

/** As the editor sends it; `seen` is the link that the user had before him. */
function link(index: number, item_code: string, seen?: Seen) {
  const { resource, source, id, code } = supplier(index);
  // Without seen the request claims that there was no link yet. With { item_code: 'C1' } it claims
  // a link with that code and an empty item name, which must agree with the store.
  return {
    ...{ resource, source, id, code, item_code, item_name: '' },
    item_code_expected: seen?.item_code ?? '',
    item_name_expected: seen?.item_name ?? '',
    linked_expected: seen !== undefined,
  };
}

const path = (barcode: string): string => `/api/pos-products/${barcode}`;

async function newProduct(...upsert: object[]): Promise<string> {
  // Counting up before adding makes the first barcode 7791000000001 and each later one new. The
  // request_id is built from it, so no creation looks like a repeat of another.
  const barcode = String(7791000000000 + ++products);
  const body = { barcode, name: 'YERBA SUAVE', retail_price: 900, print_label: false, request_id: `new-${barcode}` };
  const { status } = await owner.post('/api/pos-products', { ...body, supplier_changes: { upsert, remove: [] } });
  expect(status).toBe(200);
  return barcode;
}

const open = async (barcode: string): Promise<PosProductEditorContext> =>
  (await owner.get<PosProductEditorContext>(`${path(barcode)}/editor-context?generation=1`)).body;

async function codesOf(barcode: string): Promise<[string, string][]> {
  return (await open(barcode)).assigned_suppliers.map(({ id, item_code }) => [id, item_code]);
}

/**
 * Sends the time of the product that is handed in, not of the one now stored, so a product opened
 * earlier plays a page that has been open for a while.
 */
const save = ({ barcode, updated_at }: PosProduct, request_id: string, change: object) =>
  owner.send('PATCH', path(barcode), { expected_updated_at: updated_at, request_id, ...change });

/**
 * Opens a connection of its own beside the server's and closes it at once, so the change passes by
 * all the checks of the routes.
 */
function inStore(sql: string, ...values: unknown[]): void {
  const db = new BetterSqlite3(`${shop.dataDir}/stores/${demoResource}.db`);
  db.prepare(sql).run(...values);
  db.close();
}

test('one supplier exchanged, one removed, one with a new code: saved with the price, or nothing of it', async () => {
  const barcode = await newProduct(link(0, 'A1'), link(1, 'B1'), link(2, 'C1'));
  const { product } = await open(barcode);
  const supplier_changes = {
    upsert: [link(3, 'D1'), link(2, 'C2', { item_code: 'C1' })],
    remove: [link(0, '', { item_code: 'A1' }), link(1, '', { item_code: 'B1' })],
  };
  // Codes filled in from a supplier's table leave the product's time as it was.
  inStore(`UPDATE product_suppliers SET item_code = 'B9' WHERE item_code = 'B1'`);
  // The product's time still agrees; only the removal that expects B1 where the store now has B9
  // can cause this conflict.
  const stale = await save(product, `stale-${barcode}`, { retail_price: 950, supplier_changes });
  expect(stale.status).toBe(409);
  const present = await open(barcode);
  // Apart from the codes, which show the direct change, the product is as before: neither the
  // price of 950 nor any of the other three link changes got through.
  expect(present.product).toEqual({ ...product, supplier_item_code: 'A1 / B9 / C1' });

  // Correcting this one expectation is enough. The product opened at the start can be used again
  // because its time hasn't moved, but the request gets a new id as its content differs.
  supplier_changes.remove[1] = link(1, '', { item_code: 'B9' });
  const saved = await save(product, `saved-${barcode}`, { retail_price: 950, supplier_changes });
  expect(saved).toMatchObject({ status: 200, body: { product: { retail_price: 950 } } });
  expect(await codesOf(barcode)).toEqual([
    [supplier(2).id, 'C2'],
    [supplier(3).id, 'D1'],
  ]);
});

test('who was stopped keeps his products, whose codes may change, and gets no others', async () => {
  const barcode = await newProduct(link(4, ' 1'));
  // The link has to exist before he is stopped, for afterwards a new one is refused, as the second
  // half shows.
  inStore('UPDATE suppliers SET stopped = 1 WHERE id = ?', supplier(4).id);
  // Another program stored the blank.
  inStore(`UPDATE product_suppliers SET item_code = ' 1' WHERE supplier_id = ? AND item_code = '1'`, supplier(4).id);
  const { product } = await open(barcode);
  // The expected code is given just as the store holds it, blank included. Trimming it on one side
  // alone would turn this save into a conflict.
  const upsert = [link(4, '2', { item_code: ' 1' })];
  expect((await save(product, 'stopped', { supplier_changes: { upsert, remove: [] } })).status).toBe(200);
  const other = (await open(await newProduct())).product;
  const refused = await save(other, 'refused', { supplier_changes: { upsert: [link(4, '3')], remove: [] } });
  expect(refused).toMatchObject({ status: 400, body: { detail: expect.stringContaining(supplier(4).name) } });
});

test('a name typed by hand gives way to a supplier of the list, in every list, and does not come back', async () => {
  const barcode = await newProduct(link(5, 'X1'));
  // Collects the supplier from four places: the row of the search, the product's two fields and
  // the editor's details. The first two show any supplier, the last two only a typed name.
  const shown = async (): Promise<unknown[]> => {
    const { product, details } = await open(barcode);
    const query = `mode=barcode&limit=1&offset=0&q=${barcode}`;
    const [row] = (await owner.get<InquiryRow[]>(`/api/catalog/products/search?${query}`)).body;
    return [row?.supplier_name, product.supplier_name, product.editor_supplier, details.supplier];
  };
  // Written directly, because the routes refuse a typed name beside a supplier of the list, as the
  // next test shows.
  inStore(`UPDATE products SET custom_supplier = 'DON JOSÉ' WHERE barcode = ?`, barcode);
  expect(await shown()).toEqual([supplier(5).name, supplier(5).name, null, null]);
  const { product } = await open(barcode);
  const remove = [link(5, '', { item_code: 'X1' })];
  await save(product, 'last', { supplier_changes: { upsert: [], remove } });
  // Had the typed name merely been hidden, it would show again now that the last link is gone.
  expect(await shown()).toEqual(['', '', null, null]);
});

test('beside a supplier of the list no name can be typed, and nothing of such a save is written', async () => {
  const barcode = await newProduct(link(5, 'X1'));
  const { product, details } = await open(barcode);
  const beside = { gid: details.gid, resource: details.resource, version: details.version };
  const typed = { ...beside, supplier: { source: 'CUSTOM', name: 'DON ZENÓN' } };
  const change = { expected_updated_at: product.updated_at, retail_price: 950 };
  // This save carries a new price along with the refused name, while the second request below
  // sends the details alone. Both must fail the same way.
  const whole = { ...typed, request_id: 'typed', product: change };
  const refused = { status: 409, body: { detail: '供应商要从名单里选，没有改成“DON ZENÓN”' } };
  expect(await owner.post(`${path(barcode)}/editor-save`, whole)).toMatchObject(refused);
  expect(await owner.send('PATCH', `${path(barcode)}/editor-details`, typed)).toMatchObject(refused);
  // Equality with the product opened before proves that the price of 950 wasn't kept either.
  expect((await open(barcode)).product).toEqual(product);
});

test('a supplier’s code leads to his product as the delivery note writes it', async () => {
  // Supplier 7 has both 0815 and 815, on different products, and supplier 8 has 815 alone. This
  // separates a code written exactly so from one that is only the same number.
  const padded = await newProduct(link(6, 'ab-0042'), link(7, '0815'));
  const plain = await newProduct(link(7, '815'));
  const other = await newProduct(link(8, '815'));
  const find = async (index: number, item_code: string) => {
    const { source, id, code } = supplier(index);
    const query = new URLSearchParams({ source, supplier_id: id, supplier_code: code, item_code, limit: '50' });
    const { body } = await owner.get<SupplierItems>(`${purchasePaths.supplierItems}?${query}`);
    // The reply repeats the code as it was asked, and total equals the number of items since all
    // fit on one page.
    expect(body).toMatchObject({ supplier_code: code, item_code, total: body.items.length });
    return body.items.map(({ barcode }) => barcode);
  };
  expect(await find(6, 'AB-0042')).toEqual([padded]);
  expect(await find(6, 'AB 0042')).toEqual([padded]);
  expect(await find(7, '0815'), 'written just so').toEqual([padded]);
  expect(await find(7, '815')).toEqual([plain]);
  // Nobody wrote 00815, so leading zeros are disregarded and both products of this supplier match.
  // For 0815 and 815 above, the exact spelling won.
  expect(await find(7, '00815')).toEqual([padded, plain]);
  expect(await find(8, '0815')).toEqual([other]);
  // A lone hyphen has nothing left to compare and must not match everything.
  expect(await find(6, '-')).toEqual([]);
  const query = `${inquiryPaths.productCodes}?code=ab0042`;
  expect((await owner.get<ProductCodeReply>(query)).body.item?.barcode).toBe(padded);
  // Whoever unpacks a delivery reads the code on its note, and isn't told those of other products.
  const found = (await (await shop.signedIn('CARLOS')).get<ProductCodeReply>(query)).body.item;
  expect(found).toMatchObject({ barcode: padded, supplier_item_code: '' });
});

test('a code that is filled in beside the product’s saves reaches the phones, which keep its time', async () => {
  const barcode = await newProduct();
  const { product } = await open(barcode);
  const feed = async (cursor: number): Promise<ProductFeedPage> =>
    (await owner.get<ProductFeedPage>(`${backupPaths.feed}?check=false&refresh=false&limit=500&cursor=${cursor}`)).body;
  // Moves the cursor past what the feed already holds, so the next page contains only what
  // follows.
  const { next_cursor } = await feed(0);
  const insert = 'INSERT OR IGNORE INTO product_suppliers (gid, supplier_id, item_code) VALUES (?, ?, ?)';
  inStore(insert, product.gid, supplier(9).id, 'T-1');
  const { events, next_cursor: later } = await feed(next_cursor);
  const copied = { updated_at: product.updated_at, supplier_item_code: 'T-1' };
  // An array must match in length too, so exactly one event is expected, with the product's time
  // unchanged.
  expect(events).toMatchObject([{ operation: 'upsert', barcode, product: copied }]);
  // Changing a link that exists must be reported just as adding one was.
  inStore(`UPDATE product_suppliers SET item_code = 'T-2' WHERE gid = ?`, product.gid);
  expect((await feed(later)).events).toMatchObject([{ barcode, product: { ...copied, supplier_item_code: 'T-2' } }]);
});

test('a new product has no purchase yet', async () => {
  // Having no purchase is an ordinary answer with null, not a 404.
  expect(await owner.get(purchasePaths.productPurchase)).toMatchObject({ status: 200, body: { purchase: null } });
});
