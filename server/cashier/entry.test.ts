/*
 * Tests signing in at a till, the life of a shift, the care of cashiers and the record of
 * deletions against a running test shop. The tests share one shop and one signed-in owner, and
 * each makes its own cashiers through newCashier, so shifts left open don't disturb the others.
 * They run one after another, which newCashier relies on for its numbers. The last test restarts
 * the shop and replaces `shop` but not `owner`, so tests that need the owner belong before it.
 */
import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type CashierList, type CashierSales, cashierPaths, type ShiftRecords } from '../../contract/cashier';
import { checkoutPaths } from '../../contract/checkout';
import { receiptOf, sealed, soldLine, TestTill } from '../checkout/till-under-test';
import { hashPassword } from '../core/passwords';
import { demoResource } from '../demo';
import { changeStore } from '../label-print/printing-under-test';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';

/**
 * Not a constant, because the last test puts a restarted shop here; afterAll then closes that one.
 */
let shop: TestShop;
let owner: Visitor;
beforeAll(async () => {
  shop = await startTestShop({ demoProducts: 5 });
  owner = await shop.signedIn();
});
afterAll(() => shop.close());

const listCashiers = async () => (await owner.get<CashierList>(cashierPaths.cashiers)).body;

/** A cashier of the test's own: those that it leaves at work are in nobody's way. */
async function newCashier(extra: object = {}): Promise<{ id: number; number: string; password: string }> {
  // Read anew for each cashier, since the one added before has changed the version.
  const { version, total, password_key } = await listCashiers();
  if (!password_key) throw new Error('There is no key for the password.');
  // With 4 cashiers on the list the new one gets 104, the next 105. Two calls at the same moment
  // would read the same total and version, so callers await them in turn.
  const number = String(100 + total);
  // Sent in the body and also sealed into the envelope's context, so both places need the same
  // value.
  const operation_id = randomUUID();
  const { status, body } = await owner.post<CashierList>(cashierPaths.cashiers, {
    resource_id: demoResource,
    expected_version: version,
    operation_id,
    number,
    name: `CAJERA ${number}`,
    note: '',
    password_envelope: sealed({ password: '471108' }, password_key, [demoResource, operation_id]),
    ...extra,
  });
  expect(status).toBe(200);
  // The list is ordered by id, so the cashier just added is its last item.
  return { id: body.items.at(-1)?.id ?? 0, number, password: '471108' };
}

test('a cashier opens a shift, goes on with it after a reload, and hands it over', async () => {
  const { id, number, password } = await newCashier();
  const till = await TestTill.open(shop, 'CARLOS');
  expect((await till.shift()).requires_open_shift).toBe(true);

  // Built apart from sending, because the operation_id is needed again for the repeated attempt.
  const request = await till.sealedEntry({ cashier: { cashier_id: id }, password, openingCash: 500_000 });
  const first = await till.visitor.post(checkoutPaths.entry, request);
  expect(first.body).toMatchObject({ opening_cash_cents: 500_000, cashier: { id, number }, shift: { status: 'open' } });
  // The answer was lost; each attempt seals the password anew.
  const again = { cashier: { cashier_id: id }, password, openingCash: 500_000, operation: request.operation_id };
  // Same operation and same content give the first answer again, although the envelope isn't the
  // same text. With another opening cash the same operation is a conflict.
  expect((await till.enter(again)).body).toEqual(first.body);
  const changed = await till.enter({ ...again, openingCash: 0 });
  expect(changed).toMatchObject({
    status: 409,
    body: { detail: expect.stringMatching(/^同一次收银登录内容发生变化/) },
  });

  const context = await till.context();
  expect(context).toMatchObject({
    current_shift: { opening_cash_cents: 500_000 },
    cashier_availability: { resume_id: id, blocked_reason: '' },
  });
  // A new operation this time, with the number written with zeros in front. It finds the open
  // shift instead of beginning a second one.
  const resumed = await till.enter({ cashier: { cashier_number: `00${number}` }, password, openingCash: 500_000 });
  expect(resumed.body.shift.id).toBe(context.current_shift?.id);

  const working = (entry_id: string) =>
    till.visitor.post(`${cashierPaths.workSessions}${demoResource}/activity`, { entry_id });
  // Both entries belong to one shift, but the later one has taken over, so a page that still holds
  // the first learns that it was replaced.
  expect((await working(resumed.body.entry_id)).body).toEqual({ state: 'active' });
  expect((await working(String(first.body.entry_id))).body).toEqual({ state: 'replaced' });
  // The count is given in whole units and the difference in cents: 4990 × 100 − 500,000 = −1,000.
  // Sending the same count again is accepted, while another count for the closed shift is refused.
  expect((await till.close(resumed.body.shift.id, 4990)).body.shift.difference_cents).toBe(-1000);
  expect((await till.close(resumed.body.shift.id, 4990)).status).toBe(200);
  expect((await till.close(resumed.body.shift.id, 5000)).status).toBe(409);
  expect((await working(resumed.body.entry_id)).body).toEqual({ state: 'ended' });
  expect((await till.shift()).shift).toBeNull();
});

