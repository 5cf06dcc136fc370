import type { Database } from 'better-sqlite3';
import type { FastifyRequest } from 'fastify';
import { type CategoryOrderRequest, catalogPaths, type UnitOperation } from '../../contract/catalog';
import type { Id } from '../../contract/values';
import { Refusal } from '../requests/errors';
import { writeOnce } from '../requests/idempotency';
import { type Fields, fieldsOf } from '../requests/input';
import { requireStoreAccess, type StoreAccess } from '../rights/store-access';

/**
 * Changes of categories and units that were taken down and not yet made. Other store computers leave them when the power
 * goes. This one does both or neither: only the test controls leave one here.
 */

export type HeldKind = 'categories' | UnitOperation['kind'];

interface Row {
  operation_id: Id;
  kind: HeldKind;
  payload: string;
}

function heldChanges(db: Database): { id: Id; kind: HeldKind; payload: unknown }[] {
  const rows = db.prepare<[], Row>('SELECT * FROM held_changes ORDER BY rowid').all();
  return rows.map(({ operation_id: id, kind, payload }) => ({ id, kind, payload: JSON.parse(payload) }));
}

export const heldCategoryOrder = (db: Database): CategoryOrderRequest | undefined =>
  heldChanges(db).find(({ kind }) => kind === 'categories')?.payload as CategoryOrderRequest | undefined;

export const heldUnitChanges = (db: Database): UnitOperation[] =>
  heldChanges(db).flatMap(({ id, kind, payload }) =>
    kind === 'categories' ? [] : [{ kind, payload, operation_id: id }],
  );

const forgetHeldChange = (db: Database, id: Id): unknown =>
  db.prepare('DELETE FROM held_changes WHERE operation_id = ?').run(id);

interface CatalogueChange {
  access: StoreAccess;
  kind: HeldKind;
  fields: Fields;
}

/** Makes the change once for its `operation_id`. One that is refused was made by nobody, and is no longer held. */
export function changeOnce<Reply>({ access, kind, fields }: CatalogueChange, change: () => Reply): Reply {
  const { db, accountId } = access;
  const id = fields.text('operation_id', { max: 100 });
  try {
    return writeOnce(db, { id, accountId, request: [kind, fields.values] }, () => {
      forgetHeldChange(db, id);
      const reply = change();
      access.publishChange(kind === 'categories' ? 'categories' : 'units');
      return reply;
    });
  } catch (error) {
    if (error instanceof Refusal) forgetHeldChange(db, id);
    throw error;
  }
}

const heldAt: Partial<Record<string, HeldKind>> = {
  [catalogPaths.categoryOrder]: 'categories',
  [catalogPaths.unitsManage]: 'update',
  [catalogPaths.unitsOrder]: 'order',
  [catalogPaths.unitsRestore]: 'restore',
};

/**
 * Takes the change down and leaves it at that, as a store computer does whose power goes at the wrong moment. False for
 * any other request.
 */
export function holdChange(request: FastifyRequest): boolean {
  const kind = heldAt[request.routeOptions.url ?? ''];
  if (!kind) return false;
  const { db } = requireStoreAccess(request, 'edit_product');
  const fields = fieldsOf(request.body);
  db.prepare('INSERT OR IGNORE INTO held_changes (operation_id, kind, payload) VALUES (?, ?, ?)').run(
    fields.text('operation_id', { max: 100 }),
    kind,
    JSON.stringify(fields.values),
  );
  return true;
}
