/*
 * Builds the text key that names whose catalogue is in memory, and answers from it whether that
 * catalogue may be shown, was refused or may be previewed. Loaded and denied scopes are kept in
 * the shared state and compared with a key computed afresh at each call, so a change of user,
 * store, database or rights makes them stop matching without anyone clearing them.
 */
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { currentUser } from '../../core/rights/scoped-identity';
import { services } from '../../core/services';
import { resourceOf } from '../../core/sessions/product-place';
import { state } from '../../core/state';
import type { ProjectedDatabaseResource } from '../../database/services';
import { grantedRights } from '../phone-copy/granted-rights';
import { androidProductBackupResource, phoneCopyLease } from '../phone-copy/resource';

/** Whose products the phone holds in memory, and under what rights. */

export function androidCatalogScope(): string {
  const resource = androidProductBackupResource();
  // The granted lease stands for renewed ones that grant the same, so a reconnection alone leaves
  // the key unchanged.
  const granted = grantedRights(resource);
  // Scopes are compared as text. Sorting the permissions keeps the same rights in another order
  // from looking like a new scope.
  return JSON.stringify([
    String(resource?.id ?? ''),
    String(currentUser()?.id ?? ''),
    chosenStoreId(),
    granted?.lease_id ?? '',
    granted?.permission_version ?? '',
    granted?.permissions.toSorted() ?? [],
  ]);
}

export function androidCatalogAvailable(): boolean {
  return state.androidCatalogLoaded === true && state.androidCatalogLoadedScope === androidCatalogScope();
}

/** Nobody knows yet how the database can be reached. */
export function isConnectionPending(): boolean {
  return state.databaseDetectionPending === true || !state.databaseConnection;
}

/** The database refused its products to this scope: the copy of them stays shut too. */
export function isCatalogDenied(): boolean {
  return Boolean(state.androidCatalogDeniedScope) && state.androidCatalogDeniedScope === androidCatalogScope();
}

export function canPreviewAndroidCatalogBackup(): boolean {
  const mode = state.databaseConnection?.mode;
  // The connection mode 'local' counts as online but allows no preview.
  return (
    isAndroidFullCatalogMode() &&
    services.androidCatalogOnline() &&
    (mode === 'lan' || mode === 'remote') &&
    phoneCopyLease(androidProductBackupResource()) !== null &&
    !isCatalogDenied()
  );
}

export function catalogFoundationResource(): ProjectedDatabaseResource | null {
  return services.selectedDatabaseResource(state.databaseAccess);
}

export function catalogBackupScopeKey(): string {
  // Without a selected database the id comes from the metadata cache key. Store and rights are no
  // part of this key, unlike the catalogue scope.
  const resourceId = catalogFoundationResource()?.id ?? resourceOf(services.posProductMetadataCacheKey());
  return JSON.stringify([String(resourceId), String(currentUser()?.id ?? '')]);
}
