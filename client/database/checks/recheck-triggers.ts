import { streamConnectionEvent } from '../../core/host/change-stream';
import { accountMarker } from '../../core/offline/markers';
import { currentUser } from '../../core/rights/scoped-identity';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { databaseConnectionReadyForReuse, selectedKey } from '../chosen/resource';
import { readMissingDatabaseCapabilities } from '../connecting/connection';
import { cancelAndroidLanRecovery } from '../connecting/lan-recovery';
import { isOnline, isPageVisible, isPresentConnection } from '../page-facts';
import {
  cancelDatabaseNetworkRefresh,
  networkChangeEvent,
  observeNetwork,
  refreshDatabaseConnectionAfterNetworkChange,
  requireRefreshOnResume,
  takeRefreshRequiredOnResume,
} from './network-recheck';
import { resumeCatalogRead } from './page-detection';
import { isOtherSignIn } from './page-renewal';
import { cancelDatabaseRealtimeCheck, databaseRealtimeChanged, scheduleRealtimeCheck } from './realtime-check';

/** The network as the page left it when it went to the background. */
let background: { identity: string; online: boolean } | null = null;
let listening: AbortController | null = null;

function pageHidden(isReady: boolean): void {
  cancelAndroidLanRecovery();
  state.androidCatalogAbort?.abort();
  background = { identity: services.databaseConnectionRepeatGuard.networkIdentity(), online: isOnline() };
  if (!isReady) requireRefreshOnResume();
  services.schedulePosStatusRefresh(false);
  cancelDatabaseNetworkRefresh();
  cancelDatabaseRealtimeCheck();
  services.databaseDetection.suspend();
}

function hasNetworkChanged(): boolean {
  if (!background) return false;
  const identity = services.databaseConnectionRepeatGuard.networkIdentity();
  const isOther = identity !== '' && background.identity !== '' && identity !== background.identity;
  return isOther || background.online !== isOnline();
}

function pageShown(isReady: boolean): void {
  if (currentUser()) services.schedulePosStatusRefresh();
  const hasChanged = hasNetworkChanged();
  background = null;
  if (takeRefreshRequiredOnResume() || !isReady || hasChanged) {
    refreshDatabaseConnectionAfterNetworkChange({ type: 'visibility-resume' });
    // Spared when the network is the same and all looks well; the host's own word then has to do.
    if (state.databaseDetectionPending) return;
  }
  readMissingDatabaseCapabilities();
  resumeCatalogRead();
  scheduleRealtimeCheck({ force: true });
}

function databaseVisibilityChanged(): void {
  const isReady = databaseConnectionReadyForReuse();
  document.documentElement.classList.toggle('page-hidden', !isPageVisible());
  if (isPageVisible()) pageShown(isReady);
  else pageHidden(isReady);
}

export function disposeDatabaseDetection(): void {
  cancelAndroidLanRecovery();
  services.schedulePosStatusRefresh(false);
  listening?.abort();
  listening = null;
  cancelDatabaseNetworkRefresh();
  cancelDatabaseRealtimeCheck();
  services.databaseDetection.dispose();
}

function listen(): void {
  listening?.abort();
  listening = new AbortController();
  const { signal } = listening;
  window.addEventListener(streamConnectionEvent, databaseRealtimeChanged, { signal });
  window.addEventListener('online', refreshDatabaseConnectionAfterNetworkChange, { signal });
  window.addEventListener('offline', refreshDatabaseConnectionAfterNetworkChange, { signal });
  const network: unknown = Reflect.get(navigator, 'connection');
  if (network instanceof EventTarget) {
    network.addEventListener('change', refreshDatabaseConnectionAfterNetworkChange, { signal });
  }
  document.addEventListener('visibilitychange', databaseVisibilityChanged, { signal });
  document.addEventListener(networkChangeEvent, refreshDatabaseConnectionAfterNetworkChange, { signal });
}

/** Another tab has signed somebody in or out: this one must not go on showing the shop to whoever sits here now. */
function accountChangedElsewhere({ key }: StorageEvent): void {
  if (key === accountMarker && isOtherSignIn()) services.schedulePosStatusRefresh();
}

/** Two windows side by side: what this one still lists has the prices of the other shop. */
function databaseChosenElsewhere({ key, newValue }: StorageEvent): void {
  if (key !== selectedKey || !newValue || isPresentConnection(newValue) || isOtherSignIn()) return;
  refreshDatabaseConnectionAfterNetworkChange({ type: 'resource-selected' });
}

/** The browser kept the page as it was left, perhaps hours ago. */
function pageRestored(event: PageTransitionEvent): void {
  if (!event.persisted) return;
  document.documentElement.classList.toggle('page-hidden', !isPageVisible());
  listen();
  services.schedulePosStatusRefresh(Boolean(currentUser()));
  refreshDatabaseConnectionAfterNetworkChange();
}

/** Notices the moments at which a good connection may have gone bad without any request failing. */
export function watchDatabaseConnection(): void {
  observeNetwork();
  listen();
  window.addEventListener('pagehide', disposeDatabaseDetection);
  window.addEventListener('pageshow', pageRestored);
  window.addEventListener('storage', accountChangedElsewhere);
  window.addEventListener('storage', databaseChosenElsewhere);
}
