import { connectedResourceId } from '../../core/sessions/connection-scope';
import { state } from '../../core/state';
import { untilGivenUp } from '../page-facts';
import { isDatabaseMissing, isHostConnected, requestRecheck } from './realtime-check';

/** Before each further try: a host that can be reached may still be closed to this device where it is. */
const pausesMs = [0, 15_000, 30_000, 60_000];
const longestPauseMs = 300_000;

let triedAt = Number.NEGATIVE_INFINITY;
let tries = 0;

/**
 * Leads a page without its database back to it as soon as the host can be reached. The change stream tells most returns;
 * but it may have been open all the time, or never have been opened.
 */
export async function findDatabaseAgain(): Promise<void> {
  const sinceLastMs = performance.now() - triedAt;
  if (!isDatabaseMissing()) {
    // Only a connection that lasts makes the next loss a new one.
    if (sinceLastMs > 60_000) tries = 0;
    return;
  }
  if (sinceLastMs < (pausesMs[tries] ?? longestPauseMs) || !(await canReachHost()) || !isDatabaseMissing()) return;
  triedAt = performance.now();
  tries += 1;
  requestRecheck();
}

/** Before the list of databases has been read, any answer of the server is reason enough to read it. */
async function canReachHost(): Promise<boolean> {
  const resourceId = connectedResourceId();
  if (!resourceId) return state.databaseAccess === null;
  return isHostConnected(resourceId, untilGivenUp());
}
