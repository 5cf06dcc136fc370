import { afterAll, beforeAll, expect, test } from 'vitest';
import { backupPaths, type ProductFeedPage } from '../../contract/backup';
import { startTestShop, type TestShop, type Visitor } from '../test-shop';

let shop: TestShop;
let owner: Visitor;

beforeAll(async () => {
  shop = await startTestShop({ demoProducts: 50 });
  owner = await shop.signedIn();
});
afterAll(() => shop.close());

const feed = (cursor: number, limit = 500) =>
  owner.get<ProductFeedPage>(`${backupPaths.feed}?check=false&refresh=false&limit=${limit}&cursor=${cursor}`);

async function allChanges(cursor: number): Promise<{ barcodes: string[]; cursor: number }> {
  const barcodes: string[] = [];
  for (let from = cursor; ; ) {
    const { body } = await feed(from, 20);
    barcodes.push(...body.events.map(({ barcode }) => barcode));
    from = body.next_cursor;
    if (!body.has_more) return { barcodes, cursor: from };
  }
}

test('a phone reads every product once, and later only what has changed', async () => {
  const whole = await allChanges(0);
  expect(new Set(whole.barcodes).size).toBe(50);
  expect(whole.barcodes).toHaveLength(50);

  const barcode = whole.barcodes[7] ?? '';
  const { body: product } = await owner.get<{ updated_at: string }>(`/api/pos-products/${barcode}`);
  const change = { retail_price: 777, expected_updated_at: product.updated_at, request_id: 'feed' };
  await owner.send('PATCH', `/api/pos-products/${barcode}`, change);
  expect((await owner.get(`${backupPaths.feed}?check=true&refresh=false&limit=1&cursor=${whole.cursor}`)).body).toEqual(
    {
      ready: true,
      changed: true,
    },
  );
  const { body } = await feed(whole.cursor);
  expect(body).toMatchObject({
    events: [{ operation: 'upsert', barcode, product: { retail_price: 777, details_complete: true } }],
    has_more: false,
    item_count: 50,
  });
});

test('a phone on the move pays for a tenth of what it copies', async () => {
  const path = `${backupPaths.feed}?check=false&refresh=false&limit=500&cursor=0`;
  const reply = await owner.request('GET', path, undefined, { 'accept-encoding': 'gzip' });
  expect(reply.headers.get('content-encoding')).toBe('gzip');
  expect(((await reply.json()) as ProductFeedPage).events).toHaveLength(50);
});

test.each([1, 10 ** 12])('a cursor of another database (%i) makes the phone begin again', async (cursor) => {
  expect(await feed(cursor)).toMatchObject({ status: 409, body: { detail: expect.stringContaining('游标已失效') } });
});
