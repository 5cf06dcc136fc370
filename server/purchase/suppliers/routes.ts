/*
 * Registers the routes that list, offer, save and delete a shop's suppliers and find products by a
 * supplier's code. Each handler first calls requireStoreAccess, which names the right needed and
 * supplies the store's database. The reading routes fetch all matches and cut out the page in
 * memory, so totals cover the whole search. The two writing routes also publish a change of
 * 'suppliers'.
 */
import { randomUUID } from 'node:crypto';
import type { FastifyInstance } from 'fastify';
import { purchasePaths } from '../../../contract/purchase';
import type {
  SupplierChoicesReply,
  SupplierDeletePreview,
  SupplierItems,
  SupplierListReply,
  SupplierRecord,
} from '../../../contract/suppliers';
import { conflict, notFound } from '../../requests/errors';
import { writeOnce } from '../../requests/idempotency';
import { type Fields, fieldsOf } from '../../requests/input';
import { sendJson } from '../../requests/json-reply';
import { requireStoreAccess } from '../../rights/store-access';
import { rowsJson } from '../../store/catalogue';
import { productsOfItemCode } from '../../store/suppliers/item-codes';
import { bindingGeneration, supplierRecord, suppliersOf } from '../../store/suppliers/links';
import { supplierSource } from '../../store/suppliers/source';
import { findSuppliers, nextSupplierCode } from './search';
import { deleteSupplier, previewDeletion, saveSupplier } from './writes';

/** The shop's suppliers: its list, and what else looks into it. */
export function supplierRoutes(app: FastifyInstance): void {
  app.get(purchasePaths.suppliers, async (request, reply) => {
    const { ask, db, resourceId } = requireStoreAccess(request, 'view_products');
    const query = fieldsOf(request.query);
    // With this flag the route answers a different question altogether, and the search and page
    // parameters are ignored.
    if (query.flag('catalog_relations')) return sendJson(reply, await ask('supplierRelations'));
    const barcode = query.optionalText('barcode');
    const found = findSuppliers(db, searched(query), query.flag('include_stopped'));
    const { limit, offset } = pageOf(query);
    // total counts the matches before the page is cut. assigned depends on the barcode alone, so a
    // product's suppliers appear even when the search excludes them.
    const list: SupplierListReply = {
      protocol: 1,
      resource: resourceId,
      items: found.slice(offset, offset + limit).map((row) => supplierRecord(resourceId, row)),
      total: found.length,
      assigned: barcode ? suppliersOf(db, resourceId, barcode) : [],
      next_code: nextSupplierCode(db),
      database_kind: supplierSource(resourceId) === 'LUMATRA' ? 'own' : 'legacy',
      catalog_version: 2,
      supplier_changes_version: 1,
      supplier_item_names_version: 1,
    };
    return list;
  });

  app.get(purchasePaths.supplierChoices, (request): SupplierChoicesReply => {
    const { db, resourceId } = requireStoreAccess(request, 'view_products');
    const query = fieldsOf(request.query);
    // Stopped suppliers are left out here, as they can't be chosen for further products.
    const found = findSuppliers(db, searched(query), false);
    // The last one of the page before: where he stands may have changed since.
    const last = query.optionalWhole('cursor');
    // findIndex gives -1 for a supplier no longer found, which becomes 0 and is refused below. One
    // found at index 49 gives 50, so with a cursor a start of 0 can only mean that he is gone.
    const start = last === undefined ? 0 : found.findIndex(({ id }) => id === last) + 1;
    if (last !== undefined && start === 0) throw conflict('供应商列表已变化，请重新搜索。');
    const items = found.slice(start, start + pageOf(query).limit).map((row) => supplierRecord(resourceId, row));
    // With 120 matches and a limit of 50, the third page starts at 100 and has 20 items; 120 < 120
    // is false, so next_cursor stays empty.
    const has_more = start + items.length < found.length;
    return {
      protocol: 1,
      resource: resourceId,
      items,
      has_more,
      next_cursor: has_more ? (items.at(-1)?.id ?? '') : '',
      physical_binding_generation: bindingGeneration(suppliersOf(db, resourceId, query.optionalText('barcode') ?? '')),
    };
  });

  app.get(purchasePaths.supplierItems, (request): SupplierItems => {
    const { db, resourceId } = requireStoreAccess(request, 'view_products');
    const query = fieldsOf(request.query);
    const item_code = query.text('item_code');
    // The id alone decides. The code in the reply is the stored one, whatever code the request
    // names.
    const supplier = db
      .prepare<[number], { id: number; code: string }>('SELECT id, code FROM suppliers WHERE id = ?')
      .get(query.whole('supplier_id'));
    if (!supplier || query.text('source') !== supplierSource(resourceId))
      throw notFound('这家供应商已经不在列表里了，请重新选择供应商。');
    const found = productsOfItemCode(db, item_code, supplier.id);
    const { limit, offset } = pageOf(query);
    // rowsJson returns JSON text, which is parsed so that the rows aren't sent as one long string.
    return {
      resource: resourceId,
      supplier_code: supplier.code,
      item_code,
      items: JSON.parse(rowsJson(db, found.slice(offset, offset + limit))),
      total: found.length,
    };
  });

  app.post(purchasePaths.suppliers, (request): SupplierRecord => {
    const { accountId, db, publishChange, resourceId } = requireStoreAccess(request, 'manage_suppliers');
    const fields = fieldsOf(request.body);
    // Without a request_id each request gets a random one, so sending it again counts as a new
    // request.
    const id = fields.optionalText('request_id', { max: 100 }) ?? randomUUID();
    return writeOnce(db, { id, accountId, request: ['supplier', fields.values] }, () => {
      const supplier = saveSupplier(db, resourceId, fields);
      // Stands after the save, so a supplier that is refused announces nothing.
      publishChange('suppliers');
      return supplier;
    });
  });

  app.post(purchasePaths.supplierDeletePreview, (request): SupplierDeletePreview => {
    const { db, resourceId } = requireStoreAccess(request, 'manage_suppliers');
    return previewDeletion(db, resourceId, fieldsOf(request.body));
  });

  app.post(purchasePaths.supplierDelete, (request, reply) => {
    const { db, publishChange, resourceId } = requireStoreAccess(request, 'manage_suppliers');
    // An immediate transaction takes the write lock at the start, so no other connection can write
    // between the checks and the deletion. If deleteSupplier throws, all is rolled back and
    // neither the announcement nor the 204 is reached.
    db.transaction(() => {
      deleteSupplier(db, resourceId, fieldsOf(request.body));
      publishChange('suppliers');
    }).immediate();
    return reply.code(204).send();
  });
}

/**
 * A missing q becomes an empty text, which matches every supplier.
 */
const searched = (query: Fields): string => query.optionalText('q') ?? '';

/**
 * Without parameters this is the first 50. The choices route uses only the limit, as it moves on
 * by cursor.
 */
const pageOf = (query: Fields): { limit: number; offset: number } => ({
  limit: query.optionalWhole('limit', { min: 1, max: 5000 }) ?? 50,
  offset: query.optionalWhole('offset', { min: 0 }) ?? 0,
});
