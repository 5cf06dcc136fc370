/*
 * Registers the GET routes of the sales reports. Each handler first demands the right `view_sales`
 * for the store, then puts a named question through the `ask` it was given, and returns the
 * answer. Answers that arrive as JSON bytes go out through `sendJson`; the others are left to
 * Fastify to serialise.
 */
import type { FastifyInstance } from 'fastify';
import { type CategorySales, type SalesTrend, salesPaths } from '../../contract/sales';
import { sendJson } from '../requests/json-reply';
import { requireStoreAccess } from '../rights/store-access';
import { checkoutDevices } from './people';

export function salesRoutes(app: FastifyInstance): void {
  const { shop } = app;

  app.get(salesPaths.documents, async (request, reply) => {
    const { ask, resourceId } = requireStoreAccess(request, 'view_sales');
    // Gathered here from `shop.db` and the store, then sent along, as the question itself is
    // handed only one database.
    const devices = checkoutDevices(shop.db, shop.stores.of(resourceId), resourceId);
    return sendJson(reply, await ask('salesDocuments', { query: request.query, devices }));
  });

  // Both paths ask the same question; a `receipt_no` in the query is what narrows it to one
  // receipt.
  for (const path of [salesPaths.details, salesPaths.receiptLines])
    app.get(path, async (request, reply) => {
      const { ask } = requireStoreAccess(request, 'view_sales');
      return sendJson(reply, await ask('salesDetails', request.query));
    });

  app.get(
    salesPaths.categories,
    (request): Promise<CategorySales> =>
      requireStoreAccess(request, 'view_sales').ask('salesByCategory', request.query),
  );

  app.get(
    salesPaths.dailyTrend,
    (request): Promise<SalesTrend> =>
      requireStoreAccess(request, 'view_sales').ask('salesTrend', { query: request.query, now: shop.now() }),
  );

  app.get(salesPaths.periodComparison, async (request, reply) => {
    const { ask } = requireStoreAccess(request, 'view_sales');
    return sendJson(reply, await ask('comparePeriods', { query: request.query, now: shop.now() }));
  });
}
