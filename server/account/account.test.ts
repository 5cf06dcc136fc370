/*
 * Checks sign-ins, devices, passwords and usernames through requests to one test shop, which is
 * started before the tests and closed after them. Each visitor carries a sign-in of its own, and
 * whether it still holds is seen by asking for the account. Accounts and their devices last from
 * test to test: LINMEI and CARLOS appear in two tests each, so a new test with their names must
 * reckon with what earlier ones left.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { corePaths } from '../../contract/core';
import { type Account, type AccountTerminals, teamPaths, usernameTaken } from '../../contract/team';
import { openAccountDatabase } from '../database/files/schema';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';

let shop: TestShop;
beforeAll(async () => {
  shop = await startTestShop({ demoProducts: 0 });
});
afterAll(() => shop.close());

/**
 * Any answer but 200 counts as signed out, so a server error would look the same here.
 */
const isIn = async (visitor: Visitor): Promise<boolean> => (await visitor.get(corePaths.me)).status === 200;
const terminals = async (visitor: Visitor): Promise<AccountTerminals> =>
  (await visitor.get<AccountTerminals>(teamPaths.terminals)).body;

test('an eleventh device signs out the one that was unused longest, and the list remembers it', async () => {
  const devices: Visitor[] = [];
  for (let number = 1; number <= 10; number += 1) devices.push(await shop.signedIn('HONGYUN', `till-${number}`));
  expect(await Promise.all(devices.map(isIn))).not.toContain(false);
  // The oldest one comes again and is the newest.
  const first = await shop.signedIn('HONGYUN', 'till-1');
  const eleventh = await shop.signedIn('HONGYUN', 'till-11');

  // After till-1 has come again, till-2 is the one unused longest. The slice holds till-2 and
  // till-3, so the only false belongs to till-2.
  expect(await Promise.all([first, eleventh, ...devices.slice(1, 3)].map(isIn))).toEqual([true, true, false, true]);
  const list = await terminals(eleventh);
  expect(list).toMatchObject({ terminal_count: 10, terminal_limit: 10, is_unlimited: false });
  // Ten devices are signed in, and the one that was pushed out is still listed, after the others.
  expect(list.terminals).toHaveLength(11);
  expect(list.terminals.at(0)).toMatchObject({ is_current: true });
  expect(list.terminals.at(-1)).toMatchObject({ is_signed_out: true, device_name: 'Equipo de HONGYUN' });

  const { body } = await eleventh.post(teamPaths.signOutOthers);
  // Ten were signed in and the asking device stays, which leaves nine.
  expect(body).toEqual({ signed_out_count: 9 });
  expect([await isIn(eleventh), await isIn(first)]).toEqual([true, false]);
});

test('whoever signs in again where she was signed in has one device, and no others to sign out', async () => {
  await shop.signedIn('LINMEI', 'phone');
  const again = await shop.signedIn('LINMEI', 'phone');
  expect(await terminals(again)).toMatchObject({ terminal_count: 1, active_session_count: 1 });
  expect((await again.post(teamPaths.signOutOthers)).body).toEqual({ signed_out_count: 0 });
});

test('a disabled device is signed out by its next page, and stays out', async () => {
  const lost = await shop.signedIn('CARLOS', 'lost-phone');
  // The flag is written straight into the shop's database file while the server runs, so the
  // server has to notice it without having been told by a request.
  const db = openAccountDatabase(`${shop.dataDir}/accounts.db`);
  db.prepare("UPDATE known_devices SET disabled = 1 WHERE device_key = 'lost-phone'").run();
  db.close();
  const identity = { device_key: 'lost-phone', device_name: 'Moto', device_info: '' };
  const refusal = { status: 403, body: { detail: expect.stringContaining('禁用') } };
  // The order counts: this request meets the disabled device with a sign-in from before, and the
  // next line shows that the sign-in is gone. A new sign-in with the same device key is then
  // refused in the same way.
  expect(await lost.post(teamPaths.currentTerminal, identity)).toMatchObject(refusal);
  expect(await isIn(lost)).toBe(false);
  expect(await lost.signIn('CARLOS', 'lost-phone')).toMatchObject(refusal);
});

