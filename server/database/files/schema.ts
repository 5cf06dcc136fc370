/*
 * Opens the server's SQLite files and holds the list of steps that builds the tables of the
 * accounts database. One function does what both kinds of database need: it makes the folder,
 * opens the file and sets up the connection. The accounts then go through the list, while
 * StoreDatabases opens its files without it and has their tables made by its content. The steps
 * lean on each other: the second copies from sign_ins, which the first creates, and later ones
 * alter earlier tables, so their order matters.
 */
import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import BetterSqlite3, { type Database } from 'better-sqlite3';
import { accountTables } from '../../account/tables';
import { calendarTables } from '../../calendar/tables';
import { endedTillTables } from '../../checkout/tables';
import { migrate } from '../../migrations';
import { payrollTables } from '../../payroll/tables';
import { productRiskTables } from '../../product-risk/tables';
import { prepareRepeatableWrites } from '../../requests/idempotency';
import { teamTables } from '../../team/tables';
import { keepStatements } from './kept-statements';

/** Each entry brings a database one version further; entries are only ever added. */
const migrations = [
  `
  CREATE TABLE settings (name TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID;

  CREATE TABLE accounts (
    id TEXT PRIMARY KEY,
    username TEXT NOT NULL COLLATE NOCASE UNIQUE,
    user_number TEXT NOT NULL UNIQUE,
    display_name TEXT NOT NULL,
    role TEXT NOT NULL CHECK (role IN ('owner', 'member')),
    developer_access INTEGER NOT NULL DEFAULT 0,
    password_hash TEXT NOT NULL,
    merchant TEXT NOT NULL DEFAULT '{}',
    username_changed_at INTEGER,
    created_at INTEGER NOT NULL
  );
  CREATE TABLE recovery_codes (
    code_hash TEXT PRIMARY KEY,
    account_id TEXT NOT NULL REFERENCES accounts (id),
    expires_at INTEGER NOT NULL
  ) WITHOUT ROWID;

  CREATE TABLE sign_ins (
    id TEXT PRIMARY KEY,
    token_hash TEXT NOT NULL UNIQUE,
    csrf_token TEXT NOT NULL,
    account_id TEXT NOT NULL REFERENCES accounts (id),
    device_key TEXT NOT NULL,
    device_name TEXT NOT NULL,
    device_info TEXT NOT NULL,
    client_platform TEXT NOT NULL,
    client_version TEXT NOT NULL,
    address TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    last_used_at INTEGER NOT NULL,
    expires_at INTEGER NOT NULL
  );
  CREATE INDEX sign_ins_by_account ON sign_ins (account_id);

  CREATE TABLE resources (
    id TEXT PRIMARY KEY,
    store_id TEXT NOT NULL UNIQUE,
    name TEXT NOT NULL,
    shop_name TEXT NOT NULL,
    database_name TEXT NOT NULL,
    database_fingerprint TEXT NOT NULL,
    owner_id TEXT REFERENCES accounts (id),
    computer_name TEXT NOT NULL,
    elsewhere INTEGER NOT NULL DEFAULT 0,
    legacy INTEGER NOT NULL DEFAULT 0,
    version INTEGER NOT NULL DEFAULT 1,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL
  );

  CREATE TABLE grants (
    id TEXT PRIMARY KEY,
    resource_id TEXT NOT NULL REFERENCES resources (id),
    account_id TEXT NOT NULL REFERENCES accounts (id),
    status TEXT NOT NULL,
    version INTEGER NOT NULL DEFAULT 1,
    staff_role TEXT,
    rights TEXT NOT NULL,
    requested_rights TEXT,
    device_id TEXT NOT NULL,
    device_name TEXT NOT NULL,
    device_model TEXT NOT NULL,
    any_device INTEGER NOT NULL,
    created_at INTEGER NOT NULL,
    last_used_at INTEGER
  );
  CREATE INDEX grants_by_account ON grants (account_id, resource_id);

  CREATE TABLE access_sessions (
    token_hash TEXT PRIMARY KEY,
    sign_in_id TEXT NOT NULL REFERENCES sign_ins (id) ON DELETE CASCADE,
    account_id TEXT NOT NULL,
    device_id TEXT NOT NULL,
    resource_id TEXT NOT NULL,
    remote INTEGER NOT NULL,
    permission_version TEXT NOT NULL,
    expires_at INTEGER NOT NULL
  ) WITHOUT ROWID;

  CREATE TABLE pairing_codes (
    code_hash TEXT PRIMARY KEY,
    resource_id TEXT NOT NULL,
    account_id TEXT NOT NULL,
    rights TEXT NOT NULL,
    expires_at INTEGER NOT NULL
  ) WITHOUT ROWID;

  CREATE TABLE setup_jobs (
    id TEXT PRIMARY KEY,
    request_id TEXT NOT NULL UNIQUE,
    account_id TEXT NOT NULL REFERENCES accounts (id),
    mode TEXT NOT NULL,
    state TEXT NOT NULL,
    message TEXT NOT NULL,
    processed INTEGER NOT NULL DEFAULT 0,
    total INTEGER,
    error TEXT,
    source TEXT,
    resource_id TEXT NOT NULL,
    created_at INTEGER NOT NULL
  );

  CREATE TABLE audit_events (
    id INTEGER PRIMARY KEY,
    resource_id TEXT NOT NULL,
    type TEXT NOT NULL,
    message TEXT NOT NULL,
    actor_name TEXT NOT NULL,
    device_name TEXT NOT NULL,
    allowed INTEGER NOT NULL,
    created_at INTEGER NOT NULL
  );
  CREATE INDEX audit_events_by_resource ON audit_events (resource_id, id);
  `,
  `
  CREATE TABLE known_devices (
    account_id TEXT NOT NULL REFERENCES accounts (id),
    device_key TEXT NOT NULL,
    PRIMARY KEY (account_id, device_key)
  ) WITHOUT ROWID;
  INSERT INTO known_devices SELECT DISTINCT account_id, device_key FROM sign_ins;
  `,
  `
  -- When the server reads a wholesaler's prices by itself; of those that repeat the next time.
  CREATE TABLE crawl_schedules (
    id TEXT PRIMARY KEY,
    resource_id TEXT NOT NULL REFERENCES resources (id) ON DELETE CASCADE,
    supplier TEXT NOT NULL,
    branch TEXT,
    scheduled_for INTEGER NOT NULL,
    repeat_mode TEXT NOT NULL,
    weekdays TEXT NOT NULL,
    enabled INTEGER NOT NULL DEFAULT 1,
    status TEXT NOT NULL DEFAULT 'pending',
    error TEXT
  );
  CREATE INDEX crawl_schedules_by_time ON crawl_schedules (scheduled_for) WHERE enabled;
  `,
  `
  -- What one owner wants of another, and allows him: prices are shown only where the two agree.
  CREATE TABLE price_contacts (
    account_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    contact_id TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    views INTEGER NOT NULL,
    shares INTEGER NOT NULL,
    PRIMARY KEY (account_id, contact_id)
  ) WITHOUT ROWID;
  CREATE INDEX price_contacts_by_contact ON price_contacts (contact_id);

  -- Owners whose prices are counted in the market's, until they leave and the time after that is over.
  CREATE TABLE market_members (
    account_id TEXT PRIMARY KEY REFERENCES accounts (id) ON DELETE CASCADE,
    counted_until INTEGER
  ) WITHOUT ROWID;
  `,
  accountTables,
  teamTables,
  productRiskTables,
  calendarTables,
  payrollTables,
  `
  ALTER TABLE pairing_codes ADD COLUMN staff_role TEXT;
  ${endedTillTables}
  `,
  `
  -- Of an import: what becomes of the shop in its file (FileShop in host/setup-jobs.ts).
  ALTER TABLE setup_jobs ADD COLUMN file_shop TEXT;
  `,
];

