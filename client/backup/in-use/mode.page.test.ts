import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { backupPaths, type DatabaseBackupPage } from '../../../contract/backup';
import type { OfflineAuthorizationLease } from '../../../contract/core';
import { databasePaths } from '../../../contract/database';
import type { ProductBackupStatus } from '../../core/host/bridges';
import { json, openScriptedPage, refusal, type ScriptedServer } from '../../core/requests-under-test';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import type { ProjectedDatabaseResource } from '../../database/services';
import { element, pretendHost } from '../../ui/page-under-test';
import { provideBackupPending } from '../pending';
import { TestPhone } from '../phone-under-test';
import { startDatabaseBackup } from '../start';

/**
 * The second barcode begins with zeros so that the lookup of '102' has something to find.
 */
const products = ['101', '00102'].map((barcode) => ({ barcode }));
const list = '/api/catalog/products/list';
const product = '/api/pos-products/101';
const connection = `${databasePaths.connections}7`;

let server: ScriptedServer;
let database: ProjectedDatabaseResource | null;

/** The store's own computer, whose database doesn't answer while its backup does. */
beforeEach(() => {
  pretendHost('VarnoWindows/1.0.0');
  // The first option is the selected one, so the page starts in store 3; store 4 is there to be
  // changed to.
  document.body.innerHTML = `<select id="priceStoreSelect"><option value="3"><option value="4"></select>
    <div id="headerPosSyncCard"><button id="posSyncButton"><small id="posSyncAction"></small></button></div>
    <table><tbody id="marketSearchBody"></tbody></table><p id="globalSearchStatus"></p>`;
  server = openScriptedPage({
    databaseAccess: JSON.parse('{"local_resource_id":"7","local_store_access":true,"is_store_computer":true}'),
    marketAllRows: [],
    marketSearchRows: [],
    marketDisplayRows: [],
    marketSearchQuery: '',
    marketFullLoadGeneration: 0,
  });
  // Taken before `provide` replaces the service, because the replacement returns this very
  // variable.
  database = services.selectedDatabaseResource();
  provideBackupPending();
  startDatabaseBackup();
  provide({
    notice: vi.fn(),
    hideNotice: vi.fn(),
    // Reads the variable at each call, so a test changes the database just by assigning to it.
    selectedDatabaseResource: () => database,
    inquiryStoreDatabaseResource: () => database,
    loadDatabaseAccess: vi.fn(async () => null),
    currentWindowsMarketLoadKey: () => 'key',
    loadWindowsFullMarketProducts: vi.fn(async () => true),
    applyWindowsFullMarketQuery: () => services.applyChosenWindowsBackupQuery(),
    applyInquirySimilarQuery: () => false,
    isInChosenCategories: () => true,
    filterWindowsMarketRows: (rows) => [...rows],
    renderMarketSearchRows: () => {},
    showInquiryMessage: vi.fn(),
    // Keeps the order scope first, marks second: the marks must be drawn from whatever choice the
    // scope check has left.
    renderOwnDatabaseStatus: () => {
      services.synchronizeDatabaseBackupScope();
      services.renderChosenDatabaseBackupStatus();
    },
    renderOfflineProductDraftCard: () => {},
    renderLocalNewProducts: () => {},
    showWaitingEdits: () => {},
  });
  // Records the starting scope key. Later calls compare with it, and without it the first change
  // in a test would pass for the starting point.
  services.synchronizeDatabaseBackupScope();

  const snapshot = {
    accountId: '1',
    resourceId: '7',
    complete: true,
    lastSuccess: '2026-09-07T12:00:00Z',
    itemCount: products.length,
    snapshotId: 'a',
  };
  const page: DatabaseBackupPage = {
    snapshotId: 'a',
    item_count: products.length,
    items: products,
    has_more: false,
    next_offset: products.length,
  };
  server.answer(`${backupPaths.snapshots}7`, json(snapshot), json(snapshot));
  // One reply holds the whole backup: two items announced, two delivered, and `has_more` false.
  server.answer(backupPaths.products, json(page));
});

afterEach(() => {
  // Host, globals and page outlive a test, so a handheld stub or an open dialog would otherwise
  // reach the next one.
  pretendHost();
  vi.unstubAllGlobals();
  document.body.replaceChildren();
});

const dialog = () => document.querySelector('.lumatra-backup-choice');
const isMarked = () => element('#headerPosSyncCard').dataset.backupInUse === 'true';

/**
 * Goes the way a user would: a 503 on the list brings up the dialog, and its primary button
 * switches to the backup. It returns only once the card is marked, which happens after the rows
 * have been loaded.
 */
