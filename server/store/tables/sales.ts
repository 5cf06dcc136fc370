/**
 * Three SQL scripts that build the sales records and the sums drawn from them, each resting on the
 * one before. The first makes receipts with their payments and lines, the second adds columns and
 * sums by day and month, and the third drops two of those sums and makes them again with least and
 * most values. They must run in this order, and `categories` must exist before the second, whose
 * trigger hangs on it. Remade tables begin empty, so their names go into `outdated_sums`. Deleting
 * a sale cascades to its payments and lines, but the sums hold no reference to it and stay as they
 * are.
 */
export const salesTables = `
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
`;

/** What the reports need to answer about years at once; `store/sales/sums.ts` fills it. */
export const salesByDayTables = `
  -- How it was paid: a bit for each way.
  ALTER TABLE sales ADD COLUMN methods INTEGER NOT NULL DEFAULT 0;
  -- What dollars were worth; null when nobody is sure of their rate.
  ALTER TABLE sale_payments ADD COLUMN pesos_cents INTEGER;
  ALTER TABLE sale_lines ADD COLUMN goods_id INTEGER;
  -- Of its receipt: a product's lines are chosen by them too.
  ALTER TABLE sale_lines ADD COLUMN register TEXT;
  ALTER TABLE sale_lines ADD COLUMN cashier_id INTEGER;
  -- Of the day of the sale.
  ALTER TABLE sale_lines ADD COLUMN tax_rate_bp INTEGER;
  -- The offer as it stood on the receipt, a JSON record; lines with the same group were priced together.
  ALTER TABLE sale_lines ADD COLUMN promotion TEXT;
  ALTER TABLE sale_lines ADD COLUMN promotion_group TEXT;
  -- The line that earned this one, which was free.
  ALTER TABLE sale_lines ADD COLUMN gift_of INTEGER;

  -- Everything that was ever on a receipt, as it was called there. What is no product of the shop has gid 0.
  CREATE TABLE sold_goods (
    id INTEGER PRIMARY KEY,
    gid INTEGER NOT NULL,
    barcode TEXT NOT NULL,
    name TEXT NOT NULL,
    UNIQUE (gid, barcode, name)
  );

  -- Lists are chosen, counted and put in order by these alone; only the rows that are shown are read.
  DROP INDEX sales_by_time;
  CREATE INDEX sales_by_time ON sales (sold_at, id, register, cashier_id, methods, amount_cents, item_count);
  DROP INDEX sales_by_receipt;
  CREATE INDEX sales_by_receipt ON sales (receipt_no, sold_at);
  CREATE INDEX sales_by_amount ON sales (amount_cents, sold_at);
  DROP INDEX sale_lines_by_product;
  CREATE INDEX sale_lines_by_goods ON sale_lines (goods_id, sold_at, register, cashier_id, quantity, amount_cents);

  CREATE TABLE sales_by_day (
    day TEXT NOT NULL,
    register TEXT NOT NULL,
    cashier_id INTEGER NOT NULL,
    methods INTEGER NOT NULL,
    receipts INTEGER NOT NULL,
    amount_cents INTEGER NOT NULL,
    items INTEGER NOT NULL,
    PRIMARY KEY (day, register, cashier_id, methods)
  ) WITHOUT ROWID;
  -- Of dollars the amount is in US cents; without_rate counts those whose worth isn't sure.
  CREATE TABLE payments_by_day (
    day TEXT NOT NULL,
    register TEXT NOT NULL,
    cashier_id INTEGER NOT NULL,
    methods INTEGER NOT NULL,
    method TEXT NOT NULL,
    amount_cents INTEGER NOT NULL,
    pesos_cents INTEGER NOT NULL,
    without_rate INTEGER NOT NULL,
    PRIMARY KEY (method, day, register, cashier_id, methods)
  ) WITHOUT ROWID;
  CREATE TABLE categories_by_day (
    day TEXT NOT NULL,
    category_id INTEGER NOT NULL,
    tax_rate_bp INTEGER NOT NULL,
    amount_cents INTEGER NOT NULL,
    quantity NUMERIC NOT NULL,
    PRIMARY KEY (day, category_id, tax_rate_bp)
  ) WITHOUT ROWID;
  CREATE TABLE goods_by_month (
    goods_id INTEGER NOT NULL,
    month TEXT NOT NULL,
    lines INTEGER NOT NULL,
    amount_cents INTEGER NOT NULL,
    quantity NUMERIC NOT NULL,
    PRIMARY KEY (goods_id, month)
  ) WITHOUT ROWID;
  -- Stands here until the sales that were there before have been counted.
  CREATE TABLE uncounted_sales (since TEXT);

  -- Each rate with the moment at which it ended, for sales that arrive days late.
  CREATE TABLE tax_rate_history (
    category_id INTEGER NOT NULL,
    changed_at TEXT NOT NULL,
    tax_rate_bp INTEGER NOT NULL,
    PRIMARY KEY (category_id, changed_at)
  ) WITHOUT ROWID;
  CREATE TRIGGER tax_rate_changed AFTER UPDATE OF tax_rate_bp ON categories WHEN old.tax_rate_bp <> new.tax_rate_bp BEGIN
    INSERT OR REPLACE INTO tax_rate_history VALUES (old.id, strftime('%Y-%m-%dT%H:%M:%fZ', 'now'), old.tax_rate_bp);
  END;
`;

