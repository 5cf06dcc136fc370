/*
 * Registers the routes for the tills' category keys and for similar codes. A handler first gets
 * the till or the store's database from the request, which is also where rights are checked, and
 * then leaves the work to the functions for keys or codes. Changing the keys goes through
 * writeOnce, so that a client may send the same operation again.
 */
import type { FastifyInstance } from 'fastify';
import {
  type CategoryShortcutConfig,
  type CategoryShortcutReply,
  catalogPaths,
  type RecentSimilarCodes,
  type SimilarCodes,
} from '../../contract/catalog';
import { tillOf, tillOfManager } from '../checkout/till';
import { writeOnce } from '../requests/idempotency';
import { fieldsOf } from '../requests/input';
import { requireStoreAccess } from '../rights/store-access';
import { recentSimilarCodes, similarCodes, useSimilarCode } from './similar-codes';
import { categoryKeys, changeCategoryKeys } from './till-keys';

export function catalogRoutes(app: FastifyInstance): void {
  const { shop } = app;

  app.get(catalogPaths.shortcuts, (request): CategoryShortcutConfig => categoryKeys(tillOf(request)));

  app.put(catalogPaths.shortcuts, (request): CategoryShortcutReply => {
    const till = tillOfManager(request);
    const fields = fieldsOf(request.body);
    const operation_id = fields.text('operation_id', { max: 100 });
    const write = { id: operation_id, accountId: till.accountId, request: ['category keys', fields.values] };
    // The version is compared inside this callback, not before it. Checked earlier, a repeat of a
    // completed change would be refused, since the change itself made its version outdated.
    return writeOnce(till.db, write, () => ({
      ...changeCategoryKeys(till, fields),
      status: 'completed',
      operation_id,
    }));
  });

  app.get(
    catalogPaths.similarCodes,
    (request): SimilarCodes => ({
      items: similarCodes(requireStoreAccess(request, 'view_products').db),
    }),
  );

  app.get(
    catalogPaths.recentSimilarCodes,
    (request): RecentSimilarCodes => ({
      items: recentSimilarCodes(requireStoreAccess(request, 'view_products').db),
    }),
  );

  app.post(catalogPaths.similarCodeUsage, (request): RecentSimilarCodes => {
    const { db } = requireStoreAccess(request, 'edit_product');
    useSimilarCode(db, fieldsOf(request.body).text('code', { max: 128 }), shop.now());
    // Read after the write, so that the reply takes this use into account.
    return { items: recentSimilarCodes(db) };
  });
}