async function takeBackup(): Promise<void> {
  server.answer(list, refusal(503));
  // Not awaited, because the test goes on to answer the dialog; the empty catch keeps a rejection
  // from failing the run.
  services.api(list, { transientRetry: false }).catch(() => {});
  await vi.waitFor(() => expect(dialog()).not.toBeNull());
  element('.lumatra-backup-choice .primary').click();
  await vi.waitFor(() => expect(isMarked()).toBe(true));
}

test('at the till nobody is asked about the backup; afterwards he is', async () => {
  document.body.insertAdjacentHTML('beforeend', '<dialog id="outageCheckoutDialog" open></dialog>');
  // The array is evaluated from left to right, so the dialog is looked for only after the prompt
  // has settled.
  expect([await services.promptDatabaseBackup({ status: 503 }), dialog()]).toEqual([false, null]);
  element('#outageCheckoutDialog').remove();
  // Awaiting the offer here would hang: it settles only when the click below closes the dialog.
  const offer = services.promptDatabaseBackup({ status: 503 });
  await vi.waitFor(() => expect(dialog()).not.toBeNull());
  element('.lumatra-backup-choice [data-answer="close"]').click();
  expect(await offer).toBe(false);
});

describe('with the backup in use', () => {
  beforeEach(takeBackup);

  test('its products are listed, and nothing is sent that would change them', async () => {
    expect(state.marketSearchRows).toEqual(products);
    await expect(services.api(product, { method: 'PATCH' })).rejects.toMatchObject({
      status: 409,
      message: expect.stringContaining('本机备份'),
    });
    // The 409 is made on the page itself; the server has seen no request for the product.
    expect(server.to(product)).toHaveLength(0);
  });

  test('the search keeps to the chosen category', () => {
    // Leaves '101' in the category and drops '00102'. The query has to be applied again, since the
    // rows were filtered under the earlier rule.
    provide({ isInChosenCategories: ({ barcode }) => barcode === '101' });
    services.applyChosenWindowsBackupQuery();
    expect(state.marketSearchRows).toEqual([products[0]]);
  });

  test('a product is found whether or not its barcode begins with zeros', () => {
    const show = vi.fn(() => true);
    provide({ showOfflineProductBackup: show });
    expect(services.showChosenWindowsBackupProduct('102')).toBe(true);
    expect(show).toHaveBeenCalledWith(expect.objectContaining({ barcode: '00102' }), expect.anything());
    expect(services.showChosenWindowsBackupProduct('103')).toBe(false);
    // The one notice comes from '103', which the backup lacks; finding '102' gives none.
    expect(services.notice).toHaveBeenCalledOnce();
  });

  test('one retry brings the page back to the database', async () => {
    server.answer(connection, json({ resource_id: '7', connected: true }));
    const retry = services.retryCurrentDatabaseBackup();
    // Checked before the await, as a retry counts as pending only while it runs.
    expect(services.databaseBackupReconnectPending()).toBe(true);
    // `toBe` compares identity: a second press joins the running retry, which is why one scripted
    // answer is enough and the list is loaded once below.
    expect(services.retryCurrentDatabaseBackup()).toBe(retry);
    expect(await retry).toBe(true);
    expect(services.loadWindowsFullMarketProducts).toHaveBeenCalledExactlyOnceWith({ force: true });
    expect(services.databaseBackupReadOnly()).toBe(false);
    expect(isMarked()).toBe(false);
  });

  test('a handheld terminal returns without a list of its own', async () => {
    vi.stubGlobal('VarnoSunmiHandheld', { enabled: () => true });
    // Leaving the copy ends the choice and clears the backup's marker and rows, so read-only mode
    // ends without a catalogue load.
    provide({ leaveSunmiHandheldCopy: services.markDatabaseBackupRecovered });
    server.answer(connection, json({ resource_id: '7', connected: true }));
    expect(await services.retryCurrentDatabaseBackup()).toBe(true);
    expect(services.databaseBackupReadOnly()).toBe(false);
    expect(services.loadWindowsFullMarketProducts).not.toHaveBeenCalled();
  });

  // A reply counts only if it is connected and names the database asked for. The second case is
  // connected, but for 8 instead of 7, and so fails like silence.
  test.each([
    ['does not answer', { resource_id: '7', connected: false }],
    ['answers for another shop', { resource_id: '8', connected: true }],
  ])('a database that %s leaves everything as it is', async (_name, reply) => {
    server.answer(connection, json(reply));
    expect(await services.retryCurrentDatabaseBackup()).toBe(false);
    expect(services.notice).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^重新连接失败：.*没有响应/), true);
    expect(services.databaseBackupReadOnly()).toBe(true);
    expect(state.marketSearchRows).toEqual(products);
  });

  // Each case removes one condition for using the backup. The status is then drawn once, and that
  // single pass must end the choice, empty both lists and take the marks off.
  test.each([
    [
      'the database refuses this device',
      async () => {
        server.answer(list, refusal(403));
        await services.api(list).catch(() => {});
      },
    ],
    [
      'another person signs in',
      () => {
        state.account = JSON.parse('{"id":"2"}');
      },
    ],
    [
      'another database is chosen',
      () => {
        database = database && { ...database, id: '8' };
      },
    ],
    [
      'another store is shown',
      () => {
        // The store is part of the permission key, so 'none|3' becomes 'none|4' while account and
        // database stay the same.
        element<HTMLSelectElement>('#priceStoreSelect').value = '4';
      },
    ],
    [
      'this computer stops keeping the database',
      () => {
        // The scope key doesn't change here, only `authorized` does. The rows go because a chosen
        // backup is still held while the chooser no longer uses one.
        if (state.databaseAccess) state.databaseAccess.local_store_access = false;
      },
    ],
  ])('nothing of it is left once %s', async (_name, change) => {
    await change();
    services.renderOwnDatabaseStatus();
    expect(services.usingChosenDatabaseBackup()).toBe(false);
    expect(state.marketAllRows).toEqual([]);
    expect(state.marketSearchRows).toEqual([]);
    expect(isMarked()).toBe(false);
  });
});

