import { answerOf, inOpenDatabase } from '../client/core/database-request';

/**
 * What a device has answered is on its disk, also when the power goes a moment later. The browser writes `localStorage`
 * about once a minute, so each record stands in a database too, under the number of its change.
 */

const prefix = 'stand-in:';
/** The last change that `localStorage` knows of. */
const reachedKey = `${prefix}changes`;
const reached = (): number => Number(localStorage.getItem(reachedKey)) || 0;

interface Change {
  number: number;
  /** Null for a record that was removed. */
  text: string | null;
}

const onDisk = inOpenDatabase<'records'>(() => {
  const request = indexedDB.open('stand-in-records', 1);
  request.onupgradeneeded = () => request.result.createObjectStore('records');
  return answerOf(request);
});

/** What this page has written is newer than anything on the disk. */
const written = new Set<string>();

export const recordText = (name: string): string | null => localStorage.getItem(prefix + name);

function put(name: string, text: string | null): void {
  if (text === null) localStorage.removeItem(prefix + name);
  else localStorage.setItem(prefix + name, text);
}

/** Fails when the browser has no room. */
export function writeToDisk(name: string, text: string | null): void {
  put(name, text);
  written.add(name);
  const change: Change = { number: reached() + 1, text };
  localStorage.setItem(reachedKey, String(change.number));
  onDisk(['records'], 'readwrite', (transaction) => {
    transaction.objectStore('records').put(change, name);
    transaction.commit();
  }).catch(() => {
    // A browser without such a database keeps what it can.
  });
}

export const namesOnDisk = (beginning: string): string[] =>
  Object.keys(localStorage)
    .filter((key) => key.startsWith(prefix + beginning) && key !== reachedKey)
    .map((key) => key.slice(prefix.length));

/** Called before anything is written. True after a power cut: the page has read an old state of the records. */
export async function recoverRecords(): Promise<boolean> {
  const known = reached();
  if (known === 0) {
    // Whoever has cleared the browser's storage wants a new device.
    await onDisk(['records'], 'readwrite', (transaction) => answerOf(transaction.objectStore('records').clear()));
    return false;
  }
  const [names, changes] = await onDisk(['records'], 'readonly', (transaction) => {
    const records = transaction.objectStore('records');
    return Promise.all([answerOf(records.getAllKeys()), answerOf<Change[]>(records.getAll())]);
  });
  const missed = changes
    .map((change, place) => ({ ...change, name: String(names[place]) }))
    // Another window may have written meanwhile: it has told both.
    .filter(({ name, number, text }) => number > known && !written.has(name) && text !== recordText(name));
  if (missed.length === 0) return false;
  for (const { name, text } of missed) put(name, text);
  localStorage.setItem(reachedKey, String(Math.max(reached(), ...missed.map(({ number }) => number))));
  return true;
}

export const beginAnewAfterPowerCut = (): Promise<void> =>
  recoverRecords().then((isChanged) => {
    if (isChanged) location.reload();
  });
