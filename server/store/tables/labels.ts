/**
 * Builds the tables for shelf labels in steps: which products wait for one, and the jobs that
 * print them. The second step rebuilds the table of the first around `mark`, and the third adds
 * columns to tables as the second left them, so they must run in this order. Afterwards a change
 * to a product fires `label_outdated`, whose insert in turn fires `label_waits`, which notes the
 * product's version.
 */
export const waitingLabels = `
  -- Labels to print, of the product as it was saved then; asked for twice it is printed once.
  CREATE TABLE waiting_labels (
    gid INTEGER PRIMARY KEY REFERENCES products (gid) ON DELETE CASCADE,
    barcode TEXT NOT NULL,
    updated_at TEXT NOT NULL,
    asked_at TEXT NOT NULL,
    asked_by TEXT NOT NULL
  );
`;

/**
 * UNION drops duplicates, so a product that waited in both places gets one row, as UNIQUE demands;
 * `label_pending` can only go once it has been read. The trigger compares with IS NOT because `<>`
 * yields null beside a null, and a `net_quantity` going from null to 500 would be missed. If a
 * product waits with mark 7 and its price changes, it gets mark 8; deleting mark 7 once its paper
 * is out then leaves the product waiting. AUTOINCREMENT keeps old marks from coming back.
 */
export const outdatedLabelsAndPrinters = `
  -- Products whose label on the shelf is older than what it shows. Each change gives a new mark, so that only the paper that
  -- shows it takes it away.
  ALTER TABLE waiting_labels RENAME TO former_waiting_labels;
  CREATE TABLE waiting_labels (
    mark INTEGER PRIMARY KEY AUTOINCREMENT,
    gid INTEGER NOT NULL UNIQUE REFERENCES products (gid) ON DELETE CASCADE
  );
  INSERT INTO waiting_labels (gid)
    SELECT gid FROM former_waiting_labels UNION SELECT gid FROM products WHERE label_pending;
  DROP TABLE former_waiting_labels;
  ALTER TABLE products DROP COLUMN label_pending;
  CREATE TRIGGER label_outdated AFTER UPDATE OF
    name, specification, unit_code, retail_price, promotion_start_quantity, promotion_price, net_quantity, net_unit ON products
  WHEN (old.name, old.specification, old.unit_code, old.retail_price, old.promotion_start_quantity, old.promotion_price,
      old.net_quantity, old.net_unit)
    IS NOT (new.name, new.specification, new.unit_code, new.retail_price, new.promotion_start_quantity, new.promotion_price,
      new.net_quantity, new.net_unit)
  BEGIN
    INSERT OR REPLACE INTO waiting_labels (gid) VALUES (new.gid);
  END;

  -- Printers with their paper, and what is printed on it: JSON records.
  CREATE TABLE printer_profiles (id TEXT PRIMARY KEY, profile TEXT NOT NULL);
  CREATE TABLE label_jobs (
    id TEXT PRIMARY KEY,
    account_id TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    -- Since when the store's computer has it to print; null before and afterwards.
    asked_at INTEGER,
    -- What the computer's own print system calls it.
    system_job TEXT NOT NULL DEFAULT '',
    job TEXT NOT NULL,
    paper TEXT NOT NULL,
    marks TEXT NOT NULL
  );
  CREATE INDEX label_jobs_by_time ON label_jobs (created_at);
`;

/**
 * Rows that already wait get their version from the UPDATE, later ones from the trigger. `version`
 * may not be null, so each waiting gid needs its product. After a change the trigger reads
 * `updated_at` as that change left it.
 */
export const phoneLabels = `
  -- Which of a phone's errands has the job, and the job whose missing labels this one prints.
  ALTER TABLE label_jobs ADD COLUMN phone_take TEXT NOT NULL DEFAULT '';
  ALTER TABLE label_jobs ADD COLUMN reprint_of TEXT;

  -- Phones print labels before the product is stored. From which version on a product waits tells whether such a label shows
  -- what it waits for.
  ALTER TABLE waiting_labels ADD COLUMN version TEXT NOT NULL DEFAULT '';
  UPDATE waiting_labels SET version = (SELECT updated_at FROM products WHERE products.gid = waiting_labels.gid);
  CREATE TRIGGER label_waits AFTER INSERT ON waiting_labels BEGIN
    UPDATE waiting_labels SET version = (SELECT updated_at FROM products WHERE gid = new.gid) WHERE mark = new.mark;
  END;
  -- The newest version whose label came out of a phone, and the newest that a phone has taken on.
  CREATE TABLE phone_labels (
    gid INTEGER PRIMARY KEY REFERENCES products (gid) ON DELETE CASCADE,
    printed_version TEXT NOT NULL DEFAULT '',
    taken_on_version TEXT NOT NULL DEFAULT ''
  );
`;

/**
 * The jobs are named inside the JSON, where no foreign key reaches: deleting a job leaves its
 * mention here.
 */
export const labelBatches = `
  -- Labels of several kinds that were sent off together: a JSON list of the kinds with their jobs.
  CREATE TABLE label_batches (
    id TEXT PRIMARY KEY,
    account_id TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    groups TEXT NOT NULL
  );
`;