test('a reply that the page waited for at its start is not out of date because of what came with it', () => {
  state.account = null;
  database = null;
  // Account and database are still empty in this context, and an empty value accepts whatever
  // comes later.
  const context = services.databaseBackupApiContext();
  state.account = JSON.parse('{"id":"1"}');
  state.connectionGeneration = 1;
  expect(services.databaseBackupApiContextCurrent(context)).toBe(true);

  // Now account '1' and generation 1 are known, so generation 2 makes the context out of date.
  const known = services.databaseBackupApiContext();
  state.connectionGeneration = 2;
  expect(services.databaseBackupApiContextCurrent(known)).toBe(false);
});

test('a plain browser is offered no backup', async () => {
  pretendHost();
  expect(await services.promptDatabaseBackup({ status: 503 })).toBe(false);
  expect(dialog()).toBeNull();
});

test('a message takes the place of the products', () => {
  state.marketSearchRows = [{ barcode: '1' }];
  services.showOfflineProductSearchMessage('<b>没有</b>');
  expect(state.marketSearchRows).toEqual([]);
  expect(services.showInquiryMessage).toHaveBeenCalledWith('failed', '<b>没有</b>');
  // The tags come back as typed, which shows that the message was set as text; as markup it would
  // read just 没有.
  expect(element('#globalSearchStatus').textContent).toBe('<b>没有</b>');
});

test.each([
  ['with a copy', true, '可以使用本机备份查询'],
  ['without one', false, '可以重新连接'],
])('a phone %s, whose database is away, reads what it can do', (_, complete, advice) => {
  pretendHost('VarnoAndroid/1.0.0');
  vi.stubGlobal('VarnoAndroid', new TestPhone());
  // The scope asks the lease for `view_products`; without it the phone isn't authorized and would
  // show the plain message instead of the advice.
  const authorized = { permissions: ['view_products'] } as OfflineAuthorizationLease;
  provide({
    activeOfflineAuthorizationLease: () => authorized,
    androidCatalogScope: () => '',
    androidProductBackupResource: () => database,
    verifiedAndroidBackupStatus: () => ({ complete }) as ProductBackupStatus,
    androidCatalogAvailable: () => true,
  });
  state.databaseConnection = { mode: 'unavailable', label: '', reason: '', resource_id: '7' };
  state.marketSearchRows = [{ barcode: '1' }];
  // A failed catalogue read that nobody asked for keeps the listed row. The search message further
  // down answers a question, so it empties the list and gives the advice in place of its own text.
  services.showCatalogueFailure('读不到');
  expect(state.marketSearchRows).toHaveLength(1);
  expect(services.showInquiryMessage).not.toHaveBeenCalled();
  services.showOfflineProductSearchMessage('查不到');
  expect(state.marketSearchRows).toEqual([]);
  expect(services.showInquiryMessage).toHaveBeenCalledWith('failed', expect.stringContaining(advice));
});

test('what is being opened goes on while the page learns its database, and stops when another takes its place', () => {
  const known = database;
  database = null;
  // With no earlier key the next call compares the scope with itself and merely stores it, with an
  // empty database id.
  state.databaseBackupScopeKey = undefined;
  services.synchronizeDatabaseBackupScope();
  state.posEditorOpenGeneration = 5;

  database = known;
  services.synchronizeDatabaseBackupScope();
  // From '' to '7' is something learnt, so nothing is cleared and the opening under way keeps its
  // number.
  expect(state.posEditorOpenGeneration).toBe(5);

  if (known) database = { ...known, id: '8' };
  services.synchronizeDatabaseBackupScope();
  // From '7' to '8' is a real change: clearing raises the number from 5 to 6, which outdates the
  // opening.
  expect(state.posEditorOpenGeneration).toBe(6);
});
