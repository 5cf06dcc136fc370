import BetterSqlite3, { type Database } from 'better-sqlite3';

/** What belongs to a database itself and not to the shop in it. */
const ownTables = new Set(['first_replies', 'database_changes', 'product_feed']);
const batchSize = 500;

interface Table {
  name: string;
  columns: string[];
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

const columnsOf = (db: Database, table: string): string[] =>
  db.prepare<[string], string>('SELECT name FROM pragma_table_info(?)').pluck().all(table);

/** The target's own tables and columns, as far as the source has them too. */
function sharedTables(source: Database, target: Database): Table[] {
  const known = new Set(tableNames(source));
  return tableNames(target)
    .filter((name) => known.has(name) && !ownTables.has(name))
    .map((name) => {
      const given = new Set(columnsOf(source, name));
      return { name, columns: columnsOf(target, name).filter((column) => given.has(column)) };
    });
}

export function countRows(source: Database, target: Database): number {
  return sharedTables(source, target).reduce(
    (sum, { name }) =>
      sum +
      (source
        .prepare<[], number>(`SELECT count(*) FROM ${quoted(name)}`)
        .pluck()
        .get() ?? 0),
    0,
  );
}

/**
 * Replaces the shop in one database by the shop in another, table by table, and tells after each batch how many rows it
 * has copied. Only rows are taken over: a file from outside can't bring triggers or views of its own.
 */
export function* copyStore(source: Database, target: Database): Generator<number, void> {
  const tables = sharedTables(source, target);
  for (const { name } of tables) target.exec(`DELETE FROM ${quoted(name)}`);
  let copied = 0;
  yield copied;
  for (const { name, columns } of tables) {
    const list = columns.map(quoted).join(', ');
    const insert = target.prepare(
      `INSERT INTO ${quoted(name)} (${list}) VALUES (${columns.map(() => '?').join(', ')})`,
    );
    for (const row of source
      .prepare<[], unknown[]>(`SELECT ${list} FROM ${quoted(name)}`)
      .raw()
      .iterate()) {
      insert.run(...row);
      copied += 1;
      if (copied % batchSize === 0) yield copied;
    }
  }
  yield copied;
}

/** A backup or another program's file, to be read only; nothing when it holds no shop. */
export function openStoreFile(path: string): Database | undefined {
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
  return undefined;
}
