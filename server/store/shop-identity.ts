import type { Database } from 'better-sqlite3';
import type { Id } from '../../contract/values';

/** A copy of a store comes back to its own shop, on whatever computer and under whatever name, so the file says whose it is. */
export function markAsShopOf(store: Database, resourceId: Id): void {
  if (shopIn(store) === resourceId) return;
  store.transaction(() => {
    store.exec('DELETE FROM shop_identity');
    store.prepare('INSERT INTO shop_identity (resource_id) VALUES (?)').run(resourceId);
  })();
}

/** Undefined in files from before they said so. */
export function shopIn(store: Database): Id | undefined {
  const isKnown = store.prepare(`SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = 'shop_identity'`).get();
  if (!isKnown) return undefined;
  const id = store.prepare<[], unknown>('SELECT resource_id FROM shop_identity').pluck().get();
  return typeof id === 'string' ? id : undefined;
}
