/*
 * Moves an owner between databases 7 and 8 while the overview and the product list arrive only
 * when a test gives them. The set-up starts in 7, then lets the server name 8 and reconnects, so
 * each test begins with the answers for 8 still open. Products are made from the id of their shop,
 * so the barcodes on the screen tell whose list is shown.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { databasePaths } from '../../../../contract/database';
import { inquiryPaths } from '../../../../contract/inquiry';
import { synchronizeDatabaseBackupScope } from '../../../backup/in-use/scope-change';
import { coreState } from '../../../core/initial-state';
import { loadVisiblePanel } from '../../../core/navigation/panel-loading';
import type { ApiOptions } from '../../../core/requests/options';
import { provide, services } from '../../../core/services';
import { beginState } from '../../../core/state';
import { holdSignIn } from '../../../database/checks/page-renewal';
import { reconnectDatabase } from '../../../database/checks/reload';
import { saveResourceId } from '../../../database/chosen/resource';
import { mergeAuthorizedInquiryStores } from '../../../database/chosen/stores';
import { leavePage, openPageAt, ScriptedStore, startUp } from '../../../database/connection-under-test';
import { startOverview } from '../../../database/overview/overview';
import { accessData, overview, storeDatabase, storeOwner } from '../../../database/records-under-test';
import { later, openInquiry, product, search, shownBarcodes } from '../../../inquiry/inquiry-under-test';
import { inquiryState } from '../../../inquiry/state';

/** The inquiry of an owner who goes to another shop and back, on a line on which each answer comes when the test says so. */

const own = storeDatabase();
/**
 * A database of someone else, to which this account has active access.
 */
const other = storeDatabase({ id: '8', shop_name: '永兴超市', is_owner: false, access_status: 'active' });
const both = accessData({ resources: [own, other] });
/** The server's stores have names of their own, which the list of databases doesn't tell. */
const stores = mergeAuthorizedInquiryStores([], both).map((store) => ({
  ...store,
  id: `store-${store.database_resource_id}`,
  onboarding_resource_view: false,
}));

let server: ScriptedStore;
let answers: Record<'overview' | 'products', ReturnType<typeof later>>;

/**
 * Settles the promise that is current at the time of the call; requests that wait for it go on
 * from there.
 */
const give = {
  overview: (shop: string) => answers.overview.give(overview({ resource_id: shop, stores })),
  products: (shop: string) => answers.products.give([product(shop)]),
};

beforeEach(async () => {
  openInquiry();
  server = new ScriptedStore();
  openPageAt(server);
  beginState(coreState, structuredClone(inquiryState), {
    dashboard: overview({ resource_id: '7', stores: stores.slice(0, 1) }),
    signedInIdentity: storeOwner,
    startTabOpened: true,
  });
  holdSignIn(() => true);
  startOverview();
  answers = { overview: later(), products: later() };
  // Taken before it is replaced below. Looked up inside the new function, it would be that
  // function itself and call itself without end.
  const { api } = services;
  provide({
    api: async <T>(path: string, options?: ApiOptions): Promise<T> => {
      // The current promise is looked up with each request, so one sent after answers was renewed
      // waits for the new answer.
      if (path === databasePaths.dashboard) return (await answers.overview.promise) as T;
      const isList = path.startsWith(inquiryPaths.recent) || path.startsWith(inquiryPaths.search);
      return isList ? ((await answers.products.promise) as T) : api<T>(path, options);
    },
    loadVisiblePanel,
    synchronizeDatabaseBackupScope,
    renderDesktopOverview: () => {},
    refreshCurrentLoginDeviceInfo: async () => {},
    fillSettings: (dashboard) => services.renderOwnDatabaseStatus(dashboard),
  });
  await startUp();

  // The move to 8 begins here: the access list grows, and both the host and the saved choice name
  // the new database.
  server.access = both;
  server.host.resourceId = '8';
  saveResourceId('8');
  // Not awaited, since it may depend on an answer that only the test gives.
  void reconnectDatabase('authorization-claimed');
  await vi.advanceTimersByTimeAsync(5000);
});
afterEach(leavePage);

// The same two answers in both orders; neither may take away the products that are shown in the
// end.
test.each<['before' | 'after', (keyof typeof give)[]]>([
  ['before', ['overview', 'products']],
  ['after', ['products', 'overview']],
])('the products of a shop that was just won stay when its overview comes %s them', async (_, order) => {
  for (const answer of order) {
    await give[answer]('8');
    // Whoever asked for the products once more would wait for them.
    answers[answer] = later();
    await vi.advanceTimersByTimeAsync(1000);
  }
  expect(shownBarcodes()).toEqual(['8']);
});

test('a search is answered by the next shop, also when its overview is there before the way to it', async () => {
  await give.overview('8');
  await give.products('8');
  await search('yerba', 'keyword');
  expect(shownBarcodes()).toEqual(['8']);

  // Renewed before the switch, or requests for 7 would at once get the settled answers of 8.
  answers = { overview: later(), products: later() };
  server.host.resourceId = '7';
  // Only 1000 ms pass before the answers for 7 are given, while the server is set to take 5000, so
  // they come ahead of its reply. The 20,000 ms at the end give it time to catch up.
  server.serverDelayMs = 5000;
  void services.selectDatabaseResource('7');
  await vi.advanceTimersByTimeAsync(1000);
  void services.loadDashboard();
  await give.overview('7');
  await give.products('7');
  await vi.advanceTimersByTimeAsync(20_000);
  // Nothing of 8 may be left, although the search was made there.
  expect(shownBarcodes()).toEqual(['7']);
});
