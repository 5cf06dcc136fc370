/*
 * Registers the routes of purchasing on one app, each group from its own folder, and adds one that
 * tells how a product was bought. That one asks for the right to view products, and finds the
 * purchase through the product's gid.
 */
import type { FastifyInstance } from 'fastify';
import { type Purchase, purchasePaths } from '../../contract/purchase';
import { fieldsOf } from '../requests/input';
import { requireStoreAccess } from '../rights/store-access';
import type { Shop } from '../shop';
import { requireProduct } from '../store/product-records';
import { purchaseOf } from '../store/purchase';
import { addedPageRoutes } from './added-pages/routes';
import { bindingRoutes } from './bindings/routes';
import { codeTableRoutes } from './code-tables/routes';
import { crawlerRoutes } from './crawler/routes';
import { pdfListRoutes } from './pdf-lists/routes';
import { runRoutes } from './runs/routes';
import { scheduleRoutes } from './schedules/routes';
import { sharingRoutes } from './sharing/routes';
import { supplierRoutes } from './suppliers/routes';

export function purchaseRoutes(app: FastifyInstance, shop: Shop): void {
  supplierRoutes(app);
  codeTableRoutes(app, shop);
  runRoutes(app, shop);
  scheduleRoutes(app, shop);
  crawlerRoutes(app, shop);
  addedPageRoutes(app, shop);
  pdfListRoutes(app, shop);
  bindingRoutes(app, shop);
  sharingRoutes(app, shop);

  app.get(purchasePaths.productPurchase, (request): { purchase: Purchase | null } => {
    const { db } = requireStoreAccess(request, 'view_products');
    // Without a barcode, or with an empty one, the answer is null and no product is looked for.
    // Otherwise requireProduct comes first, because purchases are found by gid and not by barcode.
    const barcode = fieldsOf(request.query).optionalText('barcode');
    // A new product hasn't been bought yet.
    return { purchase: barcode ? purchaseOf(db, requireProduct(db, barcode).gid) : null };
  });
}
