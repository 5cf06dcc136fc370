/*
 * Checks the service worker that keeps the program in the browser: what opens without a server,
 * how a new release is fetched, checked and put in force, and which caches stay. Most tests use a
 * SmallSite, whose files can be published, altered, removed or withheld; a few launch the whole
 * shop. Usually install brings the first release under the worker's control, update looks for the
 * next one and tells the fate of its worker, and ask puts a question to the active or the waiting
 * worker. Caches belong to the browser context, so a test starts without those of another.
 */
import { test as base, expect, type Page } from '@playwright/test';
import type { CacheAuditStatus, ProgramCacheMessage } from '../contract/release';
import { openSignedIn } from './shop';
import { launchShop } from './shop-process';
import { SmallSite } from './small-release';

const test = base.extend<{ site: SmallSite }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the fixtures' names from this pattern
  site: async ({}, use) => {
    const site = new SmallSite();
    // A first release is published before the test runs, but a test must call open itself to get
    // an address. It may publish the same version again with more files before that.
    await site.publish('1.32.48');
    await use(site);
    // Runs after a failed test too. It has to bear a second call, since a test may already have
    // closed the site.
    await site.close();
  },
});
test.use({ serviceWorkers: 'allow' });

type Role = 'active' | 'waiting';

/** Registers the worker as the main page does and waits until its release is in place. */
async function install(page: Page, address: string): Promise<void> {
  await page.goto(`${address}/app`);
  await page.evaluate(async () => {
    // With updateViaCache none the browser passes over its HTTP cache when it looks for a new
    // worker, so a fresh release is seen at once.
    await navigator.serviceWorker.register('/sw.js', { scope: '/', updateViaCache: 'none' });
    await navigator.serviceWorker.ready;
  });
  await expect.poll(async () => (await audit(page)).complete).toBe(true);
  // A page loaded before its worker may still be without a controller. The reload puts it under
  // the worker, and the next line makes sure of that.
  await page.reload();
  expect(await page.evaluate(() => navigator.serviceWorker.controller !== null)).toBe(true);
}

/** Looks for a new release and tells how it ended for its worker. */
function update(page: Page): Promise<string> {
  return page.evaluate(async () => {
    const registration = await navigator.serviceWorker.ready;
    // A failed update may reject here; the outcome is read from the worker's state instead.
    await registration.update().catch(() => undefined);
    const worker = registration.installing ?? registration.waiting;
    if (!worker) return 'nothing new';
    return new Promise<string>((resolve) => {
      const look = () => {
        // Installed means that the release is complete and waits, redundant that its worker was
        // thrown away.
        if (worker.state === 'installed' || worker.state === 'redundant') resolve(worker.state);
      };
      worker.addEventListener('statechange', look);
      // The end state may have been reached before the listener was added, and no further event
      // would come then.
      look();
    });
  });
}

/** Without a limit it waits until the worker answers; else null when that takes longer. */
function ask<T>(page: Page, message: ProgramCacheMessage, role: Role = 'active', limitMs = 0): Promise<T> {
  return page.evaluate(
    async ([message, role, limitMs]) => {
      const { [role]: worker } = await navigator.serviceWorker.ready;
      // Each question gets its own channel, so an answer cannot be taken for that of another
      // question.
      const { port1, port2 } = new MessageChannel();
      return new Promise<T>((resolve) => {
        port1.onmessage = ({ data }) => resolve(data);
        // A limit of 0 sets no timer. If no worker has the role, nothing is sent, and the call
        // then stays open until the test itself runs out of time.
        if (limitMs) setTimeout(() => resolve(null as T), limitMs);
        worker?.postMessage(message, [port2]);
      });
    },
    [message, role, limitMs] as const,
  );
}

const audit = (page: Page): Promise<CacheAuditStatus> => ask(page, { type: 'VARNO_CACHE_AUDIT_STATUS_V1' });
/**
 * Normally meant for the waiting worker; with role active and repair set, the release in use is
 * fetched anew.
 */
const apply = (page: Page, version: string, role: Role = 'waiting', repair = false): Promise<unknown> =>
  ask(page, { type: 'USER_APPLY_UPDATE', version, repair }, role);
/**
 * Gives 0 when there was no response at all, which keeps a missing network apart from an error
 * status.
 */
const status = (page: Page, path: string): Promise<number> =>
  page.evaluate(
    (path) =>
      fetch(path).then(
        (response) => response.status,
        () => 0,
      ),
    path,
  );

