/*
 * Gathers the functions of the database connection from their modules and publishes them in two
 * ways: three rule sets as globals on `window`, and a larger set through `provide`, from which
 * other modules call them as `services`. Scripts without a main page need the first way only, so
 * `publishConnectionRules` can run alone. `startDatabaseConnection` runs it too, then sets up page
 * detection, registers the functions and at last begins to watch the connection.
 */
import { provide } from '../core/services';
import { ensureInquiryDatabaseAccess, loadDatabaseAccess, selectDatabaseResource } from './access-load';
import {
  canCreateProductInSelectedDatabase,
  canManagePosSuppliers,
  canUseSelectedDatabaseRead,
  canUseSelectedDatabaseWrite,
  matrixProductReadDenied,
  selectedDatabaseMayWrite,
  showMatrixProductRestriction,
} from './access-rules';
import { databaseConnectionComputerName } from './computer-name';
import { syncSelectedDatabaseConnection } from './connection-decision';
import { connectionFastPath } from './connection-fast-path';
import { chooseConnectionMode, isSessionReusable, selectPreferredResource } from './connection-mode';
import { refreshDatabaseCapabilitiesInBackground } from './connection-state';
import { connectionTrace } from './connection-trace';
import {
  availableInquiryStores,
  inquiryResourceForStore,
  inquiryStoreDatabaseResource,
  isAuthorizedInquiryStore,
  isOwnInquiryStore,
  mergeAuthorizedInquiryStores,
} from './inquiry-stores';
import { applyPendingAndroidLanRecovery, cancelAndroidLanRecovery } from './lan-recovery';
import { localLegacyConnection } from './legacy-connection';
import { cancelDatabaseNetworkRefresh, refreshDatabaseConnectionAfterNetworkChange } from './network-recheck';
import {
  ownDatabaseView,
  refreshOwnDatabaseStatus,
  renderOwnDatabaseStatus,
  renderPosSync,
  schedulePosStatusRefresh,
} from './own-status-panel';
import { createPageDetection } from './page-detection';
import { watchDatabaseConnection } from './recheck-triggers';
import {
  activeDatabaseResources,
  databaseConnectionReadyForReuse,
  databaseResourceWithKnownLan,
  selectedDatabaseResource,
} from './resource-choice';
import { inquiryStoreOptionLabel, renderStoreCatalogs, updatePriceStoreSourceNote } from './store-selector';

/** The rules of the connection, for pages and scripts that have no main page around them. */
export function publishConnectionRules(): void {
  // Scripts reach these three only by their names on `window`, so renaming a global breaks its
  // readers without an import error. A second call merely assigns them again.
  window.LumatraConnectionMode = { chooseConnectionMode, isSessionReusable, selectPreferredResource };
  window.VarnoConnectionFastPath = connectionFastPath;
  window.LumatraDatabaseConnectionTrace = connectionTrace;
}

/** How the main page finds the store's database, and what it then may do there. */
export function startDatabaseConnection(): void {
  publishConnectionRules();
  createPageDetection();
  // The shorthand makes each function's own name the name of its service: renaming
  // `localLegacyConnection` here would break `services.localLegacyConnection()` in
  // `renderClientSurface`. That renderer isn't in this list, because `startClientSurface`
  // registers it; `renderOwnDatabaseStatus` calls it and so depends on both registrations.
  provide({
    selectedDatabaseResource,
    activeDatabaseResources,
    databaseResourceWithKnownLan,
    databaseConnectionReadyForReuse,
    ensureInquiryDatabaseAccess,
    loadDatabaseAccess,
    selectDatabaseResource,
    syncSelectedDatabaseConnection,
    refreshDatabaseCapabilitiesInBackground,
    databaseConnectionComputerName,
    cancelDatabaseNetworkRefresh,
    refreshDatabaseConnectionAfterNetworkChange,
    applyPendingAndroidLanRecovery,
    cancelAndroidLanRecovery,

    localLegacyConnection,
    ownDatabaseView,
    renderOwnDatabaseStatus,
    refreshOwnDatabaseStatus,
    schedulePosStatusRefresh,
    renderPosSync,

    inquiryResourceForStore,
    inquiryStoreDatabaseResource,
    isOwnInquiryStore,
    isAuthorizedInquiryStore,
    mergeAuthorizedInquiryStores,
    availableInquiryStores,
    renderStoreCatalogs,
    updatePriceStoreSourceNote,
    inquiryStoreOptionLabel,

    matrixProductReadDenied,
    showMatrixProductRestriction,
    canUseSelectedDatabaseRead,
    canUseSelectedDatabaseWrite,
    canCreateProductInSelectedDatabase,
    canManagePosSuppliers,
    selectedDatabaseMayWrite,
  });
  // Comes last, so that whatever a trigger sets off already finds the functions above among the
  // services.
  watchDatabaseConnection();
}
