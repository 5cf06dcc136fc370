/**
 * Stores collection accounts with their terminals, the payments, and sums by day and kind. No
 * foreign keys tie these tables together, so whoever writes must keep `kind` and `merchant_id`
 * valid and delete dependent rows himself. No trigger keeps `payment_sums` in step either: it has
 * to be written along with the payments. The UNIQUE over the kinds holds because none of its
 * columns may be null; SQLite counts nulls as different. A payment of 12.50 is stored as 1250, and
 * after 2.50 was given back 1000 of it is kept. Two merchants may have payments with the same id.
 */
export const paymentTables = `
  -- The shop's collection accounts at the payment provider. The access token is sealed; the key stands in the server's own
  -- database. The profile is a JSON record.
  CREATE TABLE payment_accounts (
    merchant_id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    profile TEXT NOT NULL CHECK (json_valid(profile)),
    sealed_token TEXT
  ) WITHOUT ROWID;
  CREATE TABLE payment_terminals (
    merchant_id TEXT NOT NULL,
    store_id TEXT NOT NULL,
    store_name TEXT NOT NULL,
    pos_id TEXT NOT NULL,
    pos_name TEXT NOT NULL,
    PRIMARY KEY (merchant_id, store_id, pos_id)
  ) WITHOUT ROWID;

  -- All that movements are chosen by, once for each combination: some hundreds, of hundreds of thousands of movements.
  CREATE TABLE payment_kinds (
    id INTEGER PRIMARY KEY,
    merchant_id TEXT NOT NULL,
    direction TEXT NOT NULL,
    status TEXT NOT NULL,
    currency TEXT NOT NULL,
    channel TEXT NOT NULL,
    funding_source TEXT NOT NULL,
    store_id TEXT NOT NULL,
    pos_id TEXT NOT NULL,
    UNIQUE (merchant_id, direction, status, currency, channel, funding_source, store_id, pos_id)
  );
  -- Amounts are hundredths of the currency, times those of the shop's clock. The facts are a JSON record.
  CREATE TABLE payments (
    number INTEGER PRIMARY KEY,
    merchant_id TEXT NOT NULL,
    id TEXT NOT NULL,
    kind INTEGER NOT NULL,
    paid_at TEXT NOT NULL,
    amount_minor INTEGER NOT NULL,
    refunded_minor INTEGER NOT NULL,
    -- What went through and was not given back.
    kept_minor INTEGER NOT NULL,
    reference TEXT NOT NULL,
    facts TEXT NOT NULL CHECK (json_valid(facts)),
    -- Its place among the payments that were announced; null for what was found later.
    event INTEGER
  );
  CREATE UNIQUE INDEX payments_by_id ON payments (merchant_id, id);
  -- Lists are chosen and put in order by these alone; only the rows that are shown are read.
  CREATE INDEX payments_by_time ON payments (paid_at, number, kind, kept_minor);
  CREATE INDEX payments_by_amount ON payments (amount_minor, paid_at);
  CREATE INDEX payments_by_reference ON payments (id, reference);
  CREATE INDEX payments_by_event ON payments (event) WHERE event IS NOT NULL;

  CREATE TABLE payment_sums (
    day TEXT NOT NULL,
    kind INTEGER NOT NULL,
    count INTEGER NOT NULL,
    kept_minor INTEGER NOT NULL,
    PRIMARY KEY (day, kind)
  ) WITHOUT ROWID;
`;
