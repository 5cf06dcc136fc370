/*
 * Runs the offline bar on its real markup, with a pretended phone app and scripted services around
 * it. Before each test the database is unavailable and a complete backup exists, so the bar starts
 * out visible with its backup key usable. The tests then change one fact, redraw through
 * `renderOfflineProductDraftCard` and read the texts and keys.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openScriptedPage } from '../../core/requests-under-test';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { element, pretendHost } from '../../ui/page-under-test';
import { startOfflineBar } from './bar';
import markup from './bar.html?raw';

const status = { complete: true, item_count: 5000, last_success: '2026-09-07T12:00:00Z' };
const connected = { mode: 'lan', label: '', reason: '', resource_id: '7' } as const;

/**
 * The services below read these two through closures, so a test can change them after `provide`
 * and needs only a redraw.
 */
let isUsingBackup: boolean;
let permissions: string[];
const chooser = { chooseAvailableBackup: vi.fn() };

/** The phone app, which has just lost its database and has a whole copy of it. */
beforeEach(() => {
  pretendHost('VarnoAndroid/1.0.0');
  window.VarnoAndroid = {
    // The bridge answers with JSON text, not with an object, as the bar parses it itself.
    getProductBackupStatus: () => JSON.stringify(status),
    searchProductBackupProductsPage: () => '',
  };
  openScriptedPage({ databaseConnection: { ...connected, mode: 'unavailable' } });
  document.body.innerHTML = markup;
  isUsingBackup = false;
  permissions = ['view_products'];
  provide({
    usingChosenDatabaseBackup: () => isUsingBackup,
    databaseBackupChoice: () => ({ ...JSON.parse('{}'), ...chooser }),
    androidProductBackupResource: () => services.selectedDatabaseResource(),
    activeOfflineAuthorizationLease: () => ({ ...JSON.parse('{}'), permissions }),
    androidCatalogScope: () => 'scope',
    verifiedAndroidBackupStatus: vi.fn(),
    retryCurrentDatabaseBackup: vi.fn(async () => false),
    renderLocalNewProducts: () => {},
    showWaitingEdits: () => {},
    offlineProductDrafts: () => [],
    androidCatalogOnline: () => false,
  });
  // Must follow the markup, since the click handlers are attached to keys found at this moment.
  // Starting draws nothing, hence the explicit draw after it.
  startOfflineBar();
  services.renderOfflineProductDraftCard();
});
afterEach(() => {
  delete window.VarnoAndroid;
  pretendHost();
  document.body.replaceChildren();
});

const isShown = () => !element('#androidOfflineDraftShortcut').classList.contains('hidden');
const line = () => element('#androidOfflineDataSummary').textContent;
const time = () => element('#androidOfflineBackupSummary').textContent;
const activate = () => element<HTMLButtonElement>('#androidOfflineActivate');
const reconnect = () => element<HTMLButtonElement>('#androidOfflineReconnect');

test('the bar says how old the products are, from the loss of the database until it is back', () => {
  expect(line()).toContain('可以先用手机备份');
  // Only the hour is left open; the date and the full hour come from `last_success`.
  expect(time()).toMatch(/^备份时间 2026-09-07\s+\d\d:00$/);
  isUsingBackup = true;
  services.renderOfflineProductDraftCard();
  expect(line()).toBe('正在用手机备份：中心店，5.000 种商品');
  expect(activate().disabled).toBe(true);
  isUsingBackup = false;
  // With a working connection and no backup in use, nothing is left that keeps the bar visible.
  state.databaseConnection = connected;
  services.renderOfflineProductDraftCard();
  expect(isShown()).toBe(false);
});

// The first two cases fail on the right to read, before the copy is looked at; the third may read
// it, but its verification throws.
test.each([
  ['a device without the right to it', () => permissions.pop(), '不能用商品备份'],
  ['a device that the database has refused', () => (state.androidCatalogDeniedScope = 'scope'), '不能用商品备份'],
  [
    'half a copy',
    () =>
      provide({
        verifiedAndroidBackupStatus: () => {
          throw new Error('不完整');
        },
      }),
    '没有能用的备份',
  ],
])('%s is offered no backup', (_name, change, message) => {
  change();
  services.renderOfflineProductDraftCard();
  expect(line()).toContain(message);
  expect(time()).toBe('');
  expect(activate().disabled).toBe(true);
});

test('kept changes are counted once: in the list of waiting saves, where the app has one', () => {
  const drafts = [{ barcode: '779', request_id: 'a', status: 'pending' }];
  provide({ offlineProductDrafts: () => JSON.parse(JSON.stringify(drafts)) });
  services.renderOfflineProductDraftCard();
  const key = element('#openOfflineProductDraftsShortcut');
  // The text joins the caption with the count, so one draft gives a 1 at the end.
  expect([key.classList.contains('hidden'), key.textContent]).toEqual([false, '商品暂存1']);
  // The mere presence of this bridge method moves the count elsewhere and hides the key.
  window.VarnoAndroid = { ...window.VarnoAndroid, saveProductSaveJob: () => '' };
  services.renderOfflineProductDraftCard();
  expect(key.classList.contains('hidden')).toBe(true);
});

test('an account without a database has lost none', () => {
  state.databaseAccess = JSON.parse('{"resources":[]}');
  // The connection is still `unavailable` here; having no selected resource outweighs that.
  provide({ selectedDatabaseResource: () => null });
  services.renderOfflineProductDraftCard();
  expect(isShown()).toBe(false);
});

test('one press tries the database once, and what came of it stays until the next one', async () => {
  reconnect().click();
  reconnect().click();
  // While detection is pending the loss is unknown, so only the busy key keeps the bar on screen.
  state.databaseDetectionPending = true;
  services.renderOfflineProductDraftCard();
  expect([isShown(), reconnect().textContent]).toEqual([true, '正在连接…']);
  state.databaseDetectionPending = false;
  await vi.waitFor(() => expect(line()).toContain('还是连不上'));
  expect(services.retryCurrentDatabaseBackup).toHaveBeenCalledOnce();
  expect(reconnect().textContent).toBe('重新连接');

  // The assignment also serves as the answer: it switches to the backup and reports true.
  chooser.chooseAvailableBackup.mockImplementation(async () => (isUsingBackup = true));
  activate().click();
  await vi.waitFor(() => expect(line()).toContain('正在用手机备份'));
});

test('a backup that could not be opened says so', async () => {
  chooser.chooseAvailableBackup.mockResolvedValue(false);
  activate().click();
  await vi.waitFor(() => expect(line()).toContain('没有打开'));
  // The copy itself is still there, so the key can be pressed again.
  expect(activate().disabled).toBe(false);
});
