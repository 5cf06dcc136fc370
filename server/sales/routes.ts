import type { FastifyInstance } from 'fastify';
import {
  type CategorySales,
  type SalesDetails,
  type SalesDocuments,
  type SalesTrend,
  salesPaths,
} from '../../contract/sales';
import { requireStoreAccess } from '../rights/store-access';

export function salesRoutes(app: FastifyInstance): void {
  const { shop } = app;

  app.get(
    salesPaths.documents,
    (request): Promise<SalesDocuments> =>
      requireStoreAccess(request, 'view_sales').ask('salesDocuments', request.query),
  );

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
}
