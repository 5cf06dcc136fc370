import { createHash } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import { conflict } from './errors';

interface RepeatableWrite {
  /** The body's `request_id`, `operation_id` or its like. */
  id: string;
  accountId: string;
  /** Path and body: the same id with anything else is a mistake of the caller. */
  request: unknown;
}

const keptDays = 30;

export function prepareRepeatableWrites(db: Database): void {
  db.exec(`
    CREATE TABLE IF NOT EXISTS first_replies (
      account_id TEXT NOT NULL,
      operation_id TEXT NOT NULL,
      request_hash TEXT NOT NULL,
      reply TEXT NOT NULL,
      created_at INTEGER NOT NULL DEFAULT (unixepoch()),
      PRIMARY KEY (account_id, operation_id)
    ) WITHOUT ROWID;
    DELETE FROM first_replies WHERE created_at < unixepoch() - ${keptDays * 86400};
  `);
}

/**
 * Does a write once, in one transaction with the record of its reply. The same write again gets the first reply;
 * a refusal is not remembered, so the corrected request may follow under the same id.
 */
export function writeOnce<Reply>(db: Database, { id, accountId, request }: RepeatableWrite, write: () => Reply): Reply {
  return db
    .transaction((): Reply => {
      const first = firstReply(db, { id, accountId, request });
      if (first) return JSON.parse(first);
      const reply = write();
      db.prepare('INSERT INTO first_replies (account_id, operation_id, request_hash, reply) VALUES (?, ?, ?, ?)').run(
        accountId,
        id,
        hashOf(request),
        JSON.stringify(reply ?? null),
      );
      return reply;
    })
    .immediate();
}

/** The same for a write that takes long to prepare: others work meanwhile, and a repeated one needs no preparing. */
export async function prepareAndWriteOnce<Prepared, Reply>(
  db: Database,
  repeatable: RepeatableWrite,
  prepare: () => Promise<Prepared>,
  write: (prepared: Prepared) => Reply,
): Promise<Reply> {
  const first = firstReply(db, repeatable);
  if (first) return JSON.parse(first);
  const prepared = await prepare();
  return writeOnce(db, repeatable, () => write(prepared));
}

function firstReply(db: Database, { id, accountId, request }: RepeatableWrite): string | undefined {
  const first = db
    .prepare<[string, string], { request_hash: string; reply: string }>(
      'SELECT request_hash, reply FROM first_replies WHERE account_id = ? AND operation_id = ?',
    )
    .get(accountId, id);
  if (first && first.request_hash !== hashOf(request))
    throw conflict('同一操作编号的内容已变化，请刷新后重试。', 'REQUEST_CHANGED');
  return first?.reply;
}

const hashOf = (request: unknown): string => createHash('sha256').update(canonicalJson(request)).digest('hex');

/** JSON with sorted keys and without spaces: equal records have equal texts. */
export function canonicalJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map((entry) => canonicalJson(entry ?? null)).join(',')}]`;
  if (value !== null && typeof value === 'object') {
    const members = Object.entries(value)
      .filter(([, member]) => member !== undefined)
      .sort(([a], [b]) => (a < b ? -1 : 1))
      .map(([name, member]) => `${JSON.stringify(name)}:${canonicalJson(member)}`);
    return `{${members.join(',')}}`;
  }
  return JSON.stringify(value) ?? 'null';
}
