import type { FastifyInstance } from 'fastify';
import {
  type Purchase,
  purchasePaths,
  type ResultRunIndex,
  type SupplierChoicesReply,
  type SupplierItems,
  type SupplierListReply,
} from '../../contract/purchase';
import { type Fields, fieldsOf } from '../requests/input';
import { sendJson } from '../requests/json-reply';
import { requireStoreAccess } from '../rights/store-access';
import type { Shop } from '../shop';
import { listProducts, stable } from '../store/catalogue';
import { Conditions } from '../store/conditions';
import { requireProduct } from '../store/product-records';
import { purchaseOf } from '../store/purchase';
import { bindingGeneration, findSuppliers, nextSupplierCode, suppliersOf } from '../store/supplier-links';

export function purchaseRoutes(app: FastifyInstance, shop: Shop): void {
  app.get(purchasePaths.suppliers, async (request, reply) => {
    const { ask, db, resourceId } = requireStoreAccess(request, 'view_products');
    const query = fieldsOf(request.query);
    if (query.flag('catalog_relations')) return sendJson(reply, await ask('supplierRelations'));
    const barcode = query.optionalText('barcode');
    const list: SupplierListReply = {
      protocol: 1,
      resource: resourceId,
      ...findSuppliers(db, resourceId, { ...listed(query), withStopped: query.flag('include_stopped') }),
      assigned: barcode ? suppliersOf(db, resourceId, barcode) : [],
      next_code: nextSupplierCode(db),
      database_kind: 'own',
      catalog_version: 0,
      supplier_changes_version: 1,
      supplier_item_names_version: 1,
    };
    return list;
  });

  app.get(purchasePaths.supplierChoices, (request): SupplierChoicesReply => {
    const { db, resourceId } = requireStoreAccess(request, 'view_products');
    const query = fieldsOf(request.query);
    const offset = query.optionalWhole('cursor', { min: 0 }) ?? 0;
    const { items, total } = findSuppliers(db, resourceId, { ...listed(query), offset, withStopped: false });
    const end = offset + items.length;
    return {
      protocol: 1,
      resource: resourceId,
      items,
      has_more: end < total,
      next_cursor: end < total ? String(end) : '',
      physical_binding_generation: bindingGeneration(suppliersOf(db, resourceId, query.optionalText('barcode') ?? '')),
    };
  });

  app.get(purchasePaths.supplierItems, (request): SupplierItems => {
    const { db, resourceId } = requireStoreAccess(request, 'view_products');
    const query = fieldsOf(request.query);
    const code = query.text('item_code');
    const carrying = new Conditions().where(
      'p.gid IN (SELECT gid FROM product_suppliers WHERE supplier_id = ? AND item_code = ? COLLATE NOCASE)',
      query.whole('supplier_id'),
      code,
    );
    const { limit, offset } = listed(query);
    const items = listProducts(db, carrying, stable, { limit: 25_000, offset: 0 });
    return {
      resource: resourceId,
      supplier_code: query.text('supplier_code'),
      item_code: code,
      items: items.slice(offset, offset + limit),
      total: items.length,
    };
  });

  // Suppliers' prices aren't read here yet, so there are no runs to take along offline.
  app.get(purchasePaths.resultRunIndex, (): ResultRunIndex => {
    return { runs: [], schema_version: 1, generated_at: new Date(shop.now()).toISOString() };
  });

  app.get(purchasePaths.productPurchase, (request): { purchase: Purchase | null } => {
    const { db } = requireStoreAccess(request, 'view_products');
    return { purchase: purchaseOf(db, requireProduct(db, fieldsOf(request.query).text('barcode')).gid) };
  });
}

const listed = (query: Fields): { query: string; limit: number; offset: number } => ({
  query: query.optionalText('q') ?? '',
  limit: query.optionalWhole('limit', { min: 1, max: 5000 }) ?? 50,
  offset: query.optionalWhole('offset', { min: 0 }) ?? 0,
});
