/*
 * Plays offline openings through from end to end: a till fetches its grant, unseals it with the
 * client's own code, proves a password against it and hands the opening in to a running test shop.
 * The tests then look at the shifts, sales and records that come of it. They share one shop and
 * run in order, so a test closes its shift to free the cashier for a later one. The last test
 * changes cashier 4 for good, which an earlier one still expects in the grant.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeDeviceKey, unsealGrant } from '../../client/checkout/own-cashiers/device-keys';
import { checkPassword, proofOf } from '../../client/checkout/own-cashiers/password';
import { type CashierDeletions, type CashierList, cashierPaths, type ShiftRecords } from '../../contract/cashier';
import { type CashierEntryContext, type CashierEntryResult, checkoutPaths } from '../../contract/checkout';
import type { OfflineCashierGrant, OfflineEntryProof, OfflineEntrySync } from '../../contract/offline-cashiers';
import type { ErrorReply } from '../../contract/values';
import { demoSecret, receiptOf, soldLine, TestTill } from '../checkout/till-under-test';
import { demoResource } from '../demo';
import { type Answer, startTestShop, type TestShop, type Visitor } from '../shop-under-test';

let shop: TestShop;
let owner: Visitor;
beforeAll(async () => {
  shop = await startTestShop({ demoProducts: 5 });
  owner = await shop.signedIn();
});
afterAll(() => shop.close());

/** As the till's page asks for it. */
async function grantOf({ visitor }: TestTill): Promise<OfflineCashierGrant> {
  const { actor_id, device_id } = (await new TestTill(visitor).context()) satisfies CashierEntryContext;
  // The same three values in the same order as `seal` on the server authenticates with the grant.
  const scopeKey = JSON.stringify([demoResource, actor_id, device_id]);
  const query = new URLSearchParams({ resource_id: demoResource, offline_key: await makeDeviceKey(scopeKey) });
  const reply = await visitor.get(`${checkoutPaths.roster}?${query}`);
  return (await unsealGrant(scopeKey, reply.body)).grant as OfflineCashierGrant;
}

type Changes = Partial<OfflineEntryProof> & { password?: string };

/**
 * Builds an opening as a till would. The proof is computed after the changes are merged in, so the
 * result is genuine for whatever was asked; to forge one, a test has to alter it afterwards.
 */
async function openingOf(grant: OfflineCashierGrant, changes: Changes = {}): Promise<OfflineEntrySync> {
  const { password = demoSecret, ...said } = changes;
  const cashier = grant.cashiers.find(({ id }) => id === (said.cashier_id ?? 1));
  const known = cashier && (await checkPassword(password, cashier));
  // Thrown for a cashier who isn't in the grant as well as for a wrong password. Later tests use
  // this as their check.
  if (!known) throw new Error('No till would open with this password.');
  const opening = {
    entry_id: `entry-${randomUUID()}`,
    shift_id: `shift-${randomUUID()}`,
    cashier_id: 1,
    opening_cash_cents: 50_000,
    operation_id: randomUUID(),
    created_at: new Date().toISOString(),
    ...said,
  };
  return { resource_id: demoResource, grant, proof: await proofOf(opening, known, grant.signature) };
}

/**
 * The type allows for an error as well, so that a test can read `detail` from a refusal.
 */
const handIn = (till: TestTill, opening: OfflineEntrySync): Promise<Answer<CashierEntryResult & Partial<ErrorReply>>> =>
  till.visitor.post(checkoutPaths.offlineEntry, opening);

