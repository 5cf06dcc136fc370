import type { FastifyInstance } from 'fastify';
import {
  type CategorySales,
  type PeriodComparison,
  type SalesDetails,
  type SalesDocuments,
  type SalesTrend,
  salesPaths,
} from '../../contract/sales';
import { requireStoreAccess } from '../rights/store-access';
import { checkoutDevices } from './people';

export function salesRoutes(app: FastifyInstance): void {
  const { shop } = app;

  app.get(salesPaths.documents, (request): Promise<SalesDocuments> => {
    const { ask, resourceId } = requireStoreAccess(request, 'view_sales');
    const devices = checkoutDevices(shop.db, shop.stores.of(resourceId), resourceId);
    return ask('salesDocuments', { query: request.query, devices });
  });

  for (const path of [salesPaths.details, salesPaths.receiptLines])
    app.get(
      path,
      (request): Promise<SalesDetails> => requireStoreAccess(request, 'view_sales').ask('salesDetails', request.query),
    );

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

  app.get(
    salesPaths.periodComparison,
    (request): Promise<PeriodComparison> =>
      requireStoreAccess(request, 'view_sales').ask('comparePeriods', { query: request.query, now: shop.now() }),
  );
}
