/*
 * Checks how the store computer answers devices on its own network and through the server when it
 * is off, starting, absent or serving another shop. The tests share one shop and change its state
 * through the test controls, which `turn` and `fail` reach on the main server, while `probe` asks
 * the computer itself as a visitor without a session. Since that state outlasts a test, each one
 * that changes it puts it back before it ends.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { headers } from '../../contract/core';
import { type DatabaseAccessSession, databasePaths } from '../../contract/database';
import { demoResource } from '../demo';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';
import { type Fault, type HostSwitch, testPaths } from '../test-controls';

let shop: TestShop;
let owner: Visitor;
beforeAll(async () => {
  // Must be set before the shop starts: the last test shows that a shop started without it answers
  // 404 on these paths.
  process.env.TEST_CONTROLS = '1';
  shop = await startTestShop({ demoProducts: 0 });
  owner = await shop.signedIn();
});
afterAll(async () => {
  delete process.env.TEST_CONTROLS;
  await shop.close();
});

/**
 * `owner` stays on the main server's address, so the switch can still be turned back while the
 * store computer hangs up on its callers.
 */
const turn = (change: HostSwitch) => owner.post(testPaths.host, change);
const fail = (fault: Fault) => owner.post(testPaths.faults, fault);
const probe = () => shop.stranger().at(shop.hostUrl).get(databasePaths.lanProbe);

test('only the pages of the product may call the store computer from another origin', async () => {
  const preflight = (origin: string) =>
    shop.stranger().at(shop.hostUrl).send('OPTIONS', `/api/pos-products/779`, undefined, {
      origin,
      'access-control-request-method': 'PUT',
      'access-control-request-headers': 'x-lumatra-database-access',
      'access-control-request-private-network': 'true',
    });
  // `shop.url` is one of the few origins that `isProductPage` accepts, and it compares them whole.
  // The reply repeats the requested header names as they came.
  const { status, headers: allowed } = await preflight(shop.url);
  expect(status).toBe(204);
  expect(allowed.get('access-control-allow-origin')).toBe(shop.url);
  expect(allowed.get('access-control-allow-private-network')).toBe('true');
  expect(allowed.get('access-control-allow-headers')).toBe('x-lumatra-database-access');
  // Without this header a browser keeps the reply from the foreign page.
  expect((await preflight('http://example.com')).headers.get('access-control-allow-origin')).toBeNull();
});

test('the store computer can be starting, absent or another shop’s', async () => {
  expect((await probe()).body).toEqual({ resource_id: demoResource, ready: true });
  await turn({ lan: 'starting' });
  expect((await probe()).status).toBe(503);
  await turn({ lan: 'absent' });
  // In this state the socket is destroyed without a reply, so `fetch` itself rejects and there is
  // no status to compare.
  await expect(probe()).rejects.toThrow('fetch failed');
  await turn({ lan: 'other-shop' });
  expect((await probe()).body).not.toMatchObject({ resource_id: demoResource });
  await turn({ lan: 'ready' });
  expect((await probe()).status).toBe(200);
});

test('while its computer is off, a store’s data are not to be had through the server either', async () => {
  const openSession = () =>
    owner.post<DatabaseAccessSession>(databasePaths.sessions, { resource_id: demoResource, remote: true });
  // The session is opened while the computer is still online, so the later 503 can't come from a
  // missing token. The same token works again once the computer is back.
  const { body: session } = await openSession();
  const read = () =>
    owner.get('/api/catalog/products/list?limit=1', {
      [headers.databaseAccess]: session.access_token,
      [headers.databaseResource]: session.resource_id,
    });
  await turn({ online: false });
  expect((await read()).status).toBe(503);
  expect((await openSession()).status).toBe(503);
  expect((await owner.get(databasePaths.connections + demoResource)).body).toMatchObject({ connected: false });
  await turn({ online: true });
  expect((await read()).status).toBe(200);
});

test('ordered faults happen as often as ordered, and only on their path', async () => {
  await fail({ path: '^/api/dashboard$', kind: 'status', status: 502, times: 2 });
  const answers = [];
  // The requests go one after another, because the order of the answers matters: two ordered
  // faults, then the real reply.
  for (let request = 0; request < 3; request += 1) answers.push((await owner.get(databasePaths.dashboard)).status);
  expect(answers).toEqual([502, 502, 200]);
  await fail({ path: '/probe$', on: 'host', kind: 'abort' });
  await expect(probe()).rejects.toThrow('fetch failed');
  await owner.send('DELETE', testPaths.faults);
  expect((await probe()).status).toBe(200);
});

test('a released server has no test controls', async () => {
  // This changes the whole process, so the test stands last: a shop started afterwards would have
  // no controls.
  delete process.env.TEST_CONTROLS;
  const released = await startTestShop({ demoProducts: 0 });
  expect((await released.stranger().post(testPaths.host, { lan: 'absent' })).status).toBe(404);
  await released.close();
});