test('owner and manager see later what was counted, and who hasn’t counted yet', async () => {
  const till = await TestTill.open(shop, 'CARLOS');
  // The array awaits its items one by one; Promise.all would give both cashiers the same number.
  const [first, second] = [await newCashier(), await newCashier()];
  const enter = async ({ id }: { id: number }) =>
    (await till.enter({ cashier: { cashier_id: id }, password: '471108', openingCash: 100_000 })).body;
  const entry = await enter(first);
  await till.upload(receiptOf([soldLine('', 50_000)], undefined, entry));
  const late = receiptOf([soldLine('', 70_000)], undefined, entry);
  // The count is 140,000 cents. At this moment 100,000 of opening cash and 50,000 of sales are
  // expected; the late receipt raises that to 220,000, hence the −80,000 below.
  await till.close(entry.shift.id, 1400);
  // One was made before the count and came late; of the other the cash wasn't in the drawer yet.
  await till.upload(late);
  // Five seconds ahead, so that this receipt is surely dated after the count. Its 90,000 stay out
  // of the shift's 120,000, which are 50,000 + 70,000.
  const after = new Date(Date.now() + 5000).toISOString();
  await till.upload({ ...receiptOf([soldLine('', 90_000)], undefined, entry), created_at: after });
  await enter(second);
  const { items } = (await owner.get<ShiftRecords>(cashierPaths.shiftRecords)).body;
  // The shift opened last comes first; shifts of other tests may follow, so only two are compared.
  expect(items.slice(0, 2)).toMatchObject([
    { cashier_id: second.id, closed_at: null, difference_cents: null },
    { cashier_id: first.id, receipt_count: 2, sales_cents: 120_000, difference_cents: -80_000 },
  ]);
  expect((await owner.get(`${cashierPaths.shiftRecords}?day=2020-01-01`)).body).toEqual({ items: [] });
  // Of the three receipts this one alone is posted, and the sales list shows just its 70,000,
  // whereas the shift record above counted 120,000.
  await till.post(late.client_receipt_id);
  const sales = (await owner.get<CashierSales>(cashierPaths.sales)).body.items;
  expect(sales.find(({ cashier_id }) => cashier_id === first.id)).toMatchObject({ sales_cents: 70_000 });
  expect((await till.visitor.get(cashierPaths.shiftRecords)).status).toBe(403);
});

test('a cashier at work is refused at a second till, and says where', async () => {
  const cashier = { cashier_id: (await newCashier()).id };
  const tills = await Promise.all([TestTill.open(shop, 'LINMEI'), TestTill.open(shop, 'LINMEI')]);
  // At the same moment, as far as a network allows.
  const answers = await Promise.all(tills.map((till) => till.enter({ cashier, password: '471108' })));
  // Either till may win the race, so the statuses are sorted and the refusal is looked up by its
  // status.
  expect(answers.map(({ status }) => status).sort()).toEqual([200, 409]);
  expect(answers.find(({ status }) => status === 409)?.body.detail).toMatch(
    /^这位收银员已在另一台设备开班（Equipo de LINMEI）/,
  );
});

test('the drawer of a till has one shift, whoever signs in', async () => {
  const [first, second] = [await newCashier(), await newCashier()];
  // One device id for two accounts, made at random so that no other test uses this drawer.
  const device = `shared-${randomUUID()}`;
  const till = await TestTill.open(shop, 'CARLOS', device);
  const { body: entry } = await till.enter({ cashier: { cashier_id: first.id }, password: '471108' });
  expect((await till.enter({ cashier: { cashier_id: second.id }, password: '471108' })).body.detail).toBe(
    '换人前，请先结束这台设备的当前班次。',
  );

  const colleague = await TestTill.open(shop, 'LINMEI', device);
  const { cashier_availability, current_shift } = await colleague.context();
  // The colleague isn't shown the other account's shift, only that something blocks the drawer.
  expect(current_shift).toBeUndefined();
  expect(cashier_availability).toMatchObject({
    resume_id: null,
    blocked_reason: expect.stringContaining('还没有交班'),
  });
  expect((await colleague.enter({ cashier: { cashier_id: second.id }, password: '471108' })).status).toBe(409);

  // Yesterday's cashier has gone home: the owner sees where, and closes it for her.
  const atWork = (await listCashiers()).items.find(({ id }) => id === first.id)?.at_work;
  expect(atWork).toMatchObject({ shift_id: entry.shift.id, device_name: 'Equipo de CARLOS' });
  // The owner closes it from a till object of her own, not from the device where the shift was
  // opened. After that the drawer is free for the second cashier.
  expect((await new TestTill(owner).close(entry.shift.id, 0)).status).toBe(200);
  expect((await colleague.enter({ cashier: { cashier_id: second.id }, password: '471108' })).status).toBe(200);
});