test('a morning without a network is taken over as it was, however often it is sent, and its cash adds up', async () => {
  const till = await TestTill.open(shop);
  const grant = await grantOf(till);
  expect(JSON.stringify(grant)).not.toContain(demoSecret);
  // A grant is dated 300 seconds back, so an opening 200 seconds ago still lies about 100 seconds
  // after its issue. With more than 300 it would be refused as older than the grant.
  const created_at = new Date(Date.now() - 200_000).toISOString();
  const opening = await openingOf(grant, { cashier_id: 2, created_at });
  const { entry_id, shift_id } = opening.proof;
  const sale = (pesos: number) => ({
    ...receiptOf([soldLine('', pesos * 100)]),
    shift_id,
    cashier_entry_id: entry_id,
    created_at,
  });
  // One of its sales is quicker than the shift, and so is what was taken out of an order.
  expect((await till.upload(sale(300))).status).toBe(200);
  const deletion = { operation_id: randomUUID(), entry_id, kind: 'order', occurred_at: created_at, total_cents: 0 };
  expect((await till.visitor.post(cashierPaths.deletions, { ...deletion, items: [] })).status).toBe(200);
  const first = await handIn(till, opening);
  // The deletion named only its entry, which the server didn't know yet. Now that the opening has
  // arrived, it can be shown under cashier 2.
  expect((await owner.get<CashierDeletions>(cashierPaths.deletions)).body.items).toMatchObject([{ cashier_id: 2 }]);
  expect(first.body).toMatchObject({
    entry_id,
    shift: { id: shift_id, opened_at: created_at, opening_cash_cents: 50_000, status: 'open' },
    cashier: { id: 2 },
  });
  expect((await till.upload(sale(700))).status).toBe(200);
  // Found by its entry id, so the answer is the same although another sale has come in between.
  expect((await handIn(till, opening)).body).toEqual(first.body);
  // 300 and 700 pesos, one sent before the opening and one after it, make 30,000 + 70,000 =
  // 100,000 cents.
  expect((await till.shift()).shift).toMatchObject({ id: shift_id, receipt_count: 2, cash_sales_cents: 100_000 });
  // Counted in pesos: 50,000 cents at the opening and 100,000 from sales are 150,000 cents, or
  // 1500 pesos, so nothing is missing.
  expect((await till.close(shift_id, 1500)).body.shift.difference_cents).toBe(0);
  // Sent once more after all, it opens nothing again.
  expect((await handIn(till, opening)).body.shift.status).toBe('closed');
  expect((await till.shift()).shift).toBeNull();
});

test('only the till itself, and only with the password and within the grant’s day, opens a shift', async () => {
  const till = await TestTill.open(shop);
  const grant = await grantOf(till);
  const genuine = await openingOf(grant);
  const { proof } = genuine;
  const atSecond = (second: number) => ({ created_at: new Date(second * 1000).toISOString() });
  // Most of these change one thing after the proof or the signature was made. The two around the
  // grant's end and beginning carry a valid proof, so that only the check of the time can refuse
  // them. The first second of a grant counts as inside, and the second of `expires_at` as outside.
  const altered: Record<string, OfflineEntrySync> = {
    'another cashier': { ...genuine, proof: { ...proof, cashier_id: 2 } },
    'another amount': { ...genuine, proof: { ...proof, opening_cash_cents: 0 } },
    'another time': { ...genuine, proof: { ...proof, ...atSecond(grant.issued_at + 1) } },
    'a longer grant': { ...genuine, grant: { ...grant, expires_at: grant.expires_at + 1 } },
    'a cashier of one’s own': { ...genuine, grant: { ...grant, cashiers: grant.cashiers.slice(1) } },
    'after the grant’s end': await openingOf(grant, atSecond(grant.expires_at)),
    'before the grant': await openingOf(grant, atSecond(grant.issued_at - 1)),
    'no proof': { ...genuine, proof: { ...proof, client_proof: 'AAAA' } },
  };
  for (const [what, opening] of Object.entries(altered)) expect((await handIn(till, opening)).status, what).toBe(400);
  // Nothing in it is altered, but the grant names the device it was issued to.
  expect((await handIn(await TestTill.open(shop), genuine)).status, 'another device').toBe(400);
  expect((await till.shift()).shift).toBeNull();
  // The untouched opening still passes, so the refusals above came from the alterations and used
  // nothing up.
  expect((await handIn(till, genuine)).status).toBe(200);
  await till.close(proof.shift_id, 0);
});

test('who had a password before tills could check it signs in online once', async () => {
  const till = await TestTill.open(shop);
  const store = new Database(join(shop.dataDir, 'stores', `${demoResource}.db`));
  // Puts the cashier back into the state of having a password hash but no verifier, directly in
  // the store's database.
  store.exec('UPDATE cashiers SET offline_verifier = NULL WHERE id = 1');
  store.close();
  // Without a verifier she can't be checked offline and is left out, while the other cashiers
  // stay.
  expect((await grantOf(till)).cashiers.map(({ id }) => id)).toEqual([2, 3, 4]);
  // The online sign-in has the password in hand and stores the missing verifier, so the next grant
  // names her.
  const { body: entry } = await till.enter();
  const grant = await grantOf(till);
  expect(grant).toMatchObject({ current_shift: { id: entry.shift.id }, current_cashier_id: 1 });
  // No `expect` is needed: this throws if cashier 1 is missing from the grant or her password
  // doesn't match.
  await openingOf(grant);
  await till.close(entry.shift.id, 0);
});

