import { services } from '../../core/services';
import { answersHold, hasOnlyLearnt } from '../../core/sessions/product-place';
import { state } from '../../core/state';

/** Whose sales the page shows. What was asked for in one scope is dropped in another. */
export const salesScope = (): string => services.posProductMetadataCacheKey();

/** What the account may do there; each part is empty until the page has learnt it. */
export function salesAccess(): readonly string[] {
  const session = state.databaseAccessSession;
  const access = [session?.resource_id, session?.remote, session?.permission_version, session?.grant_version];
  return [...access, services.currentScopedIdentity().permissions].map((part) => String(part ?? ''));
}

/** Changes with the account, its rights, the shop and the way to its database, but not when its access is renewed. */
export const salesGuard = (): string => `${salesScope()}|${JSON.stringify(salesAccess())}`;

/** Whether what was read in a scope with that access may still be shown: the page may only have learnt more of them. */
export function isStillAllowed(scope: string, access: readonly string[]): boolean {
  return answersHold(scope, salesScope()) && hasOnlyLearnt(access, salesAccess());
}

const accountId = (): string => services.currentScopedIdentity().account_key || 'signed-out';

/** Under which account and shop the details' cards keep their settings. */
export const salesStorageScope = (): string =>
  `${accountId()}|${services.currentScopedIdentity().resource_id || 'no-shop'}`;

export const salesDocumentsTablePreferenceKey = (): string => `varno-sales-documents-table:${accountId()}`;
export const salesDetailsTablePreferenceKey = (): string => `varno-sales-details-table:${accountId()}`;