test('nobody signs in with a wrong password, a changed request or a stopped name', async () => {
  const { id, number } = await newCashier();
  const stopped = await newCashier({ disabled: true });
  const till = await TestTill.open(shop);
  const cashier = { cashier_id: id };
  // Within this test the name hides the imported function `sealed` and stands for a complete
  // request. It is sent unchanged only at the very end.
  const sealed = await till.sealedEntry({ cashier, password: '471108' });
  const refused = (body: object) => till.visitor.post(checkoutPaths.entry, body);

  expect((await till.enter({ cashier, password: '471208' })).body).toMatchObject({ field: 'password' });
  expect((await till.enter({ cashier: { cashier_id: stopped.id }, password: '471108' })).status).toBe(400);
  // Nobody has this number: those from newCashier start at 100 and grow by one.
  expect((await till.enter({ cashier: { cashier_number: '987654' }, password: '471108' })).status).toBe(400);
  // Whoever has caught the envelope can't use it for another cashier, amount or device.
  expect((await refused({ ...sealed, opening_cash_cents: 1 })).status).toBe(409);
  // It names the same cashier, by number instead of id, and is refused all the same: the request
  // has to match what was sealed, not just mean the same.
  expect((await refused({ ...sealed, cashier_id: undefined, cashier_number: number })).status).toBe(409);
  expect((await (await TestTill.open(shop)).visitor.post(checkoutPaths.entry, sealed)).status).toBe(409);
  expect((await till.context()).cashier_availability.resume_id).toBeNull();
  // The untouched request still works, so the refusals above came from the changes and didn't use
  // up the operation.
  expect((await refused(sealed)).status).toBe(200);
});

test('a password is guessed a few times, from however many devices, and its owner still gets in', async () => {
  const cashier = { cashier_id: (await newCashier()).id };
  const tills = await Promise.all(Array.from({ length: 5 }, () => TestTill.open(shop, 'CARLOS')));
  // Thirty guesses from 1000 to 1029, six on each of the five tills, and none of them right. How
  // many get through before the limit isn't fixed here, only that some are refused with 429.
  const guesses = await Promise.all(
    Array.from({ length: 30 }, (_, guess) =>
      (tills[guess % 5] as TestTill).enter({ cashier, password: String(1000 + guess) }),
    ),
  );
  expect(guesses.filter(({ status }) => status === 429).length).toBeGreaterThan(0);
  // A sixth device of the same account is refused even with the right password, while another
  // account gets in at once. So the limit follows the account and not the device.
  expect((await (await TestTill.open(shop, 'CARLOS')).enter({ cashier, password: '471108' })).status).toBe(429);
  expect((await (await TestTill.open(shop, 'LINMEI')).enter({ cashier, password: '471108' })).status).toBe(200);
});

test('a short password of earlier days still opens the till, and its owner reads that it should be renewed', async () => {
  const { id, number } = await newCashier();
  // Written straight into the database, because the route refuses short passwords, as the five
  // digits further down show.
  changeStore(
    shop,
    `UPDATE cashiers SET offline_verifier = NULL, password_hash = '${await hashPassword('4711')}' WHERE id = ${id}`,
  );
  // Read before the sign-in and used after it: the short-password flag isn't part of the version,
  // so the list doesn't count as old.
  const { version } = await listCashiers();
  const isShort = async () => (await listCashiers()).items.find((cashier) => cashier.id === id)?.has_short_password;
  // Still false, as the stored hash doesn't tell the length. The flag is set once the password has
  // been typed at a till.
  expect(await isShort()).toBe(false);
  expect((await (await TestTill.open(shop)).enter({ cashier: { cashier_id: id }, password: '4711' })).status).toBe(200);
  expect(await isShort()).toBe(true);

  const renew = (password: string) =>
    owner.send('PUT', `${cashierPaths.cashiers}/${id}`, {
      ...{ resource_id: demoResource, expected_version: version, operation_id: randomUUID(), number, name: 'ANA' },
      ...{ note: '', disabled: false, password },
    });
  expect((await renew('47110')).body).toMatchObject({ field: 'password' });
  // The version still holds, since the refused attempt before it changed nothing.
  expect((await renew('471108')).status).toBe(200);
  expect(await isShort()).toBe(false);
});

