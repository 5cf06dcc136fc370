/**
 * Creates the product catalogue: categories, units and suppliers, the products, and tables that
 * hang on a product's `gid` and go with it when foreign keys are on. The index on categories turns
 * a missing parent into 0, since SQLite counts nulls as different and would let two top categories
 * share a code. A category can't be deleted while a product or subcategory refers to it.
 * `similar_code` ignores case, so ab1 and AB1 are the same. No trigger here ties `stock` to
 * `inventory_changes` or `retail_price` to `price_history`: the writer must store both. A product
 * can have one price entry for each `changed_at`.
 */
export const productTables = `
  CREATE TABLE categories (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    parent_id INTEGER REFERENCES categories (id),
    code TEXT NOT NULL,
    name TEXT NOT NULL,
    position INTEGER NOT NULL,
    tax_rate_bp INTEGER NOT NULL,
    default_profit_percent NUMERIC,
    default_unit TEXT NOT NULL DEFAULT 'u',
    version INTEGER NOT NULL DEFAULT 1
  );
  CREATE UNIQUE INDEX categories_by_code ON categories (coalesce(parent_id, 0), code);

  CREATE TABLE units (
    code TEXT PRIMARY KEY,
    id INTEGER NOT NULL UNIQUE,
    name TEXT NOT NULL,
    chinese_name TEXT NOT NULL,
    spanish_name TEXT NOT NULL,
    position INTEGER NOT NULL
  ) WITHOUT ROWID;

  CREATE TABLE suppliers (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    code TEXT NOT NULL UNIQUE,
    name TEXT NOT NULL,
    address TEXT NOT NULL DEFAULT '',
    contact TEXT NOT NULL DEFAULT '',
    phone TEXT NOT NULL DEFAULT '',
    mobile TEXT NOT NULL DEFAULT '',
    email TEXT NOT NULL DEFAULT '',
    website TEXT NOT NULL DEFAULT '',
    note TEXT NOT NULL DEFAULT '',
    stopped INTEGER NOT NULL DEFAULT 0,
    revision INTEGER NOT NULL DEFAULT 1
  );

  -- NUMERIC keeps 900 a whole number, so that it is also written as 900. Prices are pesos and may have more than two
  -- decimals. Stock changes with every sale, so it has no part in the product's version, which is updated_at.
  CREATE TABLE products (
    gid INTEGER PRIMARY KEY AUTOINCREMENT,
    barcode TEXT NOT NULL UNIQUE,
    name TEXT NOT NULL,
    chinese_name TEXT NOT NULL DEFAULT '',
    short_name TEXT NOT NULL DEFAULT '',
    additional_info TEXT NOT NULL DEFAULT '',
    category_id INTEGER REFERENCES categories (id),
    subcategory_id INTEGER REFERENCES categories (id),
    unit_code TEXT NOT NULL DEFAULT '',
    specification NUMERIC NOT NULL DEFAULT 1,
    retail_price NUMERIC NOT NULL DEFAULT 0,
    last_price NUMERIC NOT NULL DEFAULT 0,
    cost_price NUMERIC NOT NULL DEFAULT 0,
    carton_price NUMERIC NOT NULL DEFAULT 0,
    carton_quantity NUMERIC NOT NULL DEFAULT 0,
    total_fee_percent NUMERIC NOT NULL DEFAULT 0,
    profit_percent NUMERIC NOT NULL DEFAULT 0,
    promotion_start_quantity NUMERIC NOT NULL DEFAULT 0,
    promotion_price NUMERIC NOT NULL DEFAULT 0,
    stock NUMERIC NOT NULL DEFAULT 0,
    safe_stock NUMERIC NOT NULL DEFAULT 0,
    product_form TEXT NOT NULL DEFAULT 'NORMAL',
    is_disabled INTEGER NOT NULL DEFAULT 0,
    label_pending INTEGER NOT NULL DEFAULT 0,
    similar_code TEXT NOT NULL DEFAULT '' COLLATE NOCASE,
    model TEXT NOT NULL DEFAULT '',
    origin TEXT NOT NULL DEFAULT '',
    expiration_date TEXT,
    pallet_carton_count NUMERIC,
    package_weight_kg NUMERIC,
    carton_length_cm NUMERIC,
    carton_width_cm NUMERIC,
    carton_height_cm NUMERIC,
    purchase TEXT,
    updated_at TEXT NOT NULL,
    custom_supplier TEXT,
    note TEXT NOT NULL DEFAULT '',
    net_quantity TEXT,
    net_unit TEXT,
    details_version INTEGER NOT NULL DEFAULT 1
  );
  CREATE INDEX products_by_update ON products (updated_at DESC, gid);
  CREATE INDEX products_by_category ON products (category_id, subcategory_id);
  CREATE INDEX products_by_similar_code ON products (similar_code) WHERE similar_code <> '';

  -- Names without accents in capitals, apart from the products: a search reads a tenth of the pages.
  CREATE TABLE product_texts (gid INTEGER PRIMARY KEY REFERENCES products (gid) ON DELETE CASCADE, words TEXT NOT NULL);

  CREATE TABLE product_suppliers (
    gid INTEGER NOT NULL REFERENCES products (gid) ON DELETE CASCADE,
    supplier_id INTEGER NOT NULL REFERENCES suppliers (id) ON DELETE CASCADE,
    item_code TEXT NOT NULL DEFAULT '',
    item_name TEXT NOT NULL DEFAULT '',
    PRIMARY KEY (gid, supplier_id)
  ) WITHOUT ROWID;
  CREATE INDEX product_suppliers_by_item ON product_suppliers (supplier_id, item_code);

  CREATE TABLE product_photos (
    gid INTEGER PRIMARY KEY REFERENCES products (gid) ON DELETE CASCADE,
    revision TEXT NOT NULL,
    image BLOB NOT NULL
  );

  CREATE TABLE price_history (
    gid INTEGER NOT NULL REFERENCES products (gid) ON DELETE CASCADE,
    changed_at TEXT NOT NULL,
    retail_price NUMERIC NOT NULL,
    PRIMARY KEY (gid, changed_at)
  ) WITHOUT ROWID;

  CREATE TABLE inventory_changes (
    id INTEGER PRIMARY KEY,
    gid INTEGER NOT NULL REFERENCES products (gid) ON DELETE CASCADE,
    changed_at TEXT NOT NULL,
    delta NUMERIC NOT NULL,
    reason TEXT NOT NULL,
    operator_name TEXT NOT NULL,
    device_name TEXT NOT NULL
  );
  CREATE INDEX inventory_changes_by_product ON inventory_changes (gid, changed_at);

  CREATE TABLE similar_code_uses (code TEXT PRIMARY KEY COLLATE NOCASE, used_at TEXT NOT NULL) WITHOUT ROWID;
`;
