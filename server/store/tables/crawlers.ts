/**
 * Creates the tables for wholesaler accounts, at most one for each supplier, and for added price
 * pages, where AUTOINCREMENT keeps a deleted page's id from being given out again.
 */
export const crawlerTables = `
  -- The shop's accounts at wholesalers. Their passwords are sealed; the key stands in the server's own database.
  CREATE TABLE wholesaler_accounts (
    supplier TEXT PRIMARY KEY,
    identifier TEXT NOT NULL,
    sealed_password TEXT
  ) WITHOUT ROWID;

  -- Pages with prices that the shop has added. The rule is a JSON record.
  CREATE TABLE added_pages (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    name TEXT NOT NULL,
    url TEXT NOT NULL,
    rule TEXT NOT NULL,
    logo BLOB
  );
  `;
