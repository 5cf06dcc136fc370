/*
 * Runs the staff page's routes against one real test shop, with phones that sign in as different
 * demo accounts. The shop, its database and the owner's session are shared by the whole file, so
 * changes to people and sessions last into later tests. The owner's visitor changes rights and
 * hands out codes, while direct SQL moves times and hours that a test can't wait for.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { type InquiryRow, inquiryPaths } from '../../contract/inquiry';
import { labelPrintPath } from '../../contract/label-print';
import {
  type FeaturePermission,
  type OneTimeCode,
  peoplePaths,
  profileActions,
  type TeamPeopleList,
} from '../../contract/people';
import { salesPaths } from '../../contract/sales';
import { noModuleAccess, type StaffProduct, type StaffTeamList, staffPaths } from '../../contract/staff-page';
import { teamPaths } from '../../contract/team';
import { ratePaths } from '../../contract/tools';
import type { Id } from '../../contract/values';
import { demoResource } from '../demo';
import { demoPassword, startTestShop, type TestShop, type Visitor } from '../shop-under-test';
import { testPaths } from '../test-controls';
import { StaffPhone, signedInPhone } from './phone-under-test';

const [stocker, verdulero, butcher, buyer, manager, till] = [
  ...['2001000001', '5001000001', '6001000001', '8001000001', '9001000001', '1001000001'],
] as const;

let shop: TestShop;
let owner: Visitor;
let product: InquiryRow;
const ids = new Map<string, Id>();
beforeAll(async () => {
  // The switch is set before the shop starts and removed in afterAll, so it doesn't stay behind in
  // the process.
  process.env.TEST_CONTROLS = '1';
  shop = await startTestShop();
  owner = await shop.signedIn();
  const { body } = await owner.get<TeamPeopleList>(`${peoplePaths.profiles}?store_id=store-${demoResource}`);
  // The owner's routes name people by id and the tests by login account, so this map has to be
  // filled before asOwner or codeFor is used.
  for (const { login_account, id } of body.items) ids.set(login_account, id);
  const [newest] = (await owner.get<InquiryRow[]>(`${inquiryPaths.recent}?limit=1`)).body;
  // Most lookups below use this product. If the shop had none, product would stay unset and the
  // first press would throw.
  if (newest) product = newest;
});
afterAll(async () => {
  delete process.env.TEST_CONTROLS;
  await shop.close();
});

const asOwner = <Body = object>(account: string, action: string, body: object) =>
  owner.post<Body>(`${peoplePaths.profiles}/${ids.get(account)}${action}`, body);
const open = (account: string, permissions: FeaturePermission[]) =>
  asOwner(account, profileActions.permissions, { permissions });
/**
 * The request id is made of account and action, so two different codes never share one.
 */
const codeFor = async (account: string, action: string) =>
  (await asOwner<OneTimeCode>(account, action, { request_id: `code-${account}-${action}` })).body.code;
/**
 * Opens a second connection to the file the running shop uses and closes it at once; the server
 * sees the change with its next query.
 */
const inDatabase = (sql: string): void => {
  const accounts = new BetterSqlite3(join(shop.dataDir, 'accounts.db'));
  accounts.exec(sql);
  accounts.close();
};
/**
 * The shortest request that needs both a live session and the products part, so its status tells
 * which of the two is missing: 401 for the session, 403 for the right.
 */
const press = (phone: StaffPhone) => phone.ask(staffPaths.lookup, { barcode: product.barcode });

test('the butcher finds prices without costs, and may print their labels', async () => {
  const phone = await signedInPhone(shop, butcher);
  const found = await phone.ask<StaffProduct>(staffPaths.lookup, { barcode: product.barcode });
  const { barcode, name, retail_price } = product;
  expect(found.body).toMatchObject({ barcode, name, retail_price });
  // Searching the whole answer as text also catches a forbidden word in a nested field or a key
  // that nobody thought to list.
  expect(JSON.stringify(found.body)).not.toMatch(/cost|profit|carton|supplier/);
  expect((await phone.ask(staffPaths.search, { query: name })).body).toEqual({
    items: expect.arrayContaining([{ barcode, name, retail_price }]),
  });
  const days = { start_at: '2020-01-01T00:00:00-03:00', end_exclusive: '2030-01-01T00:00:00-03:00' };
  const products = { operation: 'products', payload: { ...days, query: name, limit: 5 }, resource_id: demoResource };
  const page = await phone.ask<{ items: InquiryRow[] }>(staffPaths.labels, products);
  // The label pages keep the cost column but empty it, so null is expected here and not a missing
  // key.
  expect(page.body.items).toContainEqual(expect.objectContaining({ barcode, cost_price: null }));
});