test('the program opens without a network, also where it was never opened before', async ({ page, site }) => {
  await site.publish('1.32.48', { 'icons/till.png': 'till' });
  const address = await site.open();
  await install(page, address);
  // From here on an answer can come only from what the worker has kept.
  await site.close();
  // Only /app was visited during install; the other routes, and the one with a query, must open
  // from the same release.
  for (const route of ['/app?open=priceSearch', '/', '/login']) {
    await page.goto(`${address}${route}`);
    await expect(page).toHaveTitle('release 1.32.48');
  }
  expect(await status(page, '/icons/payment-fiado-user.png')).toBe(200);
  expect(await status(page, '/icons/till.png')).toBe(200);
  // This icon is not in the release, so the worker has nothing to give and the request fails. The
  // download page is no part of the program either.
  expect(await status(page, '/icons/other.png')).toBe(0);
  await expect(page.goto(`${address}/download`)).rejects.toThrow();
});

test('the whole product opens, signed in and with its lease, while the server is down', async ({ page }) => {
  const shop = await launchShop();
  try {
    await openSignedIn(page, shop);
    await expect.poll(async () => (await audit(page)).complete).toBe(true);
    // The lease must have arrived before the server stops, as nothing can fetch it later.
    // Reflect.get reads the global without a type declaration for it.
    await page.waitForFunction(() => Reflect.get(window, 'lumatraOfflineAuthorizationLease'));
    const name = await page.locator('#headerAccountName').textContent();
    // Closed first, so that the offline page has to start from stored data and not beside a live
    // one.
    await page.close();
    await shop.stop();

    const offline = await page.context().newPage();
    await offline.goto(`${shop.url}/?open=priceSearch`);
    await expect(offline.locator('body')).toHaveClass(/offline-mode/);
    await expect(offline.locator('#headerAccountName')).toHaveText(name ?? '');
    await offline.waitForFunction(() => Reflect.get(window, 'lumatraOfflineAuthorizationLease'));
    await expect(offline.locator('#offlineNote')).toBeVisible();
    // Of an area that loads later
    await offline.waitForFunction(() => Reflect.get(window, 'VarnoDevicePermissionMatrix'));
  } finally {
    // Also ends the shop when a step above fails; after a good run it is a second stop.
    await shop.stop();
  }
});

for (const [host, mark] of [
  ['android', 'VarnoAndroid/'],
  ['windows', 'VarnoLocalPort/'],
] as const) {
  test(`a page shown as in the ${host} app is one without the server, too`, async ({ page }) => {
    const shop = await launchShop({ host });
    try {
      await openSignedIn(page, shop);
      // The page itself must be in a cache before the server goes, or the reload would find
      // nothing.
      await expect.poll(() => page.evaluate(async () => Boolean(await caches.match('/app')))).toBe(true);
      const userAgent = await page.evaluate(() => navigator.userAgent);
      await shop.stop();
      await page.reload();
      // A page that comes from the worker must still be recognised as shown in the app, so its
      // user agent has to be the same as before.
      expect(await page.evaluate(() => navigator.userAgent)).toBe(userAgent);
      expect(userAgent).toContain(mark);
    } finally {
      await shop.stop();
    }
  });
}

test('a release with one altered file never takes over', async ({ page, site }) => {
  await install(page, await site.open());
  await site.publish('1.32.49', { 'late.js': 'good' });
  // Changes what is served after the manifest was written, so the file no longer matches its entry
  // there.
  site.alter('/late.js', 'altered');
  expect(await update(page)).toBe('redundant');
  // The ready mark must be missing from the new cache, or a half-checked release could pass for a
  // whole one.
  expect(
    await page.evaluate(() => caches.match('/__varno_release_ready__', { cacheName: 'lumatra-shell-web-1.32.49' })),
  ).toBeUndefined();
  expect(await audit(page)).toMatchObject({ version: '1.32.48', complete: true });

  // With the right content back, the next look must succeed: a failed attempt may not block the
  // release for good.
  site.alter('/late.js', 'good');
  expect(await update(page)).toBe('installed');
});

test('a release comes whole although an answer gets lost on the way', async ({ page, site }) => {
  await install(page, await site.open());
  await site.publish('1.32.49', { 'late.js': 'late' });
  site.losing.add('/late.js');
  expect(await update(page)).toBe('installed');
  // Shows that the answer really was lost; otherwise the test would pass without a second request.
  expect([...site.losing]).toEqual([]);
});

