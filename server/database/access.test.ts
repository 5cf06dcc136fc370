/*
 * Tests access to databases over HTTP, against a shop with its own server and store computer:
 * sessions, pairing codes, grants, staff roles and the handover to another owner. Nearly
 * everything runs in one shop started before the tests, so grants and products made by one test
 * are there for the next; tests therefore sign in with device names of their own or remove what
 * they paired. A Visitor is one account at one device, and the owner's changes are checked by what
 * that device may do afterwards.
 */
import { createPublicKey, verify } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { corePaths, headers, type ScopedCapabilities } from '../../contract/core';
import {
  type DatabaseAccessData,
  type DatabaseAccessSession,
  type DeviceGrantRecord,
  databasePaths,
  type NetworkInfo,
} from '../../contract/database';
import { peoplePaths } from '../../contract/people';
import { storeHostPaths } from '../../contract/store-host';
import { demoResource } from '../demo';
import { canonicalJson } from '../requests/idempotency';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';
import { pair, readOnly } from './pairing-under-test';

let shop: TestShop;
let owner: Visitor;
beforeAll(async () => {
  shop = await startTestShop({ demoProducts: 0 });
  owner = await shop.signedIn();
});
afterAll(() => shop.close());

/**
 * Remote unless told otherwise, so a test that means the store's network has to pass false.
 */
const openSession = (visitor: Visitor, remote = true, resource_id = demoResource) =>
  visitor.post<DatabaseAccessSession>(databasePaths.sessions, { resource_id, remote });

/**
 * What a device sends to the store's computer in place of a sign-in: the token and the database it
 * is for.
 */
const bySession = ({ access_token, resource_id }: DatabaseAccessSession): Record<string, string> => ({
  [headers.databaseAccess]: access_token,
  [headers.databaseResource]: resource_id,
});

test('each account sees its own databases and what it may do there', async () => {
  const seen = async (name: string) => {
    const visitor = await shop.signedIn(name);
    const { body } = await visitor.get<DatabaseAccessData>(databasePaths.access);
    const scoped = await visitor.get<ScopedCapabilities>(corePaths.capabilities + demoResource);
    return { databases: body.resources.map(({ id }) => id), role: scoped.body.staff_role };
  };
  expect(await seen('demo')).toEqual({ databases: [demoResource], role: 'owner' });
  expect(await seen('LINMEI')).toEqual({ databases: [demoResource], role: 'manager' });
  expect(await seen('NUEVA')).toEqual({ databases: [], role: null });
  // Only the absence of this one database is checked; the account may have others.
  expect((await seen('HONGYUN')).databases).not.toContain(demoResource);
  expect((await openSession(await shop.signedIn('HONGYUN'))).status).toBe(403);
});

test('an access session carries an authorization for offline work that devices can verify', async () => {
  const { body } = await openSession(owner);
  // The signature covers the rest of the lease, so it has to be taken out before the content is
  // written as canonical JSON. Any other order of keys would give other bytes and fail the check.
  const { signature = '', ...content } = body.offline_lease ?? {};
  // The key arrives as plain base64, while a JWK wants base64url for x.
  const x = Buffer.from(body.lease_signing_key?.public_key ?? '', 'base64').toString('base64url');
  const key = createPublicKey({ key: { kty: 'OKP', crv: 'Ed25519', x }, format: 'jwk' });
  // Ed25519 hashes by itself, hence null for the algorithm.
  expect(verify(null, Buffer.from(canonicalJson(content)), key, Buffer.from(signature, 'base64'))).toBe(true);

  const reconcile = (lease: unknown) => owner.post(corePaths.reconcileLease, { lease });
  expect((await reconcile(body.offline_lease)).body).toEqual({ status: 'active' });
  // Keeps the old signature and changes only the permissions, so the two no longer belong
  // together.
  const forged = { ...body.offline_lease, permissions: ['full_access'] };
  expect((await reconcile(forged)).body).toEqual({ status: 'reauthorization_required' });
});

