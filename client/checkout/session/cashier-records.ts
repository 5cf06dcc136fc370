import { checkoutApi } from './request';
import { currentCheckoutScope, hasAuthorizedDatabaseScope, holdTill } from './scope';

/** Sends what cashiers did without a network and what they deleted. It is tried again again and again: no failure counts. */
export async function flushPendingCashierRecords(): Promise<void> {
  const scope = currentCheckoutScope();
  if (!hasAuthorizedDatabaseScope(scope)) return;
  const isSameTill = holdTill();
  const isCurrent = (): boolean => isSameTill() && hasAuthorizedDatabaseScope();
  try {
    if (!window.NativeIdentity) await window.VarnoCashierOffline?.syncPending(scope, checkoutApi);
    await window.VarnoCashierDeletions?.flush(scope, checkoutApi, isCurrent);
  } catch {
    // the next opening, sale or half minute sends them
  }
}