test('a new release waits for the user, and for the other pages to be closed', async ({ page, site, context }) => {
  const address = await site.open();
  await install(page, address);
  await site.publish('1.32.49');
  expect(await update(page)).toBe('installed');
  // The version asked for must be the one that waits: 1.32.49 is there, 1.32.50 is not.
  expect(await apply(page, '1.32.50')).toEqual({ ok: false, error: '新版正在准备，请稍后重试' });

  const other = await context.newPage();
  await other.goto(`${address}/login`);
  // The login page counts as a second client, because the worker would change under it as well.
  expect((await audit(page)).clientCount).toBe(2);
  expect(await apply(page, '1.32.49')).toEqual({ ok: false, error: '请先关闭其他柏砚页面，再更新此页' });
  await other.close();

  // Takes app.js out of the finished cache by hand. The release was whole when it was installed,
  // so the worker must check again when it is applied. False means that no such file was found,
  // and the test would then prove nothing.
  const lost = await page.evaluate(async () => {
    const cache = await caches.open('lumatra-shell-web-1.32.49');
    const [file] = (await cache.keys()).filter(({ url }) => url.includes('/app.js?'));
    return file ? cache.delete(file) : false;
  });
  expect(lost).toBe(true);
  expect(await apply(page, '1.32.49')).toEqual({ ok: false, error: '新版资源未完整下载，当前页面保持原样' });
  expect((await audit(page)).version).toBe('1.32.48');

  // With repair set the missing file is fetched again before the release takes over. The change is
  // polled, as it may follow the answer.
  expect(await apply(page, '1.32.49', 'waiting', true)).toEqual({ ok: true });
  await expect.poll(async () => (await audit(page)).version).toBe('1.32.49');
  await page.reload();
  await expect(page).toHaveTitle('release 1.32.49');
  // The release before stays as the way back.
  expect((await audit(page)).rollbackCache).toBe('lumatra-shell-web-1.32.48');
});

test('a repair fetches the release anew, or says what is wrong with it', async ({ page, site }) => {
  await site.publish('1.32.48', { 'late.js': 'good' });
  await install(page, await site.open());
  // Held back so that the true manifest can be put in place again for the last repair.
  const manifest = site.files.get('/web-release.json');
  const repair = () => apply(page, '1.32.48', 'active', true);

  site.alter('/late.js', 'altered');
  expect(await repair()).toEqual({ ok: false, error: 'corrupt release asset' });
  // After a failed repair the release must not be reported as complete.
  expect((await audit(page)).complete).toBe(false);
  site.files.delete('/late.js');
  expect(await repair()).toEqual({ ok: false, error: 'incomplete release' });
  site.alter('/late.js', 'good');
  site.alter('/icons/payment-coupon-user.png', 'altered');
  expect(await repair()).toMatchObject({ ok: false });
  site.alter('/icons/payment-coupon-user.png', 'picture of coupon');
  // One space at the end leaves the JSON with the same meaning but changes its hash, so the bytes
  // themselves have to be compared.
  site.alter('/web-release.json', `${manifest?.body} `);
  expect(await repair()).toEqual({ ok: false, error: 'release manifest hash mismatch' });
  site.files.delete('/web-release.json');
  expect(await repair()).toEqual({ ok: false, error: 'release manifest unavailable' });

  if (manifest) site.files.set('/web-release.json', manifest);
  expect(await repair()).toEqual({ ok: true });
  expect((await audit(page)).complete).toBe(true);
});

test('behind a dead line the page opens as it was kept', async ({ page, site }) => {
  await install(page, await site.open());
  // A closed site refuses at once, a silent one gives no answer to react to. The kept page must
  // appear all the same.
  site.isSilent = true;
  await page.reload();
  await expect(page).toHaveTitle('release 1.32.48');
});

test('a file is served only under its own tag', async ({ page, site }) => {
  await install(page, await site.open());
  const worker = site.files.get('/sw.js');
  await site.publish('1.32.49', { 'late.js': 'late' });
  // The browser looks for a new worker by itself, and that one would ask for the file too.
  if (worker) site.files.set('/sw.js', worker);
  // The tagged address comes from the manifest of 1.32.49, while the worker is still that of
  // 1.32.48. The file is therefore not in its cache and must be fetched on demand.
  const url = JSON.parse(String(site.files.get('/web-release.json')?.body)).assets.find(({ url }: { url: string }) =>
    url.startsWith('/late.js'),
  ).url;
  // The server has a late.js, but under another tag. The request is refused with 409, so that
  // content of one release is not taken for that of another.
  expect(await status(page, '/late.js?v=0123456789abcdef')).toBe(409);
  expect(await status(page, url)).toBe(200);
  // It is fetched first and run then: the second question must find it.
  expect(await page.evaluate(async (url) => (await caches.match(url)) !== undefined, url)).toBe(true);
  site.alter('/late.js', 'changed');
  expect(await status(page, url)).toBe(200);
  // The status alone would not show where the answer came from. A single request in the site's
  // record proves that the second one was served from the cache.
  expect(site.asked.filter((address) => address === url)).toHaveLength(1);
});