/** Another program may be writing. */
export const busyTimeoutMs = 5000;

/**
 * Makes the folder and, where there is none, a new database file. Who must not begin a new one by
 * mistake has to look first, as StoreDatabases does with holdsStore. Stores are later set to a
 * laxer synchronous by writeWithoutWaiting, so what is set here is only their beginning.
 */
export function openDatabase(path: string): Database {
  mkdirSync(dirname(path), { recursive: true });
  // This changes the prepare of the connection itself, before anybody has used it, so that all
  // later callers share the kept statements.
  const db = keepStatements(new BetterSqlite3(path));
  try {
    // SQLite reads a file only when it is first used, so one that is no database may fail here and
    // not in the constructor. That is why the settings stand inside the try. WAL also lets others
    // read while one writes, and makes the -wal file that disk.ts brings to the disk.
    db.pragma('journal_mode = WAL');
    // A sale must survive a power cut.
    db.pragma('synchronous = FULL');
    // SQLite keeps this for the connection and not in the file, so it is set at each opening.
    // Without it, ON DELETE CASCADE does nothing: the access sessions of a deleted sign-in would
    // stay.
    db.pragma('foreign_keys = ON');
    // A locked database is tried again for up to 5 seconds before the statement fails.
    // better-sqlite3 is synchronous, so this thread does nothing else meanwhile.
    db.pragma(`busy_timeout = ${busyTimeoutMs}`);
    // In a new accounts file this runs before migrate, so it can't count on any table of the list
    // above.
    prepareRepeatableWrites(db);
    return db;
  } catch (error) {
    // A damaged file is about to be moved, which Windows refuses while it is open.
    db.close();
    // The error goes on unchanged, since StoreDatabases asks isUnreadable whether it means a
    // damaged file or some other trouble.
    throw error;
  }
}

/**
 * Run mendAccounts on the path first: a lost file would otherwise begin anew here, and one that is
 * open may refuse to be moved aside.
 */
export function openAccountDatabase(path: string): Database {
  const db = openDatabase(path);
  // Done at each opening, not only for a new file: a copy that was put back may come from a time
  // before the latest entries.
  migrate(db, migrations);
  return db;
}
