import { chmodSync, mkdirSync, readdirSync } from 'node:fs';
import { join } from 'node:path';

const ownFolders = ['stores', 'backups', 'uploads', 'product-copies'];

/** The shops' figures, password hashes and the key for offline work are nothing for the computer's other users. */
export function keepFromOthers(dataDir: string): void {
  process.umask(0o077);
  mkdirSync(dataDir, { recursive: true });
  // What an earlier version has left open. The folder itself may hold other things and stays as it is.
  for (const { name } of readdirSync(dataDir, { withFileTypes: true })) {
    if (ownFolders.includes(name)) close(join(dataDir, name), 0o700);
    else if (name.startsWith('accounts.')) close(join(dataDir, name), 0o600);
  }
}

function close(path: string, mode: number): void {
  try {
    chmodSync(path, mode);
  } catch {
    // Files that belong to somebody else can still be used, but only he can close them.
  }
}

const reasons: Record<string, string> = {
  EACCES: 'may not be written',
  EPERM: 'may not be written',
  EROFS: 'may not be written',
  SQLITE_READONLY: 'may not be written',
  SQLITE_CANTOPEN: 'may not be written',
  ENOSPC: 'lies on a full disk',
  EDQUOT: 'lies on a full disk',
  SQLITE_FULL: 'lies on a full disk',
  SQLITE_IOERR_SHMSIZE: 'lies on a full disk',
  ENOTDIR: 'is no folder',
  EEXIST: 'is no folder',
  SQLITE_NOTADB: 'has a damaged database',
  SQLITE_CORRUPT: 'has a damaged database',
  SQLITE_BUSY: 'is in use by another program: end that one first',
};

/** Why the data folder can't be used; nothing when the error has another cause. */
export function whyUnusable(error: unknown): string | undefined {
  const code = error instanceof Error && 'code' in error ? String(error.code) : '';
  return reasons[code] ?? reasons[code.split('_').slice(0, 2).join('_')];
}
