import type { Database, Statement } from 'better-sqlite3';

type AnyStatement = Statement<unknown[], unknown>;

/** More different ones than this come from texts that were put together; they needn't all be kept. */
const most = 1000;

/**
 * Lets `db.prepare` give the same statement for the same text: to prepare one takes longer than to run most of them. Each
 * form of an answer has a statement of its own, so that nobody changes what another one reads.
 */
export function keepStatements(db: Database): Database {
  const kept = new Map<string, AnyStatement>();
  const prepare = db.prepare.bind(db);
  const statement = (key: string, make: () => AnyStatement): AnyStatement => {
    const known = kept.get(key);
    if (known && !known.busy) return known;
    const made = make();
    if (kept.size >= most) kept.clear();
    kept.set(key, made);
    return made;
  };
  const prepareRows = (sql: string): AnyStatement => {
    const rows = prepare<unknown[], unknown>(sql);
    if (rows.reader)
      for (const form of ['pluck', 'raw', 'expand'] as const)
        rows[form] = () => statement(`${form} ${sql}`, () => prepare<unknown[], unknown>(sql)[form]());
    return rows;
  };
  return Object.assign(db, { prepare: (sql: string) => statement(sql, () => prepareRows(sql)) });
}
