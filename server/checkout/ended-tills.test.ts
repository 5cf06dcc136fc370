/*
 * Tests what a till may still send after its right to sell has ended: sales dated up to the end
 * are entered, later ones are refused. All tests use one shop and one account, whose role they
 * take away and give back, so the setup before each test pairs a new device and enters it as an
 * employee. The helper `send` plays such a till, uploading a receipt and then posting it.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { cashierPaths } from '../../contract/cashier';
import { checkoutPaths, saleClock } from '../../contract/checkout';
import { headers } from '../../contract/core';
import { type DatabaseAccessData, databasePaths, type ShopRole } from '../../contract/database';
import { pair, readOnly } from '../database/pairing-under-test';
import { demoResource } from '../demo';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';
import { receiptOf, soldLine, TestTill } from './till-under-test';

let shop: TestShop;
let owner: Visitor;
let till: TestTill;
/**
 * Numbers the devices and cashiers, so that no test continues on the till of the one before.
 */
let tills = 0;

beforeAll(async () => {
  shop = await startTestShop({ demoProducts: 10 });
  owner = await shop.signedIn();
});
afterAll(() => shop.close());

beforeEach(async () => {
  tills += 1;
  till = await TestTill.open(shop, 'NUEVA', `caja ${tills}`);
  await pair(owner, till.visitor, 'NUEVA', { ...readOnly, remote_read: false, staff_role: 'employee' });
  await till.enter({ cashier: { cashier_id: tills } });
});

/**
 * "external" takes the right to sell away and "employee" gives it back. The status is checked
 * here, as otherwise a change that failed would surface only later, as a puzzling answer to a
 * sale.
 */
async function give(staff_role: ShopRole): Promise<void> {
  const { body } = await owner.get<DatabaseAccessData>(databasePaths.access);
  const grant = body.grants.find(({ username }) => username === 'NUEVA');
  const rights = { approve: true, edit_permissions_only: true, ...readOnly, staff_role };
  expect((await owner.send('PUT', `${databasePaths.grants}/${grant?.id}`, rights)).status).toBe(200);
}

const hour = 3_600_000;
/**
 * Only the date differs between these receipts, because the date is what decides.
 */
const soldAt = (time: number) => ({
  ...receiptOf([soldLine('', 100_000)]),
  created_at: new Date(time).toISOString(),
});

/** As a page sends it that has no access to the database any more. */
async function send(receipt: ReturnType<typeof soldAt>, { by = till.visitor, clock = 0 } = {}) {
  const named = { [headers.databaseResource]: demoResource };
  // `clock` is how far the till's clock is ahead, in milliseconds. The header says what that clock
  // shows at sending, from which the server can tell its error.
  const sent = { ...named, [saleClock]: new Date(Date.now() + clock).toISOString() };
  // The result is either the code of a refused upload or the posting status, so one comparison
  // covers both steps.
  const { status, body } = await by.post(checkoutPaths.receipts, receipt, sent);
  if (status !== 200) return body.code;
  const posted = await by.post(`${checkoutPaths.receipts}/${receipt.client_receipt_id}/post`, undefined, named);
  return posted.body.posting_status;
}

// The right can end in two ways, with the account's role or with the device, and both must leave
// the same door open.
test.each<[string, () => Promise<unknown>]>([
  ['role', () => give('external')],
  ['device', () => till.visitor.send('DELETE', databasePaths.resources + demoResource)],
])('what was sold before the %s was taken is entered whenever it comes, and nothing else is open', async (_, end) => {
  // Dated before the end but sent after it, and sent twice: a till that missed the first answer
  // may repeat the upload and gets the same result.
  const before = soldAt(Date.now());
  await end();
  expect(await send(before)).toBe('posted');
  expect(await send(before)).toBe('posted');
  expect(await send(soldAt(Date.now()))).toBe('SOLD_WITHOUT_RIGHT');

  const others = [checkoutPaths.catalog, checkoutPaths.receipts, checkoutPaths.register, cashierPaths.openingCash];
  const named = { [headers.databaseResource]: demoResource };
  const answers = others.map(async (path) => (await till.visitor.get(path, named)).status);
  expect(await Promise.all(answers)).toEqual(others.map(() => 403));
  expect((await till.enter().catch(() => ({ status: 403 }))).status).toBe(403);
  // The right was hers, at this device.
  for (const stranger of [await shop.signedIn('NUEVA', 'another'), await shop.signedIn('HONGYUN', `caja ${tills}`)])
    expect(await send(soldAt(Date.now() - hour), { by: stranger })).toBe('PERMISSION_REQUIRED');
});

test('a clock that goes wrong neither loses a sale nor lets one in', async () => {
  // A minute to either side of the end. With a clock two hours fast, the end is moved two hours as
  // well, so a sale from a minute before still fits. With one two hours slow, the sale's date lies
  // before the real end, yet after the moved one, and it's refused.
  const [before, after] = [Date.now() - 60_000, Date.now() + 60_000];
  await give('external');
  expect(await send(soldAt(before + 2 * hour), { clock: 2 * hour })).toBe('posted');
  expect(await send(soldAt(after - 2 * hour), { clock: -2 * hour })).toBe('SOLD_WITHOUT_RIGHT');
});

test('a right that was given again takes everything, and its next end counts from then on', async () => {
  await give('external');
  // Dated a minute ahead, to lie after the first end for certain.
  const between = soldAt(Date.now() + 60_000);
  expect(await send(between)).toBe('SOLD_WITHOUT_RIGHT');
  await give('employee');
  // Lies after the first end and before the second. It's taken at the last step only because the
  // latest end counts.
  const again = soldAt(Date.now());
  expect(await send(between)).toBe('posted');
  await give('external');
  expect(await send(again)).toBe('posted');
});
