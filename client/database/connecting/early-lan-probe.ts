import type { DatabaseResource } from '../../../contract/database';
import { holdCurrent } from '../../core/current';
import { isAndroidInquiryClient } from '../../core/host/mode';
import { accessToken, accountScope } from '../../core/sessions/connection-scope';
import { state } from '../../core/state';
import { isSessionReusable } from '../chosen/mode';
import { activeDatabaseResources, databaseResourceWithKnownLan, savedResourceId } from '../chosen/resource';
import { accountId, canonicalId, currentCatalogFailure } from '../page-facts';
import type { ConnectionTrigger } from '../services';
import type { ConnectionTraceRecord, ConnectionTraceStep } from '../trace/services';
import { type LanProbeResult, lanOrigins, probeNotes, probeSelectedDatabaseOnLan } from './lan-probe';

export interface LanProbePreparation {
  readonly step: ConnectionTraceStep | undefined;
  cancel(note?: unknown): void;
  /** Since the search began. */
  elapsedMs(): number;
  /** Hands the search over, once, when it still fits the database that was decided on. */
  take(resource: DatabaseResource): Promise<LanProbeResult | null> | null;
}

function addressSet(resource: DatabaseResource): string {
  return JSON.stringify([String(resource.id), lanOrigins(resource).sort()]);
}

/** The database that the check will most likely decide on, when its host is elsewhere and has an address here. */
function expectedResource(): DatabaseResource | null {
  const access = state.databaseAccess;
  const expectedId = savedResourceId() || String(state.databaseConnection?.resource_id ?? '');
  const listed = activeDatabaseResources().find((resource) => String(resource.id) === expectedId) ?? null;
  const resource = databaseResourceWithKnownLan(listed);
  if (!access || !resource || !lanOrigins(resource).length) return null;
  const isOwnHost = access.local_store_access && String(access.local_resource_id) === String(resource.id);
  return isOwnHost ? null : resource;
}

/**
 * On the phone the search of the store's network begins with the check, beside the read of the access data, so that the
 * decision needn't wait for it.
 */
export function prepareDatabaseLanProbe(options: {
  signal: AbortSignal;
  trace?: ConnectionTraceRecord;
  isCurrent?: () => boolean;
}): LanProbePreparation | null {
  const { signal, trace, isCurrent = () => true } = options;
  const resource = isAndroidInquiryClient() ? expectedResource() : null;
  if (!resource || !accountId() || signal.aborted || !isCurrent()) return null;

  const isSameScope = holdCurrent(accountId, accountScope, savedResourceId);
  const addresses = addressSet(resource);
  const controller = new AbortController();
  const step = trace?.step('lan-probe', '查找局域网数据库电脑');
  const startedAt = performance.now();
  let taken = false;

  const cancel = (note?: unknown) => {
    if (controller.signal.aborted) return;
    controller.abort();
    signal.removeEventListener('abort', cancelByCheck);
    step?.finish('cancelled', typeof note === 'string' ? note : '本次查找已停止');
  };
  const cancelByCheck = () => cancel();
  signal.addEventListener('abort', cancelByCheck, { once: true });

  const stillFits = () => !controller.signal.aborted && !signal.aborted && isCurrent() && isSameScope();
  const search = probeSelectedDatabaseOnLan(resource, controller.signal).then((found) => {
    signal.removeEventListener('abort', cancelByCheck);
    if (!controller.signal.aborted) step?.finish('success', found ? probeNotes.found : probeNotes.notFound);
    return stillFits() ? found : null;
  });

  return {
    step,
    cancel,
    elapsedMs: () => Math.max(0, performance.now() - startedAt),
    take(decided) {
      if (taken || !stillFits() || addressSet(decided) !== addresses) {
        cancel();
        return null;
      }
      taken = true;
      return search;
    },
  };
}

export interface WarmRemoteRecheck {
  readonly resourceId: string;
  /** The account is still the one that asked. */
  scopeIsCurrent(): boolean;
}

/**
 * While the relay works well, a check that the user asks for on the phone may settle on it without waiting for the store's
 * network to be searched to the end.
 */
export function prepareWarmRemoteRecheck(isReady: boolean, trigger: ConnectionTrigger): WarmRemoteRecheck | null {
  const connection = state.databaseConnection;
  if (!isReady || trigger !== 'manual-diagnostic' || !isAndroidInquiryClient()) return null;
  if (connection?.mode !== 'remote' || currentCatalogFailure() || !accessToken()) return null;
  if (!isSessionReusable(state.databaseAccessSession, connection.resource_id, 'remote')) return null;
  return {
    resourceId: String(connection.resource_id),
    scopeIsCurrent: holdCurrent(accountId, canonicalId, accountScope),
  };
}
