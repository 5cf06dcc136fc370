/*
 * Runs loadCatalogFoundation on a small page with stubbed services. The tests judge it by what the
 * renderer was last given, whether the submit button is disabled and what the status says. They
 * steer it through shared variables: `place.offline` for the network, `resource` for the chosen
 * database and `connection` for a page that is still connecting. The first two are set back before
 * each test; `connection` is replaced only by the last one.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { CategoryRecord } from '../../../contract/catalog';
import type { CatalogReferenceCache } from '../../backup/services';
import { ApiError } from '../../core/requests/error';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { loadCatalogFoundation } from './list';

const list = [{ id: '1', name: '饮料', parent_id: null, active: true }] as CategoryRecord[];
const categories = vi.fn(async () => ({ items: list }));
const render = vi.fn();
const place = { key: 'k', resource: '7', canReadBackup: true, offline: false, epoch: 0, denied: false };
let resource = '7';
let connection = Promise.resolve();

const submit = (): HTMLButtonElement => element('[type="submit"]');
const status = (): string => element('#catalogFoundationStatus').textContent ?? '';
/**
 * context.current() is called when the test looks, not when the list was rendered, so the second
 * value tells whether the list can be changed now.
 */
const shown = (): unknown[] => {
  const [records, context] = render.mock.lastCall ?? [];
  return [records, context.current()];
};

beforeAll(() => {
  document.body.innerHTML = `<p id="catalogFoundationStatus"></p><ul id="catalogCategoryList"></ul>
    <form id="catalogCategoryForm"><select id="catalogCategoryParent"></select><button type="submit"></button></form>`;
  provide({
    catalogFoundationResource: () => (resource ? { id: resource } : null),
    selectedDatabaseResource: () => ({ is_owner: true }) as never,
    databaseBackupReadOnly: () => false,
    // The key follows `resource`, so a test that changes it puts a read under way out of date.
    catalogBackupScopeKey: () => `["${resource}","1"]`,
    catalogCategoryKey: (scope) => `categories:${scope}`,
    androidCatalogConnectionFailure: () => false,
    canUseSelectedDatabaseRead: () => false,
    ensureInquiryDatabaseAccess: () => connection,
  });
  window.VarnoCategorySettings = { render };
});
beforeEach(() => {
  localStorage.clear();
  // Only the recorded calls are cleared; `categories` goes on answering with the list.
  vi.clearAllMocks();
  resource = '7';
  // With nothing in the cache, a remembered list can only come from localStorage, where an earlier
  // read of the same test has put it.
  const reference: Partial<CatalogReferenceCache> = { context: () => place, cached: () => null, remember: () => true };
  window.VarnoCatalogReference = { ...reference, categories } as CatalogReferenceCache;
  place.offline = false;
});

test('the list can be changed once the shop has answered, and can only be read while it can’t be asked', async () => {
  expect(await loadCatalogFoundation()).toEqual({ categories: list });
  expect([shown(), submit().disabled, status()]).toEqual([[list, true], false, '']);
  place.offline = true;
  // Cleared so that the empty list of calls below proves that nothing is asked for while offline.
  categories.mockClear();
  await loadCatalogFoundation();
  expect([shown(), submit().disabled, categories.mock.calls]).toEqual([[list, false], true, []]);
  expect(status()).toContain('离线');
});

test('a failure leaves the remembered list, a refusal leaves nothing', async () => {
  // This first read stores the list that the failure below falls back on.
  await loadCatalogFoundation();
  categories.mockRejectedValueOnce(new ApiError(500, { message: '服务器出错' }));
  await loadCatalogFoundation();
  expect([shown(), status()]).toEqual([[list, false], expect.stringContaining('上次读取')]);
  // The refusal also has to remove the stored copy, which the length of 0 shows.
  categories.mockRejectedValueOnce(new ApiError(403, { message: '没有权限' }));
  await loadCatalogFoundation();
  expect([shown(), status(), localStorage.length]).toEqual([[[], false], '没有权限', 0]);
});

test('an answer for the database that was left changes nothing', async () => {
  // The database changes while the answer is on its way: the scope goes from ["7","1"] to
  // ["8","1"], so the answer is dropped and the submit button stays disabled.
  categories.mockImplementationOnce(async () => {
    resource = '8';
    return { items: list };
  });
  expect(await loadCatalogFoundation()).toBeNull();
  expect([shown(), submit().disabled]).toEqual([[[], false], true]);
});

test('nobody is told that there is no database while the page still connects', async () => {
  resource = '';
  let connect = (): void => {};
  // The promise stays open until connect() is called, which leaves time to look at the status
  // while the page has no database yet.
  connection = new Promise((resolve) => {
    connect = resolve;
  });
  const reading = loadCatalogFoundation();
  expect(status()).toBe('正在读取分类…');
  resource = '7';
  connect();
  expect(await reading).toEqual({ categories: list });
});
