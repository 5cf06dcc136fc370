import BetterSqlite3, { type Database } from 'better-sqlite3';
import { changeKinds } from '../../contract/core';
import { writeChange } from '../database/changes';
import { openDatabase } from '../database/files/schema';
import { beginChapter } from '../store/chapters';
import { countSalesAnew, salesSums } from '../store/sales/sums';

/** What belongs to a database itself, and not to the shop in it. The sums are counted anew from what was sold. */
const ownTables = ['database_changes', 'product_feed', 'chapters', 'shop_identity', ...salesSums];
/** What belongs to the printers of its computer. */
const labelWork = ['label_jobs', 'label_batches'];
const printerTables = ['printer_profiles', ...labelWork];
const toldEvery = 5000;

export interface CopyOrder {
  /** The file of another shop's database, perhaps from outside. */
  source: string;
  /** The database whose shop gives way to the one in the file. */
  target: string;
  /** A new file for the shop that gives way. */
  present?: string;
  /** The target is made for the file's shop, whose own database is lost. Its printers come along. */
  isNew?: boolean;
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
export function replaceStore(order: CopyOrder, tell: (at: CopyProgress) => void): void {
  const { source: path, target, present, isNew = false } = order;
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
        copyTables(source, store, isNew, tell);
        countSalesAnew(store);
        refuseMisfits(store);
        beginChapter(store, { hasOtherSales: true });
        for (const kind of changeKinds) writeChange(store, { kind, mutation: { request_id: '' } });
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
function sharedTables(source: Database, target: Database, withPrinters: boolean): Table[] {
  const known = new Set(tableNames(source));
  const kept = withPrinters ? ownTables : [...ownTables, ...printerTables];
  return tableNames(target)
    .filter((name) => known.has(name) && !kept.includes(name))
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
function copyTables(source: Database, target: Database, withPrinters: boolean, tell: (at: CopyProgress) => void): void {
  const tables = sharedTables(source, target, withPrinters);
  const total = countRows(source, tables);
  // Whoever repeats a write hears what became of it, in the shop that he writes to now. So the replies on labels stay with
  // the labels: what has been printed isn't printed again.
  const given = (db: Database, name: string): string =>
    name === 'first_replies' && !withPrinters ? `${name} WHERE NOT ${isOnLabels(db)}` : quoted(name);
  for (const { name } of tables) target.exec(`DELETE FROM ${given(target, name)}`);
  let processed = 0;
  for (const { name, columns } of tables) {
    const list = columns.map((column) => quoted(column.name)).join(', ');
    const insert = target.prepare(
      `INSERT INTO ${quoted(name)} (${list}) VALUES (${columns.map(() => '?').join(', ')})`,
    );
    const rows = source.prepare<[], unknown[]>(`SELECT ${list} FROM ${given(source, name)}`).raw();
    for (const row of rows.iterate()) {
      insert.run(...row.map((value, place) => (isTextInBytes(value, columns[place]) ? String(value) : value)));
      processed += 1;
      if (processed % toldEvery === 0) tell({ processed, total });
    }
  }
  // The computer gives up what it had to print then: that has long come out, or been asked for again.
  if (withPrinters) target.exec('UPDATE label_jobs SET asked_at = 0 WHERE asked_at IS NOT NULL');
  tell({ processed, total });
}

/** Whether a reply names a label job. An older program's file may have none. */
function isOnLabels(db: Database): string {
  const known = tableNames(db).filter((name) => labelWork.includes(name));
  const jobs = known.map((name) => `SELECT id FROM ${name}`).join(' UNION ALL ') || 'SELECT 0 WHERE false';
  return `(json_valid(reply) AND ifnull(json_extract(reply, '$.id') IN (${jobs}), false))`;
}

/** So some programs keep their names. */
const isTextInBytes = (value: unknown, column?: Column): boolean => Buffer.isBuffer(value) && column?.type !== 'BLOB';

/** Where the tables don't demand it themselves. */
const jsonColumns = [
  ['first_replies', 'reply'],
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
