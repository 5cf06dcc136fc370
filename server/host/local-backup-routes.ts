/*
 * Serves the product copies that a store's computer keeps beside its database, a page at a time. A
 * caller first asks for the newest snapshot and then reads pages under that snapshot's id. Both
 * routes pass through ownerOf(), so only the owner of the shop hosted here gets an answer.
 */
import { join } from 'node:path';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { backupPaths, type DatabaseBackupPage, type DatabaseBackupSnapshot } from '../../contract/backup';
import type { Id } from '../../contract/values';
import { accountOf } from '../core/sign-ins';
import { notAllowed, notFound } from '../requests/errors';
import { fieldsOf } from '../requests/input';
import type { Shop } from '../shop';
import { hostedResource } from './binding';
import { ProductCopies } from './product-copies';

/** What a page on the store's computer reads while the database there doesn't answer. */
export function localBackupRoutes(app: FastifyInstance, shop: Shop): void {
  // Elsewhere neither the routes nor the hooks exist, and no copies are opened.
  if (app.servedBy !== 'host') return;
  const copies = new ProductCopies(shop, join(shop.dataDir, 'product-copies'));
  app.addHook('onReady', async () => copies.renewWhenDue());
  app.addHook('onClose', async () => copies.close());

  app.get<{ Params: { resource_id: Id } }>(
    `${backupPaths.snapshots}:resource_id`,
    async (request): Promise<DatabaseBackupSnapshot> => {
      const resourceId = request.params.resource_id;
      // Ownership comes before the renewal, so a refused request doesn't cause a new copy to be
      // made.
      const accountId = ownerOf(request, resourceId);
      await copies.renewWhenDue();
      const copy = copies.newest(resourceId);
      if (!copy) throw notFound('这台电脑还没有商品备份。');
      return {
        accountId,
        resourceId,
        complete: true,
        lastSuccess: copy.taken_at,
        itemCount: copy.item_count,
        snapshotId: copy.id,
      };
    },
  );

  app.get(backupPaths.products, (request): DatabaseBackupPage => {
    const query = fieldsOf(request.query);
    const resourceId = query.text('resource_id');
    ownerOf(request, resourceId);
    // Without numbers a page starts at 0 and holds up to 1000 rows; a caller may ask for 5000 at
    // most.
    const offset = query.optionalWhole('offset', { min: 0 }) ?? 0;
    const limit = query.optionalWhole('limit', { min: 1, max: 5000 }) ?? 1000;
    return copies.page(resourceId, query.text('snapshot_id'), offset, limit);
  });

  // A computer that hosts no shop answers 404 as well, since undefined differs from the id asked
  // for. Only for the shop that is here does the owner matter, with 403 for another account.
  function ownerOf(request: FastifyRequest, resourceId: Id): Id {
    const account = accountOf(request);
    const resource = hostedResource(shop);
    if (resource?.id !== resourceId) throw notFound('这台电脑没有保存这个商品数据库。');
    if (resource.owner_id !== account.id) throw notAllowed('这台电脑的商品备份属于其他账号。');
    return account.id;
  }
}