test('pages that must be fresh, and data, are never kept', async ({ page, site }) => {
  const address = await site.open();
  await install(page, address);
  const fresh = ['/admin', '/device-setup', '/employee', '/employee.js', '/developer/start', '/api/products'];
  // The pages must load properly here: a failed answer would not be kept anyway, and the check
  // below would mean nothing.
  for (const path of fresh) site.alter(path, '<title>fresh</title>');
  // The odd capitals check that the header is recognised in whatever case it is written.
  site.files.set('/login', { body: Buffer.from('<title>private</title>'), headers: { 'Cache-Control': 'No-Store' } });
  for (const path of [...fresh, '/login']) await page.goto(`${address}${path}`);
  await page.goto(`${address}/app`);
  // Gathers the paths from all caches, without their queries. Finding /app among them shows that
  // the collecting works, so the empty result for the others counts.
  const kept = await page.evaluate(async () => {
    const names = await caches.keys();
    const requests = await Promise.all(names.map(async (name) => (await caches.open(name)).keys()));
    return requests.flat().map(({ url }) => new URL(url).pathname);
  });
  expect(kept).toContain('/app');
  expect(kept.filter((path) => [...fresh, '/login'].includes(path))).toEqual([]);

  // A server that answers with an error is treated like one that is away: the kept page is shown,
  // not the broken one.
  site.files.set('/app', { body: Buffer.from('<title>broken</title>'), status: 502 });
  await page.goto(`${address}/app?again=1`);
  await expect(page).toHaveTitle('release 1.32.48');
  site.files.set('/employee', { body: Buffer.of(), status: 302, headers: { Location: '/login' } });
  await expect(page.goto(`${address}/employee`)).rejects.toThrow();
});

/** Earlier releases as their workers left them, oldest first; an empty one holds nothing at all. */
async function leaveCaches(page: Page, names: Record<string, string[]>): Promise<void> {
  await page.evaluate(async (names) => {
    // Created one after another, because caches.keys gives the names in order of creation and the
    // expected lists rely on it.
    for (const [name, paths] of Object.entries(names)) {
      const cache = await caches.open(name);
      for (const path of paths) await cache.put(path, new Response('old'));
    }
  }, names);
}

const cacheNames = (page: Page): Promise<string[]> => page.evaluate(() => caches.keys());

test('of the earlier releases one stays, and whatever holds more than the program', async ({ page, site }) => {
  const address = await site.open();
  // Caches belong to an origin, so a page of the site must be open before they can be laid out,
  // and still without a worker that could tidy them.
  await page.goto(address);
  // Versions count by number, so 1.32.9 is older than 1.32.10. Of those before 1.32.48, 1.32.47
  // stays as the latest and 1.32.9 because of its photo; v1.2 and the empty 1.32.10 go. 1.33 is
  // newer, and the two photo caches are no releases, so these three stay as well.
  await leaveCaches(page, {
    'lumatra-shell-v1.2': ['/old.js'],
    'lumatra-shell-web-1.32.9': ['/old.js', '/photos/cow.png'],
    'lumatra-shell-1.32.10': [],
    'lumatra-shell-web-1.32.47': ['/old.css'],
    'lumatra-photo-preview-0123456789abcdef': ['/old.css'],
    'lumatra-shell-web-1.33': ['/new.js'],
    photos: ['/photos/pig.png'],
  });
  await install(page, address);
  await expect
    .poll(() => cacheNames(page))
    .toEqual([
      'lumatra-shell-web-1.32.9',
      'lumatra-shell-web-1.32.47',
      'lumatra-photo-preview-0123456789abcdef',
      'lumatra-shell-web-1.33',
      'photos',
      'lumatra-shell-web-1.32.48',
    ]);
  // Outside the phone app this message gets no answer, so null after one second is the expected
  // result.
  expect(await ask(page, { type: 'VARNO_PRUNE_PROGRAM_CACHE' }, 'active', 1000)).toBeNull();
});

test('in the phone app no earlier release stays', async ({ page, site }) => {
  // The address is what sets this case apart: the worker is installed in the same way as above.
  const address = await site.open('127.0.0.1');
  await page.goto(address);
  await leaveCaches(page, {
    'lumatra-shell-web-1.32.9': ['/old.js', '/photos/cow.png'],
    'lumatra-shell-web-1.32.47': ['/old.css'],
    'lumatra-photo-preview-0123456789abcdef': ['/old.css'],
  });
  await install(page, address);
  // Here 1.32.47 and the preview go too, as they hold nothing but program files. 1.32.9 is still
  // spared for its photo.
  await expect.poll(() => cacheNames(page)).toEqual(['lumatra-shell-web-1.32.9', 'lumatra-shell-web-1.32.48']);
  // The tidying was already done during install, so the request finds nothing left to delete and
  // counts 1.32.9 as the one protected cache.
  expect(await ask(page, { type: 'VARNO_PRUNE_PROGRAM_CACHE' })).toMatchObject({
    ok: true,
    version: '1.32.48',
    deleted_caches: 0,
    retained_rollback: '',
    protected_caches: 1,
  });
});
