import { services } from '../../core/services';
import { productPlace } from '../../core/sessions/product-place';
import { state } from '../../core/state';

/** Whose sales the page shows. What was asked for in one scope is dropped in another. */
export const salesScope = (): string => services.posProductMetadataCacheKey();

/**
 * The same shop and account under two scopes, whatever way leads there. A page that has just opened doesn't know them yet:
 * what was chosen there is meant for those that it finds. But whoever has several shops was answered for the first.
 */
export function isSamePlace(before: string, after: string): boolean {
  const [shop, account] = productPlace(before).split('|');
  const [presentShop, presentAccount] = productPlace(after).split('|');
  if (account && presentAccount && account !== presentAccount) return false;
  if (shop === presentShop || !presentShop) return true;
  return !shop && (state.databaseAccess?.resources.length ?? 0) < 2;
}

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
  const present = salesAccess();
  return isSamePlace(scope, salesScope()) && access.every((part, index) => !part || part === present[index]);
}

const accountId = (): string => services.currentScopedIdentity().account_key || 'signed-out';

/** Under which account and shop the details' cards keep their settings. */
export const salesStorageScope = (): string =>
  `${accountId()}|${services.currentScopedIdentity().resource_id || 'no-shop'}`;

export const salesDocumentsTablePreferenceKey = (): string => `varno-sales-documents-table:${accountId()}`;
export const salesDetailsTablePreferenceKey = (): string => `varno-sales-details-table:${accountId()}`;
