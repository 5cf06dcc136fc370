/*
 * Tests the offline cashiers through the object they put on the window, with the page's own
 * IndexedDB and Web Crypto. A typical test gives the till a grant signed by the test shop, signs
 * in with a password and hands the openings to a server that lives in this file. What one step
 * leaves for the next is the state in the database, and both databases are deleted before each
 * test. The shop, the scope and the till are made once and shared.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { OfflineCashierGrant, OfflineEntrySync } from '../../../contract/offline-cashiers';
import type { ScopedIdentity } from '../../core/identity';
import { testSigner } from '../../core/offline/lease-under-test';
import { ApiError } from '../../core/requests/error';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import type { CashierEntry, CheckoutApi, OfflineCashiers } from '../services';
import { inOutageDatabase, outageDatabaseName } from '../session/device-database';
import { openShift, signedIn } from '../till-under-test';
import { sealGrant, type TestShopkeeper, testShopkeeper } from './grant-under-test';
import { startOwnCashiers } from './start';

let shop: TestShopkeeper;
let scope: ScopedIdentity;
let till: OfflineCashiers;
beforeAll(async () => {
  // No look at the grant comes in between, once a busy machine has taken a minute.
  vi.useFakeTimers({ toFake: ['setInterval'] });
  // An interval started in here belongs to the fake clock and doesn't fire once the real timers
  // are back.
  startOwnCashiers();
  vi.useRealTimers();
  if (window.VarnoCashierOffline) till = window.VarnoCashierOffline;
  shop = await testShopkeeper();
  scope = shop.scope;
});
beforeEach(async () => {
  // A deletion waits until the connections to its database are closed, so a test that opens one
  // itself has to close it.
  for (const name of ['varno-offline-cashiers-v1', outageDatabaseName]) {
    await new Promise((resolve) => {
      indexedDB.deleteDatabase(name).onsuccess = resolve;
    });
  }
});
// Some tests move the clock by a minute or by days. This sets it right again even when they fail
// halfway.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Hands over the grant in the open; the tests about envelopes seal it themselves.
 */
const remember = async (changes?: Partial<OfflineCashierGrant>): Promise<true> =>
  till.remember(scope, { offline_grant: await shop.grant(changes) });

let operations = 0;
/**
 * Each call has an operation of its own and so is a new sign-in. To send the same sign-in twice, a
 * test keeps the object and passes it again.
 */
const request = (changes = {}) => {
  operations += 1;
  return { opening_cash_cents: 100_000, operation_id: `operation-${operations}`, cashier_id: 7, ...changes };
};

/** A server that takes what it gets, unless told otherwise. */
function server(answer: (opening: OfflineEntrySync, entry: CashierEntry) => unknown = (_, entry) => entry) {
  const sent: OfflineEntrySync[] = [];
  // The reply is built from the proof that came in, with the same cash in the entry and in its
  // shift, so it passes as complete and as matching. `answer` then spoils just the part a test is
  // about.
  const send = (async (_path: string, options?: ApiOptions) => {
    const opening: OfflineEntrySync = received(options?.json);
    sent.push(opening);
    const { proof } = opening;
    const { entry_id, shift_id: id, cashier_id, opening_cash_cents } = proof;
    const shift = { ...openShift, id, opening_cash_cents };
    return answer(opening, { entry_id, shift, cashier: { id: cashier_id, number: '7', name: '' }, opening_cash_cents });
  }) as CheckoutApi;
  return { send, sent };
}