test('a code pairs one device of the named account, which may ask again whether it did', async () => {
  const request = { expected_user_number: 'NUEVA', expires_minutes: 10, ...readOnly };
  const { body } = await owner.post(`${databasePaths.pairingCodes}?resource_id=${demoResource}`, request);
  const claim = { pairing_code: body.pairing_code };
  // The code names NUEVA, so another account can't claim it, and its failed try doesn't use the
  // code up.
  expect((await (await shop.signedIn('HONGYUN')).post(databasePaths.claimPairingCode, claim)).status).toBe(400);
  const guest = await shop.signedIn('NUEVA', 'phone');
  const claimed = await guest.post(databasePaths.claimPairingCode, claim);
  expect(claimed.status).toBe(200);
  // The same device may repeat its claim, for instance when the first reply was lost, and gets the
  // same reply instead of a second grant.
  expect((await guest.post(databasePaths.claimPairingCode, claim)).body).toEqual(claimed.body);
  const other = await shop.signedIn('NUEVA', 'another phone');
  // Same account, but another device: the code is already taken by the phone.
  expect((await other.post(databasePaths.claimPairingCode, claim)).status).toBe(400);

  const { permissions } = (await openSession(guest)).body;
  expect(permissions).toContain('view_products');
  for (const ungiven of ['edit_product', 'checkout_sale']) expect(permissions).not.toContain(ungiven);
  expect((await openSession(other)).status).toBe(403);
  const leave = () => guest.send('DELETE', databasePaths.resources + demoResource);
  // Leaving a second time finds nothing to remove and still answers 204.
  expect([(await leave()).status, (await leave()).status]).toEqual([204, 204]);
  expect((await openSession(guest)).status).toBe(403);
  // The repeat that worked above must not bring back a device that has left.
  expect((await guest.post(databasePaths.claimPairingCode, claim)).status).toBe(400);
});

test('suspending a device ends its sessions at once and may be repeated safely', async () => {
  const guest = await shop.signedIn('HONGYUN', 'tablet');
  const grant = await pair(owner, guest, 'HONGYUN');
  const session = (await openSession(guest)).body;
  const path = `${databasePaths.connections}${demoResource}`;
  // Has no sign-in at all, so what it may read at the store's computer rests on the session
  // headers alone.
  const atHost = shop.stranger().at(shop.hostUrl);
  expect((await atHost.get(path, bySession(session))).body).toMatchObject({ connected: true });

  const state = `${databasePaths.grants}/${grant.id}/state`;
  const suspend = { enabled: false, expected_grant_version: grant.grant_version, operation_id: 'op-1' };
  const first = await owner.send('PUT', state, suspend);
  expect(first).toMatchObject({ status: 200, body: { operation_id: 'op-1', grant: { status: 'suspended' } } });
  // The same operation_id with the same content gives back the first reply, although the grant's
  // version has moved on since.
  expect((await owner.send('PUT', state, suspend)).body).toEqual(first.body);
  // An operation_id stands for one request: with other content it is refused rather than carried
  // out or answered with the old reply.
  expect((await owner.send('PUT', state, { ...suspend, enabled: true })).body).toMatchObject({
    code: 'REQUEST_CHANGED',
  });
  // A new operation is compared with the current version. Suspending raised it by one, so the
  // version expected here is out of date.
  expect(await owner.send('PUT', state, { ...suspend, operation_id: 'op-2' })).toMatchObject({
    status: 409,
    body: { code: 'VERSION_CONFLICT' },
  });
  // The session was opened before and has not expired; the suspension alone ends it.
  expect((await atHost.get(path, bySession(session))).status).toBe(403);

  // One higher than at pairing, because of the suspension. The two refused requests didn't raise
  // it.
  const remove = { resource_id: demoResource, expected_grant_version: grant.grant_version + 1, operation_id: 'op-3' };
  const removed = await owner.post(`${databasePaths.grants}/${grant.id}/delete`, remove);
  expect(removed.body).toEqual({ deleted: true, operation_id: 'op-3', grant_id: grant.id, resource_id: demoResource });
  // Answered as before, although the grant itself is already gone.
  expect((await owner.post(`${databasePaths.grants}/${grant.id}/delete`, remove)).body).toEqual(removed.body);
});

test('changed rights ask a connected device to fetch a new session', async () => {
  const guest = await shop.signedIn('NUEVA', 'handheld');
  const grant = await pair(owner, guest, 'NUEVA');
  const session = (await openSession(guest, false)).body;
  // Writing without reading, which the server doesn't leave so: lan_read comes back as true.
  const rights = { approve: true, edit_permissions_only: true, ...readOnly, lan_write: true, lan_read: false };
  const saved = await owner.send<{ grant: DeviceGrantRecord }>('PUT', `${databasePaths.grants}/${grant.id}`, rights);
  expect(saved.body.grant.granted_access_scopes).toMatchObject({ lan_read: true, lan_write: true });

  const atHost = shop.stranger().at(shop.hostUrl);
  // The session still carries the permission_version from before the change. The code tells the
  // device to open a new one, which then has the new rights.
  expect((await atHost.get(databasePaths.connections + demoResource, bySession(session))).body).toMatchObject({
    code: 'LAN_SESSION_REJECTED',
  });
  expect((await openSession(guest, false)).body.permissions).toContain('edit_product');
  // Only lan_write was given, so the right to edit doesn't reach a session from outside.
  expect((await openSession(guest, true)).body.permissions).not.toContain('edit_product');
});

