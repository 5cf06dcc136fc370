import { services } from '../../core/services';
import { state } from '../../core/state';

/** Whose sales the page shows. What was asked for in one scope is dropped in another. */
export const salesScope = (): string => services.posProductMetadataCacheKey();

/**
 * A page that has just opened may find its way to the shop while it reads. Its answer is dropped then, and nobody else
 * asks: so it reads again, unless nobody waits for it any more.
 */
export async function readInPresentScope(read: () => Promise<void>, isWanted: () => boolean): Promise<void> {
  let scope: string;
  do {
    scope = salesScope();
    await read();
  } while (scope !== salesScope() && isWanted());
}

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
