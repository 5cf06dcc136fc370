/*
 * Checks what the offline client hands back through cachedApi after rememberAuthenticatedData or
 * sync has stored it, with fetch stubbed in place of a server. The clients share one database and
 * one localStorage, so the first group clears both before each test and only then builds its
 * client. Tests of a download usually sign a user in, call serve, run sync and then read. The
 * second group works on the document instead: controls, links and the browser's online and offline
 * events.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { InstallCard } from '../install/prompt';
import type { OfflineClient } from '../services';
import { LocalDatabase } from './local-database';
import { createOffline } from './start';

/**
 * She has developer access so that the tests can see the offline copy lose it.
 */
const ana = { id: 'u1', user_number: '100001', username: 'ana', developer_access: true };
const luis = { id: 'u2', user_number: '100002', username: 'luis' };
const notReady = '离线账号资料尚未就绪，请恢复连接后重试';
/**
 * Counted from the real clock, so the runs are still valid whenever the tests run.
 */
const nextYear = new Date(Date.now() + 365 * 86_400_000).toISOString();

/**
 * Row 3, for example, gets the barcode 7790000000003 and the identifier SKU-3; the changes come
 * last and win.
 */
const row = (id: number, changes: object = {}) => ({
  id,
  result_status: '普通',
  supplier_name: `Yerba ${id}`,
  match_barcode: String(7790000000000 + id),
  identifiers: [`SKU-${id}`],
  database_barcode: '',
  ...changes,
});

/** A server with two runs, the newer one with exactly one full page of rows. */
function serve(changes: Record<string, () => unknown> = {}) {
  // The ids of the new run go from 0 to 999, and only row 3 has the other status, hence the counts
  // 999 and 1 expected below.
  const rows: Record<string, object[]> = {
    new: Array.from({ length: 1000 }, (_, index) => row(index, index === 3 ? { result_status: '高利润' } : {})),
    old: [row(5000, { database_name: 'Fideos ÑOQUIS' })],
  };
  const asked: string[] = [];
  const answer = (address: string): unknown => {
    const { pathname, searchParams } = new URL(address, location.origin);
    const run = searchParams.get('run_id') ?? '';
    const offset = Number(searchParams.get('offset'));
    const changed = changes[pathname];
    // Called anew for each request, so a test can also use it to act in the middle of a download.
    if (changed) return changed();
    if (pathname === '/api/dashboard') return { current_user: ana, stores: [] };
    // An offset of 1000 in the new run gives an empty list, which is how the download learns that
    // the full page was the last.
    if (pathname === '/api/purchase-results') return rows[run]?.slice(offset, offset + 1000);
    if (pathname === '/api/promotion-combos') return [{ name: `combo of ${run}` }];
    if (pathname !== '/api/result-runs/index') return null;
    // The index lists the old run first, and the new one started earlier. Neither that order nor
    // the start alone puts the new run first; its finish in April against the other's start in
    // March does.
    const runs = [
      { id: 'old', name: 'A', started_at: '2026-03-01T10:00:00Z', expires_at: nextYear },
      { id: 'new', name: 'B', started_at: '2026-01-01', finished_at: '2026-04-01T10:00:00Z', expires_at: nextYear },
    ];
    return { schema_version: 1, generated_at: '2026-04-02T00:00:00Z', runs };
  };
  vi.stubGlobal('fetch', async (address: string) => {
    asked.push(address);
    const reply = answer(address);
    // A ready Response passes unchanged, so a test can choose the status; anything else becomes
    // JSON with status 200.
    return reply instanceof Response ? reply : Response.json(reply);
  });
  return asked;
}

// A page gives up on storage that takes long to open; a busy browser does so the first time.
beforeAll(() => vi.waitFor(() => new LocalDatabase().open()));