test('offline a device keeps what the owner gives it on the network where it is', async () => {
  const guest = await shop.signedIn('NUEVA', 'phone of a clerk');
  const grant = await pair(owner, guest, 'NUEVA', { ...readOnly, lan_write: true, staff_role: 'employee' });
  const offline = async (asked: object) => {
    const session = { resource_id: demoResource, remote: true, ...asked };
    const { body } = await guest.post<DatabaseAccessSession>(databasePaths.sessions, session);
    const held = body.offline_lease?.permissions ?? [];
    // Keeps the order of this list and leaves out other rights, so the comparisons depend neither
    // on the order in the lease nor on rights added later.
    return ['view_products', 'view_cost', 'edit_product', 'checkout_sale'].filter((right) => held.includes(right));
  };
  // Without in_store the lease holds only what is given from outside; lan_write and the costs are
  // missing.
  expect(await offline({})).toEqual(['view_products', 'checkout_sale']);
  // A till sends its sales through the server from within the shop, too.
  const inShop = ['view_products', 'view_cost', 'edit_product', 'checkout_sale'];
  // Asking through the server with in_store gives the same lease as asking over the store's
  // network, though the first session itself is remote.
  expect([await offline({ in_store: true }), await offline({ remote: false })]).toEqual([inShop, inShop]);
  await owner.send('DELETE', `${databasePaths.grants}/${grant.id}`);
});

test('who may see the products of a shop may not yet see what is sold of them', async () => {
  const employee = await shop.signedIn('CARLOS');
  const product = { barcode: '7790001000015', name: 'YERBA', retail_price: 1, request_id: 'new-product' };
  // Has to be saved before the paths below are read, as they are about this product.
  expect((await owner.post('/api/pos-products', product)).status).toBe(200);
  const path = `/api/pos-products/${product.barcode}`;
  const answers = [path, `${path}/sales`, `${path}/recent-sales`, `/api/pos-products/sales/summary-batch?codes=1`].map(
    async (address) => [(await owner.get(address)).status, (await employee.get(address)).status],
  );
  // Each pair is the owner's status and the employee's. The product itself is open to both; the
  // three addresses about sales answer 403 to the employee.
  expect(await Promise.all(answers)).toEqual([[200, 200], ...Array(3).fill([200, 403])]);
});

// The role belongs to the account in the shop and not to a single card. Followed here over a till,
// a phone paired later and a tablet with an older code.
test('what an account is in the shop holds at all its devices, until the owner changes it on one card', async () => {
  const at = async (device: string) => {
    const guest = await shop.signedIn('SOPORTE', device);
    // With remote_read off, a session from outside shows only what the role itself gives.
    const grant = await pair(owner, guest, 'SOPORTE', { ...readOnly, remote_read: false });
    const permissions = async () => (await openSession(guest)).body.permissions ?? [];
    return { guest, grant, permissions, role: () => roleAt(grant.id) };
  };
  // Read from the owner's list of grants, so a change made on one card shows up on the others.
  const roleAt = async (id: string) =>
    (await owner.get<DatabaseAccessData>(databasePaths.access)).body.grants.find((grant) => grant.id === id)
      ?.staff_role;
  const save = (id: string, changes: object) =>
    owner.send<{ grant: DeviceGrantRecord }>('PUT', `${databasePaths.grants}/${id}`, {
      ...{ approve: true, edit_permissions_only: true, ...readOnly, remote_read: false },
      ...changes,
    });

  const till = await at('till');
  // Paired without a role, the account counts as external; its session opens but holds no
  // permissions.
  expect([await till.role(), await till.permissions()]).toEqual(['external', []]);
  const saved = await save(till.grant.id, { staff_role: 'employee' });
  expect(saved.body.grant).toMatchObject({ staff_role: 'employee', grant_version: till.grant.grant_version + 1 });
  // Sales go through the server, also from within the shop.
  expect(await till.permissions()).toEqual(['checkout_sale']);
  // A page from before the choice doesn't name it.
  await save(till.grant.id, { lan_reports: true });
  const phone = await at('phone');
  // The phone was paired without naming a role and takes over the one the account already has.
  expect([await till.role(), await phone.role()]).toEqual(['employee', 'employee']);

  // Made while the account is still an employee, and claimed only after the owner has made it
  // external.
  const code = await owner.post(`${databasePaths.pairingCodes}?resource_id=${demoResource}`, {
    ...{ expected_user_number: 'SOPORTE', expires_minutes: 10, ...readOnly, staff_role: 'manager' },
  });
  await save(phone.grant.id, { staff_role: 'external' });
  // Saved on the phone's card, yet the till loses its right to sell as well.
  expect([await till.role(), await till.permissions()]).toEqual(['external', []]);
  // What he decided last counts, not the code that was made before.
  const tablet = await shop.signedIn('SOPORTE', 'tablet');
  await tablet.post(databasePaths.claimPairingCode, { pairing_code: code.body.pairing_code });
  expect([await till.role(), await phone.role()]).toEqual(['external', 'external']);
  for (const { guest } of [till, phone]) await guest.send('DELETE', databasePaths.resources + demoResource);
  await tablet.send('DELETE', databasePaths.resources + demoResource);
});

