/*
 * Sends requests to a running test shop and checks what an owner, a manager, an employee and the
 * owner of another shop are answered. All tests share one shop, its four signed-in visitors and a
 * list of people read once at the start. Changes stay in the shop from one test to the next, so
 * the order of the tests matters. The last one hands the shop to a new owner and has to remain
 * last.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { headers } from '../../contract/core';
import { databasePaths } from '../../contract/database';
import {
  type PersonProfileRecord,
  peoplePaths,
  profileActions,
  type StaffWorkspaceReply,
  type TeamPeopleList,
  type TeamPersonRecord,
} from '../../contract/people';
import { storeHostPaths } from '../../contract/store-host';
import { teamPaths } from '../../contract/team';
import { fingerprint } from '../core/passwords';
import { demoResource } from '../demo';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';

let shop: TestShop;
let visitors: Record<'owner' | 'manager' | 'employee' | 'stranger', Visitor>;
let storeId: string;
/**
 * Read once and not refreshed: somebody dismissed by a test still has the old status here.
 */
let people: TeamPersonRecord[];
beforeAll(async () => {
  shop = await startTestShop({ demoProducts: 5 });
  const names = ['demo', 'LINMEI', 'CARLOS', 'HONGYUN'];
  // Promise.all keeps the order of the names, which is what gives each visitor the right role.
  const [owner, manager, employee, stranger] = await Promise.all(names.map((name) => shop.signedIn(name)));
  if (!owner || !manager || !employee || !stranger) throw new Error('Somebody is missing.');
  visitors = { owner, manager, employee, stranger };
  const { body } = await owner.get<StaffWorkspaceReply>(peoplePaths.workspaces + demoResource);
  storeId = body.store_id;
  people = body.initial_people?.data.items ?? [];
});
afterAll(() => shop.close());

/**
 * Takes the first person who had this job and was active at the start. If there is none, the
 * address ends in "undefined" and the route finds nobody, so the test fails on its status.
 */
function addressOf(job: string): string {
  const person = people.find(({ job_key, status }) => job_key === job && status === 'active');
  return `${peoplePaths.profiles}/${person?.id}`;
}

const newCode = { request_id: 'a' };
const person = { display_name: 'Ana', device_name: 'A', fields: {} };

/** What the owner, a manager, an employee and the owner of another shop are answered. */
test.each<[string, string, object | undefined, [number, number, number, number]]>([
  ['see the people', '', undefined, [200, 200, 403, 403]],
  ['see one of them', 'carnicero', undefined, [200, 200, 403, 403]],
  ['let a butcher in', `carnicero${profileActions.resetCode}`, newCode, [200, 200, 403, 403]],
  ['let a manager in', `manager${profileActions.resetCode}`, newCode, [200, 403, 403, 403]],
  ['dismiss a manager', `manager${profileActions.status}`, { status: 'disabled' }, [204, 403, 403, 403]],
  ['open the team', `custom${profileActions.permissions}`, { permissions: ['team'] }, [204, 400, 403, 403]],
  [
    'take identity numbers along',
    `carnicero${profileActions.export}`,
    { fields: ['identity_document'] },
    [200, 400, 403, 403],
  ],
  ['take contacts along', `carnicero${profileActions.export}`, { fields: ['contact'] }, [200, 200, 403, 403]],
  ['make a manager', 'POST', { ...person, job_key: 'manager', feature_permissions: [] }, [200, 400, 403, 403]],
  ['make a butcher', 'POST', { ...person, job_key: 'carnicero', feature_permissions: [] }, [200, 200, 403, 403]],
])('who may %s', async (_title, target, body, expected) => {
  // A target is a job followed by the path of an action; the job becomes a person's address and
  // the rest is put back behind it. An empty target asks for the list, and POST creates a person.
  const [job = '', ...action] = target.split('/');
  // The lowest first: what the owner does changes what the others could have done.
  const answers: number[] = [];
  // One after the other, not at once, since the answers depend on this order. The manager, for
  // instance, has to try dismissing a manager before the owner does it.
  for (const who of [visitors.stranger, visitors.employee, visitors.manager, visitors.owner]) {
    const ask = (): Promise<{ status: number }> => {
      if (!target) return who.get(peoplePaths.stores + storeId);
      // Each visitor sends a request_id of their own, so the creations are separate requests and
      // not repeats of one.
      if (target === 'POST')
        return who.post(peoplePaths.profiles, { ...body, store_id: storeId, request_id: randomUUID() });
      const address = [addressOf(job), ...action].join('/');
      // A row without a body is a question and is sent as GET.
      return body ? who.post(address, body) : who.get(address);
    };
    // Adding at the front turns the order round: asked from stranger to owner, the answers read
    // owner, manager, employee, stranger, like the columns of the table.
    answers.unshift((await ask()).status);
  }
  expect(answers).toEqual(expected);
});