test('a cashier opens the till with the password alone, and goes on after a reload', async () => {
  // The key has to be asked for first, because the envelope is sealed for it.
  const { offline_key } = await till.prepareRequest(scope);
  await till.remember(scope, { offline_grant_envelope: await sealGrant(await shop.grant(), offline_key) });
  expect(await till.context(scope)).toMatchObject({
    items: [
      { id: 7, number: '007', name: '林小红' },
      { id: 8, number: '008', name: 'Luis' },
    ],
    cashier_availability: { occupied_ids: [], resume_id: null },
    opening_cash: { total_cents: 100_000 },
    current_shift: null,
  });
  // Without an id the number decides, and 7 finds the cashier shown as 007.
  const first = await till.enter(scope, request({ cashier_id: undefined, cashier_number: '7' }), '4711');
  expect(first).toMatchObject({ cashier: { id: 7 }, local_offline: true, shift: { status: 'open', user_id: 'ana' } });

  expect(await till.context(scope)).toMatchObject({
    cashier_availability: { occupied_ids: [7], resume_id: 7 },
    current_shift: { id: first.shift.id },
  });
  // A new operation in a running shift gives a new entry in the same shift, not a second shift.
  const again = await till.enter(scope, request(), '4711');
  expect([again.shift.id, again.entry_id === first.entry_id]).toEqual([first.shift.id, false]);
  const notOver = '原班次尚未交班，请使用原收银员及原底金继续';
  // While the shift runs, neither another cashier nor another amount gets in, and the refused
  // attempts leave the current entry as it was.
  await expect(till.enter(scope, request({ cashier_id: 8 }), '0815')).rejects.toThrow(notOver);
  await expect(till.enter(scope, request({ opening_cash_cents: 1 }), '4711')).rejects.toThrow(notOver);
  expect(await till.current(scope)).toEqual(again);
});

test('nobody gets in with a grant that isn’t the shop’s own, for this very till and day', async () => {
  const useless = '本地收银员验证资料已失效，请联网重新读取';
  const badList = '收银员验证名单无效';
  // Grants count in seconds, the clock of the page in milliseconds.
  const now = Math.floor(Date.now() / 1000);
  const genuine = await shop.grant();
  const [ana, luis] = genuine.cashiers;
  if (!ana || !luis) throw new Error('The grant names two cashiers.');
  const stranger = await testShopkeeper(await testSigner('cashiers-1'));
  // Each row has one fault and the text it is refused with. The first is changed after signing;
  // from the third on, the shop itself signs the faulty content, so a good signature alone isn't
  // enough. The limits are exact: a grant that expires at this second is over, and 86401 seconds
  // are one more than a day. The cast is needed because the type allows no other number of
  // iterations.
  const refused: [string, OfflineCashierGrant, string][] = [
    ['altered', { ...genuine, register_code: '99' }, useless],
    ['signed by another', await stranger.grant(), useless],
    ['of another device', await shop.grant({ device_id: 'device-2' }), useless],
    ['of another account', await shop.grant({ user_id: 'eva' }), useless],
    ['over', await shop.grant({ issued_at: now - 1000, expires_at: now }), useless],
    ['of tomorrow', await shop.grant({ issued_at: now + 60, expires_at: now + 600 }), useless],
    ['too long', await shop.grant({ issued_at: now, expires_at: now + 86_401 }), useless],
    ['same number twice', await shop.grant({ cashiers: [ana, { ...luis, number: '7' }] }), badList],
    ['easier to guess', await shop.grant({ cashiers: [{ ...ana, iterations: 1000 as 210_000 }] }), badList],
    [
      'another till’s shift',
      await shop.grant({ current_shift: { ...openShift, device_id: 'device-2' } }),
      '原班次不属于',
    ],
  ];
  for (const [what, offline_grant, text] of refused)
    await expect(till.remember(scope, { offline_grant }), what).rejects.toThrow(text);
  // None of the refused grants was kept, so there is still nothing to sign in with.
  await expect(till.enter(scope, request(), '4711')).rejects.toThrow('尚未准备当前设备的本地收银员资料');

  // The device's authorization is what names the shop's key.
  await expect(till.remember({ ...scope, offline_lease: null }, { offline_grant: genuine })).rejects.toThrow(useless);
  await expect(till.context({ ...scope, lease_valid: false })).rejects.toThrow('没有当前店铺的收银授权');
});

