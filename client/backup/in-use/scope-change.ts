import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { DatabaseBackupScope } from '../services';
import { backupScopeKey, currentDatabaseBackupScope, withoutLease } from './scope';
import { stopWindowsCatalogueReads } from './windows-backup';

function forgetRetry(): void {
  state.databaseBackupReadOnlyMarker = null;
  state.databaseBackupRetry = null;
  state.databaseBackupRetryPromise = null;
}

function clearWindowsCatalogue(): void {
  state.chosenWindowsBackup = null;
  stopWindowsCatalogueReads();
  state.marketFullReady = false;
  state.marketAllRows = [];
  state.marketSearchRows = [];
  state.marketDisplayRows = [];
  // An emptied list asks for its next page.
  state.marketRecentHasMore = false;
}

function clearPhoneCatalogue(): void {
  state.androidCatalogAbort?.abort();
  state.androidCatalogGeneration = (state.androidCatalogGeneration ?? 0) + 1;
  state.androidCatalogLoaded = false;
  state.androidCatalogRows = [];
  state.androidBackupResourceInUse = '';
  state.androidCatalogReadPromise = null;
  state.androidOfflineCatalogPromise = null;
  state.androidCatalogPreview = false;
  state.androidCatalogBackupTime = '';
  state.androidCatalogLoadKey = '';
  state.androidCatalogLoadedScope = '';
}

function hideLine(selector: string): void {
  const line = $(selector);
  line?.replaceChildren();
  line?.classList.add('hidden');
}

export function clearChosenDatabaseBackupData(): void {
  forgetRetry();
  state.globalSearchRequestId = (state.globalSearchRequestId ?? 0) + 1;
  state.posEditorOpenGeneration = (state.posEditorOpenGeneration ?? 0) + 1;
  clearWindowsCatalogue();
  clearPhoneCatalogue();
  hideLine('#inquiryBackupTime');
  hideLine('#globalSearchStatus');
  services.showInquiryMessage('blank', '输入条码或商品名称查询');
}

/**
 * The page has only learnt more: the start fills in account, database, store and the rights of the phone's lease one
 * after the other, and nothing that is shown or under way belongs to others.
 */
function hasOnlyLearnt(previousKey: string, scope: DatabaseBackupScope): boolean {
  const [account, resource, permission, android]: unknown[] = JSON.parse(previousKey);
  const [lease, store] = String(permission).split('|');
  const [leaseNow, storeNow] = scope.permissionKey.split('|');
  return (
    android === scope.android &&
    (lease === withoutLease || lease === leaseNow) &&
    (!account || account === scope.accountId) &&
    (!resource || resource === scope.resourceId) &&
    (!store || store === storeNow)
  );
}

/** The previous key names the same account and the same database: only the rights or the store changed. */
function isSameDatabase(previousKey: string, { accountId, resourceId }: DatabaseBackupScope): boolean {
  const [account, resource]: unknown[] = JSON.parse(previousKey);
  return account === accountId && resource === resourceId;
}

function isOnlineCatalogueShown({ android }: DatabaseBackupScope): boolean {
  return (
    android &&
    state.androidCatalogLoaded === true &&
    !state.androidCatalogOffline &&
    services.androidCatalogOnline() &&
    services.androidCatalogAvailable() &&
    state.androidCatalogDeniedScope !== services.androidCatalogScope()
  );
}

function mayStillRead({ resourceId }: DatabaseBackupScope): boolean {
  const session = state.databaseAccessSession;
  const resource = services.selectedDatabaseResource(state.databaseAccess);
  if (!session?.access_token || !resource || String(session.resource_id) !== resourceId) return false;
  const isOpen =
    Date.parse(session.expires_at) > Date.now() &&
    session.permissions?.includes('view_products') &&
    session.remote === (state.databaseConnection?.mode === 'remote');
  const isGranted = resource.access_status === 'active' && resource.permissions.includes('view_products');
  return isOpen && (resource.is_owner || isGranted);
}

/** Spares the phone from reading the whole catalogue again when only its lease has arrived. */
function canRetainAndroidOnlineCatalog(scope: DatabaseBackupScope, previousKey: string): boolean {
  const signedIn = state.signedInIdentity;
  return (
    (!signedIn || String(signedIn.id) === scope.accountId) &&
    isOnlineCatalogueShown(scope) &&
    isSameDatabase(previousKey, scope) &&
    mayStillRead(scope)
  );
}

/** Whoever lost the right to a backup must not go on with its products as if they were the database's. */
function isBackupLeftBehind(): boolean {
  return (
    Boolean(state.chosenWindowsBackup) &&
    !services.usingChosenDatabaseBackup() &&
    !services.databaseBackupReconnectPending()
  );
}

export function synchronizeDatabaseBackupScope(): void {
  const scope = currentDatabaseBackupScope();
  const key = backupScopeKey(scope);
  const previousKey = state.databaseBackupScopeKey ?? key;
  state.databaseBackupScopeKey = key;
  state.databaseBackupChoiceRuntime?.scopeChanged();
  if (previousKey === key || hasOnlyLearnt(previousKey, scope)) {
    if (isBackupLeftBehind()) clearChosenDatabaseBackupData();
  } else if (canRetainAndroidOnlineCatalog(scope, previousKey)) {
    forgetRetry();
    state.chosenWindowsBackup = null;
  } else {
    clearChosenDatabaseBackupData();
  }
}
