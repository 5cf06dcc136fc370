/**
 * Creates the tables that hold suppliers' item codes and the state of their matching with
 * products. The partial unique index covers complete tables only: a provider's next version can be
 * filled beside the current one, which must be deleted or lose `is_complete` before the new one
 * gets it. Deleting a code table takes its rows and its matching along, and the matching takes its
 * waiting products and details. As `provider_id` is unique in `code_matchings`, a provider has one
 * matching at a time. An entry in `filled_codes` needs its link in `product_suppliers` and goes
 * with it. The cascades work only with SQLite's foreign keys switched on.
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
