/*
 * Checks the inquiry endpoints by sending requests to one test shop with 700 demo products, signed
 * in as its owner. `read` fetches and demands status 200, `search` builds on it, and `sellFor`
 * changes a price between two reads. The tests share the shop's data and run in order, so what one
 * saves is still there for the next.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { catalogPaths, type SimilarCodes } from '../../contract/catalog';
import {
  type BarcodeResolution,
  type InquiryRow,
  inquiryPaths,
  longestProductPage,
  type ProductMatches,
  type SimilarProducts,
} from '../../contract/inquiry';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';

let shop: TestShop;
let owner: Visitor;

beforeAll(async () => {
  shop = await startTestShop({ demoProducts: 700 });
  owner = await shop.signedIn();
});
afterAll(() => shop.close());

async function read<Body>(path: string, query: Record<string, string | number>): Promise<Body> {
  const parameters = new URLSearchParams();
  for (const [name, value] of Object.entries(query)) parameters.set(name, String(value));
  const { status, body } = await owner.get<Body>(`${path}?${parameters}`);
  expect(status).toBe(200);
  return body;
}

/**
 * At most 300 rows come back, so a test that takes the answer for the whole result needs a word
 * that finds no more than that.
 */
const search = (q: string, mode = 'keyword'): Promise<InquiryRow[]> =>
  read(inquiryPaths.search, { q, mode, limit: 300, offset: 0 });

test.each([
  { q: 'azucar', finds: /AZÚCAR|AZUCARADOS/, why: 'accents and capitals aside' },
  { q: '  mate   yerba ', finds: /YERBA MATE/, why: 'word by word, in any order' },
  { q: '白糖', finds: /白糖/, why: 'in Chinese' },
  { q: '牛奶 entera', finds: /ENTERA/, why: 'in both languages at once' },
])('a keyword finds products $why', async ({ q, finds }) => {
  const names = (await search(q)).map(({ name }) => name);
  // Without this an empty result would pass the next check, which only looks for names that don't
  // fit.
  expect(names.length).toBeGreaterThan(0);
  expect(names.filter((name) => !finds.test(name ?? ''))).toEqual([]);
});

test('a search finds what was saved a moment ago, and no longer what was renamed', async () => {
  const [{ barcode } = { barcode: '' }] = await search('harina');
  // For the first round this is a name that was never saved; afterwards it is the one just
  // replaced.
  let before = 'HARINA RENOMBRADA';
  // Saved with a decimal comma and searched with a point, as "MOLIENDA UNO 2.25 L", so the search
  // has to treat both alike.
  for (const name of ['MOLIENDA UNO 2,25 L', 'MOLIENDA DOS 2,25 L', 'MOLIENDA TRES 2,25 L']) {
    // Read anew in each round, because every save changes the `updated_at` that the next one must
    // name.
    const { body: product } = await owner.get(`/api/pos-products/${barcode}`);
    const change = { name, expected_updated_at: product.updated_at, request_id: name };
    expect((await owner.send('PATCH', `/api/pos-products/${barcode}`, change)).status).toBe(200);
    // At once, so that each thread has to know it.
    for (const found of await Promise.all(Array.from({ length: 4 }, () => search(name.replace(',', '.')))))
      expect(found.map((row) => row.barcode)).toEqual([barcode]);
    expect(await search(before)).toEqual([]);
    before = name;
  }
});

test.each(['br', 'gzip', 'identity'])('the whole list is the same in pieces and compressed as %s', async (encoding) => {
  // The limit lies well above the number of products, so that one reply carries them all.
  const path = `${inquiryPaths.list}?limit=5000`;
  const reply = await owner.request('GET', path, undefined, { 'accept-encoding': encoding });
  expect(reply.headers.get('content-encoding') ?? 'identity').toBe(encoding);
  const rows = (await reply.json()) as InquiryRow[];
  expect(new Set(rows.map(({ barcode }) => barcode)).size).toBe(rows.length);
  expect(rows.length).toBeGreaterThanOrEqual(700);
  expect(await read(inquiryPaths.list, { category: 'no hay' })).toEqual([]);
});

test('a keyword also finds the products of a category by its name', async () => {
  const rows = await search('酒类');
  expect(rows.length).toBeGreaterThan(0);
  expect(new Set(rows.map(({ category }) => category))).toEqual(new Set(['酒类']));
});

test.each([`' OR '1'='1`, '%', '_', 'x%', `"; DROP TABLE products; --`])('%s is only text to a search', async (q) => {
  expect(await search(q)).toEqual([]);
  expect(await search(q, 'barcode')).toEqual([]);
  expect(await search(q, 'similar')).toEqual([]);
  // An ordinary search afterwards shows that the products are still there.
  expect((await search('yerba')).length).toBeGreaterThan(0);
});

