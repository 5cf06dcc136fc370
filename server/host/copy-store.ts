import BetterSqlite3, { type Database } from 'better-sqlite3';
import { everyKind, writeChange } from '../database/changes';
import { openDatabase } from '../database/files/schema';
import { beginChapter } from '../store/chapters';
import { countSalesAnew, salesSums } from '../store/sales/sums';

/** What belongs to a database itself, or to the printers of its computer, and not to the shop in it. */
const ownTables = new Set([
  ...['first_replies', 'database_changes', 'product_feed', 'chapters', 'shop_identity'],
  ...['printer_profiles', 'label_jobs', 'label_batches'],
  // Counted anew from what was sold.
  ...salesSums,
]);
const toldEvery = 5000;

export interface CopyOrder {
  /** The file of another shop's database, perhaps from outside. */
  source: string;
  /** The database whose shop gives way to the one in the file. */
  target: string;
  /** A new file for the shop that gives way. */
  present?: string;
  /** The target can't be read to its end. */
  isDamaged?: boolean;
}

export interface CopyProgress {
  processed: number;
  total: number;
}

/** The file holds no shop, or not a whole one. */
export class DamagedStore extends Error {}

/**
 * All of it or nothing. It takes seconds, so it is done in a thread (`copy-thread.ts`); others go on reading the target,
 * and their writes to it are refused.
 */
export function replaceStore({ source: path, target, present }: CopyOrder, tell: (at: CopyProgress) => void): void {
  const source = openStoreFile(path);
  const store = openDatabase(target);
  try {
    // A new database has nothing that could hang on what is replaced, and an older program's may have loose ends.
    if (present === undefined) store.pragma('foreign_keys = OFF');
    store
      .transaction(() => {
        // Nobody can save any more, so nothing is missing in this copy.
        if (present !== undefined) copyAsItIs(target, present);
        store.pragma('defer_foreign_keys = ON');
        copyTables(source, store, tell);
        countSalesAnew(store);
        refuseMisfits(store);
        beginChapter(store, { hasOtherSales: true });
        for (const kind of everyKind) writeChange(store, { kind, mutation: { request_id: '' } });
      })
      .immediate();
    // Else whoever writes next would have to do it, and all others would wait.
    store.pragma('wal_checkpoint(TRUNCATE)');
  } catch (error) {
    throw isDamage(error) ? new DamagedStore() : error;
  } finally {
    source.close();
    store.close();
  }
}

function copyAsItIs(path: string, copy: string): void {
  const db = new BetterSqlite3(path, { readonly: true });
  try {
    db.prepare('VACUUM INTO ?').run(copy);
  } finally {
    db.close();
  }
}

/** A file that breaks the rules of our tables, or can't be read to its end. */
const isDamage = (error: unknown): boolean =>
  error instanceof BetterSqlite3.SqliteError && /^SQLITE_(CONSTRAINT|MISMATCH|CORRUPT|NOTADB|TOOBIG)/.test(error.code);

interface Column {
  name: string;
  type: string;
}

interface Table {
  name: string;
  columns: Column[];
}

const quoted = (name: string): string => `"${name.replaceAll('"', '""')}"`;

function tableNames(db: Database): string[] {
  return db
    .prepare<[], string>(
      `SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\'`,
    )
    .pluck()
    .all();
}

const columnsOf = (db: Database, table: string): Column[] =>
  db.prepare<[string], Column>('SELECT name, type FROM pragma_table_info(?)').all(table);

/** The target's own tables and columns, as far as the source has them too. */
function sharedTables(source: Database, target: Database): Table[] {
  const known = new Set(tableNames(source));
  return tableNames(target)
    .filter((name) => known.has(name) && !ownTables.has(name))
    .map((name) => {
      const given = new Set(columnsOf(source, name).map((column) => column.name));
      return { name, columns: columnsOf(target, name).filter((column) => given.has(column.name)) };
    });
}

const countRows = (source: Database, tables: readonly Table[]): number =>
  tables.reduce((sum, { name }) => {
    const count = source.prepare<[], number>(`SELECT count(*) FROM ${quoted(name)}`).pluck();
    return sum + (count.get() ?? 0);
  }, 0);

/** Only rows are taken over: a file from outside can't bring triggers or views of its own. */
function copyTables(source: Database, target: Database, tell: (at: CopyProgress) => void): void {
  const tables = sharedTables(source, target);
  const total = countRows(source, tables);
  for (const { name } of tables) target.exec(`DELETE FROM ${quoted(name)}`);
  let processed = 0;
  for (const { name, columns } of tables) {
    const list = columns.map((column) => quoted(column.name)).join(', ');
    const insert = target.prepare(
      `INSERT INTO ${quoted(name)} (${list}) VALUES (${columns.map(() => '?').join(', ')})`,
    );
    const rows = source.prepare<[], unknown[]>(`SELECT ${list} FROM ${quoted(name)}`).raw();
    for (const row of rows.iterate()) {
      insert.run(...row.map((value, place) => (isTextInBytes(value, columns[place]) ? String(value) : value)));
      processed += 1;
      if (processed % toldEvery === 0) tell({ processed, total });
    }
  }
  tell({ processed, total });
}

/** So some programs keep their names. */
const isTextInBytes = (value: unknown, column?: Column): boolean => Buffer.isBuffer(value) && column?.type !== 'BLOB';

/** Where the tables don't demand it themselves. */
const jsonColumns = [
  ['products', 'purchase'],
  ['promotion_rules', 'terms'],
  ['till_receipts', 'items'],
  ['price_offers', 'tiers'],
  ['price_combos', 'items'],
  ['pdf_lists', 'unread_lines'],
  ['pdf_combos', 'items'],
  ['added_pages', 'rule'],
  ['code_table_rows', 'details'],
] as const;

/** SQLite keeps any value in any column; a word or an endless number for a price would fail every list that shows it. */
function refuseMisfits(store: Database): void {
  const misfits = tableNames(store).flatMap((table) =>
    columnsOf(store, table)
      .filter(({ type }) => type === 'NUMERIC' || type === 'INTEGER')
      // For SQLite every text is larger than every number.
      .map(({ name }) => `SELECT 1 FROM ${quoted(table)} WHERE ${quoted(name)} NOT BETWEEN -1e18 AND 1e18`),
  );
  const unreadable = [
    // "now" is a time for SQLite and for nobody else.
    `SELECT 1 FROM products WHERE julianday(updated_at) IS NULL OR updated_at NOT GLOB '[0-9]*-*-*'`,
    ...jsonColumns.map(([table, column]) => `SELECT 1 FROM ${table} WHERE NOT json_valid(${column})`),
  ];
  for (const misfit of [...misfits, ...unreadable]) if (store.prepare(misfit).get()) throw new DamagedStore();
}

/** To be read only. Fails for a file that is no whole shop. */
export function openStoreFile(path: string): Database {
  let db: Database | undefined;
  try {
    db = new BetterSqlite3(path, { readonly: true, fileMustExist: true });
    db.pragma('trusted_schema = OFF');
    const sound = db.pragma('quick_check(1)', { simple: true }) === 'ok';
    if (sound && tableNames(db).includes('products')) return db;
  } catch {
    // Any file may be chosen; one that is no database is simply none.
  }
  db?.close();
  throw new DamagedStore();
}