test('a grant is read only by the page that asked for it, and only while it asks', async () => {
  const keys: string[] = [];
  // After five requests the first key has been dropped, while the second still opens its envelope.
  for (let times = 0; times < 5; times += 1) keys.push((await till.prepareRequest(scope)).offline_key);
  const [forgotten = '', next = ''] = keys;
  const sealed = async (key: string) => ({ offline_grant_envelope: await sealGrant(await shop.grant(), key) });
  await expect(till.remember(scope, await sealed(forgotten))).rejects.toThrow('不是发给这个页面的');
  const { offline_grant_envelope } = await sealed(next);
  // This nonce has twelve bytes but isn't the one used for sealing, so decryption itself fails.
  // The undamaged envelope is accepted right after: a failure doesn't use up the key, a success
  // does.
  const damaged = { ...offline_grant_envelope, nonce: btoa('0123456789ab') };
  await expect(till.remember(scope, { offline_grant_envelope: damaged })).rejects.toThrow('安全封装无效');
  expect(await till.remember(scope, { offline_grant_envelope })).toBe(true);
  await expect(till.remember(scope, { offline_grant_envelope })).rejects.toThrow('不是发给这个页面的');
});

test('after five wrong passwords a minute goes by; the right one costs no attempt', async () => {
  await remember();
  // Six right ones are more than the five attempts allowed. If they counted, the first wrong
  // password below would already be told that there were too many.
  for (let times = 0; times < 6; times += 1) await till.enter(scope, request(), '4711');
  for (let times = 0; times < 5; times += 1)
    await expect(till.enter(scope, request(), '4712')).rejects.toThrow('密码不正确');
  await expect(till.enter(scope, request(), '4711')).rejects.toThrow('次数过多');
  // Only the date is faked, so that the database and the timers go on. 60001 ms is just past the
  // minute.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_001 });
  await till.enter(scope, request(), '4711');
});

test('the same sign-in sent twice is one opening; with other content it says what was noted', async () => {
  await remember();
  const asked = request();
  const first = await till.enter(scope, asked, '4711');
  // The operation was noted with the first sign-in, so the second gets the same entry back and
  // adds nothing to be sent.
  expect(await till.enter(scope, asked, '4711')).toEqual(first);
  await expect(till.enter(scope, { ...asked, cashier_id: 8 }, '0815')).rejects.toThrow('已经登记给 007 · 林小红');
  // The amount named is the noted one, 100000 cents, and not the 5 asked for now.
  await expect(till.enter(scope, { ...asked, opening_cash_cents: 5 }, '4711')).rejects.toThrow('底金是 1.000,00 比索');
  const { send, sent } = server();
  expect(await till.syncPending(scope, send)).toEqual({ synced: 1, pending: 0 });
  expect(sent).toHaveLength(1);
});

test('openings reach the server in their order, also after their grant has ended; none is lost on the way', async () => {
  await remember();
  const first = await till.enter(scope, request(), '4711');
  const second = await till.enter(scope, request(), '4711');
  // Two days are longer than any grant may last. Signing in is over by then, handing in is not.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2 * 86_400_000 });
  await expect(till.context(scope)).rejects.toThrow('已失效');

  const down = server(() => Promise.reject(new TypeError('Failed to fetch')));
  // Even with leave to set openings aside, a lost connection gives none up: that takes a 409 with
  // the right code.
  await expect(till.syncPending(scope, down.send, true)).rejects.toThrow('Failed to fetch');
  // This reply is complete and of this till, so only the comparison with the proof can catch it.
  const confused = server((_, entry) => ({ ...entry, entry_id: 'entry-of-others' }));
  await expect(till.syncPending(scope, confused.send)).rejects.toThrow('回执与本地记录不一致');
  const { send, sent } = server();
  // Both are still there after two failed rounds.
  expect(await till.syncPending(scope, send)).toEqual({ synced: 2, pending: 0 });
  expect(sent.map(({ proof }) => proof.entry_id)).toEqual([first.entry_id, second.entry_id]);
  // The server's reply has taken the place of the local entry, and with it the mark of an offline
  // sign-in is gone.
  expect((await till.current(scope))?.local_offline).toBeUndefined();
});

test('a shift that was counted meanwhile is over here, too: the next sign-in needs the shop', async () => {
  await remember();
  await till.enter(scope, request(), '4711');
  // The opening counts as taken, but a shift that isn't open clears the current entry and the
  // grant with it.
  const { send } = server((_, entry) => ({ ...entry, shift: { ...entry.shift, status: 'closed' } }));
  await till.syncPending(scope, send);
  expect(await till.current(scope)).toBeNull();
  await expect(till.enter(scope, request(), '4711')).rejects.toThrow('尚未准备');
});