test('the pages of the whole list reach the end without repeating a product that is saved meanwhile', async () => {
  const seen: string[] = [];
  // With 700 products the pages hold 250, 250 and 200, and the short third one ends the loop.
  for (let offset = 0; ; offset += 250) {
    const page = await read<InquiryRow[]>(inquiryPaths.list, { limit: 250, offset });
    seen.push(...page.map(({ barcode }) => barcode));
    const [first] = page;
    // The save gives the first product a new `updated_at`; in a list ordered by last change it
    // would move and push others onto the next page.
    if (first) await sellFor(first, (first.retail_price ?? 0) + 10);
    if (page.length < 250) break;
  }
  // Exactly the demo products, so a test that adds some to the shared shop has to come after this
  // one.
  expect(seen).toHaveLength(700);
  expect(new Set(seen).size).toBe(700);
});

test('the pages of one search belong together although its products change', async () => {
  const query = { q: 'de', mode: 'keyword', limit: 20 };
  const first = await read<ProductMatches>(inquiryPaths.matches, { ...query, offset: 0 });
  const [row] = first.items;
  if (row) await sellFor(row, 12_340);
  const codes = first.items.map(({ barcode }) => barcode);
  // The first page names no snapshot and gets one; the others send its id. The offset is the
  // number of codes read so far, so it stays right whatever length a page has.
  for (let { has_more } = first; has_more; ) {
    const page = await read<ProductMatches>(inquiryPaths.matches, {
      ...query,
      offset: codes.length,
      snapshot_id: first.snapshot_id,
    });
    codes.push(...page.items.map(({ barcode }) => barcode));
    has_more = page.has_more;
  }
  expect(new Set(codes).size).toBe(codes.length);
  expect(codes.length).toBe((await search('de')).length);
});

/**
 * Brings kilograms and litres to the scale of grams and millilitres: 1.5 kg weighs 1500 and comes
 * after 500 g. A unit not named here counts as it is.
 */
const weight = ({ specification, unit = '' }: InquiryRow): number =>
  Number(specification) * (['kg', 'l'].includes(unit.toLowerCase()) ? 1000 : 1);

test.each([
  { sort: 'retail_price', direction: 'asc', value: ({ retail_price = 0 }: InquiryRow) => retail_price },
  { sort: 'retail_price', direction: 'desc', value: ({ retail_price = 0 }: InquiryRow) => -retail_price },
  { sort: 'specification', direction: 'asc', value: weight },
])('all that is found is in order of $sort, $direction, before it is cut into pages', async (order) => {
  // `value` is a function for the test alone and must not get into the query.
  const { value, ...asked } = order;
  const all = await search('de');
  const rows: InquiryRow[] = [];
  for (let offset = 0; offset < all.length; offset += 30) {
    rows.push(
      ...(await read<InquiryRow[]>(inquiryPaths.search, { q: 'de', ...asked, language: 'es', limit: 30, offset })),
    );
  }
  // Compares the values and not the rows, since products of equal value may stand in either order.
  // The next check makes sure that such ties don't put a product on two pages.
  expect(rows.map(value)).toEqual(all.map(value).sort((one, other) => one - other));
  expect(new Set(rows.map(({ barcode }) => barcode)).size).toBe(all.length);
});

/**
 * Two requests of the longest page, which is enough while the shop has no more than twice that
 * many products.
 */
async function allInOrder(order: Record<string, string>): Promise<InquiryRow[]> {
  const page = { ...order, limit: longestProductPage };
  const first = await read<InquiryRow[]>(inquiryPaths.recent, page);
  return [...first, ...(await read<InquiryRow[]>(inquiryPaths.recent, { ...page, offset: first.length }))];
}

test('names are in the order of their language, products without a value last', async () => {
  for (const language of ['es', 'zh']) {
    const rows = await allInOrder({ sort: 'name', direction: 'asc', language });
    const names = rows.map(({ name = '' }) => name);
    // Numbers inside a name count as numbers, so 9 comes before 10, and accents and capitals make
    // no difference. The sort is stable, so names that count as equal keep the order they came in.
    expect(names).toEqual(names.toSorted(new Intl.Collator(language, { numeric: true, sensitivity: 'base' }).compare));
  }
  const codes = (await allInOrder({ sort: 'similar_code', direction: 'desc' })).map(({ similar_code }) => similar_code);
  const filled = codes.filter(Boolean).length;
  expect(filled).toBeGreaterThan(0);
  // If five codes are filled, the last of them must be at index 4; an empty one in between would
  // push it further back.
  expect(codes.findLastIndex(Boolean)).toBe(filled - 1);
});

