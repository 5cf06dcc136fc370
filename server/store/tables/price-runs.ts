/**
 * Stores readings of wholesalers' prices with their offers, and the bindings from article numbers
 * to barcodes. Offers and combos refer to a run's `number`, not its text `id`, and go when the run
 * is deleted; bindings don't refer to runs and stay. `branch` may be null, so a query for such a
 * run needs IS, as `=` never matches null. An article number may have several barcodes but at most
 * one primary: to move it from one barcode to another, the first must be cleared before the second
 * is set. An insert that leaves out `origin` counts as somebody's own choice.
 */
export const priceRunTables = `
  -- Readings of wholesalers' prices, and the offers of those whose results are still shown. Times are milliseconds, prices
  -- pesos with all taxes.
  CREATE TABLE price_runs (
    number INTEGER PRIMARY KEY AUTOINCREMENT,
    id TEXT NOT NULL UNIQUE,
    supplier TEXT NOT NULL,
    branch TEXT,
    name TEXT NOT NULL,
    status TEXT NOT NULL,
    started_at INTEGER NOT NULL,
    finished_at INTEGER,
    processed_count INTEGER NOT NULL DEFAULT 0,
    total_count INTEGER NOT NULL DEFAULT 0,
    matched_count INTEGER NOT NULL DEFAULT 0,
    review_count INTEGER NOT NULL DEFAULT 0,
    unmatched_count INTEGER NOT NULL DEFAULT 0,
    message TEXT NOT NULL DEFAULT '',
    error TEXT,
    -- Its results are shown until then; null while it has none, or none any longer.
    expires_at INTEGER
  );
  CREATE INDEX price_runs_by_source ON price_runs (supplier, branch);

  CREATE TABLE price_offers (
    run INTEGER NOT NULL REFERENCES price_runs (number) ON DELETE CASCADE,
    position INTEGER NOT NULL,
    code TEXT NOT NULL,
    ean TEXT NOT NULL,
    name TEXT NOT NULL,
    price NUMERIC NOT NULL,
    minimum_quantity NUMERIC NOT NULL,
    tiers TEXT NOT NULL,
    in_stock INTEGER,
    url TEXT NOT NULL,
    page TEXT NOT NULL,
    PRIMARY KEY (run, position)
  ) WITHOUT ROWID;

  -- Several articles for one price; the items are a JSON list of codes and quantities.
  CREATE TABLE price_combos (
    run INTEGER NOT NULL REFERENCES price_runs (number) ON DELETE CASCADE,
    position INTEGER NOT NULL,
    name TEXT NOT NULL,
    description TEXT NOT NULL,
    price NUMERIC NOT NULL,
    items TEXT NOT NULL,
    PRIMARY KEY (run, position)
  ) WITHOUT ROWID;

  -- Which of the shop's barcodes a wholesaler's own article number stands for. The primary one counts for the profit.
  CREATE TABLE sku_bindings (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    supplier TEXT NOT NULL,
    sku TEXT NOT NULL,
    barcode TEXT NOT NULL,
    is_primary INTEGER NOT NULL DEFAULT 0,
    -- "manual" where somebody has chosen it; all else waits for somebody to look at it.
    origin TEXT NOT NULL DEFAULT 'manual',
    score REAL,
    UNIQUE (supplier, sku, barcode)
  );
  CREATE UNIQUE INDEX primary_sku_bindings ON sku_bindings (supplier, sku) WHERE is_primary;
  `;