test('who sold nothing here and works elsewhere keeps the till open; one sale, and the opening counts again', async () => {
  await remember();
  const { shift } = await till.enter(scope, request(), '4711');
  const elsewhere = server(() => {
    throw new ApiError(409, { message: '请先在 Caja 2 交班。', code: 'CASHIER_AT_WORK' });
  });
  const sell = (shift_id: string) =>
    inOutageDatabase(['sales'], 'readwrite', (transaction) => {
      transaction.objectStore('sales').put({ transaction_id: shift_id, shift_id });
    });
  // A sale in another shift mustn't count as a receipt of this one.
  await sell('shift-of-yesterday');
  await expect(till.syncPending(scope, elsewhere.send)).rejects.toThrow('请先在 Caja 2 交班');
  // Set aside, it is neither synced nor pending, and the till has no current entry any more.
  expect(await till.syncPending(scope, elsewhere.send, true)).toEqual({ synced: 0, pending: 0 });
  expect(await till.current(scope)).toBeNull();

  // The next round finds this sale and puts the opening back before sending. With a receipt it
  // can't be set aside again, so the refusal comes through and the opening stays pending.
  await sell(shift.id);
  await expect(till.syncPending(scope, elsewhere.send, true)).rejects.toThrow('请先在 Caja 2 交班');
  expect(await till.syncPending(scope, server().send)).toEqual({ synced: 1, pending: 0 });
});

test('who signed in online goes on without a network, until the shop knows of another shift or takes the right back', async () => {
  await remember();
  await till.recordOnline(scope, signedIn);
  // The sign-in without a network goes on with the shift that was opened online.
  expect(await till.enter(scope, request(), '4711')).toMatchObject({ shift: { id: openShift.id } });
  // Not yet sent, it is newer than what the shop says.
  await remember();
  expect((await till.current(scope))?.shift.id).toBe(openShift.id);
  await till.syncPending(scope, server().send);
  // With nothing left to send, a grant that names no shift is believed, and the current entry
  // goes.
  await remember();
  expect(await till.current(scope)).toBeNull();

  const pending = await till.enter(scope, request(), '4711');
  const other = { ...signedIn, shift: { ...openShift, id: 'shift-2' } };
  // Another shift would replace one the shop hasn't heard of, so it is refused until that one is
  // sent.
  await expect(till.recordOnline(scope, other)).rejects.toThrow('还没有传到店里');
  // Taking the right back stops new sign-ins but keeps what is pending, which is still handed in
  // below.
  await till.invalidate(scope);
  await expect(till.enter(scope, request(), '4711')).rejects.toThrow('尚未准备');
  const { send, sent } = server();
  await till.syncPending(scope, send);
  expect(sent[0]?.proof.entry_id).toBe(pending.entry_id);
});

// Three calls in one page race like windows do: whoever finds a newer revision at writing reads
// the state again and repeats its change, and then sees the shift of the first. All three entries
// remain to be sent.
test('two windows that sign in at the same moment end with one shift', async () => {
  await remember();
  const entries = await Promise.all([request(), request(), request()].map((asked) => till.enter(scope, asked, '4711')));
  expect(new Set(entries.map(({ shift }) => shift.id)).size).toBe(1);
  expect(await till.syncPending(scope, server().send)).toEqual({ synced: 3, pending: 0 });
});

test('what lies on the disk names nobody, and its key can’t be taken along', async () => {
  await remember();
  await till.enter(scope, request(), '4711');
  const open = indexedDB.open('varno-offline-cashiers-v1');
  await new Promise((resolve) => {
    open.onsuccess = resolve;
  });
  const read = open.result.transaction('records').objectStore('records').getAll();
  await new Promise((resolve) => {
    read.onsuccess = resolve;
  });
  open.result.close();
  // The records come in the order of their names, and the scope's comes before that of the key.
  const [state, { key }] = read.result;
  expect(key.extractable).toBe(false);
  // The bytes are read as text, so a name or a verifier stored in the open would show.
  expect(new TextDecoder().decode(state.cipher)).not.toMatch(/林小红|verifier/);
  expect(Object.keys(state)).toEqual(['revision', 'iv', 'cipher']);
});
