/*
 * Tries the payment routes over a running shop: the announcing of payments, readings of the
 * provider, connecting an account, and who may see what. One shop serves all the tests, which run
 * in order and leave their payments and settings behind. Those that look for news therefore take
 * the cursor or event sequence first and ask for what came after it. The last test takes the
 * manager's access away, so a test that needs the manager must stand before it.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { headers } from '../../contract/core';
import { type DatabaseAccessData, databasePaths } from '../../contract/database';
import {
  type MPAccountReply,
  type MPChanges,
  type MPPaymentDetailReply,
  type MPRecordsSnapshot,
  paymentNoticePaths,
} from '../../contract/payment-notices';
import { demoResource } from '../demo';
import { type Answer, startTestShop, type TestShop, type Visitor } from '../shop-under-test';
import { addDays, storeDay } from '../store/store-time';
import { testPaths } from '../test-controls';

let shop: TestShop;
let owner: Visitor;
let manager: Visitor;
// The variable is set before the shop starts, as the tests have payments arrive through the paths
// of the test controls.
beforeAll(async () => {
  vi.stubEnv('TEST_CONTROLS', '1');
  shop = await startTestShop();
  [owner, manager] = await Promise.all([shop.signedIn(), shop.signedIn('LINMEI')]);
});
afterAll(() => shop.close());

const today = storeDay(Date.now());
/** As the pages name the shop that was chosen. */
const inShop = { [headers.databaseResource]: demoResource };
/**
 * Yesterday and today. `extra` is put straight behind the query, so it has to begin with "&".
 */
const records = (extra = '', by = owner): Promise<Answer<MPRecordsSnapshot>> =>
  by.get(`${paymentNoticePaths.records}?start=${addDays(today, -1)}&end=${today}${extra}`, inShop);
/**
 * `after` is a `change_cursor` here, whereas `after` in `records` is an `event_sequence`. The two
 * are separate counters and can't be exchanged.
 */
const changes = (after: number, by = owner): Promise<Answer<MPChanges>> =>
  by.get(`${paymentNoticePaths.changes}?after=${after}&wait=20`, inShop);
const pay = async (payment: object): Promise<string> =>
  (await owner.post<{ id: string }>(testPaths.paymentArrives, payment)).body.id;

test('who waits hears of a payment at once, and each payment is announced once', async () => {
  const { body: opened } = await records();
  expect(opened).toMatchObject({ events: [], has_more_events: false, demonstration: true, configured: true });

  // Not awaited yet, so that the payment can arrive while this request is held. Should the payment
  // be quicker, the cursor taken before it still gets an answer at once.
  const heard = changes(opened.change_cursor);
  const id = await pay({ amount_minor: 1_250_050, channel: 'transfer' });
  const paidAt = performance.now();
  const { body: change } = await heard;
  // Half of the twenty seconds after which he'd be answered anyway
  expect(performance.now() - paidAt).toBeLessThan(10_000);
  expect(change).toMatchObject({ changed: true, syncing: false });

  await pay({ amount_minor: 900, direction: 'expense' });
  await pay({ amount_minor: 901, status: 'pending' });
  await pay({ amount_minor: 902, seconds_ago: 3600 });
  // What the list is narrowed to has nothing to do with what is said aloud.
  const { body: news } = await records(`&after=${opened.event_sequence}&direction=expense&page=7&summary_only=true`);
  // An array given to `toMatchObject` must also match in length. One event therefore shows that
  // the expense, the pending payment and the one dated an hour back were not announced.
  expect(news.events).toMatchObject([{ id, income_minor: 1_250_050, status: 'approved' }]);
  expect((await records(`&after=${news.event_sequence}`)).body.events).toEqual([]);
});

test('a payment that was pending is announced when its money is there, and not again when it is given back', async () => {
  const { event_sequence } = (await records()).body;
  const id = await pay({ amount_minor: 5000, status: 'in_process' });
  expect((await records(`&after=${event_sequence}`)).body.events).toEqual([]);
  // The same id once more, now without a status, turns the pending payment into an approved one
  // instead of adding a second.
  await pay({ id, amount_minor: 5000 });
  const { events, event_sequence: announced } = (await records(`&after=${event_sequence}`)).body;
  expect(events.map((event) => event.id)).toEqual([id]);
  // Asked from the sequence that came with the announcement, so that the announcement itself can't
  // turn up in this answer.
  await pay({ id, amount_minor: 5000, refunded_minor: 2000 });
  expect((await records(`&after=${announced}`)).body.events).toEqual([]);
  const { body } = await owner.get<MPPaymentDetailReply>(`${paymentNoticePaths.detail}482039115/${id}`);
  expect(body.payment).toMatchObject({ refunded_minor: 2000, refunds: [{ payment_id: id, amount_minor: 2000 }] });
});

test('more than a hundred payments are announced in portions', async () => {
  const { event_sequence } = (await records()).body;
  // 130 payments make a portion of 100 and one of 30. The second is asked for with the sequence
  // that the first returned, not with the newest one, or the 30 would be skipped.
  for (let count = 0; count < 130; count++) await pay({ amount_minor: 100 + count });
  const first = (await records(`&after=${event_sequence}`)).body;
  expect([first.events.length, first.has_more_events]).toEqual([100, true]);
  const rest = (await records(`&after=${first.event_sequence}`)).body;
  expect([rest.events.length, rest.has_more_events]).toEqual([30, false]);
});

