/**
 * Two SQL scripts for what the tills send: shifts, entries of cashiers, receipts with their
 * payments, deletions and settings; the second adds to the first and must run after it. The
 * partial unique indexes allow one open shift for each device and one for each cashier; once
 * `closed_at` is set, a shift no longer counts and the next can open. Ids that come with the data
 * are unique, so a receipt or deletion sent twice can't be stored as two rows. Payments go with
 * their receipt by the one foreign key here, while `shift_id` and `cashier_id` may name rows that
 * don't exist.
 */
export const tillTables = `
  ALTER TABLE cashiers ADD COLUMN password_hash TEXT;

  -- What the tills send. Times are milliseconds, amounts centavos. Nothing here refers to other tables: a sale that was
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
`;

/**
 * Both new columns need their defaults, because SQLite adds a NOT NULL column only with a value
 * for the rows already there: older shifts get an empty list and older receipts 0. The index holds
 * only receipts whose `of_lost_shift` isn't 0, so a receipt leaves it when the flag is cleared. A
 * query has to carry that same condition for SQLite to use the index.
 */
export const lateSales = `
  -- Sales that a till still had to send when its shift was closed, a JSON list of their ids: their cash belongs to it,
  -- whatever the till's clock says.
  ALTER TABLE till_shifts ADD COLUMN unsent_receipts TEXT NOT NULL DEFAULT '[]';
  -- Nobody here knows the shift in which it was made: the next one at the same till counts it.
  ALTER TABLE till_receipts ADD COLUMN of_lost_shift INTEGER NOT NULL DEFAULT 0;
  CREATE INDEX till_receipts_of_lost_shifts ON till_receipts (device_id, account_id) WHERE of_lost_shift;
`;
