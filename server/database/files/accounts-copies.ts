import { copyFileSync, existsSync, mkdirSync, renameSync, rmSync, statSync } from 'node:fs';
import BetterSqlite3, { type Database } from 'better-sqlite3';
import { KeptCopies } from '../../host/kept-copies';
import { conflict, isUnreadable } from '../../requests/errors';
import type { Shop } from '../../shop';
import { setAside } from './set-aside';

/**
 * accounts.db has what a shop can't do without and nobody can type anew: its people and their rights, which shop this
 * computer serves, and the keys that its devices trust. Copies lie beside those of the shops. They hold password hashes and
 * keys, so they never leave this computer: what the owner downloads is the shop's own copy.
 */

const keptCopies = 14;
const copiesIn = (folder: string): KeptCopies => new KeptCopies(folder, '.db');
const name = 'accounts';
/** Only a copy has it: whoever finds it in the database itself knows that it was put back. */
const copiedAt = 'copied_at';

export async function copyAccounts(
  { db, readers, now }: Pick<Shop, 'db' | 'readers' | 'now'>,
  folder: string,
): Promise<void> {
  // Else the good copies would give way to damaged ones, one a day.
  if (!(await readers.ask({ path: db.name, asker: name }, 'isSound')))
    throw conflict('账号资料已损坏，没有备份。请重新启动柏砚，会自动换回最近的账号备份。', 'ACCOUNTS_DAMAGED');
  mkdirSync(folder, { recursive: true });
  const copies = copiesIn(folder);
  const path = copies.nextPath(name, now());
  const unfinished = `${path}.part`;
  try {
    await db.backup(unfinished);
    signCopy(unfinished, now());
    renameSync(unfinished, path);
  } finally {
    rmSync(unfinished, { force: true });
  }
  copies.keepNewest(name, keptCopies);
}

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

/** Before the accounts are opened: where they are lost, their last sound copy takes their place. */
export function mendAccounts(path: string, folder: string): 'whole' | 'put back' | 'lost' {
  const state = stateOf(path);
  if (state === 'in use') return 'whole';
  const copy = copiesIn(folder)
    .of(name)
    .reverse()
    .find((each) => stateOf(each.path) === 'in use');
  if (!copy) {
    if (state === 'damaged') setAside(path);
    return state === 'damaged' ? 'lost' : 'whole';
  }
  const unfinished = `${path}.part`;
  copyFileSync(copy.path, unfinished);
  setAside(path);
  renameSync(unfinished, path);
  return 'put back';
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
    // One that another program holds, or that this user may not open, is whole.
    if (isUnreadable(error)) return 'damaged';
    throw error;
  } finally {
    db?.close();
  }
}
