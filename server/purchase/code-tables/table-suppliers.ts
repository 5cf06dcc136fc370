import type { Database } from 'better-sqlite3';
import type { Id } from '../../../contract/values';
import { Fields } from '../../requests/input';
import { searchable } from '../../store/search/words';
import { requireSupplier, type SupplierRow, supplierRecord } from '../../store/suppliers/links';
import { supplierSource } from '../../store/suppliers/source';
import { nextSupplierCode } from '../suppliers/search';
import { saveSupplier } from '../suppliers/writes';
import type { StoredTable } from './tables';

/** Whose table it is: one of the shop's own suppliers. */

export const supplierOfTable = (db: Database, providerId: Id): SupplierRow | undefined =>
  db
    .prepare<[Id], SupplierRow>(
      `SELECT su.* FROM code_table_suppliers ts JOIN suppliers su ON su.id = ts.supplier_id WHERE ts.provider_id = ?`,
    )
    .get(providerId);

/** To the supplier that the user names; else to whom it is bound already, to who has its name, or to a new one. */
export function bindTable(db: Database, resource: Id, table: StoredTable, target: Fields | undefined): void {
  const supplier = requireSupplier(db, resource, target ?? ownSupplier(db, resource, table));
  db.prepare('INSERT OR REPLACE INTO code_table_suppliers (provider_id, supplier_id) VALUES (?, ?)').run(
    table.provider_id,
    supplier.id,
  );
  // What is left of it would be written to the former supplier.
  db.prepare('DELETE FROM code_matchings WHERE provider_id = ? AND supplier_id <> ?').run(
    table.provider_id,
    supplier.id,
  );
}

function ownSupplier(db: Database, resource: Id, { provider_id, name }: StoredTable): Fields {
  const known =
    supplierOfTable(db, provider_id) ??
    db
      .prepare<[], SupplierRow>('SELECT * FROM suppliers ORDER BY stopped, id')
      .all()
      .find((supplier) => searchable(supplier.name.trim()) === searchable(name));
  const source = supplierSource(resource);
  const added = { resource, source, code: nextSupplierCode(db), name };
  return new Fields({ ...(known ? supplierRecord(resource, known) : saveSupplier(db, resource, new Fields(added))) });
}
