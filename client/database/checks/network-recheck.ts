import { services } from '../../core/services';
import { databaseConnectionReadyForReuse } from '../chosen/resource';
import { cancelAndroidLanRecovery } from '../connecting/lan-recovery';
import { isOnline, isPageVisible } from '../page-facts';
import type { ConnectionTrigger } from '../services';
import { cancelDatabaseRealtimeCheck } from './realtime-check';

/** Networks come and go in bursts: the check waits until they are quiet. */
const settleMs = 700;

/** The phone app's word on the document that its network changed. */
export const networkChangeEvent = 'varno-network-change';

/** These only say that something changed; often it is nothing that matters. */
const mereChanges: readonly ConnectionTrigger[] = ['change', networkChangeEvent];
/** These are checked even while the connection looks well. */
const alwaysChecked: readonly ConnectionTrigger[] = [
  'online',
  'offline',
  'database-realtime',
  'pos-node-health',
  'resource-selected',
];
const triggers: readonly ConnectionTrigger[] = [...mereChanges, ...alwaysChecked, 'visibility-resume'];

let databaseNetworkRefreshTimer: ReturnType<typeof setTimeout> | undefined;
let databaseRefreshRequiredOnResume = false;
let databaseObservedNetworkIdentity = '';
let databaseObservedOnline = true;

export function observeNetwork(): void {
  databaseObservedNetworkIdentity = services.databaseConnectionRepeatGuard.networkIdentity();
  databaseObservedOnline = isOnline();
}

export function cancelDatabaseNetworkRefresh(): void {
  clearTimeout(databaseNetworkRefreshTimer);
  databaseNetworkRefreshTimer = undefined;
}

/** A check is due when the page is seen again. */
export function requireRefreshOnResume(): void {
  databaseRefreshRequiredOnResume = true;
}

export function takeRefreshRequiredOnResume(): boolean {
  const isRequired = databaseRefreshRequiredOnResume;
  databaseRefreshRequiredOnResume = false;
  return isRequired;
}

export function refreshDatabaseConnectionAfterNetworkChange(event?: { type: string } | null): void {
  const trigger = triggers.find((word) => word === event?.type) ?? 'network-change';
  const identity = services.databaseConnectionRepeatGuard.networkIdentity();
  const isSameNetwork = identity === databaseObservedNetworkIdentity && isOnline() === databaseObservedOnline;
  if (mereChanges.includes(trigger) && isSameNetwork) return;
  observeNetwork();
  cancelAndroidLanRecovery();
  cancelDatabaseRealtimeCheck();
  cancelDatabaseNetworkRefresh();
  if (!isPageVisible()) {
    requireRefreshOnResume();
    services.databaseDetection.suspend();
    return;
  }
  const healthy = databaseConnectionReadyForReuse();
  if (!alwaysChecked.includes(trigger) && services.databaseConnectionRepeatGuard.canReuse({ healthy })) return;
  services.databaseDetection.invalidate();
  databaseNetworkRefreshTimer = setTimeout(() => {
    databaseNetworkRefreshTimer = undefined;
    services.loadDatabaseAccess({ force: true, trigger }).catch(() => {
      // The connection's status shows why.
    });
  }, settleMs);
}
