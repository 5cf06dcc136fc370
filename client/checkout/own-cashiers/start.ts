/*
 * Publishes the cashier functions as one object on `window` and then calls `followGrant`, so the
 * object is already in place when the following of the grant begins.
 */
import { enterOffline } from './entering';
import { currentEntry, invalidateGrant, ownContext, prepareRequest, recordOnline, rememberGrant } from './grants';
import { syncPending } from './handing-in';
import { followGrant } from './renewal';

/** Cashiers who sign in without a network. */
export function startOwnCashiers(): void {
  window.VarnoCashierOffline = {
    prepareRequest,
    remember: rememberGrant,
    context: ownContext,
    enter: enterOffline,
    syncPending,
    current: currentEntry,
    recordOnline,
    invalidate: invalidateGrant,
  };
  followGrant();
}