test('a manager who was removed can be made one again', async () => {
  const manager = await shop.signedIn('LINMEI');
  // Stands for the right to manage: 200 for a manager, 403 for anyone who may not.
  const mayManage = async () => (await manager.get(peoplePaths.workspaces + demoResource)).status;
  const grants = async () => (await owner.get<DatabaseAccessData>(databasePaths.access)).body.grants;
  const grant = (await grants()).find(({ username }) => username === 'LINMEI');
  // Must be read before the grant is deleted; compared at the end, it shows that the account could
  // manage at first.
  const before = await mayManage();
  const remove = { resource_id: demoResource, expected_grant_version: grant?.grant_version, operation_id: 'op-9' };
  expect((await owner.post(`${databasePaths.grants}/${grant?.id}/delete`, remove)).status).toBe(200);
  await pair(owner, manager, 'LINMEI');
  // Deleting the grant ended the role too: paired again without one, he isn't a manager by virtue
  // of the past.
  expect(await mayManage()).toBe(403);
  await pair(owner, manager, 'LINMEI', { ...readOnly, staff_role: 'manager' });
  expect([before, await mayManage()]).toEqual([200, 200]);
});

test('a device without chosen rights waits for the owner', async () => {
  // Neither reading on the store's network nor from outside is chosen; the two fields have to
  // follow the spread to override it.
  const none = { ...readOnly, lan_read: false, remote_read: false };
  const guest = await shop.signedIn('SOPORTE', 'notebook');
  const grant = await pair(owner, guest, 'SOPORTE', none);
  expect(grant.status).toBe('pending_owner_review');
  // Pairing went through, but until the owner approves, the grant opens no session.
  expect((await openSession(guest)).status).toBe(403);
  const approve = () =>
    owner.send<{ grant: DeviceGrantRecord }>('PUT', `${databasePaths.grants}/${grant.id}`, {
      approve: true,
      duration_hours: null,
      ...readOnly,
    });
  const approved = await approve();
  // Carries no operation_id, so the repeat is recognised by changing nothing: the grant comes back
  // equal, its version included.
  expect((await approve()).body).toEqual(approved.body);
  expect((await openSession(guest)).status).toBe(200);
});

test('an owner who gives up a database leaves it on its computer, for the next account that can read its code', async () => {
  // A shop of its own, since giving up the demo database would take it from the other tests.
  const own = await startTestShop({ demoProducts: 0 });
  try {
    const [former, next] = [await own.signedIn(), await own.signedIn('NUEVA')];
    await former.send('DELETE', databasePaths.resources + demoResource);
    const databases = async (visitor: Visitor) =>
      (await visitor.get<DatabaseAccessData>(databasePaths.access)).body.resources.map(({ id }) => id);
    expect(await databases(former)).toEqual([]);

    const host = own.stranger().at(own.hostUrl);
    // Asked at the store's computer without a sign-in: whoever can read the code there may claim
    // the database.
    const code = await host.post(storeHostPaths.pairingCode, { central_url: own.url, device_name: '', rebind: false });
    const claim = { pairing_code: code.body.pairing_code };
    expect((await next.post(databasePaths.claimHost, claim)).status).toBe(200);
    // The new owner may repeat his claim; the former one can't use the same code to get the
    // database back.
    expect((await next.post(databasePaths.claimHost, claim)).status).toBe(200);
    expect((await former.post(databasePaths.claimHost, claim)).status).toBe(400);
    expect(await databases(next)).toEqual([demoResource]);
  } finally {
    // Also when an expectation fails, or the second server would go on running.
    await own.close();
  }
});

test('the network details of a database are for those who may use it', async () => {
  const path = `${databasePaths.networkInfo}?resource_id=${demoResource}`;
  expect((await owner.get<NetworkInfo>(path)).body.computer_name).toBe('CAJA-CENTRAL');
  const other = await shop.signedIn('HONGYUN', 'unpaired');
  // Who has no grant still gets an answer, but without the computer's name in it.
  expect((await other.get<NetworkInfo>(path)).body.computer_name).toBe('');
});
