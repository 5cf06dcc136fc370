/*
 * Checks the copy of the catalogue that phones keep, from the first full reading to later changes,
 * and the backup of a database shared with an older program. The feed hands out a cursor that the
 * phone sends back; it stands for a place in the changes and also for whether the copy has costs.
 * Much here is therefore about cursors that must be refused with a 409, so that the phone starts
 * again from 0. The tests share one shop with 50 products and run in order.
 */
import { readdirSync } from 'node:fs';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { backupPaths, type CompatibleBackupStatus, type ProductFeedPage } from '../../contract/backup';
import { headers } from '../../contract/core';
import { type DatabaseAccessSession, databasePaths } from '../../contract/database';
import { costFields } from '../../contract/editor';
import {
  type SetupCandidate,
  type SetupFinish,
  type SetupStatus,
  setupTokenHeader,
  storeHostPaths,
} from '../../contract/store-host';
import { pair, readOnly } from '../database/pairing-under-test';
import { demoResource } from '../demo';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';

let shop: TestShop;
let owner: Visitor;

beforeAll(async () => {
  shop = await startTestShop({ demoProducts: 50 });
  owner = await shop.signedIn();
});
afterAll(() => shop.close());

const feed = (cursor: number, limit = 500) =>
  owner.get<ProductFeedPage>(`${backupPaths.feed}?check=false&refresh=false&limit=${limit}&cursor=${cursor}`);

/**
 * Follows the cursor page by page until `has_more` is false. Fifty products at 20 a page take
 * three rounds: 20, 20 and 10.
 */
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
  // The set shows that none is missing, the length that none came twice across the page borders.
  expect(new Set(whole.barcodes).size).toBe(50);
  expect(whole.barcodes).toHaveLength(50);

  const barcode = whole.barcodes[7] ?? '';
  const { body: product } = await owner.get<{ updated_at: string }>(`/api/pos-products/${barcode}`);
  const change = { retail_price: 777, expected_updated_at: product.updated_at, request_id: 'feed' };
  await owner.send('PATCH', `/api/pos-products/${barcode}`, change);
  // With `check=true` the answer says only whether there is something to fetch, and carries no
  // events.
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

// Only 0 means a fresh start. Any other cursor has to belong to this store, and neither a very low
// nor a very high one may pass for a place in its feed.
test.each([1, 10 ** 12])('a cursor of another database (%i) makes the phone begin again', async (cursor) => {
  expect(await feed(cursor)).toMatchObject({ status: 409, body: { detail: expect.stringContaining('游标已失效') } });
});

test('who may not know the costs copies the products without them, and begins anew once he may', async () => {
  const employee = await shop.signedIn('CARLOS');
  const read = (visitor: Visitor, cursor: number) =>
    visitor.get<ProductFeedPage>(`${backupPaths.feed}?check=false&limit=500&cursor=${cursor}`);
  const [withCosts, without] = [(await read(owner, 0)).body, (await read(employee, 0)).body];
  const [costly, plain] = [withCosts, without].map(({ events }) => Object.keys(events[0]?.product ?? {}));
  // The difference must be exactly the cost fields: one more would be a detail lost to employees,
  // one fewer a cost shown to them.
  expect(costly?.filter((name) => !plain?.includes(name)).sort()).toEqual([...costFields].sort());

  expect((await read(employee, without.next_cursor)).body.events).toEqual([]);
  // Each gets the other's cursor. Copies without costs count from 2 ** 52, so position 50 is
  // 4503599627370546 for the employee and plain 50 for the owner. Exchanged, the one is far too
  // high and the other turns negative, and neither is a place in the feed.
  for (const [visitor, cursor] of [
    [owner, without.next_cursor],
    [employee, withCosts.next_cursor],
  ] as const) {
    expect(await read(visitor, cursor)).toMatchObject({ status: 409, body: { code: 'CURSOR_EXPIRED' } });
    // The probe doesn't refuse such a cursor but reports a change, which makes the phone ask for
    // the feed and learn there that it must begin anew.
    const probe = await visitor.get(`${backupPaths.feed}?check=true&limit=1&cursor=${cursor}`);
    expect(probe.body).toEqual({ ready: true, changed: true });
  }
});

test('a phone copies costs only for whom the owner shows them, and all anew when he begins or ends it', async () => {
  const guest = await shop.signedIn('NUEVA', 'phone');
  // Opens a new session for each reading, so that it runs under the rights of that moment. A
  // refusal has no events, which leaves `costs` undefined.
  const copied = async (cursor: number) => {
    const { body: session } = await guest.post<DatabaseAccessSession>(databasePaths.sessions, {
      resource_id: demoResource,
      remote: true,
    });
    const access = { [headers.databaseAccess]: session.access_token };
    const path = `${backupPaths.feed}?limit=500&cursor=${cursor}`;
    const { status, body } = await guest.get<ProductFeedPage>(path, access);
    const costs = body.events?.filter(({ product }) => product?.cost_price).length;
    return { status, costs, cursor: body.next_cursor };
  };
  const grant = await pair(owner, guest, 'NUEVA', { ...readOnly, staff_role: 'employee' });
  const plain = await copied(0);
  // The second reading finds nothing new and must return the very same cursor, still without
  // costs.
  expect([plain.costs, await copied(plain.cursor)]).toEqual([0, { ...plain, costs: 0 }]);

  // At home she reads no costs, but takes along what she may see in the shop.
  const rights = { ...readOnly, lan_write: true, approve: true, edit_permissions_only: true };
  await owner.send('PUT', `${databasePaths.grants}/${grant.id}`, rights);
  // Her cursor was given for a copy without costs. Going on from it would leave the products
  // already copied without them, so she has to start from 0.
  expect((await copied(plain.cursor)).status).toBe(409);
  const whole = await copied(0);
  expect(whole.costs).toBe(50);
  await owner.send('PUT', `${databasePaths.grants}/${grant.id}`, { ...rights, lan_write: false });
  // The other way round: a copy with costs can't be continued once the right to them is gone.
  expect((await copied(whole.cursor)).status).toBe(409);
});

test("a database that is shared with an older program is copied too, for that program doesn't", async () => {
  const { setup } = storeHostPaths;
  const computer = owner.at(shop.hostUrl);
  expect((await computer.get(backupPaths.compatibleStatus)).body).toMatchObject({ enabled: false });

  // The steps of the setup build on each other: the token from the status opens the other two, and
  // the candidate that was found is sent back to be confirmed.
  const { setup_token } = (await computer.get<SetupStatus>(`${setup}status`)).body;
  const token = { [setupTokenHeader]: setup_token };
  const found = await computer.post<{ candidates: SetupCandidate[] }>(`${setup}candidates`, {}, token);
  const { body: shared } = await computer.post<SetupFinish>(`${setup}legacy/confirm`, found.body.candidates[0], token);
  // Names the shared database in each request; without this header the same address spoke of the
  // shop's own one, where this backup is off.
  const there = { [headers.databaseResource]: shared.resource_id };
  const status = async () => (await computer.get<CompatibleBackupStatus>(backupPaths.compatibleStatus, there)).body;
  expect(await status()).toMatchObject({ enabled: true, state: 'pending', complete: false });
  await computer.post(backupPaths.compatibleRetry, undefined, there);
  // The backup runs on after the retry has been answered, so its state is asked for until it is
  // complete.
  await expect.poll(status).toMatchObject({ state: 'completed', complete: true, counts: { products: 50 } });
  expect(readdirSync(`${shop.dataDir}/backups`).some((name) => name.startsWith(shared.resource_id))).toBe(true);
});
