import type { Database } from 'better-sqlite3';
import { migrate } from '../migrations';
import { crawlerTables } from './crawler-tables';
import { itemCodeTables } from './item-code-tables';
import { paymentTables } from './payment-tables';
import { pdfListTables } from './pdf-list-tables';
import { priceRunTables } from './price-run-tables';
import { salesByDayTables } from './sales-tables';

/** Each entry brings a store's database one version further; entries are only ever added. */
const migrations = [
  `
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

  CREATE TABLE cashiers (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    number TEXT NOT NULL UNIQUE,
    name TEXT NOT NULL,
    note TEXT NOT NULL DEFAULT '',
    disabled INTEGER NOT NULL DEFAULT 0
  );

  -- Times of sales are the store's own, "YYYY-MM-DD HH:MM:SS"; amounts are centavos.
  CREATE TABLE sales (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    receipt_no TEXT NOT NULL,
    register TEXT NOT NULL,
    cashier_id INTEGER NOT NULL REFERENCES cashiers (id),
    sold_at TEXT NOT NULL,
    item_count INTEGER NOT NULL,
    amount_cents INTEGER NOT NULL,
    discount_cents INTEGER NOT NULL DEFAULT 0
  );
  CREATE INDEX sales_by_time ON sales (sold_at);
  CREATE INDEX sales_by_receipt ON sales (receipt_no);

  CREATE TABLE sale_payments (
    sale_id INTEGER NOT NULL REFERENCES sales (id) ON DELETE CASCADE,
    method TEXT NOT NULL,
    amount_cents INTEGER NOT NULL,
    PRIMARY KEY (sale_id, method)
  ) WITHOUT ROWID;

  CREATE TABLE sale_lines (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    sale_id INTEGER NOT NULL REFERENCES sales (id) ON DELETE CASCADE,
    gid INTEGER,
    sold_at TEXT NOT NULL,
    barcode TEXT NOT NULL,
    name TEXT NOT NULL,
    quantity NUMERIC NOT NULL,
    unit_price_cents INTEGER NOT NULL,
    original_price_cents INTEGER NOT NULL,
    amount_cents INTEGER NOT NULL,
    cost_cents INTEGER,
    category_id INTEGER,
    entry_source TEXT NOT NULL DEFAULT 'scan'
  );
  CREATE INDEX sale_lines_by_sale ON sale_lines (sale_id);
  CREATE INDEX sale_lines_by_product ON sale_lines (gid, sold_at, quantity);

  -- What a device's copy of the catalogue has still to take over: one row a product, moved to the end by each change.
  CREATE TABLE product_feed (
    position INTEGER PRIMARY KEY AUTOINCREMENT,
    gid INTEGER NOT NULL UNIQUE,
    barcode TEXT NOT NULL,
    deleted INTEGER NOT NULL DEFAULT 0
  );
  -- Positions begin at the hour of the database's birth, so that a device never continues another database's copy here.
  CREATE TABLE product_feed_birth AS SELECT unixepoch() AS position;
  INSERT INTO sqlite_sequence (name, seq) SELECT 'product_feed', position FROM product_feed_birth;
  CREATE TRIGGER product_added AFTER INSERT ON products BEGIN
    INSERT OR REPLACE INTO product_feed (gid, barcode) VALUES (new.gid, new.barcode);
  END;
  CREATE TRIGGER product_changed AFTER UPDATE ON products BEGIN
    INSERT OR REPLACE INTO product_feed (gid, barcode) VALUES (new.gid, new.barcode);
  END;
  CREATE TRIGGER product_removed AFTER DELETE ON products BEGIN
    INSERT OR REPLACE INTO product_feed (gid, barcode, deleted) VALUES (old.gid, old.barcode, 1);
  END;
  `,
  `
  -- The terms are a JSON record; an offer for whole tickets names no product.
  CREATE TABLE promotion_rules (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    revision INTEGER NOT NULL DEFAULT 1,
    barcode TEXT,
    terms TEXT NOT NULL
  );
  CREATE INDEX promotion_rules_by_product ON promotion_rules (barcode);
  `,
  // Searches look through the products in memory.
  'DROP TABLE product_texts;',
  emptiable(
    'cost_price',
    'carton_price',
    'carton_quantity',
    'total_fee_percent',
    'profit_percent',
    'promotion_start_quantity',
    'promotion_price',
    'safe_stock',
  ),
  `
  CREATE TABLE begun_saves (
    request_id TEXT PRIMARY KEY,
    gid INTEGER NOT NULL REFERENCES products (gid) ON DELETE CASCADE,
    account_id TEXT NOT NULL,
    payload TEXT NOT NULL
  ) WITHOUT ROWID;
  CREATE INDEX begun_saves_by_product ON begun_saves (gid);
  `,
  `
  ALTER TABLE cashiers ADD COLUMN password_hash TEXT;

  -- What the tills send. Times are milliseconds, amounts centavos. Nothing here refers to the tables above: a sale that was
  -- made is kept, whatever has become of its cashier.
  CREATE TABLE till_shifts (
    id TEXT PRIMARY KEY,
    account_id TEXT NOT NULL,
    device_id TEXT NOT NULL,
    device_name TEXT NOT NULL,
    cashier_id INTEGER NOT NULL,
    register_code TEXT NOT NULL,
    opening_cash_cents INTEGER NOT NULL,
    opened_at INTEGER NOT NULL,
    closed_at INTEGER,
    counted_cash_cents INTEGER,
    notes TEXT NOT NULL DEFAULT ''
  ) WITHOUT ROWID;
  CREATE UNIQUE INDEX open_shifts_by_device ON till_shifts (device_id) WHERE closed_at IS NULL;
  CREATE UNIQUE INDEX open_shifts_by_cashier ON till_shifts (cashier_id) WHERE closed_at IS NULL;

  CREATE TABLE till_entries (
    id TEXT PRIMARY KEY,
    account_id TEXT NOT NULL,
    device_id TEXT NOT NULL,
    operation_id TEXT NOT NULL,
    shift_id TEXT NOT NULL,
    cashier_id INTEGER NOT NULL,
    started_at INTEGER NOT NULL,
    ended_at INTEGER,
    UNIQUE (account_id, operation_id)
  ) WITHOUT ROWID;
  CREATE INDEX till_entries_by_device ON till_entries (device_id, started_at);

  CREATE TABLE till_receipts (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    client_receipt_id TEXT NOT NULL UNIQUE,
    request_hash TEXT NOT NULL,
    account_id TEXT NOT NULL,
    device_id TEXT NOT NULL,
    shift_id TEXT,
    cashier_entry_id TEXT,
    receipt_number TEXT NOT NULL,
    created_at TEXT NOT NULL,
    total_cents INTEGER NOT NULL,
    cash_paid_cents INTEGER NOT NULL,
    transfer_paid_cents INTEGER NOT NULL,
    fiado_cents INTEGER NOT NULL,
    item_count NUMERIC NOT NULL,
    payments TEXT,
    items TEXT NOT NULL,
    posting_status TEXT NOT NULL DEFAULT 'not_posted',
    pos_register TEXT NOT NULL DEFAULT '',
    pos_receipt_number TEXT NOT NULL DEFAULT '',
    posted_at TEXT
  );
  CREATE INDEX till_receipts_by_shift ON till_receipts (shift_id);

  -- What each way of paying brought in, without the change; of dollars also how many cents of them.
  CREATE TABLE till_payments (
    receipt_id INTEGER NOT NULL REFERENCES till_receipts (id) ON DELETE CASCADE,
    method TEXT NOT NULL,
    amount_minor INTEGER NOT NULL,
    equivalent_cents INTEGER NOT NULL,
    PRIMARY KEY (receipt_id, method)
  ) WITHOUT ROWID;

  CREATE TABLE till_deletions (
    operation_id TEXT PRIMARY KEY,
    account_id TEXT NOT NULL,
    device_name TEXT NOT NULL,
    cashier_id INTEGER,
    occurred_at TEXT NOT NULL,
    event TEXT NOT NULL
  ) WITHOUT ROWID;
  CREATE INDEX till_deletions_by_time ON till_deletions (occurred_at);

  CREATE TABLE till_settings (name TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID;
  `,
  `
  -- For tills without a network. Made of the password when it is set, or used for the first time since.
  ALTER TABLE cashiers ADD COLUMN offline_verifier TEXT;
  `,
  `
  -- Labels to print, of the product as it was saved then; asked for twice it is printed once.
  CREATE TABLE waiting_labels (
    gid INTEGER PRIMARY KEY REFERENCES products (gid) ON DELETE CASCADE,
    barcode TEXT NOT NULL,
    updated_at TEXT NOT NULL,
    asked_at TEXT NOT NULL,
    asked_by TEXT NOT NULL
  );
  `,
  `
  CREATE TABLE held_changes (operation_id TEXT PRIMARY KEY, kind TEXT NOT NULL, payload TEXT NOT NULL);
  `,
  `
  -- Products whose label on the shelf is older than what it shows. Each change gives a new mark, so that only the paper that
  -- shows it takes it away.
  ALTER TABLE waiting_labels RENAME TO former_waiting_labels;
  CREATE TABLE waiting_labels (
    mark INTEGER PRIMARY KEY AUTOINCREMENT,
    gid INTEGER NOT NULL UNIQUE REFERENCES products (gid) ON DELETE CASCADE
  );
  INSERT INTO waiting_labels (gid)
    SELECT gid FROM former_waiting_labels UNION SELECT gid FROM products WHERE label_pending;
  DROP TABLE former_waiting_labels;
  ALTER TABLE products DROP COLUMN label_pending;
  CREATE TRIGGER label_outdated AFTER UPDATE OF
    name, specification, unit_code, retail_price, promotion_start_quantity, promotion_price, net_quantity, net_unit ON products
  WHEN (old.name, old.specification, old.unit_code, old.retail_price, old.promotion_start_quantity, old.promotion_price,
      old.net_quantity, old.net_unit)
    IS NOT (new.name, new.specification, new.unit_code, new.retail_price, new.promotion_start_quantity, new.promotion_price,
      new.net_quantity, new.net_unit)
  BEGIN
    INSERT OR REPLACE INTO waiting_labels (gid) VALUES (new.gid);
  END;

  -- Printers with their paper, and what is printed on it: JSON records.
  CREATE TABLE printer_profiles (id TEXT PRIMARY KEY, profile TEXT NOT NULL);
  CREATE TABLE label_jobs (
    id TEXT PRIMARY KEY,
    account_id TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    -- Since when the store's computer has it to print; null before and afterwards.
    asked_at INTEGER,
    -- What the computer's own print system calls it.
    system_job TEXT NOT NULL DEFAULT '',
    job TEXT NOT NULL,
    paper TEXT NOT NULL,
    marks TEXT NOT NULL
  );
  CREATE INDEX label_jobs_by_time ON label_jobs (created_at);
  `,
  `
  CREATE TABLE store_settings (name TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID;
  `,
  salesByDayTables,
  `
  -- What was entered of a month's invoices from suppliers and of what reached the bank, in centavos. Where the platforms are
  -- null, only the total of the deposits is known.
  CREATE TABLE tax_inputs (
    month TEXT PRIMARY KEY,
    inbound_total_cents INTEGER NOT NULL,
    inbound_tax_cents INTEGER NOT NULL,
    bank_deposit_cents INTEGER NOT NULL,
    mercado_pago_cents INTEGER,
    cuenta_dni_cents INTEGER,
    other_platform_cents INTEGER,
    updated_at TEXT NOT NULL
  ) WITHOUT ROWID;
  `,
  `
  -- Which of a phone's errands has the job, and the job whose missing labels this one prints.
  ALTER TABLE label_jobs ADD COLUMN phone_take TEXT NOT NULL DEFAULT '';
  ALTER TABLE label_jobs ADD COLUMN reprint_of TEXT;

  -- Phones print labels before the product is stored. From which version on a product waits tells whether such a label shows
  -- what it waits for.
  ALTER TABLE waiting_labels ADD COLUMN version TEXT NOT NULL DEFAULT '';
  UPDATE waiting_labels SET version = (SELECT updated_at FROM products WHERE products.gid = waiting_labels.gid);
  CREATE TRIGGER label_waits AFTER INSERT ON waiting_labels BEGIN
    UPDATE waiting_labels SET version = (SELECT updated_at FROM products WHERE gid = new.gid) WHERE mark = new.mark;
  END;
  -- The newest version whose label came out of a phone, and the newest that a phone has taken on.
  CREATE TABLE phone_labels (
    gid INTEGER PRIMARY KEY REFERENCES products (gid) ON DELETE CASCADE,
    printed_version TEXT NOT NULL DEFAULT '',
    taken_on_version TEXT NOT NULL DEFAULT ''
  );
  `,
  `
  -- Labels of several kinds that were sent off together: a JSON list of the kinds with their jobs.
  CREATE TABLE label_batches (
    id TEXT PRIMARY KEY,
    account_id TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    groups TEXT NOT NULL
  );
  `,
  `
  -- The devices' copies of a product name its suppliers and their codes, whose changes leave the product as it was saved.
  ${['INSERT', 'UPDATE', 'DELETE'].map(followSupplierLinks).join('')}
  CREATE TRIGGER supplier_renamed AFTER UPDATE OF name ON suppliers WHEN old.name <> new.name BEGIN
    UPDATE products SET barcode = barcode WHERE gid IN (SELECT gid FROM product_suppliers WHERE supplier_id = new.id);
  END;

  CREATE INDEX product_suppliers_by_written_code ON product_suppliers (
    ltrim(replace(replace(replace(replace(upper(item_code), ' ', ''), '-', ''), '.', ''), '/', ''), '0')
  ) WHERE item_code <> '';
  `,
  itemCodeTables,
  priceRunTables,
  crawlerTables,
  pdfListTables,
  paymentTables,
];

