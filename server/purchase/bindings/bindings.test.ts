/*
 * Tests over HTTP how articles are bound to barcodes, and how products are found from a
 * wholesaler's own wording. One shop and a handful of its barcodes serve all the tests, and their
 * order matters: the first unbinds everything it has bound, and the second counts on that when it
 * compares the total. Refused requests use an article of their own, which must stay without
 * bindings.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type BindingProduct, priceListPaths, type SkuGroup } from '../../../contract/price-lists';
import { purchasePaths } from '../../../contract/purchase';
import { startTestShop, type TestShop, type Visitor } from '../../shop-under-test';

const path = purchasePaths.skuBindings;
let shop: TestShop;
let owner: Visitor;
let barcodes: string[];

beforeAll(async () => {
  shop = await startTestShop();
  owner = await shop.signedIn();
  // The paging test needs at least eleven of these to fill its first answer.
  const { body } = await owner.get<{ barcode: string }[]>('/api/catalog/products/recent?limit=12&offset=0');
  barcodes = body.map(({ barcode }) => barcode);
});
afterAll(() => shop.close());

/**
 * Without `primary_barcode` the server decides which barcode counts.
 */
const bind = (sku: string, chosen: (string | undefined)[], primary_barcode: string | null = null) =>
  owner.post(path, { supplier_key: sku, barcodes: chosen, primary_barcode });
const groups = async (q = '', offset = 0): Promise<SkuGroup[]> =>
  (await owner.get<SkuGroup[]>(`${path}?limit=11&offset=${offset}&q=${encodeURIComponent(q)}`)).body;
/**
 * One entry for each article found, `undefined` where none of its barcodes is primary.
 */
const primaryOf = async (sku: string): Promise<(string | undefined)[]> =>
  (await groups(sku)).map(({ bindings }) => bindings.find(({ is_primary }) => is_primary)?.barcode);

test('one of an article’s barcodes counts, and another takes its place when it is unbound', async () => {
  const [first, second, third] = barcodes;
  expect((await bind('A-1', [first, second])).body).toEqual({ bound_count: 2 });
  expect(await primaryOf('A-1')).toEqual([first]);
  // Binding adds to the two that are there and doesn't replace them.
  await bind('A-1', [third], third);
  expect(await primaryOf('A-1')).toEqual([third]);
  const idOf = async (barcode?: string) =>
    (await groups('A-1'))[0]?.bindings.find((binding) => binding.barcode === barcode)?.id;
  const unbind = async (id?: string) => (await owner.send('DELETE', `${path}/${id}`)).body;

  const id = await idOf(third);
  // Of the two that stay, `first` was bound earlier, so it takes the place.
  const moved = { removed: true, primary_moved: true, primary_barcode: first, remaining_count: 2 };
  expect(await unbind(id)).toEqual(moved);
  // Unbinding again is answered, not refused, and moves nothing.
  expect(await unbind(id)).toMatchObject({ removed: false, primary_moved: false });
  expect((await owner.post(`${path}/${await idOf(second)}/primary`)).status).toBe(204);
  expect(await primaryOf('A-1')).toEqual([second]);
  // `second` is primary by now, so losing `first` moves nothing.
  expect(await unbind(await idOf(first))).toMatchObject({ primary_moved: false, remaining_count: 1 });
  // This one is primary, but there is no other left to take its place.
  expect(await unbind(await idOf(second))).toMatchObject({ primary_moved: false, remaining_count: 0 });
  expect(await groups('A-1')).toEqual([]);
});

test('articles are counted, and found by code, barcode and name', async () => {
  for (const [index, barcode] of barcodes.entries()) await bind(`B-${index}`, [barcode]);
  expect((await owner.get(priceListPaths.skuBindingCount)).body).toEqual({ total: barcodes.length });
  const [all, rest] = [await groups(), await groups('', 10)];
  // With twelve barcodes the answers hold 11 and 2 articles: each asks for eleven, so the eleventh
  // stands in both.
  expect([all.length, rest.length]).toEqual([11, barcodes.length - 10]);
  const [group] = await groups(barcodes[3]);
  expect(group).toMatchObject({ sku: 'B-3', barcodes: [barcodes[3]] });
  // Small letters must find it too. Other products may share the name, so it needn't be the only
  // one.
  expect((await groups(group?.bindings[0]?.name.toLowerCase())).map(({ sku }) => sku)).toContain('B-3');
});

test.each([
  ['请填写供应商的内部', () => bind(' ', barcodes)],
  ['至少选择一个', () => bind('C-0', [])],
  ['所选的一个', () => bind('C-0', barcodes.slice(1), barcodes[0])],
  ['没有条码 999', () => bind('C-0', [barcodes[0], '999'])],
])('refused: %s', async (words, send) => {
  expect((await send()).body.detail).toContain(words);
  // One unknown barcode refuses the whole request; the known one beside it isn't bound either.
  expect(await groups('C-0')).toEqual([]);
});

/**
 * The first two differ mostly in size, so only the number in the query can tell them apart.
 */
const products: [string, string, number][] = [
  ['7790000000012', '番茄泥 PURÉ DE TOMATE DOÑA RAMIRA', 210],
  ['7790000000029', 'PURÉ DE TOMATE DOÑA RAMIRA', 520],
  ['7790000000036', 'TOMATE PERITA', 1],
  ['7790000000043', 'GALLETITAS DE AGUA BRISOL', 210],
];

test.each([
  ['PURE TOM. D.RAMIRA X 210GRS', '7790000000012'],
  ['pure de tomate ramira 520 g', '7790000000029'],
  ['GALL. AGUA BRISOL', '7790000000043'],
  ['番茄泥', '7790000000012'],
  ['77900000000', '7790000000012'],
])('the product that a wholesaler means by “%s” comes first', async (query, barcode) => {
  for (const [code, name, specification] of products)
    await owner.post('/api/pos-products', {
      ...{ barcode: code, name, specification, retail_price: 900, print_label: false, request_id: code },
    });
  const reply = await owner.get<BindingProduct[]>(`${priceListPaths.bindingProducts}?q=${encodeURIComponent(query)}`);
  expect(reply.body[0]).toMatchObject({ barcode, retail_price: 900 });
  const scores = reply.body.map(({ match_score }) => match_score);
  expect(scores).toEqual(scores.toSorted((one, other) => other - one));
  // Scores are fractions for barcodes too: eleven digits typed of thirteen give 11/13, about 0.85.
  expect(Math.max(...scores)).toBeLessThanOrEqual(1);
});
