import { type BigIntStats, type Dirent, lstatSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';

export interface KeptFile {
  /** Below the data folder, with slashes on every system. */
  path: string;
  /** Its length, as every list of files shows it. */
  bytes: number;
  modifiedAt: number;
  /** Another file in its place, or other content, has another one. */
  stamp: string;
  /** Someone works with it, or it has a second name: deleting this one would free nothing. */
  isHeld: boolean;
}

export interface KeptFiles {
  files: KeptFile[];
  /** False when a folder or file couldn't be read, or leads elsewhere. */
  isComplete: boolean;
}

/** Every file of the folder, one with several names once. It takes its time, so it is done in a thread. */
export function listFiles(folder: string): KeptFiles {
  const open = openFiles();
  const found: KeptFiles = { files: [], isComplete: true };
  const known = new Set<string>();
  const waiting = [''];
  for (let below = waiting.pop(); below !== undefined; below = waiting.pop()) {
    for (const entry of entriesOf(join(folder, below), found)) {
      const path = below ? `${below}/${entry.name}` : entry.name;
      if (entry.isDirectory()) waiting.push(path);
      else if (entry.isFile()) {
        const file = readFile(folder, path, open);
        // What has gone since the folder was read takes no room.
        if (!file || known.has(file.inode)) continue;
        known.add(file.inode);
        found.files.push(file.kept);
      } else found.isComplete = false;
    }
  }
  return found;
}

/** The file as it is now; nothing when it is no plain file any more. */
export function presentFile(folder: string, path: string): KeptFile | undefined {
  return readFile(folder, path, openFiles())?.kept;
}

function entriesOf(folder: string, found: KeptFiles): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true });
  } catch {
    found.isComplete = false;
    return [];
  }
}

function readFile(folder: string, path: string, open: ReadonlySet<string>): { kept: KeptFile; inode: string } | null {
  const about = lstatSync(join(folder, path), { bigint: true, throwIfNoEntry: false });
  if (!about?.isFile()) return null;
  const inode = inodeOf(about);
  const kept = {
    path,
    bytes: Number(about.size),
    modifiedAt: Number(about.mtimeMs),
    stamp: `${inode} ${about.size} ${about.mtimeNs}`,
    isHeld: about.nlink > 1n || open.has(inode),
  };
  return { kept, inode };
}

const inodeOf = ({ dev, ino }: BigIntStats): string => `${dev}:${ino}`;

/** A backup that somebody is still downloading, for instance. Only Linux tells; elsewhere such a file goes once it is closed. */
function openFiles(): Set<string> {
  const descriptors = '/proc/self/fd';
  const open = new Set<string>();
  if (!statSync(descriptors, { throwIfNoEntry: false })) return open;
  for (const name of readdirSync(descriptors)) {
    const about = statSync(join(descriptors, name), { bigint: true, throwIfNoEntry: false });
    if (about?.isFile()) open.add(inodeOf(about));
  }
  return open;
}
