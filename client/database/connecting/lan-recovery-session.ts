import { headers, type OfflineAuthorizationLease } from '../../../contract/core';
import { type DatabaseAccessSession, databasePaths, type HostConnectionReply } from '../../../contract/database';
import type { CurrencyTest } from '../../core/current';
import { lanRequestSettings } from '../../core/requests/lan-request';
import type { AcceptedLease } from '../../core/services';
import { withoutLeaseFields } from '../../core/sessions/lease-bookkeeping';
import { LeaseRefusal } from '../../core/sessions/lease-refusal';
import { state } from '../../core/state';
import type { LanProbeResult } from './lan-probe';

/** A session for the store's network, ready to take the relay's place. */
export interface PreparedSession {
  session: DatabaseAccessSession;
  /** Verified; null when the device may not work offline under this session. */
  lease: OfflineAuthorizationLease | null;
  trustedFloorMs: number;
  isCurrent: CurrencyTest;
}

/** What the lease bookkeeping must know of the recovery that it works for. */
export interface LeaseHolder {
  readonly accountId: string;
  readonly resourceId: string;
  /** Nothing has changed since the recovery began. */
  isCurrent: CurrencyTest;
  /** Account and database are still the same, wherever the connection stands. */
  isSameDatabase: CurrencyTest;
}

/** Fails unless the host itself accepts the session and has its database open. */
export async function checkHost(
  host: LanProbeResult,
  session: DatabaseAccessSession,
  signal: AbortSignal,
): Promise<void> {
  const response = await fetch(host.base_url + databasePaths.connections + encodeURIComponent(host.resource_id), {
    ...lanRequestSettings(host.base_url),
    cache: 'no-store',
    signal,
    headers: {
      ...window.LumatraPlatform?.requestHeaders(),
      [headers.databaseAccess]: session.access_token,
      [headers.databaseResource]: host.resource_id,
    },
  });
  const reply: Partial<HostConnectionReply> | null = response.ok ? await response.json() : null;
  if (reply?.connected !== true || String(reply.resource_id) !== host.resource_id) {
    throw new Error('局域网数据库电脑没有接受本次连接');
  }
}

/** The session alone; the lease that the device still keeps is withdrawn with it. */
export function withoutLease(
  holder: LeaseHolder,
  session: DatabaseAccessSession,
  isCurrent: CurrencyTest,
): PreparedSession {
  const generation = state.offlineLeaseGeneration;
  const withdrawal = window.LumatraOffline?.invalidateOfflineLease({
    isCurrent: () => state.offlineLeaseGeneration === generation && holder.isSameDatabase(),
    publish: false,
  });
  withdrawal?.done.catch(() => {
    // A lease that can't be removed from the device runs out by itself.
  });
  return {
    session: withoutLeaseFields(session),
    lease: null,
    trustedFloorMs: 0,
    isCurrent: () => isCurrent() && (withdrawal?.isCurrent() ?? true),
  };
}

function keepLease(
  holder: LeaseHolder,
  session: DatabaseAccessSession,
  isCurrent: CurrencyTest,
): Promise<AcceptedLease> {
  const { offline_lease: lease, lease_signing_key: key } = session;
  const isOurs = lease && String(lease.user_id) === holder.accountId && String(lease.resource_id) === holder.resourceId;
  if (!isOurs || !window.LumatraOffline) return Promise.reject(new LeaseRefusal('离线授权与当前账号或数据库不符'));
  return window.LumatraOffline.rememberOfflineLease(lease, key, { isCurrent, publish: false });
}

/** Has the session's lease verified and kept. A lease that is refused doesn't stop the way home. */
export async function prepareSession(
  holder: LeaseHolder,
  session: DatabaseAccessSession,
): Promise<PreparedSession | null> {
  const generation = (state.offlineLeaseGeneration ?? 0) + 1;
  state.offlineLeaseGeneration = generation;
  const isCurrent = () => holder.isCurrent() && state.offlineLeaseGeneration === generation;
  if (!session.offline_lease) return withoutLease(holder, session, isCurrent);
  try {
    const { lease, trustedFloorMs, isCurrent: isKept } = await keepLease(holder, session, isCurrent);
    if (!isCurrent()) return null;
    if (!isKept()) throw new Error('离线授权已被新的授权替换');
    return { session, lease, trustedFloorMs, isCurrent: () => isCurrent() && isKept() };
  } catch (error) {
    if (!isCurrent()) return null;
    return error instanceof LeaseRefusal ? withoutLease(holder, session, isCurrent) : withLastLease(session, isCurrent);
  }
}

/** The new one couldn't be verified just now, which says nothing against the last. */
const withLastLease = (session: DatabaseAccessSession, isCurrent: CurrencyTest): PreparedSession => ({
  session: withoutLeaseFields(session),
  lease: window.lumatraOfflineAuthorizationLease ?? null,
  trustedFloorMs: window.lumatraOfflineTrustedTimeFloorMs ?? 0,
  isCurrent,
});
