import { services } from '../../core/services';
import { state } from '../../core/state';

/** Whose sales the page shows. What was asked for in one scope is dropped in another. */
export const salesScope = (): string => services.posProductMetadataCacheKey();

/** Changes with the account, its rights, the shop and the way to its database, but not when its access is renewed. */
export function salesGuard(): string {
  const session = state.databaseAccessSession;
  const access = [session?.resource_id, session?.remote, session?.permission_version, session?.grant_version];
  return `${salesScope()}|${JSON.stringify([...access, services.currentScopedIdentity().permissions])}`;
}

const accountId = (): string => services.currentScopedIdentity().account_key || 'signed-out';

/** Under which account and shop the details' cards keep their settings. */
export const salesStorageScope = (): string =>
  `${accountId()}|${services.currentScopedIdentity().resource_id || 'no-shop'}`;

export const salesDocumentsTablePreferenceKey = (): string => `varno-sales-documents-table:${accountId()}`;
export const salesDetailsTablePreferenceKey = (): string => `varno-sales-details-table:${accountId()}`;