test('a picture of the camera is read where the phone can’t do it', async () => {
  const phone = await signedInPhone(shop, butcher);
  const image = readFileSync(new URL('../inquiry/shelf-under-test.jpg', import.meta.url)).toString('base64');
  expect((await phone.ask(staffPaths.decodeFrame, { action: 'product', image })).body).toEqual({
    found: true,
    barcode: expect.stringMatching(/^\d{13}$/),
  });
});

/**
 * The body that staffPaths.app takes. The route looks at method and path only; query and body are
 * there because the page sends them.
 */
const read = (path: string, method = 'GET') => ({ method, path, query: {}, body: null });

describe('with the butcher’s session nobody', () => {
  // The third case shows that paths are compared as plain text: one that starts with an open
  // address and climbs out of it equals no module's path. The last uses a name that every
  // JavaScript object inherits, which a careless lookup in a table of operations would accept.
  test.each<[string, string, object, number]>([
    ['reads a module that isn’t open', staffPaths.app, read(salesPaths.documents), 403],
    ['reads what no module shows', staffPaths.app, read(teamPaths.terminals), 403],
    ['reads one way and another', staffPaths.app, read(`${ratePaths.dolarHoy}/../../api/account`), 403],
    ['writes through a module', staffPaths.app, read(ratePaths.dolarHoy, 'POST'), 403],
    ['sees the team', staffPaths.teamList, {}, 403],
    ['prints in another shop', staffPaths.labels, { operation: 'scope', payload: {}, resource_id: 'other' }, 403],
    ['prints otherwise than the pages do', staffPaths.labels, { operation: 'toString', payload: {} }, 400],
  ])('%s', async (_title, path, body, status) => {
    const phone = await signedInPhone(shop, butcher);
    expect((await phone.ask(path, body)).status).toBe(status);
  });

  test.each([inquiryPaths.recent, `${labelPrintPath}scope`, teamPaths.terminals, `${peoplePaths.profiles}?store_id=x`])(
    'reads the owner’s %s',
    async (path) => {
      const { token } = await signedInPhone(shop, butcher);
      // Three headers at two addresses make six attempts for each path. Whether the guard answers
      // 401 or 403 doesn't matter, as long as none gets through.
      const attempts = [shop.url, shop.hostUrl].flatMap((url) =>
        ['authorization', 'x-staff-ticket', 'x-lumatra-database-access'].map((name) =>
          shop
            .stranger()
            .at(url)
            .get(path, { [name]: name === 'authorization' ? `Bearer ${token}` : token }),
        ),
      );
      for (const { status } of await Promise.all(attempts)) expect([401, 403]).toContain(status);
    },
  );
});

test('a module is read where it is open, and nothing else of the shop with it', async () => {
  const phone = await signedInPhone(shop, buyer);
  expect((await phone.ask(staffPaths.app, read(salesPaths.documents))).body).toMatchObject({
    items: expect.any(Array),
  });
  // The details belong to the same subject, but they aren't the one address of the module, so
  // readModule refuses them even to somebody who has it open.
  expect((await phone.ask(staffPaths.app, read(salesPaths.details))).status).toBe(403);
});

test('a code opens one device, once, and a new one moves the person to her next phone', async () => {
  const [first, second] = [new StaffPhone(shop.hostUrl, verdulero, 'a'), new StaffPhone(shop.hostUrl, verdulero, 'b')];
  const code = await codeFor(verdulero, profileActions.activationCode);
  const password = 'lechuga-fresca';
  // The first try has a wrong code, the other two the real code with a password that is refused.
  // Those leave the code unused, since it still works right after.
  const tries = [
    { code: 'ABCD1234', password },
    { code, password: '12345678' },
    { code, password: `x${verdulero}` },
  ];
  for (const fields of tries) expect((await first.enter(staffPaths.activate, fields)).status).toBe(400);

  const fields = { code: code.toLowerCase(), password };
  // The code is accepted in small letters too. Sending the same again from the same device
  // succeeds, so a phone that missed the answer isn't locked out.
  expect((await first.enter(staffPaths.activate, fields)).status).toBe(200);
  // The answer was lost.
  expect((await first.enter(staffPaths.activate, fields)).status).toBe(200);
  expect((await first.logIn(password)).status).toBe(200);
  // The used code is worth nothing on another device, and even the right password gets 409 there,
  // because the account is tied to the first phone.
  expect((await second.enter(staffPaths.activate, fields)).status).toBe(400);
  expect((await second.enter(staffPaths.signIn, { password })).status).toBe(409);

  const reset = await codeFor(verdulero, profileActions.resetCode);
  // Handing out the reset code is enough to end the session on the first phone, before the second
  // has done anything.
  expect((await press(first)).status).toBe(401);
  expect((await second.enter(staffPaths.reset, { code: reset, password: 'zapallo-verde' })).status).toBe(200);
  expect((await second.logIn('zapallo-verde')).status).toBe(200);
  // The old password went with the reset, so the first phone gets 400 here and not the 409 of a
  // device conflict.
  expect((await first.enter(staffPaths.signIn, { password })).status).toBe(400);
});

