/*
 * Registers the routes by which categories, units, label regions and tax rates are read and
 * changed. A handler asks for the right it needs, which yields the store's database, and passes
 * that on with the checked fields of the body. Category writes go through writeCategory, while
 * ordering categories and changing, ordering or restoring units go through change. Both helpers
 * tie the write to an id sent by the client, so that a repeat is not carried out twice. Adding a
 * unit needs no such id, as a name that is already there is simply answered.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { cashierPaths, type IvaRates } from '../../contract/cashier';
import {
  type CatalogDeleteReply,
  type CategoryOrder,
  type CategoryRecord,
  type CategoryReply,
  catalogPaths,
  type UnitChange,
  type UnitCreateReply,
  type UnitList,
} from '../../contract/catalog';
import { type LabelRegionChoice, labelRegionPath, labelRegions } from '../../contract/label-print';
import { writeOnce } from '../requests/idempotency';
import { type Fields, fieldsOf } from '../requests/input';
import { requireStoreAccess, type StoreAccess } from '../rights/store-access';
import { chooseLabelRegion, labelRegion } from '../store/unit-prices';
import { withoutMargin } from '../store/without-costs';
import { changeCategory, createCategory, deleteCategory, listCategories } from './categories';
import { categoryOrder, orderCategories } from './category-order';
import { changeOnce, type HeldKind } from './held-changes';
import { ivaRates } from './iva-rates';
import { restoreUnits } from './standard-units';
import { addUnit, changeUnit, deleteUnit, listUnits, orderUnits, unitNames } from './units';

/** Categories, units and taxes, as the shop's settings show and change them. */
export function settingsRoutes(app: FastifyInstance): void {
  // Both addresses give the same list, so a field added here reaches the readers of either.
  for (const path of [catalogPaths.categories, catalogPaths.posCategories])
    app.get(path, (request): { items: CategoryRecord[] } => {
      const { db, may } = reader(request);
      const items = listCategories(db);
      // Without the right to see costs the margin is taken out of every record, not set to null,
      // which would read as "no margin".
      return { items: may('view_cost') ? items : items.map(withoutMargin) };
    });

  app.post(catalogPaths.categories, (request): CategoryReply => {
    const access = requireStoreAccess(request, 'edit_product');
    return writeCategory(access, request, 'create', (fields) => ({ category: createCategory(access.db, fields) }));
  });

  app.put<{ Params: { id: string } }>(`${catalogPaths.categories}/:id`, (request): CategoryReply => {
    const access = requireStoreAccess(request, 'edit_product');
    const id = fieldsOf(request.params).whole('id');
    // The id stands in the path and not in the body, so it goes into the label. Otherwise equal
    // bodies for two categories would describe the same request.
    return writeCategory(access, request, `change ${id}`, (fields) => ({
      category: changeCategory(access.db, id, fields),
    }));
  });

  app.post(catalogPaths.categoriesDelete, (request): CatalogDeleteReply => {
    // Deleting asks for a right of its own; being allowed to edit is not enough.
    const access = requireStoreAccess(request, 'delete_product');
    return writeCategory(access, request, 'delete', (fields) => {
      deleteCategory(access.db, fields);
      return { status: 'completed' };
    });
  });

  app.get(catalogPaths.categoryOrder, (request): CategoryOrder => categoryOrder(reader(request).db));

  app.put(catalogPaths.categoryOrder, (request): CategoryOrder => change(request, 'categories', orderCategories));

  app.get(catalogPaths.unitsManage, (request): UnitList => listUnits(reader(request).db));

  app.put(catalogPaths.unitsManage, (request): UnitChange => change(request, 'update', changeUnit));

  app.post(catalogPaths.unitsOrder, (request): UnitChange => change(request, 'order', orderUnits));

  app.post(catalogPaths.unitsRestore, (request): UnitChange => {
    const fields = fieldsOf(request.body);
    // The same function serves both ways and looks at confirm itself. Only the confirmed call is a
    // write and needs the handling in change; a preview is answered directly.
    if (fields.flag('confirm')) return change(request, 'restore', restoreUnits);
    return restoreUnits(requireStoreAccess(request, 'edit_product').db, fields);
  });

  app.post(catalogPaths.units, (request): UnitCreateReply => {
    const { db, publishChange } = requireStoreAccess(request, 'edit_product');
    // Read before the transaction, so that a bad name is refused without taking the write lock.
    const names = unitNames(fieldsOf(request.body));
    // Immediate takes the write lock at the start, so no other connection can add the name between
    // the lookup and the insert in addUnit.
    return db
      .transaction(() => {
        const reply = addUnit(db, names);
        // A unit that was known already changes nothing, so there is nothing to announce.
        if (reply.created) publishChange('units');
        return reply;
      })
      .immediate();
  });

  app.post(catalogPaths.unitsDelete, (request): CatalogDeleteReply => {
    const access = requireStoreAccess(request, 'delete_product');
    const fields = fieldsOf(request.body);
    const write = { id: fields.text('operation_id', { max: 100 }), request: ['delete unit', fields.values] };
    return writeOnce(access.db, { ...write, accountId: access.accountId }, () => {
      deleteUnit(access.db, fields);
      // Comes after deleteUnit, which throws for a unit that is in use or gone, so a refused
      // deletion is not announced.
      access.publishChange('units');
      return { status: 'completed' };
    });
  });

  const labelRegionRoute = `${labelRegionPath}:store_id/label-region`;

  // The handler doesn't read store_id: the access check gets the whole request and returns the
  // database to use.
  app.get(labelRegionRoute, (request): LabelRegionChoice => ({ region: labelRegion(reader(request).db) }));

  app.put(labelRegionRoute, (request): LabelRegionChoice => {
    const { db } = requireStoreAccess(request, 'edit_product');
    // Takes only a region from the fixed list; any other is answered with 400.
    const region = fieldsOf(request.body).oneOf('region', labelRegions, '请选择价签适用的地区。');
    chooseLabelRegion(db, region);
    return { region };
  });

  app.get(cashierPaths.ivaRates, (request): IvaRates => {
    // The rates are the same constant list for every store. Access is still required, and supplies
    // the id for the reply.
    const { resourceId } = reader(request);
    return { resource_id: resourceId, items: ivaRates };
  });
}

const reader = (request: FastifyRequest): StoreAccess => requireStoreAccess(request, 'view_products');

/**
 * Runs a category write under its request_id. The label and the values sent go along with the id,
 * to say which request it belongs to. Publishing follows the write in the same callback, so a
 * write that throws announces nothing.
 */
function writeCategory<Reply>(
  { db, accountId, publishChange }: StoreAccess,
  { body }: FastifyRequest,
  what: string,
  write: (fields: Fields) => Reply,
): Reply {
  const fields = fieldsOf(body);
  const id = fields.text('request_id', { max: 100 });
  return writeOnce(db, { id, accountId, request: ['category', what, fields.values] }, () => {
    const reply = write(fields);
    publishChange('categories');
    return reply;
  });
}

/**
 * The way for writes whose kind is listed in HeldKind. Rights come first, so somebody without them
 * gets 403 even for an incomplete body. The write itself is handed only the database and the
 * fields.
 */
function change<Reply>(
  request: FastifyRequest,
  kind: HeldKind,
  write: (db: StoreAccess['db'], fields: Fields) => Reply,
): Reply {
  const access = requireStoreAccess(request, 'edit_product');
  const fields = fieldsOf(request.body);
  return changeOnce({ access, kind, fields }, () => write(access.db, fields));
}
