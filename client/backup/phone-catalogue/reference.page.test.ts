/*
 * Tests the lists as the page offers them on `window.VarnoCatalogReference`, against a scripted
 * server and the browser's real storage keys. Each test lines up the server's answers by path,
 * calls the lists, then looks at the outcome, at what `cached` returns and at which requests were
 * sent. `startPhoneCatalogue` has to run before the lists are picked up from `window`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { catalogPaths } from '../../../contract/catalog';
import { purchasePaths } from '../../../contract/purchase';
import { json, openScriptedPage, refusal, type ScriptedServer } from '../../core/requests-under-test';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import type { CatalogReferenceCache } from '../services';
import { startPhoneCatalogue } from './start';

/**
 * Each call makes a new answer, since the body of a Response can be read only once.
 */
const categories = json.bind(null, { items: [{ id: '1', name: '饮料' }] });
const units = json.bind(null, { units: [{ code: 'u', name: '件' }] });
const suppliers = (ids: string[], total: number, resource = '7'): Response =>
  json({ protocol: 1, resource, total, items: ids.map((id) => ({ source: 'LUMATRA', id })) });

let server: ScriptedServer;
let lists: CatalogReferenceCache;
let isOffline: boolean;

beforeEach(() => {
  localStorage.clear();
  server = openScriptedPage();
  startPhoneCatalogue();
  isOffline = false;
  provide({
    // Asked anew each time, so a test can go offline half way by setting `isOffline`.
    catalogBackupContext: () => ({ key: '["7","1"]', resource: '7', canReadBackup: true, offline: isOffline }),
  });
  if (!window.VarnoCatalogReference) throw new Error('no lists');
  lists = window.VarnoCatalogReference;
});
afterEach(() => vi.unstubAllGlobals());

const connectAnew = () => window.dispatchEvent(new CustomEvent('varno:catalog-connected'));
const never = () => new Promise<Response>(() => {});

test('a list is read from where an older database has it, and is then at hand without one', async () => {
  server.answer(catalogPaths.categories, refusal(404));
  server.answer(catalogPaths.posCategories, categories());
  // The second call comes while the first is under way and joins it, so one 404 and one list serve
  // both.
  const reads = [lists.categories(), lists.categories()];
  expect(await reads[0]).toBe(await reads[1]);
  isOffline = true;
  await expect(lists.categories()).rejects.toThrow('当前离线，显示本机备份');
  expect(lists.cached('categories')).toEqual([{ id: '1', name: '饮料' }]);
  provide({ catalogBackupContext: () => ({ key: '["7","2"]', resource: '7', canReadBackup: true, offline: false }) });
  expect(lists.cached('categories'), 'of another account').toBeNull();
});

test.each([
  ['a computer that was away for a moment', [503], undefined],
  ['a network that was', [0], undefined],
  ['one that stays away', [503, 503], 503],
  ['what doesn’t pass', [422], 422],
])('%s', async (_name, failures, status) => {
  // Fails once for each status in the row, then returns the list. 503 twice uses up the single
  // second try and comes out as 503; 422 isn't tried again.
  const read = vi.fn(async () => 'list');
  for (const failure of failures) {
    read.mockRejectedValueOnce(Object.assign(new Error('连接请求失败'), { status: failure }));
  }
  const outcome = await lists.read(read, { retryDelay: 1 }).catch((error: unknown) => error);
  expect(outcome).toEqual(status ? expect.objectContaining({ status }) : 'list');
  expect(read).toHaveBeenCalledTimes(status === 422 ? 1 : 2);
});

test('a read ends when its time is up, or when its caller gives up', async () => {
  // `never` doesn't settle and takes no notice of a signal, so the end has to come from the limit
  // around the reader.
  await expect(lists.read(never, { timeout: 1 })).rejects.toMatchObject({ status: 408 });
  const abort = new AbortController();
  const read = lists.read(never, { signal: abort.signal });
  abort.abort();
  await expect(read).rejects.toMatchObject({ name: 'AbortError' });
});

