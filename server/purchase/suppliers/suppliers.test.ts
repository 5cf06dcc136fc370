/*
 * Checks over requests how suppliers are saved, found, paged and deleted, in one test shop with
 * 200 demo products that the tests share. Later tests therefore see what earlier ones left behind,
 * such as the suppliers added by the first test and by the one about pages. A form is built from
 * the current list or from a record read before, then posted, and the reply is compared with what
 * the lists and the product feed say afterwards.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { backupPaths, type ProductFeedPage } from '../../../contract/backup';
import { headers } from '../../../contract/core';
import { purchasePaths } from '../../../contract/purchase';
import { type SetupCandidate, type SetupStatus, setupTokenHeader, storeHostPaths } from '../../../contract/store-host';
import type {
  SupplierChoicesReply,
  SupplierDeletePreview,
  SupplierListReply,
  SupplierRecord,
} from '../../../contract/suppliers';
import { startTestShop, type TestShop, type Visitor } from '../../shop-under-test';

let shop: TestShop;
let owner: Visitor;
let requests = 0;

beforeAll(async () => {
  shop = await startTestShop({ demoProducts: 200 });
  owner = await shop.signedIn();
});
afterAll(() => shop.close());

const read = async (q = '', extra = ''): Promise<SupplierListReply> =>
  (await owner.get<SupplierListReply>(`${purchasePaths.suppliers}?${new URLSearchParams({ q, limit: '500' })}${extra}`))
    .body;

const one = async (q: string): Promise<SupplierRecord> => {
  // Only the first hit counts, so the query must put the wanted supplier first. Stopped ones are
  // included.
  const [found] = (await read(q, '&include_stopped=true')).items;
  if (!found) throw new Error(`no ${q}`);
  return found;
};

/** A form that was filled in; without a record it is for a new supplier. */
async function form(values: object, record?: SupplierRecord) {
  const { resource, next_code: code } = await read();
  const empty = { resource, source: 'LUMATRA', id: '', revision: '', code, name: '', stopped: false };
  // Later spreads win: the blank form, then the record with its id and revision, then the values
  // of the test. The request_id comes last, so two forms never share one, while posting the same
  // form twice repeats one request.
  return { ...empty, ...record, ...values, request_id: `supplier-${++requests}` };
}

const send = <Body = SupplierRecord>(body: object, path: string = purchasePaths.suppliers, visitor = owner) =>
  visitor.post<Body>(path, body);

test('a supplier whose answer was lost is created once, and a form that is outdated changes nothing', async () => {
  const created = await form({ name: 'ALMACÉN NUEVO', phone: '11 4444-0001' });
  const first = await send(created);
  expect(first).toMatchObject({ status: 200, body: { name: 'ALMACÉN NUEVO', code: '022', revision: '1' } });
  // The same request_id again gets the first answer again. Treated as a new request, it would be
  // refused, because code 022 is taken by now.
  expect((await send(created)).body).toEqual(first.body);
  expect((await read('ALMACÉN NUEVO')).total).toBe(1);

  // Both forms carry revision 1. The first to be saved raises it to 2, so the second no longer
  // matches and gets 409.
  const changes = [await form({ contact: 'Inés' }, first.body), await form({ contact: 'Raúl' }, first.body)];
  expect(await Promise.all(changes.map(async (change) => (await send(change)).status))).toEqual([200, 409]);
  expect(await one('ALMACÉN NUEVO')).toMatchObject({ contact: 'Inés', phone: '11 4444-0001', revision: '2' });
});

// Each case spoils one value of a form that is otherwise complete, and the reply must name that
// field. Code 1 collides with 001 because leading zeros don't make a different code.
test.each([
  { values: { name: 'OTRO', code: '1' }, field: 'code', why: 'another supplier has 001' },
  { values: { name: 'OTRO', code: 'A-7' }, field: 'code', why: 'codes are digits' },
  { values: { name: '  ' }, field: 'name', why: 'nobody is called nothing' },
])('a new supplier is refused: $why', async ({ values, field }) => {
  expect(await send(await form(values))).toMatchObject({ status: 400, body: { field } });
});

test('only who may manage suppliers changes them', async () => {
  const employee = await shop.signedIn('CARLOS');
  const supplier = await one('001');
  const { suppliers, supplierDelete, supplierDeletePreview } = purchasePaths;
  // The form lacks both confirmations of a deletion, which alone would give 400. Getting 403 shows
  // that permission is asked first.
  for (const path of [suppliers, supplierDeletePreview, supplierDelete])
    expect((await send({ ...supplier, name: 'X' }, path, employee)).status).toBe(403);
});

// Only the first hit is compared, others may follow. Part of a name, a number with brackets and
// spaces, and a code without its zeros must all lead there.
test.each([
  ['1', '001'],
  ['totoral', '005'],
  ['lacteos TOTORAL', '005'],
  ['roldan', '005'],
  ['(11) 5555 1348', '005'],
  ['蔬菜合作', '010'],
])('“%s” finds the supplier first', async (query, code) => {
  expect((await read(query)).items[0]?.code).toBe(code);
});

