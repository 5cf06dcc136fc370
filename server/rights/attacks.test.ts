import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { relative } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { corePaths, headers } from '../../contract/core';
import { type DatabaseAccessSession, databasePaths } from '../../contract/database';
import { inquiryPaths } from '../../contract/inquiry';
import { staffPaths } from '../../contract/staff-page';
import { storeHostPaths } from '../../contract/store-host';
import { demoResource } from '../demo';
import { type RawRequest, sendRaw } from '../request-under-test';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';

let shop: TestShop;
let owner: Visitor;
/** Owner of another account, who may use the products on the store's own network only. */
let guest: Visitor;
beforeAll(async () => {
  shop = await startTestShop({ demoProducts: 5 });
  [owner, guest] = await Promise.all([shop.signedIn(), shop.signedIn('NUEVA')]);
  const onlyAtStore = { lan_read: true, lan_write: true, lan_reports: false };
  const never = { remote_read: false, remote_write: false, remote_reports: false };
  const rights = { permission_policy: 'product_reports_v1', ...onlyAtStore, ...never };
  const { body } = await owner.post(`${databasePaths.pairingCodes}?resource_id=${demoResource}`, {
    expected_user_number: 'NUEVA',
    expires_minutes: 10,
    ...rights,
  });
  await guest.post(databasePaths.claimPairingCode, { pairing_code: body.pairing_code });
});
afterAll(() => shop.close());

/** What the attacker gets. */
async function ask(url: string, path: string, attempt?: RawRequest): Promise<string> {
  const { status, headers: sent } = await sendRaw(url, path, attempt);
  return `${status} ${sent['cache-control']}`;
}

async function sessionOf(visitor: Visitor, remote: boolean): Promise<Record<string, string>> {
  const { body } = await visitor.post<DatabaseAccessSession>(databasePaths.sessions, {
    resource_id: demoResource,
    remote,
  });
  return { [headers.databaseAccess]: body.access_token, [headers.databaseResource]: demoResource };
}

const products = '/api/catalog/products/recent';
const change = { method: 'POST', body: { barcode: '779', name: 'X', retail_price: 1, request_id: 'attack-1' } };
const rebind = { method: 'POST', body: { central_url: '', device_name: 'X', rebind: true } };
const secretFile = '/etc/hostname';

test.each<[string, () => Promise<string>, string]>([
  [
    'reads products without a sign-in, through an address with an encoded letter',
    async () => ask(shop.url, products.replace('api', '%61pi'), { headers: await sessionOf(owner, true) }),
    '401',
  ],
  [
    'changes them through an address that names a site',
    async () => ask(shop.url, 'http://x/api/pos-products', { ...change, headers: await sessionOf(owner, true) }),
    '401',
  ],
  [
    'works the set-up from another page, which has the cookies and not the token',
    () => ask(shop.hostUrl, `${storeHostPaths.setup.replace('s', '%73')}backup/run`, { method: 'POST', as: owner }),
    '403',
  ],
  [
    'lets a name of his own lead to the server',
    () => ask(shop.url, products, { as: owner, headers: { host: 'evil.example:3000' } }),
    '421',
  ],
  [
    'lets it lead to the store’s computer',
    () => ask(shop.hostUrl, storeHostPaths.status, { headers: { host: '127.0.0.1.evil.example' } }),
    '421',
  ],
  ['binds the store’s computer to another account', () => ask(shop.hostUrl, storeHostPaths.pairingCode, rebind), '403'],
  [
    'does so as somebody who is not its owner',
    () => ask(shop.hostUrl, storeHostPaths.pairingCode, { ...rebind, as: guest }),
    '403',
  ],
  [
    'uses from outside what he may only use in the store',
    async () => ask(shop.url, products, { as: guest, headers: await sessionOf(guest, false) }),
    '403',
  ],
  [
    'asks whether a file of the computer has a known content',
    () => {
      const tag = createHash('sha256').update(readFileSync(secretFile)).digest('hex').slice(0, 16);
      const path = relative(shop.clientDir, secretFile).replaceAll('/', '%2f');
      return ask(shop.url, `/${path}?v=${tag}`);
    },
    '404 no-cache',
  ],
  [
    'fills the memory with one request',
    () => ask(shop.url, corePaths.login, { method: 'POST', body: { username: 'x'.repeat(2 ** 21) } }),
    '413',
  ],
  [
    'has an employee’s page read what he sends before it knows him',
    () => ask(shop.url, staffPaths.teamList, { method: 'POST', body: '{' }),
    '401',
  ],
])('nobody %s', async (_title, attack, refusal) => {
  expect(await attack()).toMatch(new RegExp(`^${refusal}`));
});

test.each([corePaths.login, staffPaths.activate, staffPaths.login, '/payment-notices/a/b', '/api/nowhere', '/nowhere'])(
  'a stranger sends no more than a name and a password to %s',
  async (path) => {
    const send = (bytes: number): Promise<string> =>
      ask(shop.url, path, { method: 'POST', body: { a: 'x'.repeat(bytes) } });
    expect(await send(17_000)).toMatch(/^413/);
    expect(await send(15_000)).not.toMatch(/^413/);
  },
);

test.each([
  ['empty records', `{"barcodes":[${'{},'.repeat(60_000)}{}]}`, 400],
  ['texts that look like them', JSON.stringify({ barcodes: ['{"[\\'.repeat(60_000)] }), 200],
])('of somebody who is known, %s are answered %s', async (_title, body, status) => {
  expect(await ask(shop.url, inquiryPaths.batchRead, { method: 'POST', body, as: owner })).toMatch(`${status}`);
});
