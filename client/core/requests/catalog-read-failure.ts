import { connectionErrorText, isAbortError } from '../connection-errors';
import { $ } from '../dom';
import { currentUser } from '../rights/scoped-identity';
import { type CatalogRead, type CatalogReadFailure, services } from '../services';
import { connectedResourceId, connectionGeneration } from '../sessions/connection-scope';
import { siteOrigin } from '../site-origin';
import { state } from '../state';

function isDenial(error: unknown): boolean {
  const status = typeof error === 'object' && error !== null ? Reflect.get(error, 'status') : undefined;
  return status === 401 || status === 403;
}

/** The connection, the database, the store and the list are still those that were read. */
function isStillShown(path: string, read: CatalogRead): boolean {
  if (read.backupContext && !services.databaseBackupApiContextCurrent(read.backupContext)) return false;
  if ((read.generation ?? connectionGeneration()) !== connectionGeneration()) return false;
  if (read.resourceId !== connectedResourceId() || read.sequence !== (state.catalogReadSequence ?? 0)) return false;
  const shownStore = $<HTMLSelectElement>('#priceStoreSelect')?.value;
  const readStore = new URL(path, siteOrigin()).searchParams.get('store_id');
  return !shownStore || !readStore || shownStore === readStore;
}

/** The last failed catalogue read, as long as it says something about the present connection. */
export function currentCatalogFailure(): CatalogReadFailure | null {
  const failure = state.catalogReadFailure;
  if (!failure || failure.connectionGeneration !== connectionGeneration()) return null;
  return failure.resourceId === connectedResourceId() ? failure : null;
}

/**
 * Keeps the last failed catalogue read for the database's status and offers the copy on the device; no error means that
 * the read succeeded.
 */
export function recordCatalogReadFailure(path: string, error: unknown, read: CatalogRead): void {
  // Whoever gave up the read did not find the database missing.
  if (isAbortError(error) || (error && read.quiet && !isDenial(error))) return;
  if (!isStillShown(path, read)) return;
  state.catalogReadFailure = error
    ? {
        connectionGeneration: connectionGeneration(),
        resourceId: connectedResourceId(),
        message: connectionErrorText(error),
      }
    : null;
  // The chooser shows its own failures.
  if (error) services.promptDatabaseBackup(error).catch(() => {});
  services.renderOwnDatabaseStatus(state.dashboard ?? { current_user: currentUser() });
}