test('what was sealed opens one request, as it was sent', async () => {
  const phone = new StaffPhone(shop.hostUrl, butcher);
  const seal = () => phone.sealed(staffPaths.signIn, { password: demoPassword });
  const request = await seal();
  expect(JSON.stringify(request)).not.toContain(demoPassword);
  const enter = async (body: object, path: string = staffPaths.signIn) => (await phone.ask(path, body, '')).status;
  // These run one after the other on purpose: the first use deletes the ticket, so the second
  // finds none and gets 409.
  expect([await enter(request), await enter(request)]).toEqual([200, 409]);
  // A fresh ticket, so the refusal comes from the seal: the device key is one of the open fields
  // it was made for, and it has changed.
  expect(await enter({ ...(await seal()), device_key: 'of somebody who listens' })).toBe(409);
  // Here the open fields are untouched, but the envelope was sealed for the sign-in path and is
  // sent to another.
  expect(await enter(await seal(), staffPaths.reset)).toBe(409);
});

test('guessing a code is stopped, and the others in the shop go on', async () => {
  const thief = new StaffPhone(shop.url, buyer, 'thief');
  const guesses = await Promise.all(
    Array.from({ length: 12 }, (_, guess) =>
      thief.enter(staffPaths.reset, { code: `ABCD${1000 + guess}`, password: 'adivinanza' }),
    ),
  );
  // Of twelve guesses eight are judged and four are turned away unread. They run at the same time,
  // so the statuses are sorted before comparing.
  expect(guesses.map(({ status }) => status).sort()).toEqual([...Array(8).fill(400), ...Array(4).fill(429)]);
  expect((await signedInPhone(shop, stocker)).token).not.toBe('');
  // Even the account whose code was being guessed can still sign in from the store.
  expect((await signedInPhone(shop, buyer)).token).not.toBe('');
});

test.each([
  [staffPaths.signIn, { password: 'no-es-esta' }],
  [staffPaths.reset, { password: 'no-es-esta', code: 'ABCD1234' }],
])('%s doesn’t tell whether there is such an account', async (path, fields) => {
  // Both phones send the same device key and fields, so the account is the only difference. Status
  // and body must match, or the answer would give away which numbers exist.
  const answers = [butcher, '4999999999'].map((account) => new StaffPhone(shop.url, account, 'x').enter(path, fields));
  const [known, unknown] = await Promise.all(answers);
  expect([unknown?.status, unknown?.body]).toEqual([known?.status, known?.body]);
});

// The number is what the device token gets afterwards. A locked phone still knows who works there
// and can ask for the login context; after switch or logout it has to enter anew, which the last
// step shows is possible.
test.each([
  ['lock', 200],
  ['switch', 401],
  ['logout', 401],
])('after “%s” the session is over, and the device asked for who works there answers %i', async (ending, status) => {
  const phone = await signedInPhone(shop, stocker);
  expect((await phone.ask(staffPaths.session + ending)).status).toBe(200);
  expect((await press(phone)).status).toBe(401);
  expect((await phone.ask(staffPaths.loginContext, {}, phone.deviceToken)).status).toBe(status);
  expect((await phone.enter(staffPaths.signIn, { password: demoPassword })).status).toBe(200);
});

test('whoever is dismissed is told so at the next press, and has to sign in when she comes back', async () => {
  const phone = await signedInPhone(shop, stocker);
  await asOwner(stocker, profileActions.status, { status: 'disabled' });
  // The reason comes with 403 and not a bare 401, because workerOf looks at the person's status
  // before it looks at whether the session has run out.
  expect(await press(phone)).toMatchObject({ status: 403, body: { detail: '您的账号已停用，请联系店主。' } });
  expect((await phone.enter(staffPaths.signIn, { password: demoPassword })).status).toBe(403);
  await asOwner(stocker, profileActions.status, { status: 'active' });
  // Being active again doesn't revive the old session.
  expect((await press(phone)).status).toBe(401);
  expect((await (await signedInPhone(shop, stocker)).ask(staffPaths.resume)).status).toBe(200);
});

