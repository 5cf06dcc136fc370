import type { OfflineAuthorizationLease } from '../../../contract/core';
import type { DatabaseAccessSession } from '../../../contract/database';
import { connectionErrorText } from '../connection-errors';
import { holdCurrent } from '../current';
import { isAndroidInquiryClient } from '../host/mode';
import { type CurrencyTest, services } from '../services';
import { state } from '../state';
import { accountScope } from './connection-scope';

/** How far the clocks of this device and the server may differ. */
const clockAllowanceMs = 300_000;

const always: CurrencyTest = () => true;

function textOf(value: unknown): string {
  return String(value ?? '');
}

/** Only for pages without the offline module, which also knows times that the clock must not go behind. */
function isWithinItsTime(lease: OfflineAuthorizationLease, now: number): boolean {
  return Date.parse(lease.issued_at) <= now + clockAllowanceMs && Date.parse(lease.expires_at) > now;
}

/** The lease that lets this user work offline on this database, if it is valid now. */
export function activeOfflineAuthorizationLease(
  user: { id?: unknown } | null | undefined,
  resource: { id?: unknown } | null | undefined,
): OfflineAuthorizationLease | null {
  const lease =
    state.databaseAccessSession?.offline_lease ??
    state.offlineAuthorizationLease ??
    window.lumatraOfflineAuthorizationLease;
  const userId = textOf(user?.id);
  const resourceId = textOf(resource?.id);
  if (!lease || !userId || !resourceId) return null;
  if (textOf(lease.user_id) !== userId || textOf(lease.resource_id) !== resourceId) return null;
  if (!lease.lease_id || !lease.device_id || !lease.permission_version) return null;
  const now = Date.now();
  const isValid = window.LumatraOffline?.leaseTimeIsValid(lease) ?? isWithinItsTime(lease, now);
  if (!isValid) return null;
  window.lumatraOfflineTrustedTimeFloorMs = Math.max(window.lumatraOfflineTrustedTimeFloorMs ?? 0, now);
  return lease;
}

function withoutLease(session: DatabaseAccessSession): DatabaseAccessSession {
  if (!session.offline_lease) return session;
  const { offline_lease: _lease, lease_signing_key: _key, ...plain } = session;
  return plain;
}

/** Takes the lease back wherever the page holds it: in the session that it came with, too. */
export function forgetLease(): void {
  if (state.databaseAccessSession) state.databaseAccessSession = withoutLease(state.databaseAccessSession);
  state.offlineAuthorizationLease = null;
  window.lumatraOfflineAuthorizationLease = null;
}

function nextLeaseGeneration(): void {
  state.offlineLeaseGeneration = (state.offlineLeaseGeneration ?? 0) + 1;
}

/**
 * What must stay the same while the phone verifies in the background. Not the connection: when the line drops meanwhile,
 * the phone needs the lease at once.
 */
function phoneCurrency(): CurrencyTest {
  return holdCurrent(
    () => state.offlineLeaseGeneration,
    // Not the copy's own key: it names the lease and so changes with the very thing that is being verified.
    () => services.databaseBackupApiContext().scope.resourceId,
    accountScope,
    () => state.signedInIdentity?.id,
  );
}

function logVerification(startedAt: number): void {
  try {
    window.VarnoAndroid?.log?.(`offline lease verified in ${Math.round(performance.now() - startedAt)} ms`);
  } catch {
    // the log is for diagnosis only
  }
}

/** The phone's product copy and catalogue were waiting for the right to be read. */
function resumePhoneCatalog(): void {
  // A refusal holds until there is a new lease.
  state.androidCatalogDeniedScope = '';
  services.synchronizeDatabaseBackupScope();
  state.androidCatalogAbort?.abort();
  services.resumeAndroidCatalogRead({ connectionSettled: true }).catch(() => {});
}

interface LeaseReply {
  session: DatabaseAccessSession;
  plain: DatabaseAccessSession;
  lease: OfflineAuthorizationLease;
  isCurrent: CurrencyTest;
}

/** Answers the session with its lease once that has been verified, else the one without. */
async function verifyLease({ session, plain, lease, isCurrent }: LeaseReply): Promise<DatabaseAccessSession> {
  try {
    if (!window.LumatraOffline) throw new Error('离线模块不可用');
    await window.LumatraOffline.rememberOfflineLease(lease, session.lease_signing_key, { isCurrent });
  } catch (error) {
    if (isCurrent()) {
      forgetLease();
      state.offlineLeaseError = connectionErrorText(error);
    }
    return plain;
  }
  if (!isCurrent()) return plain;
  state.offlineAuthorizationLease = lease;
  state.offlineLeaseError = '';
  if (state.databaseAccessSession === plain) state.databaseAccessSession = session;
  return session;
}

/** The phone goes on at once; checkout waits for the pending check before it decides that there is no lease. */
function verifyInBackground(reply: LeaseReply): void {
  const startedAt = performance.now();
  const promise = verifyLease(reply).then((session) => {
    if (session !== reply.session) return;
    logVerification(startedAt);
    resumePhoneCatalog();
  });
  const pending = { isCurrent: reply.isCurrent, promise };
  state.pendingLeaseVerification = pending;
  const clear = () => {
    if (state.pendingLeaseVerification === pending) state.pendingLeaseVerification = null;
  };
  promise.then(clear, clear);
}

/**
 * The lease never stands in the page's session before it has been verified: until then it would open checkout and the
 * product copy to whoever wrote it.
 */
async function keepLease(
  session: DatabaseAccessSession,
  plain: DatabaseAccessSession,
  isCurrent: CurrencyTest,
): Promise<DatabaseAccessSession> {
  const isPhone = isAndroidInquiryClient() && navigator.onLine;
  const lease = session.offline_lease;
  if (!lease) {
    if (isPhone && isCurrent()) {
      nextLeaseGeneration();
      forgetLease();
      window.LumatraOffline?.invalidateOfflineLease({ isCurrent });
    }
    return session;
  }
  if (!isCurrent()) return plain;
  if (!isPhone) return verifyLease({ session, plain, lease, isCurrent });
  nextLeaseGeneration();
  forgetLease();
  verifyInBackground({ session, plain, lease, isCurrent: phoneCurrency() });
  return plain;
}

/** Verifies and keeps the session's lease; answers the session to use. */
export async function rememberOfflineAuthorizationLease(
  session: DatabaseAccessSession,
  isCurrent: CurrencyTest = always,
): Promise<DatabaseAccessSession> {
  const plain = withoutLease(session);
  if (state.databaseAccessSession === session) state.databaseAccessSession = plain;
  return keepLease(session, plain, isCurrent);
}

/** Makes the session the page's own. */
export async function rememberDatabaseAccessSession(
  session: DatabaseAccessSession | null,
  isCurrent: CurrencyTest = always,
): Promise<DatabaseAccessSession | null> {
  if (!isCurrent()) return null;
  if (!session) {
    state.databaseAccessSession = null;
    return null;
  }
  const plain = withoutLease(session);
  state.databaseAccessSession = plain;
  return keepLease(session, plain, isCurrent);
}