test('what somebody else has changed meanwhile is not written over', async () => {
  const address = addressOf('stocker');
  const { owner, manager } = visitors;
  const { body: seen } = await owner.get<PersonProfileRecord>(address);
  // Every save sends the revision from the first read, whatever has been saved since. Only the
  // contact differs between them.
  const save = (who: Visitor, contact: string) => {
    const { display_name, device_name, revision: expected_revision } = seen;
    const change = { display_name, device_name, expected_revision, fields: { contact } };
    return who.post<PersonProfileRecord>(address + profileActions.save, change);
  };
  // Rights have a form of their own, beside this one.
  await owner.post(address + profileActions.permissions, { permissions: seen.permissions.slice(1) });
  // The second is the first one again, whose answer was lost.
  const answers = [await save(owner, '11 5555'), await save(owner, '11 5555'), await save(manager, '11 4444')];
  // The change of permissions before the saves doesn't outdate the revision, or the first save
  // would get 409. The repeat passes because its content is already stored. The manager's save has
  // other content and the same old revision, so it is refused.
  expect(answers.map(({ status }) => status)).toEqual([200, 200, 409]);
  const { body: now } = await manager.get<PersonProfileRecord>(address);
  // Only contact was sent, so the other fields must still be as they were first seen.
  expect(now.fields).toEqual({ ...seen.fields, contact: '11 5555' });
});

test('of two who link a card reader the second is told', async () => {
  // Only a till from the older program has a payment_terminal that isn't null, so this finds one
  // that can take a reader.
  const till = people.find(({ payment_terminal }) => payment_terminal !== null);
  const link = (serial: string) => {
    // Both calls send the revision known at the start. The first raises the stored one, so the
    // second no longer matches and gets 409, with the reader now linked named in the message.
    const change = { store_id: storeId, action: 'bind', expected_revision: till?.payment_terminal?.revision, serial };
    return visitors.owner.post(`${peoplePaths.profiles}/${till?.id}${profileActions.paymentTerminal}`, change);
  };
  expect(await link('A-1')).toMatchObject({ status: 200, body: { payment_terminal: { bound: true, serial: 'A-1' } } });
  expect(await link('B-2')).toMatchObject({ status: 409, body: { detail: expect.stringContaining('A-1') } });
});

test('a device isn’t replaced while somebody sells at it', async () => {
  const ask = () => visitors.owner.post(addressOf('fiambrera') + profileActions.replacementCheck, {});
  // Asked once before the shift exists, so that the reason found later can only come from the
  // shift.
  expect((await ask()).body.reasons).toEqual([]);
  // The shift is written straight into the store's database. Its account is 'somebody', not the
  // person asked about, so the check can find it only through the fingerprint of the device. The
  // cashier is borrowed from those already there.
  const store = new BetterSqlite3(join(shop.dataDir, 'stores', `${demoResource}.db`));
  store
    .prepare(
      `INSERT INTO till_shifts (id, account_id, device_id, device_name, cashier_id, register_code, opening_cash_cents,
         opened_at) SELECT 'open', 'somebody', ?, '', id, '1', 0, 0 FROM cashiers LIMIT 1`,
    )
    .run(fingerprint('demo-sunmi-l2s'));
  store.close();
  expect((await ask()).body.reasons).toEqual(['active_shift']);
});