test('pages of choices neither repeat nor skip a supplier while others are added', async () => {
  const page = async (cursor: string): Promise<SupplierChoicesReply> =>
    (await owner.get<SupplierChoicesReply>(`${purchasePaths.supplierChoices}?q=&limit=8&cursor=${cursor}`)).body;
  // Read before the addition, so the supplier added on the way must not turn up in the pages.
  const { items: expected } = await read();
  const names: string[] = [];
  for (let cursor = ''; ; ) {
    const { items, next_cursor, has_more } = await page(cursor);
    names.push(...items.map(({ name }) => name));
    // Only the first round has an empty cursor, so this happens once, after 8 names. The new
    // supplier sorts before them: pages counted by position would shift by one and bring the
    // eighth name again.
    if (cursor === '') await send(await form({ name: 'ANTES DE TODOS', code: '0' }));
    if (!has_more) break;
    cursor = next_cursor;
  }
  expect(names).toEqual(expected.map(({ name }) => name));
});

interface CopiedProduct {
  updated_at: string;
  supplier_name: string;
  supplier_item_code: string;
}

/** What a phone takes over after this place. */
async function copied(cursor: number) {
  const path = `${backupPaths.feed}?check=false&refresh=false&limit=500&cursor=${cursor}`;
  const { events, next_cursor } = (await owner.get<ProductFeedPage>(path)).body;
  // Events without a product are left out. Where a barcode comes twice, the Map keeps the later
  // event.
  const products = events.flatMap((event): [string, CopiedProduct][] =>
    event.operation === 'upsert' && event.product ? [[event.barcode, event.product]] : [],
  );
  return { products: new Map(products), cursor: next_cursor };
}

test('a new name and a deletion reach the copies of all products concerned, which stay as they were saved', async () => {
  const before = await copied(0);
  const supplier = await one('EL TALAR');
  const sold = [...before.products].filter(([, { supplier_name }]) => supplier_name.includes('EL TALAR'));
  // With a single product, the test could not tell whether all of them are reached.
  expect(sold.length).toBeGreaterThan(1);
  const { body: renamed } = await send(await form({ name: 'TALAR S.A.' }, supplier));
  // Starting where the first copy ended, the feed holds only what the new name has touched:
  // exactly the products sold by this supplier.
  const after = await copied(before.cursor);
  expect([...after.products.keys()].sort()).toEqual(sold.map(([barcode]) => barcode).sort());
  for (const [barcode, { updated_at }] of sold) {
    // The supplier's name changes in the copy, but updated_at doesn't. That is why the PATCH below
    // may still send the time read before the renaming.
    expect(after.products.get(barcode)).toMatchObject({
      updated_at,
      supplier_name: expect.stringContaining('TALAR S.A.'),
    });
  }

  const { body: preview } = await send<SupplierDeletePreview>(renamed, purchasePaths.supplierDeletePreview);
  expect(preview).toEqual({
    delete_version: expect.stringMatching(/^[0-9a-f]{64}$/),
    affected_products: sold.length,
  });
  const deletion = { ...renamed, delete_version: preview.delete_version, confirmed_first: true };
  expect((await send(deletion, purchasePaths.supplierDelete)).status, 'asked once').toBe(400);
  const confirmed = { ...deletion, confirmed_final: true };
  // The defaults only satisfy the types, since sold has been found to hold more than one product.
  const [barcode = '', { updated_at } = { updated_at: '' }] = sold[0] ?? [];
  // A new item code changes the link between product and supplier, which delete_version covers,
  // but not the supplier's own revision. So the deletion fails with 409, yet the renamed record
  // stays good for another preview.
  const code = { ...renamed, item_code: 'NUEVO' };
  const change = { expected_updated_at: updated_at, request_id: 'code', supplier_selection: code };
  expect((await owner.send('PATCH', `/api/pos-products/${barcode}`, change)).status).toBe(200);
  expect((await send(confirmed, purchasePaths.supplierDelete)).status, 'a product has changed').toBe(409);

  const { body: again } = await send<SupplierDeletePreview>(renamed, purchasePaths.supplierDeletePreview);
  // The new preview is spread last and replaces the outdated delete_version.
  expect((await send({ ...confirmed, ...again }, purchasePaths.supplierDelete)).status).toBe(204);
  const last = await copied(after.cursor);
  expect(last.products.size).toBe(sold.length);
  for (const { supplier_name } of last.products.values()) expect(supplier_name).not.toContain('TALAR');
});

test('the older program’s database lists its own suppliers, whose codes stay', async () => {
  const host = owner.at(shop.hostUrl);
  const { setup } = storeHostPaths;
  const { setup_token } = (await host.get<SetupStatus>(`${setup}status`)).body;
  const token = { [setupTokenHeader]: setup_token };
  const [candidate] = (await host.post<{ candidates: SetupCandidate[] }>(`${setup}candidates`, {}, token)).body
    .candidates;
  const { resource_id } = (await host.post<{ resource_id: string }>(`${setup}legacy/confirm`, candidate, token)).body;
  // This header chooses the database that a request is about, here the one just confirmed.
  const there = { [headers.databaseResource]: resource_id };
  const { body } = await host.get<SupplierListReply>(`${purchasePaths.suppliers}?limit=1`, there);
  expect(body).toMatchObject({ database_kind: 'legacy', items: [{ resource: resource_id, source: 'MS_GYSLIST' }] });
  // Both calls start from the same record. That works because the refused one writes nothing and
  // leaves the revision as it was.
  const save = (values: object) => host.post(purchasePaths.suppliers, { ...body.items[0], ...values }, there);
  expect((await save({ code: '77' })).status).toBe(400);
  expect((await save({ name: 'OTRO NOMBRE' })).status).toBe(200);
});
