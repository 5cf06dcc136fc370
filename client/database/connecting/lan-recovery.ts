/*
 * Brings a phone that works through the relay back to the local network without a visible
 * reconnect. Scheduling starts a delayed probe; a host that is found is stored, and from then on
 * each call to apply may authorise a session and make the switch, as soon as no editor, save,
 * write or scan is in the way. One recovery exists at a time in a module variable, and work that
 * resumes after a wait first checks that it still belongs to it. Failure or lost currency leaves
 * the relay connection as it was.
 */
import type { DatabaseResource } from '../../../contract/database';
import { holdCurrent } from '../../core/current';
import { isAndroidInquiryClient } from '../../core/host/mode';
import { services } from '../../core/services';
import { accessToken, accountScope, connectionGeneration } from '../../core/sessions/connection-scope';
import { safeLanBaseUrl } from '../../core/sessions/lan-address';
import { state } from '../../core/state';
import { chooseConnectionMode, isSessionReusable } from '../chosen/mode';
import { activeDatabaseResources, databaseResourceWithKnownLan } from '../chosen/resource';
import { accountId, canonicalId, isOnline, isPageVisible, isPresentConnection } from '../page-facts';
import {
  announceDatabaseChange,
  refreshDatabaseCapabilitiesInBackground,
  rememberConnectionMode,
  renderConnection,
} from './connection';
import { obtainSession } from './host-search';
import { type LanProbeResult, probeSelectedDatabaseOnLan } from './lan-probe';
import { androidLanRecoverySafe } from './lan-recovery-safety';
import {
  checkHost,
  type LeaseHolder,
  type PreparedSession,
  prepareSession,
  withoutLease,
} from './lan-recovery-session';

const startDelayMs = 300;
/**
 * Limits one phase, the probe or the authorisation, and starts anew for each. It must stay above
 * the probe's own 8000 ms, or the probe would be cut off.
 */
const giveUpMs = 12_000;
const applyWithinMs = 60_000;
/**
 * Above the probe's short limit, which also selects its longer series of retries.
 */
const probeLimitMs = 8000;
const attemptIntervalMs = 60_000;
const maxAttemptKeys = 32;

/** The way back from the server's relay to the store's network, for one database. */
interface Recovery extends LeaseHolder {
  /**
   * Its signal reaches the probe, the session request and the host check, so cancelling ends
   * whichever is running.
   */
  readonly controller: AbortController;
  host: LanProbeResult | null;
  /**
   * Kept when the switch has to wait, so that a later call doesn't authorise again.
   */
  prepared: PreparedSession | null;
  isAuthorizing: boolean;
  /** First the delayed start; once the host is found, the time within which all must be done. */
  timer?: ReturnType<typeof setTimeout>;
  giveUpTimer?: ReturnType<typeof setTimeout>;
}

/**
 * The object's identity is the test of ownership: older callbacks compare it with their own before
 * they cancel anything.
 */
let recovery: Recovery | null = null;
/**
 * Entries outlive the recovery, so a failed attempt still counts against the next one.
 */
const attempts = new Map<string, { generation: number; time: number }>();

export function cancelAndroidLanRecovery(): void {
  if (!recovery) return;
  clearTimeout(recovery.timer);
  clearTimeout(recovery.giveUpTimer);
  recovery.controller.abort();
  recovery = null;
}

function activeResource(resourceId: string): DatabaseResource | null {
  return activeDatabaseResources().find(({ id }) => String(id) === resourceId) ?? null;
}

/**
 * A key gets one attempt per connection generation. After a try in generation 4, a call in
 * generation 5 is refused at 30 s and allowed at 60 s, or at once with continueDetection. When 32
 * keys are recorded, a new key is refused while the known ones go on.
 */
function mayTry(key: string, continueDetection: boolean): boolean {
  const last = attempts.get(key);
  if (!last) return attempts.size < maxAttemptKeys;
  return (
    last.generation !== connectionGeneration() && (continueDetection || Date.now() - last.time >= attemptIntervalMs)
  );
}

