import type { DatabaseResource, PermissionCode } from '../../../contract/database';
import { $ } from '../../core/dom';
import { isWindowsFullCatalogMode } from '../../core/host/mode';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { isDatabaseOwner } from '../../core/rights/capabilities';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { isPresentConnection } from '../page-facts';
import type { ConnectionMode, ProjectedDatabaseResource } from '../services';
import { selectedDatabaseResource } from './resource';
import { accessScopes, inquiryStoreDatabaseResource, isOwnInquiryStore } from './stores';

/** Ask these each time: the answers change with every connection, session and choice of a store. */

const restriction = '店主没有向此设备开放商品资料，请联系店主开通后再查询';

/** A connection to one database says nothing about the others. */
function modeOf(resource: DatabaseResource): ConnectionMode {
  return isPresentConnection(resource.id) ? (state.databaseConnection?.mode ?? 'unavailable') : 'unavailable';
}

function deniesProducts(resource: ProjectedDatabaseResource, mode: ConnectionMode): boolean {
  if (resource.is_owner || !resource.network_permissions || (mode !== 'lan' && mode !== 'remote')) return false;
  const permissions = resource.effective_permissions ?? resource.network_permissions[mode] ?? [];
  return !permissions.includes('view_products');
}

export function matrixProductReadDenied(): boolean {
  const resource = selectedDatabaseResource();
  return resource !== null && deniesProducts(resource, modeOf(resource));
}

/** Empties the lists of products, here and on their way, and says why; always answers false. */
export function showMatrixProductRestriction(): false {
  state.androidCatalogAbort?.abort();
  state.androidCatalogGeneration = (state.androidCatalogGeneration ?? 0) + 1;
  state.androidCatalogLoaded = false;
  state.androidCatalogRows = [];
  state.marketSearchRows = [];
  state.marketDisplayRows = [];
  state.marketAllRows = [];
  // Allowed again, the desktop must read its catalogue anew.
  state.marketFullReady = false;
  const status = $('#globalSearchStatus');
  if (status) status.textContent = restriction;
  status?.classList.remove('hidden');
  services.showInquiryMessage('blank', restriction);
  return false;
}

type Right = 'read' | 'write';

/** On the way in use, the session must be there and the owner must have opened that way. */
function mayUse(storeId: string, right: Right): boolean {
  const legacy = services.localLegacyConnection(storeId);
  if (legacy) return legacy.connection_online === true;
  const resource = inquiryStoreDatabaseResource(storeId);
  if (!resource) return false;
  const mode = modeOf(resource);
  if (right === 'read' && deniesProducts(resource, mode)) return false;
  const isOwnHost = state.databaseAccess?.is_store_computer === true && resource.is_owner;
  if (mode === 'lan' && isOwnHost && isOwnInquiryStore(storeId)) return true;
  const scopes = accessScopes(resource);
  const isOpen = (mode === 'lan' || mode === 'remote') && Boolean(scopes[`${mode}_${right}`]);
  return isOpen && Boolean(state.databaseAccessSession);
}

/** The desktop works on a backup that can only be read. */
function isReadOnlyBackup(): boolean {
  return isWindowsFullCatalogMode() && services.databaseBackupReadOnly();
}

export function canUseSelectedDatabaseRead(storeId = chosenStoreId()): boolean {
  return mayUse(storeId, 'read');
}

export function canUseSelectedDatabaseWrite(storeId = chosenStoreId()): boolean {
  return !isReadOnlyBackup() && mayUse(storeId, 'write');
}

function hasPermission(storeId: string, permission: PermissionCode): boolean {
  const resource = inquiryStoreDatabaseResource(storeId);
  return (resource?.effective_permissions ?? resource?.permissions ?? []).includes(permission);
}

export function canCreateProductInSelectedDatabase(storeId = chosenStoreId()): boolean {
  if (!canUseSelectedDatabaseWrite(storeId)) return false;
  if (services.localLegacyConnection(storeId)) return isDatabaseOwner(state.account ?? state.dashboard?.current_user);
  return hasPermission(storeId, 'create_product');
}

export function canManagePosSuppliers(): boolean {
  return canUseSelectedDatabaseWrite() && hasSupplierRight();
}

export function hasSupplierRight(): boolean {
  const storeId = chosenStoreId();
  if (services.localLegacyConnection(storeId)) return isDatabaseOwner(state.account ?? state.dashboard?.current_user);
  return Boolean(inquiryStoreDatabaseResource(storeId)?.is_owner) || hasPermission(storeId, 'manage_suppliers');
}

/** Before the editor opens: might this store be written on some way? The save itself asks the strict question. */
export function selectedDatabaseMayWrite(storeId = chosenStoreId()): boolean {
  if (isReadOnlyBackup()) return false;
  const legacy = services.localLegacyConnection(storeId);
  if (legacy) return legacy.connection_online === true;
  const resource = inquiryStoreDatabaseResource(storeId);
  if (!resource) return false;
  if (resource.is_owner && isOwnInquiryStore(storeId)) return true;
  const { lan_write: lan, remote_write: remote } = accessScopes(resource);
  return Boolean(lan || remote);
}
