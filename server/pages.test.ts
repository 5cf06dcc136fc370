/*
 * Starts a shop server over a temporary client folder and asks it over HTTP how pages and program
 * files are answered: markup, caching, compression, ranges, redirection and protective headers.
 * The folder is filled before the server starts, and all tests but the one about early visitors
 * use that one server. They also share the folder, so order counts: the compression test leaves
 * app.js.br behind, and the last table writes the pages still absent, among them the login page
 * that an earlier test expects to be absent.
 */
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { brotliCompressSync } from 'node:zlib';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { pages } from './pages';
import { startTestShop, type TestShop } from './shop-under-test';

const clientDir = mkdtempSync(join(tmpdir(), 'client-'));
const program = 'console.log("柏砚")';
const ownScript = 'watch()';
/**
 * The list of the build carries the whole digest, while an address carries its first 16 hex
 * digits, the form in which the server compares a version with the file.
 */
const digest = createHash('sha256').update(program).digest('hex');
const tag = digest.slice(0, 16);

let shop: TestShop;
beforeAll(async () => {
  writeFileSync(
    join(clientDir, 'app.html'),
    `<!doctype html><html><head lang="zh"><script src="/app.js"></script><script>${ownScript}</script>`,
  );
  writeFileSync(join(clientDir, 'app.js'), program);
  writeFileSync(join(clientDir, 'release-integrity.json'), JSON.stringify({ schema: 1, assets: { 'app.js': digest } }));
  writeFileSync(join(clientDir, 'device-setup.html'), '<input name="central_url" value="{central_url}">');
  for (const folder of ['hosts', 'sounds']) mkdirSync(join(clientDir, folder));
  // In a replacement string, $& would stand for the matched head tag. Finding it unchanged in the
  // page proves that the script is inserted literally.
  writeFileSync(join(clientDir, 'hosts', 'android.js'), 'openBridge("$&")');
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
    expect(reply.body).toMatch(
      /<head lang="zh"><script data-port="\d+" data-store-computer="http:[^"]+">openBridge\("\$&"\)<\/script><script src="\/app.js">/,
    );
  },
);

test('who is quicker than the server’s start waits for the page', async () => {
  const early: Promise<Response>[] = [];
  // The real method is taken before the spy replaces it; calling it through the prototype inside
  // the spy would recurse.
  const { listen } = Server.prototype;
  const listening = vi.spyOn(Server.prototype, 'listen').mockImplementation(function (this: Server, ...place) {
    // Registered before listening begins, so the request leaves as soon as the port is open, while
    // the rest of the start may still be going on.
    this.once('listening', () => {
      const address = this.address();
      if (address && typeof address === 'object') early.push(fetch(`http://localhost:${address.port}/`));
    });
    return listen.apply(this, place as never);
  });
  const starting = await startTestShop({ clientDir, shownAs: 'android', demoProducts: 0 });
  listening.mockRestore();
  const answers = await Promise.all(early);
  // A set also fails when nobody came early: no answers give an empty set, which differs from one
  // that holds 200.
  expect(new Set(answers.map(({ status }) => status))).toEqual(new Set([200]));
  await starting.close();
});

// Only the tag of the present file earns a year, 365 × 86,400 = 31,536,000 seconds. Sixteen zeros
// have the form of a tag but don't begin the digest, so the file is still sent, to be asked for
// again next time.
test.each([
  [`/app.js?v=${tag}`, 'public, max-age=31536000, immutable'],
  [`/app.js?v=${'0'.repeat(16)}`, 'no-cache'],
  ['/app.js', 'no-cache'],
])('%s is kept by browsers as "%s"', async (path, caching) => {
  const reply = await shop.stranger().get(path);
  expect(reply).toMatchObject({ status: 200, body: program });
  expect(reply.headers.get('cache-control')).toBe(caching);
});

test('pages and program files travel compressed to whoever understands that', async () => {
  const compressed = { 'accept-encoding': 'gzip, br' };
  const page = await shop.stranger().get('/', compressed);
  expect([page.headers.get('content-encoding'), page.body]).toEqual(['br', (await shop.stranger().get('/')).body]);

  const path = `/app.js?v=${tag}`;
  // Pages are compressed on request, program files are not: without a .br file beside it the
  // script goes out plain. The running server finds the file as soon as it is written.
  expect((await shop.stranger().get(path, compressed)).headers.get('content-encoding')).toBeNull();
  writeFileSync(join(clientDir, 'app.js.br'), brotliCompressSync(program));
  const script = await shop.stranger().get(path, compressed);
  expect(script.body).toBe(program);
  expect(Object.fromEntries(script.headers)).toMatchObject({
    'content-encoding': 'br',
    'content-type': expect.stringContaining('javascript'),
    'cache-control': expect.stringContaining('immutable'),
    vary: 'accept-encoding',
  });
});

test('sounds may be read in parts, and no path leads out of the program', async () => {
  // Both ends of a range count: bytes 2 to 4 of 0123456789 are 234.
  const part = await shop.stranger().get('/sounds/campana.mp3', { range: 'bytes=2-4' });
  expect(part).toMatchObject({ status: 206, body: '234' });
  // The slashes are encoded so that the client doesn't resolve the dots itself and the path
  // reaches the server as written.
  expect((await shop.stranger().get('/..%2f..%2fetc/passwd')).status).toBeGreaterThanOrEqual(400);
  expect((await shop.stranger().get('/login')).status).toBe(404);
});

test.each(['/app', '/app.html'])('%s may run the script that stands in it', async (path) => {
  const { headers } = await shop.stranger().get(path);
  const digest = createHash('sha256').update(ownScript).digest('base64');
  expect(headers.get('content-security-policy')).toContain(`'sha256-${digest}'`);
});

test('the pages of the store computer are found there, and know the way back to the product', async () => {
  const { status, headers } = await shop.stranger().get('/device-setup?from=database-setup');
  // The redirection itself is checked, with its query intact, since the page reads where its
  // visitor came from there.
  expect([status, headers.get('location')]).toEqual([302, `${shop.hostUrl}/device-setup?from=database-setup`]);
  const page = await shop.stranger().at(shop.hostUrl).get('/device-setup');
  expect(page.body).toContain(`value="${shop.url}"`);
});

test.each([...Object.keys(pages), '/app.html', '/app.js'])(
  '%s keeps foreign frames and scripts out',
  async (address) => {
    // A page without a file would answer 404, so the absent ones get a minimal file; those made at
    // the start keep their scripts.
    for (const name of Object.values(pages)) {
      const path = join(clientDir, `${name}.html`);
      if (!existsSync(path)) writeFileSync(path, '<!doctype html><html><head><title>柏砚</title>');
    }
    // Asked at the store's host, where the setup pages are served and not redirected, so that each
    // address can answer 200.
    const { status, headers } = await shop.stranger().at(shop.hostUrl).get(address);
    expect(status).toBe(200);
    const rules = headers.get('content-security-policy')?.split('; ') ?? [];
    expect(rules).toEqual(expect.arrayContaining(["frame-ancestors 'self'", "object-src 'none'", "base-uri 'self'"]));
    expect(rules.find((rule) => rule.startsWith('script-src'))).toMatch(
      /^script-src 'self' 'wasm-unsafe-eval'( 'sha256-[\w+/]{43}=')*$/,
    );
    expect([headers.get('x-content-type-options'), headers.has('referrer-policy')]).toEqual(['nosniff', true]);
  },
);