test('a category is named by its name or its code', async () => {
  const byName = await read<InquiryRow[]>(inquiryPaths.list, { category: '饮料', subcategory: '汽水' });
  const [row] = byName;
  // Also fails when no row was found, in which case the codes below would be empty.
  expect(row?.subcategory).toBe('汽水');
  const byCode = { category: row?.category_code ?? '', subcategory: row?.subcategory_code ?? '' };
  expect(await read(inquiryPaths.list, byCode)).toEqual(byName);
});

// In the third case 2054321 is the product and 4 the check digit: 21 from the odd places and 3 ×
// 15 from the even ones make 66, and 4 are missing to 70. The same digits ending in 5 must find
// nothing.
test.each([
  { code: '0012345670001', barcode: '0012345670001', why: 'as it stands first' },
  { code: '000412', barcode: '412', why: 'without leading zeros' },
  { code: '2054321019904', barcode: '2054321', why: 'behind a price of the scale' },
  { code: '2054321019905', barcode: null, why: 'not behind a wrong check digit' },
  { code: '98765', barcode: null, why: 'not when there is none' },
])('a scanned code is found $why', async ({ code, barcode }) => {
  // The first two differ only in their leading zeros, so the code as scanned has to win. Each case
  // posts the same four again under the same request ids, and the replies are not looked at.
  for (const known of ['0012345670001', '12345670001', '412', '2054321'])
    await owner.post('/api/pos-products', {
      barcode: known,
      name: 'PRUEBA',
      retail_price: 1,
      request_id: `new-${known}`,
    });
  const { body } = await owner.get<BarcodeResolution>(inquiryPaths.barcodeResolution + code);
  expect(body).toEqual({ found: barcode !== null, product: barcode && expect.objectContaining({ barcode }) });
});

test('similar products are all that share the code, whatever its capitals', async () => {
  const { items } = await read<SimilarCodes>(catalogPaths.similarCodes, {});
  // Takes a code that at least two products share, for with a single one the test would say little
  // about "all".
  const { code, product_count } = items.find((item) => item.product_count > 1) ?? { code: '', product_count: 0 };
  const reply = await read<SimilarProducts>(inquiryPaths.similarProducts, { code: code.toLowerCase() });
  expect(reply.total).toBe(product_count);
  expect(reply.items.map(({ similar_code }) => similar_code)).toEqual(Array(product_count).fill(code));
});

test('a batch of prices is saved as a whole or not at all', async () => {
  const rows = (await search('harina')).slice(0, 3);
  // The retail price of 1110 is the mark by which the searches below tell whether a row was saved.
  const items = rows.map((row) => ({
    barcode: row.barcode,
    cost_price: 700,
    total_fee_percent: 21,
    profit_percent: 30,
    retail_price: 1110,
    expected_updated_at: row.updated_at,
  }));
  const [first, ...rest] = items;
  // The outdated row goes last, so the others have had their turn by the time the batch is
  // refused.
  const outdated = { ...first, expected_updated_at: '2020-01-01T00:00:00.000Z' };
  expect(await owner.send('PUT', inquiryPaths.batchRetail, { items: [...rest, outdated] })).toMatchObject({
    status: 409,
    body: { detail: expect.stringContaining(rows[0]?.name ?? '?') },
  });
  expect((await search('harina')).filter(({ retail_price }) => retail_price === 1110)).toEqual([]);

  const save = () => owner.send('PUT', inquiryPaths.batchRetail, { items, request_id: 'batch-1' });
  const saved = await save();
  expect(saved).toMatchObject({ status: 200, body: { saved_count: items.length } });
  // Carried out a second time, the batch would name versions that its first run has replaced and
  // be refused; the same request id brings back the first answer.
  expect((await save()).body, 'once more, for its answer was lost').toEqual(saved.body);
  expect((await search('harina')).filter(({ retail_price }) => retail_price === 1110)).toHaveLength(items.length);
});

/**
 * Needs a row as it was last read, or the save is refused. The price is part of the request id, so
 * that a second change to the same product counts as a new request.
 */
async function sellFor({ barcode, updated_at }: InquiryRow, retail_price: number): Promise<void> {
  const body = { retail_price, expected_updated_at: updated_at, request_id: `price-${barcode}-${retail_price}` };
  expect(await owner.send('PATCH', `/api/pos-products/${barcode}`, body)).toMatchObject({ status: 200 });
}