/**
 * Shared by `goods_by_month` and `goods_by_month_and_cashier`, so that both keep the same nine
 * values and differ only in their keys. The text ends with a comma because a PRIMARY KEY clause
 * follows it in both places; without the comma, or with nothing after it, the SQL doesn't parse.
 * No column has a default, so whoever writes a row must give all nine, the least and the most
 * included: for a single line both ends are the same. It is put into the script while the module
 * loads and so has to stand above `sumsWithEnds`. A change here changes both tables.
 */
const soldGoodsColumns = `lines INTEGER NOT NULL,
    amount_cents INTEGER NOT NULL,
    quantity NUMERIC NOT NULL,
    least_price INTEGER NOT NULL,
    least_quantity NUMERIC NOT NULL,
    least_amount INTEGER NOT NULL,
    most_price INTEGER NOT NULL,
    most_quantity NUMERIC NOT NULL,
    most_amount INTEGER NOT NULL,`;

/** The first rows of a list stand in the sums with the least or the most of what it is put in order by. */
export const sumsWithEnds = `
  DROP TABLE sales_by_day;
  CREATE TABLE sales_by_day (
    day TEXT NOT NULL,
    register TEXT NOT NULL,
    cashier_id INTEGER NOT NULL,
    methods INTEGER NOT NULL,
    receipts INTEGER NOT NULL,
    amount_cents INTEGER NOT NULL,
    items INTEGER NOT NULL,
    least_amount INTEGER NOT NULL,
    least_discount INTEGER NOT NULL,
    least_items INTEGER NOT NULL,
    least_receipt TEXT NOT NULL,
    most_amount INTEGER NOT NULL,
    most_discount INTEGER NOT NULL,
    most_items INTEGER NOT NULL,
    most_receipt TEXT NOT NULL,
    PRIMARY KEY (day, register, cashier_id, methods)
  ) WITHOUT ROWID;
  DROP TABLE goods_by_month;
  CREATE TABLE goods_by_month (
    goods_id INTEGER NOT NULL,
    month TEXT NOT NULL,
    ${soldGoodsColumns}
    PRIMARY KEY (goods_id, month)
  ) WITHOUT ROWID;
  CREATE TABLE goods_by_month_and_cashier (
    register TEXT NOT NULL,
    cashier_id INTEGER NOT NULL,
    goods_id INTEGER NOT NULL,
    month TEXT NOT NULL,
    ${soldGoodsColumns}
    PRIMARY KEY (register, cashier_id, goods_id, month)
  ) WITHOUT ROWID;
  DROP INDEX sales_by_time;
  CREATE INDEX sales_by_time ON sales (
    sold_at, id, register, cashier_id, methods, amount_cents, item_count, discount_cents, receipt_no
  );
  DROP INDEX sale_lines_by_goods;
  CREATE INDEX sale_lines_by_goods ON sale_lines (
    goods_id, sold_at, register, cashier_id, quantity, amount_cents, unit_price_cents
  );
  -- Stands here until they have been filled.
  CREATE TABLE outdated_sums (name TEXT);
  INSERT INTO outdated_sums VALUES ('sales_by_day'), ('goods_by_month'), ('goods_by_month_and_cashier');
`;
