/*
 * Serves the product feed and the status of a store's backups, and lets a failed or missing backup
 * be started again. The feed and the retry first require the right to back up products, while the
 * status route just resolves the store of the request. The retry answers with the same status
 * object as the status route, so a caller can go on polling from it.
 */
import type { FastifyInstance } from 'fastify';
import { backupPaths, type CompatibleBackupStatus } from '../../contract/backup';
import type { Id } from '../../contract/values';
import { findResource } from '../database/grants';
import { fieldsOf } from '../requests/input';
import { sendJson } from '../requests/json-reply';
import { requireStoreAccess, type StoreAccess, storeOf } from '../rights/store-access';
import type { Shop } from '../shop';
import { storeSummary } from '../store/content';
import { storeDay } from '../store/store-time';
import { probeFeed } from './product-feed';

export function backupRoutes(app: FastifyInstance, shop: Shop): void {
  app.get(backupPaths.feed, async (request, reply) => {
    const { ask, db, mayAnywhere } = requireStoreAccess(request, 'backup_products');
    const query = fieldsOf(request.query);
    const place = {
      cursor: query.optionalWhole('cursor', { min: 0, max: Number.MAX_SAFE_INTEGER }) ?? 0,
      withCosts: mayAnywhere('view_cost'),
    };
    // Decided before the limit is read, so a probe gets the cursor and the cost right but no
    // limit.
    if (query.flag('check')) return probeFeed(db, place);
    const limit = query.optionalWhole('limit', { min: 1, max: 5000 }) ?? 500;
    return sendJson(reply, await ask('productFeed', { ...place, limit, today: storeDay(shop.now()) }));
  });

  // Every page asks, whatever its user may do.
  app.get(backupPaths.compatibleStatus, (request) => compatibleStatus(storeOf(request), shop));
  app.post(backupPaths.compatibleRetry, (request) => {
    const store = requireStoreAccess(request, 'backup_products');
    // Not awaited: the reply shows the state just after the start, and a failure reaches the
    // caller through a later status.
    if (isShared(shop, store.resourceId)) {
      shop.backups.run(store.resourceId).catch(() => {
        // Its status says why.
      });
    }
    return compatibleStatus(store, shop);
  });
}

/** With an older program, which keeps no copies of its database. */
const isShared = ({ db }: Shop, resourceId: Id): boolean => findResource(db, resourceId)?.legacy === 1;

function compatibleStatus({ db, resourceId }: StoreAccess, shop: Shop): CompatibleBackupStatus {
  const { backups } = shop;
  const { last_backup_at, error } = backups.status(resourceId);
  // The order matters: a run in progress hides an earlier error, and an error hides an earlier
  // completion. With last_backup_at set and an error present the state is failed and progress 0,
  // though completed_at is still sent.
  const state = backups.isRunning ? 'running' : error ? 'failed' : last_backup_at ? 'completed' : 'pending';
  const complete = state === 'completed';
  return {
    // Whose shop has no older program finds its copies on the set-up page.
    enabled: isShared(shop, resourceId),
    resource_id: resourceId,
    state,
    complete,
    progress: complete ? 100 : 0,
    processed: 0,
    phase: 'products',
    counts: { products: storeSummary(db).productCount },
    products_ready: complete,
    products_completed: complete,
    ...(last_backup_at && { completed_at: last_backup_at }),
  };
}
