/*
 * Lists the steps that build a store's database, from the first tables to the newest, and hands
 * them to `migrate`. Some are written out here, others come from `./tables` by subject. Their
 * order is part of the data: a step may change or drop what an earlier one made, as the third does
 * with `product_texts`. `CREATE TABLE` and `ADD COLUMN` without a condition fail when repeated, so
 * a step is good for one run on each database. A table that exists is therefore changed by a new
 * entry at the end, not by editing its first definition.
 */
import type { Database } from 'better-sqlite3';
import { migrate } from '../migrations';
import { knownAccounts } from './known-accounts';
import { chapters } from './tables/chapters';
import { crawlerTables } from './tables/crawlers';
import { itemCodeTables } from './tables/item-codes';
import { labelBatches, outdatedLabelsAndPrinters, phoneLabels, waitingLabels } from './tables/labels';
import { paymentTables } from './tables/payments';
import { pdfListTables } from './tables/pdf-lists';
import { priceRunTables } from './tables/price-runs';
import { emptiable, followSupplierLinks, offersInFeed, productFeed } from './tables/product-feed';
import { productTables } from './tables/products';
import { salesByDayTables, salesTables, sumsWithEnds } from './tables/sales';
import { scaleLabelTables } from './tables/scale-labels';
import { lateSales, tillTables } from './tables/tills';

/** Each entry brings a store's database one version further; entries are only ever added. */
const migrations = [
  productTables + salesTables + productFeed,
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
  tillTables,
  `
  -- For tills without a network. Made of the password when it is set, or used for the first time since.
  ALTER TABLE cashiers ADD COLUMN offline_verifier TEXT;
  `,
  waitingLabels,
  `
  CREATE TABLE held_changes (operation_id TEXT PRIMARY KEY, kind TEXT NOT NULL, payload TEXT NOT NULL);
  `,
  outdatedLabelsAndPrinters,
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
  phoneLabels,
  labelBatches,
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
  scaleLabelTables,
  offersInFeed,
  `
  -- Set when somebody signs in with one: nothing else tells how long a password is.
  ALTER TABLE cashiers ADD COLUMN has_short_password INTEGER NOT NULL DEFAULT 0;
  `,
  chapters,
  lateSales,
  sumsWithEnds,
  `
  -- One row: the shop whose data these are (store/shop-identity.ts).
  CREATE TABLE shop_identity (resource_id TEXT NOT NULL);
  `,
  knownAccounts,
];

/**
 * Some entries set terms for later ones and for queries. A column added as NOT NULL needs a
 * default, as `has_short_password` has, or SQLite refuses it. In `supplier_renamed`, setting
 * `barcode` to itself alters no value, but still counts as an update of the product and fires the
 * triggers for one. The index on written codes serves only queries that repeat its expression
 * exactly and leave out empty codes: it makes 12A of `00-12/a`, by raising the letters, dropping
 * spaces and signs, and then cutting the leading zeros.
 */
export const prepareStoreTables = (db: Database): void => migrate(db, migrations);