const relay = (who: Visitor, path: string, data: object | null = null) =>
  who.post(teamPaths.relay, { resource_id: demoResource, path, data });

test('the relay asks with the rights of whoever uses it', async () => {
  const path = `${peoplePaths.profiles}?store_id=${storeId}&search=&job_key=carnicero&status=`;
  expect((await relay(visitors.manager, path)).body).toMatchObject({ items: expect.any(Array) });
  expect((await relay(visitors.employee, path)).status).toBe(403);
  const dismissal = `${addressOf('camionero')}${profileActions.status}`;
  // The address belongs to a person of this shop, and going through the relay doesn't help the
  // stranger to reach it.
  expect((await relay(visitors.stranger, dismissal, { status: 'disabled' })).status).toBe(403);
});

// These fail at different steps. Parsing resolves "..", "%2e%2e" and backslashes, so
// '/api/identity/../account' becomes '/api/account' and is outside the root. "%2f" and "%25" stay
// encoded and are caught by the pattern. '//evil.example' changes the origin, a full address
// doesn't begin with a slash, and '/api/identity' lacks the closing slash of the root.
test.each([
  '/api/account',
  '/api/identity/../account',
  '/api/identity/%2e%2e/account',
  '/api/identity/..%2faccount',
  '/api/identity/%252e%252e/account',
  '/api/identity\\..\\account',
  '//evil.example/api/identity/profiles',
  'http://localhost/api/identity/profiles',
  '/api/identity',
  '/api/team/relay',
])('the relay leads nowhere but to the team: %s', async (path) => {
  expect(await relay(visitors.owner, path)).toMatchObject({ status: 400, body: { field: 'path' } });
});

test('a session on the store’s network opens the people of that store alone', async () => {
  const accounts = new BetterSqlite3(join(shop.dataDir, 'accounts.db'));
  // Gives the other shops to the same owner and returns the store of one of them. The 403 below
  // then can't come from a different owner, only from the session being for one database.
  const otherStore = accounts
    .prepare<object, string>(
      `UPDATE resources SET owner_id = (SELECT owner_id FROM resources WHERE id = @own) WHERE id <> @own RETURNING store_id`,
    )
    .pluck()
    .get({ own: demoResource });
  accounts.close();
  const { body } = await visitors.owner.post(databasePaths.sessions, { resource_id: demoResource, remote: false });
  const session = { [headers.databaseAccess]: String(body.access_token) };
  // This visitor isn't signed in, so the session header is all that can open the store.
  const phone = shop.stranger().at(shop.hostUrl);
  const answers = [storeId, otherStore].map((store) => phone.get(peoplePaths.stores + store, session));
  expect((await Promise.all(answers)).map(({ status }) => status)).toEqual([200, 403]);
});

test('when the shop changes hands, nobody is let in who was before', async () => {
  // The old owner has to let go of the host before somebody else can claim it with a pairing code.
  await visitors.owner.send('DELETE', databasePaths.hostBinding);
  const next = await shop.signedIn('NUEVA');
  const asked = { central_url: shop.url, device_name: '', rebind: false };
  const code = await shop.stranger().at(shop.hostUrl).post(storeHostPaths.pairingCode, asked);
  await next.post(databasePaths.claimHost, { pairing_code: code.body.pairing_code });
  const { body } = await next.get<TeamPeopleList>(peoplePaths.stores + storeId);
  // Entries without a login account, such as tills, are left aside.
  const staff = body.items.filter(({ login_account }) => login_account);
  expect(staff.map(({ status }) => status)).not.toContain('active');
  // Without this an empty list would pass the check above.
  expect(staff.length).toBeGreaterThan(5);
});
