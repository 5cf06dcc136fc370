/**
 * Stores price lists read from PDF files, with their items and combined offers. The file itself
 * has a table of its own, so reading a list's row doesn't touch the content. The same file is
 * refused a second time for one supplier and region, but accepted for another region. Deleting a
 * list takes its file, items and combos along, provided foreign keys are on. `position` is what
 * tells entries of a list apart; a code may occur in it more than once. `unread_count` can be
 * larger than the number of lines kept in `unread_lines`.
 */
export const pdfListTables = `
  -- Wholesalers' price lists that came as a PDF.
  CREATE TABLE pdf_lists (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    supplier TEXT NOT NULL,
    template TEXT NOT NULL,
    region TEXT NOT NULL,
    name TEXT NOT NULL,
    valid_from TEXT,
    valid_to TEXT,
    status TEXT NOT NULL,
    pages_read INTEGER NOT NULL DEFAULT 0,
    page_count INTEGER,
    unread_count INTEGER NOT NULL DEFAULT 0,
    -- The first of them, as a JSON list.
    unread_lines TEXT NOT NULL DEFAULT '[]',
    tax_mode TEXT NOT NULL DEFAULT 'unknown',
    -- A fraction. Most goods have the general rate of the IVA.
    tax_rate NUMERIC NOT NULL DEFAULT 0.21,
    error TEXT,
    -- Its prices count for the region; the run shows them in the analysis, once one of its codes is bound.
    is_offered INTEGER NOT NULL DEFAULT 0,
    run TEXT,
    sha256 TEXT NOT NULL,
    UNIQUE (supplier, region, sha256)
  );
  CREATE TABLE pdf_files (list INTEGER PRIMARY KEY REFERENCES pdf_lists (id) ON DELETE CASCADE, content BLOB NOT NULL);

  CREATE TABLE pdf_items (
    list INTEGER NOT NULL REFERENCES pdf_lists (id) ON DELETE CASCADE,
    position INTEGER NOT NULL,
    page INTEGER NOT NULL,
    code TEXT NOT NULL,
    name TEXT NOT NULL,
    detail TEXT NOT NULL,
    units_per_box INTEGER NOT NULL,
    box_count INTEGER NOT NULL,
    price NUMERIC NOT NULL,
    original_price NUMERIC,
    PRIMARY KEY (list, position)
  ) WITHOUT ROWID;
  CREATE INDEX pdf_items_by_code ON pdf_items (code);

  -- Boxes of several articles for one price; the items are a JSON list of codes and numbers of boxes.
  CREATE TABLE pdf_combos (
    list INTEGER NOT NULL REFERENCES pdf_lists (id) ON DELETE CASCADE,
    position INTEGER NOT NULL,
    page INTEGER NOT NULL,
    name TEXT NOT NULL,
    price NUMERIC NOT NULL,
    items TEXT NOT NULL,
    PRIMARY KEY (list, position)
  ) WITHOUT ROWID;
  `;