function createRecovery(resourceId: string): Recovery {
  const controller = new AbortController();
  const isSameAccount = holdCurrent(accountId, canonicalId, accountScope);
  // The session is told by its token: its record is replaced once its lease has been verified.
  const isSameConnection = holdCurrent(connectionGeneration, () => state.databaseConnection, accessToken);
  // Leaves out the connection and its mode, so it can still hold after the switch, when the
  // withdrawal of a lease may not have finished.
  const isSameDatabase = () =>
    isSameAccount() && isPresentConnection(resourceId) && activeResource(resourceId) !== null;
  const created: Recovery = {
    accountId: accountId(),
    resourceId,
    controller,
    host: null,
    prepared: null,
    isAuthorizing: false,
    isSameDatabase,
    // False until the new object has been stored in the module variable, so the caller must do
    // that before the timer fires.
    isCurrent: () =>
      recovery === created &&
      !controller.signal.aborted &&
      isPageVisible() &&
      isOnline() &&
      isSameConnection() &&
      isSameDatabase() &&
      state.databaseConnection?.mode === 'remote',
  };
  return created;
}

function giveUpLater(own: Recovery): void {
  clearTimeout(own.giveUpTimer);
  own.giveUpTimer = setTimeout(() => {
    if (recovery === own) cancelAndroidLanRecovery();
  }, giveUpMs);
}

async function discover(own: Recovery, resource: DatabaseResource): Promise<void> {
  // The page may have been hidden or gone offline during the start delay.
  if (!own.isCurrent()) {
    if (recovery === own) cancelAndroidLanRecovery();
    return;
  }
  giveUpLater(own);
  const host = await probeSelectedDatabaseOnLan(resource, own.controller.signal, probeLimitMs);
  // Nothing is cancelled here: a newer recovery may have taken over. One that is merely out of
  // date is cleared by the next call or by its timer.
  if (!own.isCurrent()) return;
  if (host?.resource_id !== own.resourceId || !safeLanBaseUrl(host.base_url)) {
    cancelAndroidLanRecovery();
    return;
  }
  clearTimeout(own.giveUpTimer);
  own.timer = setTimeout(() => {
    if (recovery === own) cancelAndroidLanRecovery();
  }, applyWithinMs);
  // Must be set before the call below, which does nothing without a host.
  own.host = host;
  await applyPendingAndroidLanRecovery();
}

/** On a phone that works through the relay: looks for the host on the network that the phone is in, behind the scenes. */
export function scheduleAndroidLanRecovery(
  resource: DatabaseResource,
  { continueDetection = false }: { continueDetection?: boolean } = {},
): void {
  if (!isAndroidInquiryClient() || !isPageVisible() || !isOnline()) return;
  const resourceId = String(resource.id ?? '');
  if (state.databaseConnection?.mode !== 'remote' || !isPresentConnection(resourceId)) return;
  if (!accountId() || !resourceId || !state.databaseAccessSession || !activeResource(resourceId)) return;
  // Comes before the test of attempts, so a stale recovery goes even when no new one may start. A
  // current one keeps running if that test refuses.
  if (recovery && !recovery.isCurrent()) cancelAndroidLanRecovery();
  const key = JSON.stringify([accountId(), accountScope(), resourceId]);
  if (!mayTry(key, continueDetection)) return;

  cancelAndroidLanRecovery();
  // Recorded before anything is sent, so an attempt that fails or is cancelled is counted as well.
  attempts.set(key, { generation: connectionGeneration(), time: Date.now() });
  const own = createRecovery(resourceId);
  recovery = own;
  own.timer = setTimeout(() => discover(own, resource), startDelayMs);
}

/**
 * Gets a session from the server, has the host accept it and then has its lease prepared. The
 * result is stored only if the recovery is still current after each wait; the connection itself
 * isn't touched here.
 */
async function authorise(own: Recovery, host: LanProbeResult): Promise<void> {
  own.isAuthorizing = true;
  giveUpLater(own);
  try {
    const session = await obtainSession(own.resourceId, false, own.controller.signal);
    if (!own.isCurrent()) return;
    await checkHost(host, session, own.controller.signal);
    if (!own.isCurrent()) return;
    const prepared = await prepareSession(own, session);
    if (!prepared || !own.isCurrent()) return;
    own.prepared = prepared;
    // Only the limit of this phase ends. The 60 s timer that began when the host was found runs
    // on.
    clearTimeout(own.giveUpTimer);
  } catch {
    // The relay goes on working; a later check may try again.
    if (recovery === own) cancelAndroidLanRecovery();
  } finally {
    // Needed on the early returns too, since a flag left on would block later calls.
    own.isAuthorizing = false;
  }
}

