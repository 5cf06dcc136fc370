/** What shops have filed about faulty goods, for all of them to find. */
export const productRiskTables = `
  CREATE TABLE product_risk_reports (
    -- Made at random: neither it nor the order of the rows tells who filed before whom.
    id TEXT PRIMARY KEY,
    account_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    barcode TEXT NOT NULL,
    -- All that was filled in, as JSON.
    filing TEXT NOT NULL,
    status TEXT NOT NULL CHECK (status IN ('published', 'pending_review', 'author_deleted', 'moderator_deleted')),
    created_at INTEGER NOT NULL
  ) WITHOUT ROWID;
  CREATE INDEX product_risk_reports_by_barcode ON product_risk_reports (barcode) WHERE status = 'published';
  CREATE INDEX product_risk_reports_by_account ON product_risk_reports (account_id, created_at);
  -- What is sent again after a lost answer is there already.
  CREATE UNIQUE INDEX product_risk_reports_once ON product_risk_reports (account_id, filing)
    WHERE status <> 'author_deleted';
`;
