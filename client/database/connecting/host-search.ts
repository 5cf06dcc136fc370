import type { DatabaseAccessData, DatabaseAccessSession, DatabaseResource } from '../../../contract/database';
import { requestSession } from '../../core/sessions/access-session';
import { siteOrigin } from '../../core/site-origin';
import { state } from '../../core/state';
import { chooseConnectionMode, isSessionReusable } from '../chosen/mode';
import { currentCatalogFailure, isOnline } from '../page-facts';
import type { ConnectionTraceRecord } from '../trace/services';
import type { LanProbePreparation, WarmRemoteRecheck } from './early-lan-probe';
import { type LanProbeResult, probeNotes, probeSelectedDatabaseOnLan } from './lan-probe';

/** One connection check under way. */
export interface ConnectionCheck {
  /** Never keep the present access session. */
  force: boolean;
  isCurrent(): boolean;
  signal: AbortSignal;
  trace: ConnectionTraceRecord;
  lanPreparation?: LanProbePreparation | null;
  warmRemote?: WarmRemoteRecheck | null;
}

type SessionAttempt = { session: DatabaseAccessSession } | { error: unknown };

export interface HostSearch {
  /** Where the database's host answered on the store's network. */
  host: LanProbeResult | null;
  /** The session for the server's relay, asked for while the search ran. */
  remoteAttempt: Promise<SessionAttempt> | null;
  /** The relay was ready first: the search may go on in the background. */
  wasCutShort: boolean;
}

/** How long the store's network goes before a relay that is known to work. */
const lanHeadStartMs = 350;

/** A session that opens this database on this way; fails when the server's reply can't be used for it. */
export async function obtainSession(
  resourceId: string,
  remote: boolean,
  signal: AbortSignal,
): Promise<DatabaseAccessSession> {
  const session = await requestSession(resourceId, remote, { signal });
  if (!isSessionReusable(session, resourceId, remote ? 'remote' : 'lan')) {
    throw new Error('服务器给出的访问授权不适用于此数据库，请重新连接');
  }
  return session;
}

async function attemptRemoteSession(resource: DatabaseResource, check: ConnectionCheck): Promise<SessionAttempt> {
  const step = check.trace.step('remote-access-session', '建立外网远程会话');
  const present = state.databaseAccessSession;
  try {
    const reuse = !check.force && present && isSessionReusable(present, resource.id, 'remote');
    const session = reuse ? present : await obtainSession(String(resource.id), true, check.signal);
    step.finish('success');
    return { session };
  } catch (error) {
    // Only a failure if the relay turns out to be needed.
    step.fail(error);
    return { error };
  }
}

/** Settles with true once the relay is ready and the store's network has had its head start. */
function relayReadyAfter(delayMs: number, attempt: Promise<SessionAttempt>, signal: AbortSignal): Promise<boolean> {
  return new Promise((resolve) => {
    const timer = setTimeout(async () => resolve('session' in (await attempt)), delayMs);
    signal.addEventListener('abort', () => clearTimeout(timer), { once: true });
  });
}

export async function searchHost(
  resource: DatabaseResource,
  access: DatabaseAccessData | null,
  check: ConnectionCheck,
): Promise<HostSearch> {
  const resourceId = String(resource.id);
  if (access?.local_store_access && String(access.local_resource_id) === resourceId) {
    const host = { base_url: siteOrigin(), resource_id: resourceId };
    return { host, remoteAttempt: null, wasCutShort: false };
  }

  const early = check.lanPreparation?.take(resource) ?? null;
  const step = early ? null : check.trace.step('lan-probe', '查找局域网数据库电脑');
  const search = new AbortController();
  const stop = () => search.abort();
  check.signal.addEventListener('abort', stop, { once: true });
  if (check.signal.aborted) stop();
  const probe = early ?? probeSelectedDatabaseOnLan(resource, search.signal);

  const mayUseRelay = chooseConnectionMode({ resource, online: isOnline() }).mode === 'remote';
  const remoteAttempt = mayUseRelay ? attemptRemoteSession(resource, check) : null;

  let wasCutShort = false;
  if (remoteAttempt && check.warmRemote?.resourceId === resourceId) {
    const headStart = Math.max(0, lanHeadStartMs - (early ? (check.lanPreparation?.elapsedMs() ?? 0) : 0));
    const isRelayFirst = await Promise.race([
      probe.then(() => false),
      relayReadyAfter(headStart, remoteAttempt, search.signal),
    ]);
    wasCutShort = isRelayFirst && check.isCurrent() && !currentCatalogFailure();
  }
  const host = wasCutShort ? null : await probe;

  stop();
  check.signal.removeEventListener('abort', stop);
  const note = '外网远程已可用，局域网在后台继续查找';
  if (wasCutShort && early) check.lanPreparation?.cancel(note);
  else if (wasCutShort) step?.finish('cancelled', note);
  else step?.finish('success', host ? probeNotes.found : probeNotes.notFound);
  return { host, remoteAttempt, wasCutShort };
}
