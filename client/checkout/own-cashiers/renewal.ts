import { type CashierEntryContext, checkoutPaths } from '../../../contract/checkout';
import type { ScopedIdentity } from '../../core/identity';
import { errorStatus } from '../../core/requests/error';
import { keepPaymentPolicy } from '../payment-methods/policy';
import { checkoutApi, despiteRenewal } from '../session/request';
import { currentCheckoutScope, hasAuthorizedDatabaseScope } from '../session/scope';
import { currentEntry, invalidateGrant, prepareRequest, rememberGrant } from './grants';
import { syncPending } from './handing-in';
import { readState } from './kept-state';
import { offlineScopeKey } from './scope';

/**
 * A grant lasts a day. A till that is in use gets a new one by itself, so that whoever opens the shop tomorrow needs no
 * network for it.
 */

/** Who was dismissed a moment ago could pull the plug and open the till until then. */
const renewedAfterSeconds = 20 * 60;
const checkEveryMs = 60_000;
const restMs = 10 * 60_000;
const withdrawals = [401, 403];

/** The server knows something newer than this device. */
let isOutdated = false;
let isRunning = false;
let answeredAt = 0;

/** Whoever can't be reached now is asked again within a minute. */
export function renewGrant(): void {
  isOutdated = true;
  void renewIfDue();
}

async function renewIfDue(): Promise<void> {
  const scope = currentCheckoutScope();
  if (isRunning || window.NativeIdentity || !navigator.onLine || !hasAuthorizedDatabaseScope(scope)) return;
  isRunning = true;
  try {
    while (await isDue(scope)) {
      // From here on news may come that this answer doesn't have.
      isOutdated = false;
      await renew(scope);
    }
  } catch {
    isOutdated = true;
  } finally {
    isRunning = false;
  }
}

async function isDue(scope: ScopedIdentity): Promise<boolean> {
  const { grant, revoked } = await readState(offlineScopeKey(scope));
  // Before the first sign-in this is no till.
  if (!grant && !revoked) return false;
  const isOld = !grant || Date.now() / 1000 - grant.issued_at > renewedAfterSeconds;
  return isOutdated || (isOld && Math.abs(Date.now() - answeredAt) > restMs);
}

async function renew(scope: ScopedIdentity): Promise<void> {
  // Whoever signs in without a network has to know how customers may pay.
  await keepPaymentPolicy().catch(() => {});
  // Else the shop would answer without the shift that was opened here.
  await syncPending(scope, checkoutApi).catch(() => {});
  const before = await currentEntry(scope);
  const reply = await readRoster(scope);
  answeredAt = Date.now();
  // Of somebody who has signed in meanwhile this answer knows nothing.
  if ((await currentEntry(scope))?.entry_id !== before?.entry_id) isOutdated = true;
  else if (reply?.offline_grant_envelope) await rememberGrant(scope, reply);
}

/** Null when this device may not know any more who works here. */
async function readRoster(scope: ScopedIdentity): Promise<CashierEntryContext | null> {
  const { offline_key } = await prepareRequest(scope);
  const { resource_id } = scope;
  const query = new URLSearchParams({ resource_id, include_items: 'false', refresh: 'false', offline_key });
  const options = { cache: 'no-store', preserveDatabaseSessionOnForbidden: true } as const;
  try {
    return await despiteRenewal(() => checkoutApi(`${checkoutPaths.roster}?${query}`, options));
  } catch (error) {
    if (!withdrawals.includes(errorStatus(error))) throw error;
    await invalidateGrant(scope);
    return null;
  }
}

export function followGrant(): void {
  window.setInterval(() => void renewIfDue(), checkEveryMs);
  // Passwords and cashiers may have changed while nobody could tell.
  window.addEventListener('online', renewGrant);
}
