import type { FastifyInstance } from 'fastify';
import {
  type CategorySales,
  type SalesDetails,
  type SalesDocuments,
  type SalesTrend,
  salesPaths,
} from '../../contract/sales';
import { fieldsOf } from '../requests/input';
import { requireStoreAccess } from '../rights/store-access';
import { salesByCategory, salesDetails, salesDocuments } from './reports';
import { salesTrend } from './trend';

export function salesRoutes(app: FastifyInstance): void {
  const { shop } = app;

  app.get(
    salesPaths.documents,
    (request): SalesDocuments => salesDocuments(requireStoreAccess(request, 'view_sales').db, fieldsOf(request.query)),
  );

  for (const path of [salesPaths.details, salesPaths.receiptLines])
    app.get(
      path,
      (request): SalesDetails => salesDetails(requireStoreAccess(request, 'view_sales').db, fieldsOf(request.query)),
    );

  app.get(
    salesPaths.categories,
    (request): CategorySales => salesByCategory(requireStoreAccess(request, 'view_sales').db, fieldsOf(request.query)),
  );

  app.get(
    salesPaths.dailyTrend,
    (request): SalesTrend =>
      salesTrend(requireStoreAccess(request, 'view_sales').db, fieldsOf(request.query), shop.now()),
  );
}