/**
 * A prepared session can wait behind an open editor for up to a minute, long enough for its lease
 * to run out. It then goes on without the lease.
 */
function withValidLease(own: Recovery, prepared: PreparedSession): PreparedSession {
  if (!prepared.lease || window.LumatraOffline?.leaseTimeIsValid(prepared.lease)) return prepared;
  const isSameLease = holdCurrent(() => state.offlineLeaseGeneration);
  return withoutLease(own, prepared.session, () => own.isCurrent() && isSameLease());
}

function publishLease({ lease, trustedFloorMs }: PreparedSession): void {
  state.offlineAuthorizationLease = lease;
  window.lumatraOfflineAuthorizationLease = lease;
  // With no lease, both copies are now null, while the trusted time and the earlier error stay as
  // they are.
  if (!lease) return;
  window.lumatraOfflineTrustedTimeFloorMs = trustedFloorMs;
  state.offlineLeaseError = '';
  state.androidCatalogDeniedScope = '';
}

/** All in one go, so that no request falls between the two ways. Quiet: to the user nothing has changed. */
function switchToLan(own: Recovery, host: LanProbeResult, prepared: PreparedSession): void {
  const resource = databaseResourceWithKnownLan(activeResource(own.resourceId));
  const decision = chooseConnectionMode({
    resource,
    localResourceId: own.resourceId,
    localStoreAccess: true,
    lanBaseUrl: host.base_url,
    online: isOnline(),
  });
  // Tested again because time has passed since the session was obtained.
  const isUsable = isSessionReusable(prepared.session, own.resourceId, 'lan');
  const remote = state.databaseConnection;
  // The mode must come out as the local network at exactly the origin that accepted the session;
  // otherwise the relay stays.
  if (!isUsable || !remote || decision.mode !== 'lan' || decision.base_url !== host.base_url) {
    cancelAndroidLanRecovery();
    return;
  }
  // Fields that the decision doesn't give are carried over from the relay connection. This
  // replacement also makes the recovery no longer current, so nothing after it may depend on that
  // test.
  state.databaseConnection = { ...remote, ...decision };
  state.databaseConnectionFailed = false;
  state.catalogReadFailure = null;
  state.authorizedLanDatabase = resource;
  state.databaseAccessSession = prepared.session;
  publishLease(prepared);
  rememberConnectionMode('lan');

  cancelAndroidLanRecovery();
  // Drawn and announced only after the whole state is in place, so that listeners don't see a
  // local connection with the relay's session.
  renderConnection();
  announceDatabaseChange();
  refreshDatabaseCapabilitiesInBackground(resource);
  // A catalogue read still going from before the switch is aborted first, then reading resumes on
  // the new connection.
  state.androidCatalogAbort?.abort();
  services.resumeAndroidCatalogRead({ connectionSettled: true }).catch(() => {
    // The next look at the catalogue reads it again.
  });
}

/** Goes one step further when it can: asked before every read, after the editor closes and when the host was found. */
export async function applyPendingAndroidLanRecovery(): Promise<void> {
  const own = recovery;
  if (!own) return;
  if (!own.isCurrent()) {
    cancelAndroidLanRecovery();
    return;
  }
  if (!own.host || own.isAuthorizing || !androidLanRecoverySafe()) return;
  // Catches an editor that was opened and closed again during the authorisation, which the safety
  // check alone would miss.
  const isSameEditor = holdCurrent(() => state.posEditorOpenGeneration);
  if (!own.prepared) await authorise(own, own.host);
  // An editor that was opened meanwhile may still be reading on the old way.
  if (!own.prepared || !own.isCurrent() || !isSameEditor() || !androidLanRecoverySafe()) return;
  // False when the lease was replaced while the session waited; the recovery is then dropped, not
  // switched.
  if (own.prepared.isCurrent()) switchToLan(own, own.host, withValidLease(own, own.prepared));
  else cancelAndroidLanRecovery();
}
