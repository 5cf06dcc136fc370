import { currentUser } from '../core/rights/scoped-identity';
import { connectedResourceId } from '../core/sessions/connection-scope';
import { state } from '../core/state';

export { currentCatalogFailure } from '../core/requests/catalog-read-failure';

export function accountId(): string {
  return String(currentUser()?.id ?? '');
}

/** The person who signed in, as the server first named them. */
export function canonicalId(): string {
  return String(state.signedInIdentity?.id ?? '');
}

export function isOnline(): boolean {
  return navigator.onLine !== false;
}

export function isPageVisible(): boolean {
  return document.visibilityState !== 'hidden';
}

/** Nothing has failed: this account has never had one, nor asked anybody for his. */
export const hasNoDatabaseYet = (): boolean => state.databaseAccess?.resources?.length === 0;

/** For what the page asks by itself, again and again: one question without an answer must not end all others. */
export function untilGivenUp(): AbortSignal {
  return AbortSignal.timeout(15_000);
}

export function isPresentConnection(resourceId: unknown): boolean {
  return connectedResourceId() === String(resourceId ?? '');
}