test('a reading of the provider is under way for a while, and one that fails keeps what was known', async () => {
  // Reaches 300 days back, far enough that `complete` is still false before the reading below.
  const month = { start: addDays(today, -300), end: today };
  const ofMonth = `${paymentNoticePaths.records}?start=${month.start}&end=${today}`;
  const look = async (): Promise<MPRecordsSnapshot> => (await owner.get<MPRecordsSnapshot>(ofMonth)).body;
  const before = await look();
  expect(before).toMatchObject({ complete: false, syncing: false });

  const read = async (): Promise<MPRecordsSnapshot> => {
    // The cursor is taken before the reading is asked for. Taken afterwards, it could already
    // include the end of a quick reading, and the wait would then run to its full length.
    const { change_cursor } = await look();
    // 202 says no more than that the reading was accepted; its outcome is known once `changes`
    // answers.
    expect((await owner.post(paymentNoticePaths.sync, month)).status).toBe(202);
    expect((await changes(change_cursor)).body).toMatchObject({ changed: true, syncing: false });
    return look();
  };
  await owner.post(testPaths.payments, { sync_error: '收款平台没有响应。' });
  // `before.total` shows that a failed reading leaves the payments already known in place and
  // merely marks them stale.
  expect(await read()).toMatchObject({
    stale: true,
    last_error: { message: '收款平台没有响应。' },
    total: before.total,
  });
  await owner.post(testPaths.payments, { sync_error: '' });
  expect(await read()).toMatchObject({ stale: false, last_error: null, complete: true });

  // A reading that takes a minute is sure to be under way still when the next line looks.
  await owner.post(testPaths.payments, { sync_ms: 60_000 });
  await owner.post(paymentNoticePaths.sync, month);
  expect((await look()).syncing).toBe(true);
});

const account = { merchant_id: '990011', name: '新店', display_name: '', alias: 'nueva.tienda', cvu: '' };

test('only the owner connects an account, whose token stands nowhere in the clear and is never sent', async () => {
  const access_token = 'APP-7781-secreto-茶';
  const connect = (extra: object, by = owner): Promise<Answer<MPAccountReply>> =>
    by.post(paymentNoticePaths.account, { ...account, ...extra });
  expect((await connect({ access_token }, manager)).status).toBe(403);
  // A new account needs its token, and a refused one is reported on the same field.
  expect(await connect({})).toMatchObject({ status: 400, body: { field: 'access_token' } });
  expect(await connect({ access_token: 'incorrecto' })).toMatchObject({ status: 400, body: { field: 'access_token' } });

  const { body: connected } = await connect({ access_token });
  // The same `merchant_id` again, without a token: an account that is already connected can be
  // renamed without sending it once more.
  expect((await connect({ name: '新店二号' })).status).toBe(200);
  const { body } = await records();
  expect(body.accounts).toContainEqual(
    expect.objectContaining({ id: '990011', name: '新店二号', notification_url: connected.notification_url }),
  );
  expect(JSON.stringify(body)).not.toContain('secreto');
  const files = readdirSync(shop.dataDir, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  // Searches the bytes of each file in the data directory, subdirectories included. The file's
  // name is passed as the message, so a failure says where the token was found.
  for (const { parentPath, name } of files)
    expect(readFileSync(join(parentPath, name)).includes('7781-secreto'), name).toBe(false);

  const { pathname } = new URL(connected.notification_url);
  // Sent without signing in, as the provider would. The answer is 200 whatever the notice holds;
  // what differs is the delivery mode seen afterwards.
  const notify = async (notice?: object): Promise<unknown> => {
    expect((await shop.stranger().post(pathname, notice)).status).toBe(200);
    return (await records()).body.delivery.mode;
  };
  // Only a payment that the provider has shows that the notice came from it.
  for (const notice of [undefined, {}, { data: { id: '404' } }]) expect(await notify(notice)).toBe('polling');
  // The payment has to be there under the new account's `merchant_id` before the notice names it,
  // or the mode would stay at polling.
  const id = await pay({ amount_minor: 7000, merchant_id: account.merchant_id });
  expect(await notify({ type: 'payment', data: { id } })).toBe('webhook');
  expect((await shop.stranger().post(`${pathname}x`)).status).toBe(404);
  // The manager does get the accounts, but with an empty address in place of each
  // `notification_url`.
  const { accounts } = (await records('', manager)).body;
  expect(accounts.map(({ notification_url }) => notification_url)).toEqual(accounts.map(() => ''));
});

test('another owner’s shop has an account and payments of its own', async () => {
  const neighbour = await shop.signedIn('HONGYUN');
  const { body } = await neighbour.get<MPRecordsSnapshot>(
    `${paymentNoticePaths.records}?start=${addDays(today, -30)}&end=${today}`,
  );
  const own = (await records()).body.accounts.map(({ id }) => id);
  expect(body.accounts.map(({ name }) => name)).toEqual(['鸿运杂货']);
  expect(body.total).toBeGreaterThan(0);
  expect(own).not.toContain(body.accounts[0]?.id);
});

test('who may no longer see the sales hears so at once', async () => {
  const { body } = await records('', manager);
  // Held open before the grant is switched off. The change of access ends the wait, and the route
  // checks the right again before it answers, hence 403 instead of an unchanged cursor.
  const held = changes(body.change_cursor, manager);
  const { grants } = (await owner.get<DatabaseAccessData>(databasePaths.access)).body;
  const grant = grants.find(({ username }) => username === 'LINMEI');
  await owner.send('PUT', `${databasePaths.grants}/${grant?.id}/state`, {
    enabled: false,
    expected_grant_version: grant?.grant_version,
    operation_id: 'payments-1',
  });
  expect((await held).status).toBe(403);
  expect((await records('', manager)).status).toBe(403);
  // 403 is for someone signed in without the right, 401 for someone not signed in.
  expect((await records('', await shop.signedIn('CARLOS'))).status).toBe(403);
  expect((await records('', shop.stranger())).status).toBe(401);
});
