import { copyFileSync, existsSync, mkdirSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import BetterSqlite3, { type Database } from 'better-sqlite3';
import { conflict } from '../../requests/errors';
import type { Shop } from '../../shop';

/**
 * accounts.db has what a shop can't do without and nobody can type anew: its people and their rights, which shop this
 * computer serves, and the keys that its devices trust. Copies lie beside those of the shops. They hold password hashes and
 * keys, so they never leave this computer: what the owner downloads is the shop's own copy.
 */

const keptCopies = 14;
const copyName = /^accounts\.(\d{1,15})\.db$/;
/** Only a copy has it: whoever finds it in the database itself knows that it was put back. */
const copiedAt = 'copied_at';

const pathOfCopy = (folder: string, place: number): string => join(folder, `accounts.${place}.db`);

/** Their places in the row, the oldest first. A clock that was wrong for a day changes nothing about them. */
function placesOfCopies(folder: string): number[] {
  if (!existsSync(folder)) return [];
  return readdirSync(folder)
    .flatMap((name) => copyName.exec(name)?.[1] ?? [])
    .map(Number)
    .sort((one, other) => one - other);
}

export async function copyAccounts(
  { db, readers, now }: Pick<Shop, 'db' | 'readers' | 'now'>,
  folder: string,
): Promise<void> {
  // Else the good copies would give way to damaged ones, one a day.
  if (!(await readers.ask({ path: db.name, asker: 'accounts' }, 'isSound')))
    throw conflict('账号资料已损坏，没有备份。请重新启动柏砚，会自动换回最近的账号备份。', 'ACCOUNTS_DAMAGED');
  mkdirSync(folder, { recursive: true });
  const path = pathOfCopy(folder, (placesOfCopies(folder).at(-1) ?? 0) + 1);
  const unfinished = `${path}.part`;
  try {
    await db.backup(unfinished);
    signCopy(unfinished, now());
    renameSync(unfinished, path);
  } finally {
    rmSync(unfinished, { force: true });
  }
  for (const place of placesOfCopies(folder).slice(0, -keptCopies)) rmSync(pathOfCopy(folder, place));
}

/** The file's own time is lost when a folder is carried to a new computer. */
function signCopy(path: string, time: number): void {
  const copy = new BetterSqlite3(path);
  try {
    // One file, which needs none of those that a live database keeps beside itself.
    copy.pragma('journal_mode = DELETE');
    copy.prepare('INSERT OR REPLACE INTO settings (name, value) VALUES (?, ?)').run(copiedAt, String(time));
  } finally {
    copy.close();
  }
}

/** When the copy was made that is now the database itself. Told once. */
export function takeTimeOfCopy(accounts: Database): number | undefined {
  const taken = accounts.prepare<[string], string>('DELETE FROM settings WHERE name = ? RETURNING value').pluck();
  const time = taken.get(copiedAt);
  return time === undefined ? undefined : Number(time);
}

/** Before the accounts are opened: where they are lost, their last sound copy takes their place. Answers what was set aside. */
export function mendAccounts(path: string, copies: string): string | undefined {
  const state = stateOf(path);
  if (state === 'in use') return undefined;
  const copy = placesOfCopies(copies)
    .reverse()
    .map((place) => pathOfCopy(copies, place))
    .find((each) => stateOf(each) === 'in use');
  if (!copy) return state === 'damaged' ? setAside(path) : undefined;
  const unfinished = `${path}.part`;
  copyFileSync(copy, unfinished);
  const rest = setAside(path);
  renameSync(unfinished, path);
  return rest;
}

/** Without accounts it is as good as new, also when its tables are there: somebody has had one from the first day on. */
function stateOf(path: string): 'in use' | 'new' | 'damaged' {
  // What was written last may lie beside an empty file; with the file gone it is of no use.
  if ((statSync(path, { throwIfNoEntry: false })?.size ?? 0) === 0)
    return existsSync(`${path}-wal`) ? 'damaged' : 'new';
  let db: Database | undefined;
  try {
    db = new BetterSqlite3(path, { readonly: true });
    if (db.pragma('quick_check(1)', { simple: true }) !== 'ok') return 'damaged';
    const hasTables = db.prepare("SELECT 1 FROM sqlite_master WHERE name = 'accounts'").get() !== undefined;
    return hasTables && db.prepare('SELECT 1 FROM accounts LIMIT 1').get() ? 'in use' : 'new';
  } catch (error) {
    // A file that another program holds, or that this user may not open, is whole.
    if (error instanceof BetterSqlite3.SqliteError && /^SQLITE_(CORRUPT|NOTADB|IOERR_(SHORT_)?READ)/.test(error.code))
      return 'damaged';
    throw error;
  } finally {
    db?.close();
  }
}

/** Somebody may still get something out of it, so nothing of it is deleted. The file itself goes first: see `stateOf`. */
export function setAside(path: string): string | undefined {
  const name = `${path}.set-aside-${Date.now()}`;
  const moved = ['', '-wal', '-shm'].filter((suffix) => existsSync(path + suffix));
  for (const suffix of moved) renameSync(path + suffix, name + suffix);
  return moved.length > 0 ? name : undefined;
}