/** Writers of links may say OR IGNORE, which would hold for an OR REPLACE in here too. */
function followSupplierLinks(event: string): string {
  const gid = `${event === 'DELETE' ? 'old' : 'new'}.gid`;
  return `
  CREATE TRIGGER supplier_link_${event.toLowerCase()} AFTER ${event} ON product_suppliers BEGIN
    DELETE FROM product_feed WHERE gid = ${gid} AND NOT deleted;
    INSERT INTO product_feed (gid, barcode) SELECT gid, barcode FROM products WHERE gid = ${gid};
  END;`;
}

/** Numbers that a product may be without. No device has to take its copy of the products over anew for that. */
function emptiable(...columns: string[]): string {
  const makeRoom = (name: string): string => `
  ALTER TABLE products RENAME COLUMN ${name} TO former_${name};
  ALTER TABLE products ADD COLUMN ${name} NUMERIC;`;
  return `
  DROP TRIGGER product_changed;
  ${columns.map(makeRoom).join('')}
  UPDATE products SET ${columns.map((name) => `${name} = former_${name}`).join(', ')};
  ${columns.map((name) => `ALTER TABLE products DROP COLUMN former_${name};`).join('\n  ')}
  CREATE TRIGGER product_changed AFTER UPDATE ON products BEGIN
    INSERT OR REPLACE INTO product_feed (gid, barcode) VALUES (new.gid, new.barcode);
  END;
  `;
}

export const prepareStoreTables = (db: Database): void => migrate(db, migrations);
