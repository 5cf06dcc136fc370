import type { FastifyInstance } from 'fastify';
import { backupPaths, type CompatibleBackupStatus } from '../../contract/backup';
import { fieldsOf } from '../requests/input';
import { sendJson } from '../requests/json-reply';
import { requireStoreAccess, type StoreAccess, storeOf } from '../rights/store-access';
import { storeSummary } from '../store/content';
import { probeFeed } from './product-feed';

export function backupRoutes(app: FastifyInstance): void {
  app.get(backupPaths.feed, async (request, reply) => {
    const { ask, db } = requireStoreAccess(request, 'backup_products');
    const query = fieldsOf(request.query);
    const cursor = query.optionalWhole('cursor', { min: 0 }) ?? 0;
    if (query.flag('check')) return probeFeed(db, cursor);
    const limit = query.optionalWhole('limit', { min: 1, max: 5000 }) ?? 500;
    return sendJson(reply, await ask('productFeed', { cursor, limit }));
  });

  // Every page asks, whatever its user may do.
  app.get(backupPaths.compatibleStatus, (request) => compatibleStatus(storeOf(request)));
  app.post(backupPaths.compatibleRetry, (request) => compatibleStatus(requireStoreAccess(request, 'backup_products')));
}

/** Only databases of older point-of-sale software are copied in this way; pages hide what isn't enabled. */
function compatibleStatus({ db, resourceId }: StoreAccess): CompatibleBackupStatus {
  const { productCount } = storeSummary(db);
  return {
    enabled: false,
    resource_id: resourceId,
    state: 'completed',
    complete: true,
    progress: 100,
    processed: productCount,
    phase: 'products',
    counts: { products: productCount },
    products_ready: true,
    products_completed: true,
  };
}
