import { existsSync, renameSync } from 'node:fs';
import type { Id } from '../../../contract/values';

/** A database and what SQLite keeps beside it: the latest changes may stand there alone. */
export const filesOf = (path: string): string[] => ['', '-wal', '-shm'].map((suffix) => path + suffix);

const nameAside = /^([\w-]+)\.damaged-\d+\.db(?:-wal|-shm)?$/;

/** Whose damaged database this file was, if it is one. */
export const setAsideFrom = (name: string): Id | undefined => nameAside.exec(name)?.[1];

/**
 * Moves a damaged database out of the way, with all that belongs to it: somebody may be able to read more of it one day. The
 * database itself first: where one that is still open can't be moved, nothing is.
 */
export function setAside(path: string): void {
  let number = 1;
  const aside = (): string[] => filesOf(path.replace(/\.db$/, `.damaged-${number}.db`));
  while (aside().some((name) => existsSync(name))) number += 1;
  const names = aside();
  for (const [place, file] of filesOf(path).entries()) {
    const name = names[place];
    if (name && existsSync(file)) renameSync(file, name);
  }
}
