/*
 * Wires the connection code to the main page in one call. The rules go on window first, then the
 * page's detection is created, then the functions are registered as services, and only after that
 * do the watchers start. It decides nothing about the connection itself; the imported modules do.
 */
import { provide } from '../core/services';
import { followCounts } from './checks/counts';
import { ensureInquiryDatabaseAccess, loadDatabaseAccess, selectDatabaseResource } from './checks/load';
import { cancelDatabaseNetworkRefresh, refreshDatabaseConnectionAfterNetworkChange } from './checks/network-recheck';
import { createPageDetection } from './checks/page-detection';
import { watchDatabaseConnection } from './checks/recheck-triggers';
import { findDatabaseAgain } from './checks/way-back';
import {
  canCreateProductInSelectedDatabase,
  canManagePosSuppliers,
  canUseSelectedDatabaseRead,
  canUseSelectedDatabaseWrite,
  hasSupplierRight,
  matrixProductReadDenied,
  selectedDatabaseMayWrite,
  showMatrixProductRestriction,
} from './chosen/allowed';
import { localLegacyConnection } from './chosen/legacy-connection';
import { chooseConnectionMode, isSessionReusable, selectPreferredResource } from './chosen/mode';
import { databaseConnectionReadyForReuse, selectedDatabaseResource } from './chosen/resource';
import { renderStoreCatalogs, updatePriceStoreSourceNote } from './chosen/store-selector';
import {
  inquiryStoreDatabaseResource,
  isAuthorizedInquiryStore,
  isOwnInquiryStore,
  mergeAuthorizedInquiryStores,
} from './chosen/stores';
import { syncSelectedDatabaseConnection } from './connecting/decision';
import { connectionFastPath } from './connecting/fast-path';
import { applyPendingAndroidLanRecovery } from './connecting/lan-recovery';
import { refreshOwnDatabaseStatus, renderOwnDatabaseStatus, schedulePosStatusRefresh } from './status/own-status-panel';
import { connectionTrace } from './trace/trace';

/** The rules of the connection, for pages and scripts that have no main page around them. */
function publishConnectionRules(): void {
  // Scripts outside the module graph reach these functions through window. They are the very ones
  // imported here, so both sides decide by the same rules, and the object must keep the shape of
  // ConnectionModeRules.
  window.LumatraConnectionMode = { chooseConnectionMode, isSessionReusable, selectPreferredResource };
  window.VarnoConnectionFastPath = connectionFastPath;
  window.LumatraDatabaseConnectionTrace = connectionTrace;
}

/** How the main page finds the store's database, and what it then may do there. */
export function startDatabaseConnection(): void {
  publishConnectionRules();
  // Comes before the services and watchers, so the detection has been set up by the time either
  // can ask for a check.
  createPageDetection();
  // The shorthand makes each import's name its service key, so renaming an import here also
  // renames the service and must match the Services interface. That interface declares more than
  // this call supplies: databaseReadGuard, for instance, isn't among these.
  provide({
    selectedDatabaseResource,
    databaseConnectionReadyForReuse,
    ensureInquiryDatabaseAccess,
    loadDatabaseAccess,
    selectDatabaseResource,
    findDatabaseAgain,
    syncSelectedDatabaseConnection,
    cancelDatabaseNetworkRefresh,
    refreshDatabaseConnectionAfterNetworkChange,
    applyPendingAndroidLanRecovery,
    localLegacyConnection,
    renderOwnDatabaseStatus,
    refreshOwnDatabaseStatus,
    schedulePosStatusRefresh,
    inquiryStoreDatabaseResource,
    isOwnInquiryStore,
    isAuthorizedInquiryStore,
    mergeAuthorizedInquiryStores,
    renderStoreCatalogs,
    updatePriceStoreSourceNote,
    matrixProductReadDenied,
    showMatrixProductRestriction,
    canUseSelectedDatabaseRead,
    canUseSelectedDatabaseWrite,
    canCreateProductInSelectedDatabase,
    canManagePosSuppliers,
    hasSupplierRight,
    selectedDatabaseMayWrite,
  });
  // Starts after provide, so a check set off by a watcher finds the functions above already
  // registered.
  watchDatabaseConnection();
  followCounts();
}