test('a sign-in whose answer was lost with the line gives way to the one that the till made by itself', async () => {
  const till = await TestTill.open(shop);
  const grant = await grantOf(till);
  const operation = randomUUID();
  const cashier = { cashier_id: 3 };
  // The result is dropped on purpose: for the till, this answer never came.
  await till.enter({ cashier, openingCash: 50_000, operation });
  const opening = await openingOf(grant, { ...cashier, operation_id: operation });
  // The first shift has no receipts, so it is deleted and the till's own shift id takes its place.
  // Were it kept, the device would already have an open shift.
  expect((await handIn(till, opening)).body.shift).toMatchObject({ id: opening.proof.shift_id, status: 'open' });

  // In this one something was sold: somebody knows it, and its drawer has to be counted.
  const { body: known } = await till.enter({ cashier, openingCash: 50_000 });
  await till.upload(receiptOf([soldLine('', 100)], undefined, known));
  // Whoever went on in it may have lost an answer as well.
  const again = randomUUID();
  await till.enter({ cashier, openingCash: 50_000, operation: again });
  // This opening names the existing shift. The entry made online under the same operation is
  // dropped for the till's own, and the shift itself stays.
  const resumed = await openingOf(grant, { ...cashier, operation_id: again, shift_id: known.shift.id });
  expect((await handIn(till, resumed)).body).toMatchObject({ entry_id: resumed.proof.entry_id, shift: known.shift });
  // With a new shift id there is nothing to go on with, and the open shift has a receipt, so it
  // isn't forgotten and the opening is refused.
  const second = await handIn(till, await openingOf(grant, cashier));
  expect(second).toMatchObject({ status: 409, body: { detail: expect.stringContaining('已有活动班次') } });

  // Only an unheard shift on the same device gives way; this one is open on the other till.
  const elsewhere = await TestTill.open(shop);
  const refused = await handIn(elsewhere, await openingOf(await grantOf(elsewhere), cashier));
  expect(refused).toMatchObject({
    status: 409,
    body: { detail: expect.stringMatching(/^这位收银员已在另一台设备开班/) },
  });
  await till.close(known.shift.id, 0);
});

test('who has left or has a new password is in no new grant; what was opened before still counts', async () => {
  const till = await TestTill.open(shop);
  const grant = await grantOf(till);
  // Made with the old password and the old grant, but not handed in until both are out of date.
  const before = await openingOf(grant, { cashier_id: 4 });
  const change = async (changes: object) => {
    // Each change raises the question of the list's version anew, so it is read right before the
    // request.
    const { version, items } = (await owner.get<CashierList>(cashierPaths.cashiers)).body;
    const { id, number, name } = items.find((cashier) => cashier.id === 4) ?? { id: 0, number: '', name: '' };
    const request = { resource_id: demoResource, expected_version: version, operation_id: randomUUID(), number, name };
    return owner.send('PUT', `${cashierPaths.cashiers}/${id}`, { ...request, note: '', disabled: false, ...changes });
  };
  expect((await change({ password: '975318' })).status).toBe(200);
  const renewed = await grantOf(till);
  // The old password fails against the renewed verifier, and the new one passes on the next line.
  await expect(openingOf(renewed, { cashier_id: 4 })).rejects.toThrow();
  await openingOf(renewed, { cashier_id: 4, password: '975318' });
  // No till could take it offline, where it couldn't be typed either.
  await change({ password: 'contraseña' });
  expect((await grantOf(till)).cashiers.map(({ id }) => id)).not.toContain(4);
  await change({ disabled: true });
  // The proof is checked against the verifier inside the signed grant, not the one in the
  // database, so neither the new passwords nor the disabling matters.
  expect((await handIn(till, before)).body.shift.status).toBe('open');
  const { items } = (await owner.get<ShiftRecords>(cashierPaths.shiftRecords)).body;
  expect(items.find(({ shift_id }) => shift_id === before.proof.shift_id)).toMatchObject({ closed_at: null });
});
