import { connectedResourceId } from '../core/connection-scope';
import { currentUser } from '../core/scoped-identity';
import { state } from '../core/state';

export { currentCatalogFailure } from '../core/catalog-read-failure';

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

export function isPresentConnection(resourceId: unknown): boolean {
  return connectedResourceId() === String(resourceId ?? '');
}
