import { type Dashboard, databasePaths } from '../../../contract/database';
import type { Id } from '../../../contract/values';
import { holdCurrent } from '../../core/current';
import { databaseChangeEvent } from '../../core/host/change-stream';
import { withMarkup } from '../../core/later-markup';
import { hasDeveloperAccess } from '../../core/rights/capabilities';
import { applyCapabilityVisibility } from '../../core/rights/capability-visibility';
import { provide, services } from '../../core/services';
import { accountScope } from '../../core/sessions/connection-scope';
import { takePageRequest } from '../../core/sign-in/page-request';
import { showSignedInUser } from '../../core/sign-in/shown-user';
import { state } from '../../core/state';
import { isPhoneLayout } from '../../ui/phone-layout';
import { holdSignIn } from '../checks/page-renewal';
import { showStores } from '../chosen/store-selector';
import { withKnownIds } from '../chosen/stores';
import type { LoadDashboardOptions } from '../services';
import { tellOfPutBackAccounts } from './accounts-put-back';
import { assertCanonicalIdentity } from './canonical-identity';
import { renderDesktopOverview, showOverviewFailure, showOverviewSilence } from './page';

const chosenShop = (): Id => services.currentScopedIdentity().resource_id;

/** For the shop that is chosen by the time of the answer. */
async function readDashboard(): Promise<Dashboard> {
  for (;;) {
    const asked = chosenShop();
    const dashboard = await services.api<Dashboard>(databasePaths.dashboard);
    if ([asked, String(dashboard.resource_id)].includes(chosenShop())) return dashboard;
  }
}

/** Somebody has chosen another shop, perhaps in another window: what stands there is the former one's. */
function followChosenShop(): void {
  if (!state.dashboard || String(state.dashboard.resource_id) === chosenShop()) return;
  services.loadDashboard().catch(() => {
    // The page says above everything else that the server can't be reached.
  });
}

/** Reads who is signed in and how the shop stands; the first time it also opens the start tab. */
async function loadDashboard({
  deferInitialInquiry = false,
  prefetchedData,
  // Taken before the question: somebody else may sign in beside this page while it waits.
  isSameSignIn = holdCurrent(accountScope),
}: LoadDashboardOptions = {}): Promise<void> {
  const dashboard = prefetchedData ?? (await readDashboard());
  await assertCanonicalIdentity(dashboard.current_user);
  dashboard.stores = withKnownIds(dashboard.stores, state.dashboard?.stores);
  state.dashboard = dashboard;
  holdSignIn(isSameSignIn);
  services.synchronizeDatabaseBackupScope();
  void services.refreshCurrentLoginDeviceInfo(dashboard.current_user);
  if (state.databaseAccess) {
    dashboard.stores = services.mergeAuthorizedInquiryStores(dashboard.stores, state.databaseAccess);
  }

  services.renderClientSurface(dashboard.current_user);
  services.renderDesktopOverview(dashboard);
  showSignedInUser(dashboard.current_user);
  showAllowedFeatures(dashboard);
  showStores(dashboard);
  services.fillSettings(dashboard);
  followRunningCrawl(dashboard);
  await openStartTab(dashboard, !deferInitialInquiry);
  void tellOfPutBackAccounts(dashboard);
}

/** Only an explicit false hides a feature. */
function showAllowedFeatures({ current_user, features }: Dashboard): void {
  applyCapabilityVisibility(current_user);
  const isStoreDeveloper = hasDeveloperAccess(current_user) && current_user.is_store_computer;
  for (const element of document.querySelectorAll('[data-store-developer]')) {
    element.classList.toggle('hidden', !isStoreDeveloper);
  }
  const off = new Set(
    Object.entries(features ?? {})
      .filter(([, allowed]) => allowed === false)
      .map(([feature]) => feature),
  );
  for (const element of document.querySelectorAll('[data-feature]')) {
    element.classList.toggle('hidden', off.has(element.getAttribute('data-feature') ?? ''));
  }
}

function followRunningCrawl({ current_user, latest_run }: Dashboard): void {
  if (!hasDeveloperAccess(current_user) || !current_user.is_store_computer || !latest_run) return;
  if (latest_run.status === 'queued' || latest_run.status === 'running') services.watchRun(latest_run.id);
}

async function openStartTab({ features }: Dashboard, load: boolean): Promise<void> {
  if (state.startTabOpened) return;
  state.startTabOpened = true;
  // The shortcuts of the installed application lead straight to a page.
  const asked = takePageRequest('open');
  if (asked === 'system') await services.openManagement('system');
  else if (asked === 'priceSearch' && features?.price_search !== false) await services.switchTab(asked, { load });
  else if (!isPhoneLayout()) await services.switchTab('overview');
  else if (features?.price_search !== false) await services.switchTab('priceSearch', { load });
  else if (features.purchase_analysis !== false) await services.switchTab('results');
  else await services.openManagement('system');
}

export function startOverview(): void {
  provide({ assertCanonicalIdentity, loadDashboard, renderDesktopOverview, showOverviewFailure, showOverviewSilence });
  document.addEventListener(databaseChangeEvent, followChosenShop);
  // The settings name the account too, and come later.
  withMarkup('settings', () => state.dashboard && showSignedInUser(state.dashboard.current_user));
}
