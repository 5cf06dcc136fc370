import { type AuthorizedCall, goesToLanHost } from './api-call';
import { accountScope, connectedResourceId } from './connection-scope';
import { holdCurrent } from './current';
import { services } from './services';

/** A computer that is found again at once but answers no requests would otherwise be looked for without end. */
const pauseMs = 30_000;
let lastSearch = { base: '', time: Number.NEGATIVE_INFINITY };

/**
 * The database's computer went silent on the store's network: the connection is decided anew. Answers whether the
 * request may go out once more, on whatever way was found.
 */
export async function findOtherWay({ route, options, method }: AuthorizedCall): Promise<boolean> {
  if (!goesToLanHost(route) || options.lostHostRetried) return false;
  const now = performance.now();
  const isRunning = services.databaseDetection.whenSettled() !== undefined;
  if (!isRunning && lastSearch.base === route.base && now - lastSearch.time < pauseMs) return false;
  if (!isRunning) lastSearch = { base: route.base, time: now };

  const isSameDatabase = holdCurrent(accountScope, connectedResourceId);
  const search = services.loadDatabaseAccess({ force: true, trigger: 'database-realtime' }).catch(() => null);
  // Nobody knows whether a write was done: who sent it decides.
  if (method !== 'GET') return false;
  await search;
  return isSameDatabase() && !options.signal?.aborted && services.databaseConnectionReadyForReuse();
}
