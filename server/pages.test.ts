import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestShop, type TestShop } from './test-shop';

const clientDir = mkdtempSync(join(tmpdir(), 'client-'));
const program = 'console.log("柏砚")';
const tag = createHash('sha256').update(program).digest('hex').slice(0, 16);

let shop: TestShop;
beforeAll(async () => {
  writeFileSync(join(clientDir, 'app.html'), '<!doctype html><html><head lang="zh"><script src="/app.js"></script>');
  writeFileSync(join(clientDir, 'app.js'), program);
  writeFileSync(join(clientDir, 'device-setup.html'), '<input name="central_url" value="{central_url}">');
  mkdirSync(join(clientDir, 'sounds'));
  writeFileSync(join(clientDir, 'sounds', 'campana.mp3'), '0123456789');
  shop = await startTestShop({ clientDir, shownAs: 'android', demoProducts: 0 });
});
afterAll(async () => {
  await shop.close();
  rmSync(clientDir, { recursive: true });
});

test.each(['/', '/app', '/app?client=windows'])(
  '%s is the page itself, with the host stand-in before its first script',
  async (path) => {
    const reply = await shop.stranger().get(path);
    expect(reply.status).toBe(200);
    expect(reply.headers.get('cache-control')).toBe('no-cache');
    expect(reply.body).toContain('<head lang="zh"><script src="/hosts/android.js"></script><script src="/app.js">');
  },
);

test.each([
  [`/app.js?v=${tag}`, 'public, max-age=31536000, immutable'],
  [`/app.js?v=${'0'.repeat(16)}`, 'no-cache'],
  ['/app.js', 'no-cache'],
])('%s is kept by browsers as "%s"', async (path, caching) => {
  const reply = await shop.stranger().get(path);
  expect(reply).toMatchObject({ status: 200, body: program });
  expect(reply.headers.get('cache-control')).toBe(caching);
});

test('sounds may be read in parts, and no path leads out of the program', async () => {
  const part = await shop.stranger().get('/sounds/campana.mp3', { range: 'bytes=2-4' });
  expect(part).toMatchObject({ status: 206, body: '234' });
  expect((await shop.stranger().get('/..%2f..%2fetc/passwd')).status).toBeGreaterThanOrEqual(400);
  expect((await shop.stranger().get('/login')).status).toBe(404);
});

test('the pages of the store computer are found there, and know the way back to the product', async () => {
  const { status, headers } = await shop.stranger().get('/device-setup?from=database-setup');
  expect([status, headers.get('location')]).toEqual([302, `${shop.hostUrl}/device-setup?from=database-setup`]);
  const page = await shop.stranger().at(shop.hostUrl).get('/device-setup');
  expect(page.body).toContain(`value="${shop.url}"`);
});