test('developers are signed in at as many devices as they need', async () => {
  const devices: Visitor[] = [];
  // Eleven is one more than the limit of ten that the first test meets; under that limit shop-1
  // would be out.
  for (let number = 1; number <= 11; number += 1) devices.push(await shop.signedIn('SOPORTE', `shop-${number}`));
  expect(await Promise.all(devices.map(isIn))).not.toContain(false);
});

test('a changed password signs out the other devices and keeps this one', async () => {
  const phone = await shop.signedIn('NUEVA', 'phone');
  const till = await shop.signedIn('NUEVA', 'till');
  // Every change is sent from the phone, so the phone is the device that must stay signed in.
  const change = (current_password: string, new_password: string) =>
    phone.send('PUT', teamPaths.password, { current_password, new_password });

  // The field in the answer tells which entry was refused: first a wrong current password, then a
  // new one that is not accepted although the current one is right. Neither refusal may sign out
  // the till, as checked below.
  expect(await change('guess', 'otra-clave-2026')).toMatchObject({ status: 400, body: { field: 'current_password' } });
  expect(await change('prueba-4820', 'password1')).toMatchObject({ status: 400, body: { field: 'new_password' } });
  expect(await isIn(till)).toBe(true);

  // Two pages at once: the second one's current password is no longer the right one.
  const both = await Promise.all([change('prueba-4820', 'clave-uno-26'), change('prueba-4820', 'clave-dos-26')]);
  // Either request may win, so the statuses are sorted before they are compared. The password that
  // now holds is worked out from the first reply.
  expect(both.map(({ status }) => status).sort()).toEqual([204, 400]);
  expect([await isIn(phone), await isIn(till)]).toEqual([true, false]);
  const password = both[0]?.status === 204 ? 'clave-uno-26' : 'clave-dos-26';
  expect((await till.signIn('NUEVA', 'till', password)).status).toBe(200);

  // The same change once more, as after a lost answer
  expect((await change('prueba-4820', password)).status).toBe(204);
});

test('whoever finds an open page cannot try out passwords there', async () => {
  const page = await shop.signedIn('LINMEI');
  const guesses = Array.from({ length: 30 }, (_, number) =>
    page.send('PUT', teamPaths.password, { current_password: `guess-${number}`, new_password: 'otra-clave-2026' }),
  );
  const statuses = (await Promise.all(guesses)).map(({ status }) => status);
  // The set drops how many there were of each: some guesses are answered as wrong, others as too
  // many, and a single success would add a third status.
  expect(new Set(statuses)).toEqual(new Set([400, 429]));
  expect(await isIn(page)).toBe(true);
});

test('of two who want the same username one gets it, and keeps it for a month', async () => {
  const people = await Promise.all(['demo', 'CARLOS'].map((name) => shop.signedIn(name)));
  const take = (person: Visitor | undefined, username: string) => person?.send('PUT', teamPaths.username, { username });
  const replies = await Promise.all(people.map((person) => take(person, 'lavalle88')));
  // Either person may win, hence the sorting; the winner is found by the reply's position, which
  // matches the order of the people.
  expect(replies.map((reply) => reply?.status).sort()).toEqual([200, 409]);
  expect(replies.find((reply) => reply?.status === 409)?.body).toMatchObject({ detail: usernameTaken });

  const winner = people[replies.findIndex((reply) => reply?.status === 200)];
  // The name was sent in small letters and comes back in capitals.
  expect((await winner?.get<Account>(corePaths.account))?.body).toMatchObject({
    username: 'LAVALLE88',
    can_change_username: false,
  });
  // Asking for the name one already has succeeds even while changes are barred; only a different
  // name is refused.
  expect((await take(winner, 'lavalle88'))?.status).toBe(200);
  expect(await take(winner, 'lavalle89')).toMatchObject({ status: 400, body: { field: 'username' } });
});
