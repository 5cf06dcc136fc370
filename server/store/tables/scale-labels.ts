/** Labels of weighed trays. */
export const scaleLabelTables = `
  -- Each filming of a batch. Times are milliseconds, amounts centavos.
  CREATE TABLE scale_sessions (
    id TEXT PRIMARY KEY,
    account_id TEXT NOT NULL,
    opened_at INTEGER NOT NULL,
    closed_at INTEGER
  ) WITHOUT ROWID;

  -- One for each tray. "found": a sale of it is known, but the shop still checks whether sales are matched rightly.
  CREATE TABLE scale_labels (
    number INTEGER PRIMARY KEY,
    session_id TEXT NOT NULL,
    request_id TEXT NOT NULL UNIQUE,
    barcode TEXT NOT NULL,
    product_code TEXT NOT NULL,
    product_name TEXT NOT NULL,
    amount_minor INTEGER NOT NULL,
    rule_version INTEGER NOT NULL,
    created_at INTEGER NOT NULL,
    due_at INTEGER NOT NULL,
    state TEXT NOT NULL DEFAULT 'open' CHECK (state IN ('open', 'found', 'sold', 'voided')),
    sale_id INTEGER,
    sold_at INTEGER,
    match_method TEXT,
    was_overdue INTEGER NOT NULL DEFAULT 0,
    voided_at INTEGER,
    void_reason TEXT NOT NULL DEFAULT '',
    void_note TEXT NOT NULL DEFAULT ''
  );
  CREATE INDEX scale_labels_by_barcode ON scale_labels (barcode, state);
  CREATE INDEX open_scale_labels_by_product ON scale_labels (product_code, amount_minor) WHERE state = 'open';
  CREATE INDEX scale_labels_by_sale ON scale_labels (sale_id) WHERE sale_id IS NOT NULL;
  -- Lists are chosen, counted and put in order by these alone; only the rows that are shown are read.
  CREATE INDEX scale_labels_by_state ON scale_labels (state, created_at, due_at);
  CREATE INDEX scale_labels_by_time ON scale_labels (created_at, state, due_at);
  CREATE INDEX scale_labels_by_sale_time ON scale_labels (sold_at, state) WHERE sold_at IS NOT NULL;

  -- The detail is a JSON record.
  CREATE TABLE scale_label_events (
    id INTEGER PRIMARY KEY,
    label INTEGER NOT NULL,
    type TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    detail TEXT NOT NULL CHECK (json_valid(detail))
  );
  CREATE INDEX scale_label_events_by_label ON scale_label_events (label);

  -- Labels that were sold, so many of them, and that no tray of ours can have carried. The label is one with the same code.
  CREATE TABLE scale_exceptions (
    id INTEGER PRIMARY KEY,
    sale_id INTEGER NOT NULL,
    sold_at INTEGER NOT NULL,
    barcode TEXT NOT NULL,
    product_code TEXT NOT NULL,
    amount_minor INTEGER NOT NULL,
    quantity INTEGER NOT NULL,
    label INTEGER,
    detail TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    resolved_at INTEGER,
    resolved_by TEXT,
    note TEXT NOT NULL DEFAULT ''
  );
  CREATE INDEX open_scale_exceptions ON scale_exceptions (barcode) WHERE resolved_at IS NULL;
  CREATE INDEX scale_exceptions_by_sale ON scale_exceptions (sale_id);

  -- Whoever takes a receipt out of the books puts its trays back on the shelf.
  CREATE TRIGGER labelled_sale_removed AFTER DELETE ON sales BEGIN
    INSERT INTO scale_label_events (label, type, created_at, detail)
      SELECT number, 'sale_reversed', unixepoch() * 1000, json_object('receipt_no', old.receipt_no)
      FROM scale_labels WHERE sale_id = old.id;
    UPDATE scale_labels SET state = 'open', sale_id = NULL, sold_at = NULL, match_method = NULL, was_overdue = 0
      WHERE sale_id = old.id;
    DELETE FROM scale_exceptions WHERE sale_id = old.id;
  END;
`;