describe('what the device shows without a network', () => {
  let page: OfflineClient;

  beforeEach(async () => {
    // The order matters: clearing through a client may leave marks in localStorage, so that is
    // emptied next, and the client under test is built last.
    await createOffline(new InstallCard()).clear();
    localStorage.clear();
    page = createOffline(new InstallCard());
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
    document.body.className = '';
  });

  test('is what the server last said of the user', async () => {
    expect(await page.rememberAuthenticatedData('/api/auth/me', ana)).toBe(true);
    // The query is no part of the match: this counts as the dashboard.
    expect(await page.rememberAuthenticatedData('/api/dashboard?now=1', { current_user: ana, stores: ['s'] })).toBe(
      true,
    );
    expect(await page.rememberAuthenticatedData('/api/account', { ...ana, has_avatar: true })).toBe(true);
    // False means that nothing was kept, here because the address has no offline copy and below
    // because there is no user.
    expect(await page.rememberAuthenticatedData('/api/categories', [ana])).toBe(false);
    expect(await page.rememberAuthenticatedData('/api/auth/me', null)).toBe(false);

    const offline = { developer_access: false, offline_session: true };
    expect(await page.cachedApi('/api/auth/me')).toMatchObject({ ...ana, ...offline });
    expect(await page.cachedApi('/api/account')).toMatchObject({ has_avatar: true, ...offline });
    // No run is stored yet, so the latest run and the counts are filled with empty values.
    expect(await page.cachedApi('/api/dashboard')).toEqual({
      current_user: { ...ana, ...offline },
      stores: ['s'],
      latest_run: null,
      counts: {},
    });
    expect(await page.cachedApi('/api/network-info')).toMatchObject({ public_url: location.origin, offline: true });
    await expect(page.cachedApi('/api/auth/me', { method: 'post' })).rejects.toThrow('离线模式只能查看数据');
    await expect(page.cachedApi('/api/categories')).rejects.toThrow('没有离线资料');
  });

  test('are all runs with all their rows', async () => {
    const updated = vi.fn();
    // Listens before the download starts, because sync sends the event before it returns.
    window.addEventListener('offline-cache-updated', updated, { once: true });
    await page.rememberAuthenticatedData('/api/auth/me', ana);
    const asked = serve();
    expect(await page.sync()).toBe(true);
    expect(updated).toHaveBeenCalledOnce();
    // The full first page forces a second request at offset 1000. The address of the combos has no
    // limit after the run id, so it isn't counted.
    expect(asked.filter((address) => address.includes('run_id=new&limit'))).toHaveLength(2);

    const runs = await page.cachedApi('/api/result-runs');
    expect(runs).toMatchObject([{ id: 'new', expires_at: nextYear }, { id: 'old' }]);
    expect(JSON.stringify(runs)).not.toContain('rows');
    expect(await page.cachedApi('/api/dashboard')).toMatchObject({
      latest_run: { id: 'new' },
      counts: { 普通: 999, 高利润: 1 },
    });
    const results = '/api/purchase-results';
    // Without a run id the latest run answers, and without a limit 500 of its 1000 rows.
    expect(await page.cachedApi(results)).toHaveLength(500);
    // Only 10 of the 1000 rows are left after offset 990.
    expect(await page.cachedApi(`${results}?limit=1000&offset=990`)).toHaveLength(10);
    expect(await page.cachedApi(`${results}?status=高利润`)).toMatchObject([{ id: 3 }]);
    // The stored name is in capitals, so the search must ignore case for Ñ as well.
    expect(await page.cachedApi(`${results}?run_id=old&q=ñoquis`)).toMatchObject([{ id: 5000 }]);
    expect(await page.cachedApi(`${results}?run_id=gone`)).toEqual([]);
    expect(await page.cachedApi('/api/promotion-combos?run_id=old')).toEqual([{ name: 'combo of old' }]);
    // All 1001 rows of both runs match, but the answer stops at 200.
    expect(await page.cachedApi('/api/price-search?q=yerba')).toHaveLength(200);
    // This row is in the old run only, so the price search must look beyond the latest one.
    expect(await page.cachedApi('/api/price-search?q=sku-5000')).toMatchObject([{ identifiers: ['SKU-5000'] }]);
  });

  test('leaves the device with the day it expires', async () => {
    await page.rememberAuthenticatedData('/api/auth/me', ana);
    serve();
    await page.sync();
    // Only the date is faked; real timers keep running for whatever waits on them.
    vi.useFakeTimers({ toFake: ['Date'] });
    // The clock stands exactly at the expiry, so a run is already gone at that moment, not just
    // after it.
    vi.setSystemTime(Date.parse(nextYear));
    expect(await page.cachedApi('/api/result-runs')).toEqual([]);
    vi.useRealTimers();
    // By the real date the runs would be valid again. An empty list shows that they were deleted
    // and not merely hidden.
    expect(await page.cachedApi('/api/result-runs')).toEqual([]);
  });

  test('is gone before anything of another account is kept', async () => {
    await page.rememberAuthenticatedData('/api/auth/me', ana);
    await page.rememberAuthenticatedData('/api/account', ana);
    serve();
    await page.sync();
    await page.rememberAuthenticatedData('/api/auth/me', luis);
    expect(await page.cachedApi('/api/result-runs')).toEqual([]);
    await expect(page.cachedApi('/api/dashboard')).rejects.toThrow('没有离线缓存，请先联网登录并完成同步');
    await expect(page.cachedApi('/api/account')).rejects.toThrow('离线资料');
  });

  test('is nothing after a sign-out, until the next sign-in', async () => {
    await page.rememberAuthenticatedData('/api/auth/me', ana);
    await page.clear();
    await expect(page.cachedApi('/api/auth/me')).rejects.toThrow(notReady);
    // A newly built client refuses too, so the sign-out is recorded on the device and not just in
    // the first client's memory.
    await expect(createOffline(new InstallCard()).cachedApi('/api/network-info')).rejects.toThrow(notReady);
    await page.rememberAuthenticatedData('/api/auth/me', ana);
    expect(await page.cachedApi('/api/auth/me')).toMatchObject({ id: 'u1' });
  });

  test('never comes from a download that a sign-out or another page overtook', async () => {
    // The second way uses another client, which shares only the device's storage with the one that
    // downloads.
    for (const overtake of [() => page.clear(), () => createOffline(new InstallCard()).clear()]) {
      await page.rememberAuthenticatedData('/api/auth/me', ana);
      let clearing: Promise<void> | undefined;
      serve({
        '/api/promotion-combos': () => {
          // Both runs ask for their combos, but the clearing starts once.
          clearing ??= overtake();
          return [];
        },
      });
      expect(await page.sync()).toBe(false);
      await clearing;
      // With the account marker gone, the answer depends on the stored runs themselves: an empty
      // list means that the overtaken download wrote none.
      localStorage.removeItem('varno-offline-account');
      expect(await page.cachedApi('/api/result-runs')).toEqual([]);
    }
  });

  test('is not replaced by the data of somebody else who signed in meanwhile', async () => {
    await page.rememberAuthenticatedData('/api/auth/me', ana);
    // The marker holds the fingerprint of u1 while the dashboard names u2, so sync gives up before
    // it asks for any rows.
    serve({ '/api/dashboard': () => ({ current_user: luis }) });
    expect(await page.sync()).toBe(false);
    expect(await page.cachedApi('/api/result-runs')).toEqual([]);
  });

  // The last column tells whether the page goes offline. A 403 is a proper answer from a reachable
  // server, so the page stays online.
  test.each([
    ['the server fails', () => Response.json({}, { status: 503 }), '(503)', true],
    ['the network fails', () => Promise.reject(new TypeError('Failed to fetch')), '连接请求失败', true],
    ['the account may not read the runs', () => Response.json({}, { status: 403 }), '(403)', false],
  ])('when %s the download says so', async (_, answer, text, isOffline) => {
    vi.stubGlobal('fetch', async () => answer());
    await expect(page.sync()).rejects.toThrow(text);
    expect(page.isOffline).toBe(isOffline);
    expect(document.body.classList.contains('offline-mode')).toBe(isOffline);
    // Offline, a second sync returns false without asking. Online it must ask and fail again,
    // which also shows that the first failure released the running flag.
    expect(await page.sync().catch(() => 'tried')).toBe(isOffline ? false : 'tried');
  });
});