test('owner and manager look after the cashiers; a new password holds at once', async () => {
  const { id, number } = await newCashier();
  const { version } = await listCashiers();
  const change = {
    resource_id: demoResource,
    expected_version: version,
    operation_id: randomUUID(),
    number,
    name: 'NUEVA CAJERA',
    note: '',
    disabled: false,
    password: '852041',
  };
  const path = `${cashierPaths.cashiers}/${id}`;
  const employee = await shop.signedIn('CARLOS');
  expect((await employee.send('PUT', path, change)).status).toBe(403);
  expect((await employee.get(cashierPaths.cashiers)).status).toBe(403);
  // Another cashier already has this number, so the refusal names the number field.
  expect((await owner.send('PUT', path, { ...change, number: '001' })).body).toMatchObject({ field: 'number' });
  // The operation_id was already sent in the two refused attempts above and is still good: a
  // refusal doesn't use it up.
  const reply = await owner.send('PUT', path, change);
  expect(reply.status).toBe(200);
  // Neither the new password nor its hash may appear anywhere in the reply, so the whole body is
  // searched as text.
  expect(JSON.stringify(reply.body)).not.toMatch(/scrypt|852041/);
  // A new operation with the version from before the rename, so it is refused as coming from an
  // old list.
  expect((await owner.send('PUT', path, { ...change, operation_id: randomUUID() })).status).toBe(409);

  const till = await TestTill.open(shop);
  expect((await till.enter({ cashier: { cashier_id: id }, password: '471108' })).status).toBe(400);
  expect((await till.enter({ cashier: { cashier_id: id }, password: '852041' })).body.cashier.name).toBe(
    'NUEVA CAJERA',
  );
  const { version: later } = await listCashiers();
  const stop = { ...change, expected_version: later, operation_id: randomUUID(), disabled: true, password: '' };
  // The sign-in just above opened a shift, and a cashier with an open shift can't be stopped.
  expect((await owner.send('PUT', path, stop)).body).toMatchObject({ code: 'CASHIER_AT_WORK' });

  // Handed over and stopped: the till that she worked at opens no further shift in her name.
  await till.close(String((await till.shift()).shift?.id), 0);
  // The same request succeeds after the handover. Closing a shift doesn't change the list's
  // version, so it needn't be read again.
  expect((await owner.send('PUT', path, stop)).status).toBe(200);
  const next = await till.visitor.post(checkoutPaths.shifts, { register_code: '98', opening_cash: 0 });
  expect(next.body).toMatchObject({ code: 'CASHIER_REQUIRED' });
});

test('what was taken out of an order is kept once, for owner and manager to see', async () => {
  const till = await TestTill.open(shop, 'CARLOS');
  const { id } = await newCashier();
  const { body: entry } = await till.enter({ cashier: { cashier_id: id }, password: '471108' });
  const event = {
    operation_id: randomUUID(),
    entry_id: entry.entry_id,
    receipt_number: 'TD-20260305-101112-abcdef12',
    kind: 'item',
    occurred_at: new Date().toISOString(),
    total_cents: 319_000,
    items: [
      { product_code: '7791234567898', name: 'ACEITE', quantity: '1', unit_price_cents: 319_000, total_cents: 319_000 },
    ],
  };
  const path = `${cashierPaths.deletions}?resource_id=${demoResource}`;
  // The second attempt stands for a till that never got its answer: it must read the same reply,
  // and the list below must still hold one item.
  for (const _attempt of [1, 2])
    expect((await till.visitor.post(path, event)).body).toEqual({
      accepted: true,
      resource_id: demoResource,
      operation_id: event.operation_id,
    });
  // Exact equality works because occurred_at was made by toISOString, the form in which the server
  // writes it back. The cashier wasn't in the event; the server found her through entry_id.
  expect((await owner.get(path)).body).toEqual({
    items: [{ ...event, device_name: 'Equipo de CARLOS', cashier_id: entry.cashier.id }],
  });
  expect((await till.visitor.get(path)).status).toBe(403);
});

test('whom the owner has added keeps her password when the demonstration starts again', async () => {
  const { id, password } = await newCashier();
  await shop.stop();
  // The same data directory with the demonstration set up again: the cashier must still be there
  // with the password she was given.
  shop = await startTestShop({ dataDir: shop.dataDir, demoProducts: 5 });
  const till = await TestTill.open(shop);
  expect((await till.enter({ cashier: { cashier_id: id }, password })).status).toBe(200);
});
