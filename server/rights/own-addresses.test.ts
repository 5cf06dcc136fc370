import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { corePaths } from '../../contract/core';
import { databasePaths } from '../../contract/database';
import { sendRaw } from '../request-under-test';
import { startTestShop, type TestShop } from '../shop-under-test';

const address = 'https://pos.example.com';

let shop: TestShop;
beforeAll(async () => {
  vi.stubEnv('PUBLIC_URL', `${address}/`);
  shop = await startTestShop({ demoProducts: 0 });
  vi.unstubAllEnvs();
});
afterAll(() => shop.close());

const signIn = (headers: Record<string, string>) =>
  sendRaw(shop.url, corePaths.login, {
    method: 'POST',
    body: { username: 'demo', password: 'prueba-4820', device_key: 'x' },
    headers,
  });

test.each([
  ['passes on the name that the browser asked for', { host: 'pos.example.com', 'x-forwarded-proto': 'https' }],
  ['asks by its own name for the computer', { host: 'localhost' }],
])('people sign in through a proxy that %s', async (_title, through) => {
  const { status, headers } = await signIn({ origin: address, ...through });
  expect(status).toBe(200);
  const cookies = headers['set-cookie'] ?? [];
  expect(cookies.map((cookie) => cookie.includes('Secure'))).toEqual([true, true]);

  // Whoever writes the first part of this himself still gets his own address added by the proxy.
  const from = { 'x-forwarded-for': '10.0.0.1, 203.0.113.9', cookie: cookies.join('; ') };
  const network = await sendRaw(shop.url, databasePaths.networkInfo, { headers: { ...through, ...from } });
  expect(JSON.parse(network.body)).toMatchObject({ public_url: address, client_public_ip: '203.0.113.9' });
});

test('the public address leads to the server alone, and no other does', async () => {
  const status = async (url: string, host: string) =>
    (await sendRaw(url, corePaths.authStatus, { headers: { host } })).status;
  expect(await status(shop.url, 'pos.example.com')).toBe(200);
  expect(await status(shop.url, 'www.pos.example.com')).toBe(421);
  expect(await status(shop.hostUrl, 'pos.example.com')).toBe(421);
  expect((await signIn({ origin: 'https://evil.example' })).status).toBe(403);
  const startAt = async (host: string) =>
    (await sendRaw(shop.hostUrl, corePaths.desktopStart, { headers: { host } })).headers.location;
  expect(await startAt('127.0.0.1')).toContain(`${address}/login?`);
  // The answer arrives there, and needs the cookie of the start.
  expect(await startAt('localhost')).toMatch(/^http:\/\/127\.0\.0\.1:\d+\/api\/auth\/desktop\/start\?next=/);
});
