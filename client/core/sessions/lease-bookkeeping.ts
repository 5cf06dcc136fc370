import type { OfflineAuthorizationLease } from '../../../contract/core';
import type { DatabaseAccessSession } from '../../../contract/database';
import { connectionErrorText } from '../connection-errors';
import { type CurrencyTest, holdCurrent } from '../current';
import { isAndroidInquiryClient } from '../host/mode';
import { services } from '../services';
import { state } from '../state';
import { accountScope } from './connection-scope';
import { LeaseRefusal } from './lease-refusal';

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

const isComplete = ({ lease_id, device_id, permission_version }: OfflineAuthorizationLease): boolean =>
  Boolean(lease_id && device_id && permission_version);

const isInTime = (lease: OfflineAuthorizationLease): boolean =>
  window.LumatraOffline?.leaseTimeIsValid(lease) ?? isWithinItsTime(lease, Date.now());

type Named = { id?: unknown } | null | undefined;

/**
 * The leases that this page holds for this user on this database, whether they are in force or not. Session, page and
 * window change one after the other, so that each of them may be behind: the newest knows the rights of today.
 */
function leasesOf(user: Named, resource: Named): OfflineAuthorizationLease[] {
  const [userId, resourceId] = [textOf(user?.id), textOf(resource?.id)];
  if (!userId || !resourceId) return [];
  const held = [
    state.databaseAccessSession?.offline_lease,
    state.offlineAuthorizationLease,
    window.lumatraOfflineAuthorizationLease,
  ];
  const theirs = held.flatMap((lease) => {
    const isTheirs = textOf(lease?.user_id) === userId && textOf(lease?.resource_id) === resourceId;
    return lease && isTheirs && isComplete(lease) ? [lease] : [];
  });
  return theirs.sort((one, other) => Date.parse(other.issued_at) - Date.parse(one.issued_at));
}

/** The lease that lets this user work offline on this database, if it is valid now. */
export function activeOfflineAuthorizationLease(user: Named, resource: Named): OfflineAuthorizationLease | null {
  const lease = leasesOf(user, resource).find(isInTime);
  if (!lease) return null;
  window.lumatraOfflineTrustedTimeFloorMs = Math.max(window.lumatraOfflineTrustedTimeFloorMs ?? 0, Date.now());
  return lease;
}

export const outOfTimeTexts = {
  'clock behind': '这台设备的时间慢了，或者前几天快过。请先校准时间；时间没有错，就联网后再打开收银。',
  expired: '这台设备太久没有联网，或者时间快了，收银授权已到期。请先校准时间，再联网打开收银。',
} as const;

/** The clock has gone behind what the device knows, or past the lease's end. */
export function whyOutOfTime({ issued_at }: OfflineAuthorizationLease, floor: number): keyof typeof outOfTimeTexts {
  return Date.now() < Math.max(floor, Date.parse(issued_at)) ? 'clock behind' : 'expired';
}

/** Whether the page holds one that its clock keeps from counting. */
export function whyNoLease(user: Named, resource: Named): keyof typeof outOfTimeTexts | 'none' {
  const [lease] = leasesOf(user, resource);
  if (!lease || isInTime(lease)) return 'none';
  return whyOutOfTime(lease, window.lumatraOfflineTrustedTimeFloorMs ?? 0);
}

export function withoutLeaseFields(session: DatabaseAccessSession): DatabaseAccessSession {
  if (!session.offline_lease) return session;
  const { offline_lease: _lease, lease_signing_key: _key, ...plain } = session;
  return plain;
}

/** Takes the lease back wherever the page holds it: in the session that it came with, too. */
export function forgetLease(): void {
  if (state.databaseAccessSession) state.databaseAccessSession = withoutLeaseFields(state.databaseAccessSession);
  state.offlineAuthorizationLease = null;
  window.lumatraOfflineAuthorizationLease = null;
}

/** Account or database are known to be lost to this page: nothing of them holds any longer. */
export function forgetIdentity(): void {
  forgetLease();
  state.offlineLeaseError = '';
  state.lastKnownIdentity = null;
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
      if (error instanceof LeaseRefusal) forgetLease();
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
  const { account_key } = services.currentScopedIdentity();
  // Somebody else has signed in on this device, and the page will soon notice.
  if (account_key && account_key !== textOf(lease.user_id)) forgetLease();
  if (!isPhone) return verifyLease({ session, plain, lease, isCurrent });
  nextLeaseGeneration();
  verifyInBackground({ session, plain, lease, isCurrent: phoneCurrency() });
  return plain;
}

/** Verifies and keeps the session's lease; answers the session to use. */
export async function rememberOfflineAuthorizationLease(
  session: DatabaseAccessSession,
  isCurrent: CurrencyTest = always,
): Promise<DatabaseAccessSession> {
  const plain = withoutLeaseFields(session);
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
  const plain = withoutLeaseFields(session);
  state.databaseAccessSession = plain;
  return keepLease(session, plain, isCurrent);
}
