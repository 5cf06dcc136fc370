import type { Id } from '../../contract/values';
import { findResource, type Resource } from '../database/grants';
import type { Shop } from '../shop';
import { shutEverybodyOut } from '../team/changes';

export function hostedResource({ db, host }: Shop): Resource | undefined {
  return host.resourceId === null ? undefined : findResource(db, host.resourceId);
}

/** From here on the computer serves this shop. Whoever works with the one before hears it at once. */
export function serveShop(shop: Shop, resourceId: Id): void {
  const before = shop.host.resourceId;
  shop.host.serve(resourceId);
  if (before !== null && before !== resourceId) shop.changes.wake(before);
}

/**
 * Gives the computer's database to an account, or to nobody. Its products stay; what other people and devices were
 * allowed by the former owner ends at once.
 */
export function giveHostedDatabase(shop: Shop, resource: Resource, ownerId: Id | null): void {
  shop.db.transaction(() => {
    shop.db
      .prepare('UPDATE resources SET owner_id = ?, version = version + 1, updated_at = ? WHERE id = ?')
      .run(ownerId, shop.now(), resource.id);
    shop.db.prepare('DELETE FROM grants WHERE resource_id = ?').run(resource.id);
    shop.db.prepare('DELETE FROM pairing_codes WHERE resource_id = ?').run(resource.id);
    shutEverybodyOut(shop.db, resource.id);
  })();
  shop.changes.wake(resource.id);
}
