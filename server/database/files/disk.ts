import { open } from 'node:fs/promises';
import type { Database } from 'better-sqlite3';
import type { FastifyInstance } from 'fastify';

/**
 * A sale must survive a power cut, so its answer goes out when it is on the disk. SQLite would wait for the disk itself, at
 * each write, and everybody else with it. Here only those wait who have written, and one pass serves all of them.
 */

/** How many of a database's changes are on the disk. */
const stored = new WeakMap<Database, number>();
const passes = new WeakMap<Database, Promise<void>>();

/** From here on only `answerWhenStored` waits for the disk. */
export function writeWithoutWaiting(db: Database): void {
  db.pragma('synchronous = NORMAL');
}

export function answerWhenStored(app: FastifyInstance): void {
  const { db, stores } = app.shop;
  app.addHook('onSend', async ({ method }, { statusCode }) => {
    const mayHaveWritten = method !== 'GET' && method !== 'HEAD' && statusCode < 400;
    if (mayHaveWritten) await Promise.all([db, ...stores.opened()].map(untilStored));
  });
}

export async function untilStored(db: Database): Promise<void> {
  const changes = changesIn(db);
  // A pass that began before the write may have missed it.
  while (db.open && (stored.get(db) ?? 0) < changes) await (passes.get(db) ?? beginPass(db));
}

function beginPass(db: Database): Promise<void> {
  const changes = changesIn(db);
  const pass = writeOut(`${db.name}-wal`)
    .then(() => void stored.set(db, changes))
    .catch((error: unknown) => {
      // Else the database was removed meanwhile, and there is nothing to keep.
      if (db.open) throw error;
    })
    .finally(() => passes.delete(db));
  passes.set(db, pass);
  return pass;
}

const changesIn = (db: Database): number => db.prepare<[], number>('SELECT total_changes()').pluck().get() ?? 0;

async function writeOut(path: string): Promise<void> {
  const file = await open(path, 'r+');
  try {
    await file.datasync();
  } finally {
    await file.close();
  }
}
