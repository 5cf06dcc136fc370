import { holdCurrent } from '../current';
import { services } from '../services';
import { accountScope, connectedResourceId, connectionGeneration } from '../sessions/connection-scope';
import { safeLanBaseUrl } from '../sessions/lan-address';
import { state } from '../state';
import { type AuthorizedCall, goesToLanHost } from './call';

/**
 * The database's computer went silent on the store's network: the connection is decided anew. Answers whether the
 * request may go out once more, on whatever way was found.
 */
export async function findOtherWay({ route, options, method }: AuthorizedCall): Promise<boolean> {
  if (!goesToLanHost(route) || options.lostHostRetried) return false;
  // A computer that answers the search but no requests would be looked for without end.
  if (state.hostFoundAgainIn === connectionGeneration()) return false;
  const isSameDatabase = holdCurrent(accountScope, connectedResourceId);
  const search = searchAnew(route.base);
  // Nobody knows whether a write was done: who sent it decides.
  if (method !== 'GET') return false;
  await search;
  return isSameDatabase() && !options.signal?.aborted && services.databaseConnectionReadyForReuse();
}

async function searchAnew(lost: string): Promise<void> {
  // What came of it stands in the connection.
  await services.loadDatabaseAccess({ force: true, trigger: 'database-realtime' }).catch(() => null);
  if (safeLanBaseUrl(state.databaseConnection?.base_url) === lost) state.hostFoundAgainIn = connectionGeneration();
}