test('a database that refuses its lists leaves none of them here, until it is connected anew', async () => {
  for (const kind of ['categories', 'units', 'suppliers'] as const) lists.remember(kind, [1]);
  const denied = vi.fn();
  window.addEventListener('varno:catalog-reference-denied', denied, { once: true });
  server.answer(purchasePaths.suppliers, refusal(403));
  await expect(lists.suppliers()).rejects.toMatchObject({ status: 403 });
  expect(denied).toHaveBeenCalledOnce();
  // The three lists are gone and just the mark of the refusal is left; because of it the next call
  // fails without a request.
  expect(Object.keys(localStorage)).toEqual(['varnoCatalogReferenceDenied:v1:["7","1"]']);
  await expect(lists.categories()).rejects.toMatchObject({ status: 403 });
  expect(server.to(catalogPaths.categories)).toEqual([]);

  connectAnew();
  expect(lists.remember('units', [2])).toBe(true);
  expect(lists.cached('units')).toEqual([2]);
});

test('an answer from before a change made here, or from before the last connection, is dropped', async () => {
  // The first answer changes the list while its own request is open, so the count goes from 0 to 1
  // and the answer is dropped. The second connects anew, which raises the epoch. The list changed
  // here outlasts both.
  server.answer(
    catalogPaths.categories,
    () => {
      lists.applyMutation('categories', [{ id: 'new' }]);
      return categories();
    },
    () => {
      connectAnew();
      return categories();
    },
  );
  await expect(lists.categories()).rejects.toThrow();
  await expect(lists.categories()).rejects.toThrow('已切换');
  expect(lists.cached('categories')).toEqual([{ id: 'new' }]);
});

// Where null is expected, the read must fail as a whole. In the last row three items match the
// total of 3, but supplier 2 comes twice and one is missing.
test.each([
  ['whole', [suppliers(['1', '2'], 3), suppliers(['3'], 3)], ['1', '2', '3']],
  ['empty', [suppliers([], 0)], []],
  ['longer by now', [suppliers(['1', '2'], 3), suppliers(['3'], 4)], null],
  ['of another database by now', [suppliers(['1'], 2), suppliers(['2'], 2, '8')], null],
  ['shorter than it says', [suppliers(['1'], 2), suppliers([], 2)], null],
  ['moved between two pages', [suppliers(['1', '2'], 3), suppliers(['2'], 3)], null],
])('a list of suppliers that is %s', async (_name, pages, ids) => {
  server.answer(purchasePaths.suppliers, ...pages);
  const list = await lists.suppliers().catch(() => null);
  expect(list?.items.map(({ id }) => id) ?? null).toEqual(ids);
  // For suppliers the whole reply is kept, not just its items. After a failure nothing is stored,
  // and both sides are null.
  expect(lists.cached('suppliers')).toEqual(list);
});

test('the lists are read anew one after the other, and make way for whoever edits a product', async () => {
  document.body.innerHTML = '<dialog id="posProductEditor"></dialog>';
  const editor = element<HTMLDialogElement>('#posProductEditor');
  vi.stubGlobal('VarnoAndroid', {});
  const endRead = vi.fn<() => void>();
  // The first request for categories stays open until `endRead`, so that editing can begin in the
  // middle of it.
  server.answer(
    catalogPaths.categories,
    () => new Promise((_, reject) => endRead.mockImplementation(() => reject(new DOMException('', 'AbortError')))),
    categories(),
  );
  server.answer(catalogPaths.unitsManage, units());
  server.answer(purchasePaths.suppliers, suppliers(['1'], 1));
  const refresh = lists.refreshAll();
  expect(lists.refreshAll()).toBe(refresh);
  await vi.waitFor(() => expect(server.sent).toHaveLength(1));
  // This changes the dialog's `open` attribute, which breaks off the pass; the refresh then waits
  // in the budget's queue for a background place.
  editor.show();
  const budget = window.VarnoAndroidReadBudget;
  await vi.waitFor(() => expect(budget?.snapshot().queued).toBe(1));
  endRead();
  expect(server.sent).toHaveLength(1);
  editor.close();
  await refresh;
  // One request from the pass that was broken off, then one for each of the three lists.
  expect(server.sent).toHaveLength(4);
  expect([lists.cached('categories'), lists.cached('units'), lists.cached('suppliers')]).not.toContain(null);
});
