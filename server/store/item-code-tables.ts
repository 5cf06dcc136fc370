/*
 * Holds the schema for suppliers' tables of item codes and checks a code picked from one of them
 * before it is saved with a product. The check goes from the provider's complete table through its
 * supplier and the product's barcode to one checked row. It reads only and throws a conflict when
 * any of these no longer fits, so it has to run before the link is written.
 */
import type { Database } from 'better-sqlite3';
import { conflict } from '../requests/errors';
import type { Fields } from '../requests/input';

/**
 * The partial unique index lets a provider have several unfinished tables but one complete table.
 * The old one must therefore be deleted or lose its flag before the new one gets it. With foreign
 * keys enforced, deleting a table takes its rows and its matching along, while filled_codes stays,
 * since it refers to the product's link with the supplier and not to a table.
 */
export const itemCodeTables = `
  -- Suppliers' own tables of item codes. A new one counts once all of its rows are there.
  CREATE TABLE code_tables (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    provider_id TEXT NOT NULL,
    name TEXT NOT NULL,
    version TEXT NOT NULL,
    sha256 TEXT NOT NULL,
    is_complete INTEGER NOT NULL DEFAULT 0,
    matchable_count INTEGER NOT NULL DEFAULT 0,
    packaging_count INTEGER NOT NULL DEFAULT 0,
    pending_review_count INTEGER NOT NULL DEFAULT 0
  );
  CREATE UNIQUE INDEX code_tables_by_provider ON code_tables (provider_id) WHERE is_complete;
  -- One row for each package; the details are a JSON record.
  CREATE TABLE code_table_rows (
    table_id INTEGER NOT NULL REFERENCES code_tables (id) ON DELETE CASCADE,
    ean TEXT NOT NULL,
    id TEXT NOT NULL,
    item_code TEXT NOT NULL,
    item_name TEXT NOT NULL,
    is_checked INTEGER NOT NULL,
    details TEXT NOT NULL,
    PRIMARY KEY (table_id, ean, id)
  ) WITHOUT ROWID;
  -- Whose table it is among the shop's suppliers.
  CREATE TABLE code_table_suppliers (
    provider_id TEXT PRIMARY KEY,
    supplier_id INTEGER NOT NULL REFERENCES suppliers (id) ON DELETE CASCADE
  ) WITHOUT ROWID;

  -- The last matching of each table with the shop's products, and the products that it has still to look at.
  CREATE TABLE code_matchings (
    id TEXT PRIMARY KEY,
    provider_id TEXT NOT NULL UNIQUE,
    table_id INTEGER NOT NULL REFERENCES code_tables (id) ON DELETE CASCADE,
    supplier_id INTEGER NOT NULL REFERENCES suppliers (id) ON DELETE CASCADE,
    total INTEGER NOT NULL DEFAULT 0,
    changed INTEGER NOT NULL DEFAULT 0,
    unchanged INTEGER NOT NULL DEFAULT 0,
    skipped INTEGER NOT NULL DEFAULT 0,
    packaging_count INTEGER NOT NULL DEFAULT 0,
    pending_review_count INTEGER NOT NULL DEFAULT 0
  ) WITHOUT ROWID;
  CREATE TABLE code_matching_products (
    matching_id TEXT NOT NULL REFERENCES code_matchings (id) ON DELETE CASCADE,
    gid INTEGER NOT NULL,
    PRIMARY KEY (matching_id, gid)
  ) WITHOUT ROWID;
  CREATE TABLE code_matching_details (
    matching_id TEXT NOT NULL REFERENCES code_matchings (id) ON DELETE CASCADE,
    ean TEXT NOT NULL,
    message TEXT NOT NULL,
    PRIMARY KEY (matching_id, ean)
  ) WITHOUT ROWID;
  -- Codes that a table has filled in: its next version may change them, unlike those that somebody has typed.
  CREATE TABLE filled_codes (
    gid INTEGER NOT NULL,
    supplier_id INTEGER NOT NULL,
    provider_id TEXT NOT NULL,
    item_code TEXT NOT NULL,
    PRIMARY KEY (gid, supplier_id),
    FOREIGN KEY (gid, supplier_id) REFERENCES product_suppliers (gid, supplier_id) ON DELETE CASCADE
  ) WITHOUT ROWID;
  `;

/**
 * The code and name are compared exactly with the table's row, so a link edited by hand after the
 * choice is refused.
 */
interface ChosenLink {
  gid: number;
  supplier_id: number;
  item_code: string;
  item_name: string;
}

/** Refused unless the supplier's table still says what the user picked from it. */
export function requireChosenPackage(db: Database, link: ChosenLink, choice: Fields): void {
  // The longest text allowed for each member. The names are also the query's parameters, so one
  // renamed here must be renamed there; 64 is the length of a SHA-256 in hexadecimal.
  const names = { provider_id: 100, catalog_sha256: 64, ean: 32, candidate_id: 100 };
  const chosen = Object.fromEntries(Object.entries(names).map(([name, max]) => [name, choice.text(name, { max })]));
  // The hash ties the choice to one version of the table: once another version is the complete
  // one, no row is found, even if this package is the same in both.
  const isSame = db
    .prepare(
      `SELECT 1 FROM code_tables t
       JOIN code_table_suppliers s ON s.provider_id = t.provider_id AND s.supplier_id = @supplier_id
       JOIN products p ON p.gid = @gid AND p.barcode = @ean
       JOIN code_table_rows r ON r.table_id = t.id AND r.ean = @ean AND r.id = @candidate_id
       WHERE t.provider_id = @provider_id AND t.is_complete AND t.sha256 = @catalog_sha256
         AND r.is_checked AND r.item_code = @item_code AND r.item_name = @item_name`,
    )
    .get({ ...link, ...chosen });
  if (!isSame) throw conflict('供方码表已有变化，请重新获取供方码，再保存商品。');
}
