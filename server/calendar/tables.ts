/** The dates that accounts keep for themselves. */
export const calendarTables = `
  CREATE TABLE calendar_items (
    id TEXT PRIMARY KEY,
    account_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    kind TEXT NOT NULL CHECK (kind IN ('task', 'credential')),
    -- All that was filled in, as JSON.
    content TEXT NOT NULL,
    -- Of tasks: occurrences before it count as done.
    start_date TEXT NOT NULL,
    created_at INTEGER NOT NULL
  );
  CREATE INDEX calendar_items_by_account ON calendar_items (account_id, kind);

  -- Occurrences that somebody has ticked off, or opened again.
  CREATE TABLE calendar_marks (
    item_id TEXT NOT NULL REFERENCES calendar_items (id) ON DELETE CASCADE,
    occurrence_date TEXT NOT NULL,
    completed INTEGER NOT NULL,
    PRIMARY KEY (item_id, occurrence_date)
  ) WITHOUT ROWID;
`;