test('rights count from the next press on, apart for the store’s network and all others', async () => {
  const phone = await signedInPhone(shop, buyer);
  const outside = new StaffPhone(shop.url, buyer);
  // The same session asked from the other address, so only the place differs between the two
  // phones.
  outside.token = phone.token;
  await open(buyer, ['product_lan_view', 'exchange_rate']);
  const { body } = await phone.ask(staffPaths.resume);
  expect(body).toMatchObject({ module_visibility: { products: true, exchange_rate: true }, workbench_enabled: true });
  expect((await press(phone)).status).toBe(200);
  expect((await phone.ask(staffPaths.labels, { operation: 'scope', payload: {} })).body).toMatchObject({
    detail: noModuleAccess,
  });
  expect((await outside.ask(staffPaths.resume)).body).toMatchObject({ module_visibility: { exchange_rate: true } });
  // She holds the right for the store's network but not the one for the internet, so the refusal
  // tells her where the products are open.
  expect(await press(outside)).toMatchObject({ status: 403, body: { detail: expect.stringContaining('Wi-Fi') } });
});

test('a session ends after thirty days without use', async () => {
  const phone = await signedInPhone(shop, butcher);
  // The clock stays as it is and the sessions are made older instead. Both times move together, as
  // if nobody had pressed anything for that long.
  const laterBy = (days: number) =>
    inDatabase(`UPDATE staff_sessions SET last_used_at = last_used_at - ${days * 86_400_000},
      expires_at = expires_at - ${days * 86_400_000}`);
  // After 29 days one day is left, and the press that succeeds renews the full thirty. That is why
  // a second 29 passes, though 58 days have gone by, while 31 without a press is one day too many.
  for (const [days, status] of [
    [29, 200],
    [29, 200],
    [31, 401],
  ] as const) {
    laterBy(days);
    expect((await press(phone)).status).toBe(status);
  }
});

test('the computer of another store sends her to the product’s server', async () => {
  const phone = await signedInPhone(shop, butcher);
  await owner.post(testPaths.host, { lan: 'other-shop' });
  // The store is compared before the person's status or session, so a valid token gets 421 too.
  // The next line puts the network back for the tests that follow.
  expect((await press(phone)).status).toBe(421);
  await owner.post(testPaths.host, { lan: 'ready' });
});

test('a till can’t be used outside its hours', async () => {
  const device = await signedInPhone(shop, till);
  expect((await device.ask(staffPaths.resume)).body).toMatchObject({ module_visibility: { cashier: true } });
  // With no weekdays left the till is closed at any hour, so the result doesn't depend on when the
  // test runs. The hours aren't put back.
  inDatabase(`UPDATE people SET policy = json_set(policy, '$.weekdays', json('[]')) WHERE login_account = '${till}'`);
  expect(await device.ask(staffPaths.resume)).toMatchObject({ status: 403, body: { code: 'OUTSIDE_HOURS' } });
});

test('a manager looks after the team from his phone, by the owner’s rules', async () => {
  const phone = await signedInPhone(shop, manager);
  const person = { display_name: 'Ana', job_key: 'stocker', fields: {}, feature_permissions: [], request_id: 'new' };
  // The second press repeats the request id, as a phone does after a lost answer. Both succeed,
  // and the list below still holds one Ana.
  for (let press = 0; press < 2; press += 1) expect((await phone.ask(staffPaths.teamCreate, person)).status).toBe(200);
  const { items } = (await phone.ask<StaffTeamList>(staffPaths.teamList, { search: 'ana' })).body;
  expect(items.map(({ display_name }) => display_name)).toEqual(['Ana']);

  const ofButcher = { operator_id: ids.get(butcher), request_id: 'lost phone' };
  expect((await phone.ask(staffPaths.teamResetCode, ofButcher)).body).toEqual({
    code: expect.stringMatching(/^[A-Z]{4}\d{4}$/),
  });
  // A manager may not disable himself, even though he may change others.
  const himself = { operator_id: ids.get(manager), status: 'disabled' };
  expect((await phone.ask(staffPaths.teamStatus, himself)).status).toBe(403);
});
