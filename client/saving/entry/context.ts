import { currentUser } from '../../core/rights/scoped-identity';
import { services } from '../../core/services';
import { siteOrigin } from '../../core/site-origin';
import { state } from '../../core/state';
import type { SaveQueueContext } from '../services';

/** Whose saves count now, and on which way to the database they may go out. */

/** In place of a number, for accounts whose products the server itself keeps. */
const ownDatabase = 'own';
const liveModes: readonly string[] = ['lan', 'remote', 'local'];

/** While the page still looks for its database, a save would be kept for the wrong one. */
const isDatabaseKnown = (): boolean => state.databaseConnection != null || state.databaseDetectionPending === false;

export function identityOf(accountId: unknown, resourceId: unknown): string {
  return JSON.stringify([String(accountId), String(resourceId || ownDatabase)]);
}

/**
 * The store's router may give its computer another address over night: on the store's network the way is the same, and a
 * save that waits for it still finds it.
 */
function addressOf(mode: string): string {
  return mode === 'lan' ? 'lan' : state.databaseConnection?.base_url || siteOrigin();
}

export function productSaveQueueContext(): SaveQueueContext | null {
  const accountId = String(currentUser()?.id ?? '');
  if (!accountId || !isDatabaseKnown()) return null;
  const { databaseAccessSession: session, databaseConnection: connection } = state;
  const resourceId = String(session?.resource_id || connection?.resource_id || ownDatabase);
  const mode = connection?.mode ?? 'local';
  return {
    identity: identityOf(accountId, resourceId),
    scope: JSON.stringify([resourceId, mode, addressOf(mode), accountId]),
    editorScope: services.posProductMetadataCacheKey(),
    online: navigator.onLine !== false && liveModes.includes(mode) && !services.usingChosenDatabaseBackup(),
  };
}

export const isPresentIdentity = (identity: string): boolean => productSaveQueueContext()?.identity === identity;