describe('offline mode', () => {
  afterEach(() => {
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });

  test('switches off what needs the server and gives back only that', () => {
    document.body.innerHTML = `
      <form id="settingsForm"><button id="save"></button><button id="locked" disabled></button>
        <button id="fold" data-crawler-card-toggle></button></form>
      <a id="exportButton" href="/api/export.xlsx">导出</a><button id="other"></button>`;
    const page = createOffline(new InstallCard());
    const disabled = () => [...document.querySelectorAll('button:disabled')].map(({ id }) => id);
    const link = document.querySelector('#exportButton');
    page.setOfflineMode(true);
    // The fold button is in the form too but stays usable, and the last button lies outside the
    // listed controls.
    expect(disabled()).toEqual(['save', 'locked']);
    expect([link?.className, link?.ariaDisabled]).toEqual(['offline-disabled', 'true']);
    page.setOfflineMode(false);
    // This one was disabled beforehand, so the return of the network must not enable it.
    expect(disabled()).toEqual(['locked']);
    expect([link?.className, link?.ariaDisabled]).toEqual(['', 'false']);
  });

  test('follows the network, and fetches the runs anew when it is back', async () => {
    document.body.innerHTML = '<a class="offline-disabled" href="#gone">导出</a>';
    const asked = serve();
    // Initializing has to succeed even though the service worker can't be registered.
    vi.spyOn(navigator.serviceWorker, 'register').mockRejectedValue(new Error('no worker in this test'));
    const page = createOffline(new InstallCard());
    await page.initialize();
    window.dispatchEvent(new Event('offline'));
    expect(page.isOffline).toBe(true);
    document.querySelector('a')?.click();
    // An unchanged hash proves that the click on the disabled link was cancelled.
    expect(location.hash).toBe('');
    // Nobody hands out the promise of the download that the online event starts, so its closing
    // event is awaited, with the listener in place beforehand.
    const updated = new Promise((resolve) => window.addEventListener('offline-cache-updated', resolve, { once: true }));
    window.dispatchEvent(new Event('online'));
    expect(page.isOffline).toBe(false);
    await updated;
    expect(asked).toContain('/api/result-runs/index');
  });
});
