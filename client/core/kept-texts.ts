import { forgetTexts, type KeptText, listText, type Place, readTextsAfter, writeTexts } from './kept-texts-database';
import { readText, removeStored, writeText } from './storage';

/**
 * For what a power cut must neither take away nor bring back. The browser writes `localStorage` to the disk about once a
 * minute, and after a power cut an old state of it returns. So these texts are kept twice: there, where every window reads
 * them at once, and in a database that has them on the disk some milliseconds later. Every change has a number, which
 * tells after the next start what `localStorage` has missed; the clock may be wrong by then.
 */

/** The number of the last change that `localStorage` knows of. */
const reachedKey = 'varno-kept-texts';
const reached = (): number => Number(readText(reachedKey)) || 0;

const waiting = new Map<string, KeptText>();
let newest = 0;
let writing: Promise<void> | null = null;
let restoring: Promise<void> | null = null;

/** Answers whether the device has room for it. */
export function keepText(key: string, text: string): boolean {
  if (!writeText(key, text)) return false;
  keepSafe(key, text);
  return true;
}

export const keepJson = (key: string, value: unknown): boolean => keepText(key, JSON.stringify(value));

export function forgetText(key: string): void {
  if (!readText(key)) return;
  removeStored(key);
  keepSafe(key, '');
}

interface KeptList {
  /** As this window wrote it last. */
  text: string;
  /** The entries that the database is known to have. */
  safe?: ReadonlyMap<string, string> | undefined;
}

const lists = new Map<string, KeptList>();

/** Like the others, for a JSON array that may be long: each entry is a JSON text with a name of its own. */
export function keepList(key: string, entries: ReadonlyMap<string, string>): boolean {
  const present = readText(key);
  const text = listText(entries.values());
  if (text === present) return true;
  if (!writeText(key, text)) return false;
  const known = lists.get(key);
  // Another window may have changed it since, also in the database.
  const list = known?.text === present ? known : { text };
  // The very string that the device hands out again: to compare it the next time costs nothing.
  list.text = readText(key);
  lists.set(key, list);
  keepSafe(key, entries);
  return true;
}

function keepSafe(key: string, text: KeptText): void {
  waiting.set(key, text);
  if (document.hidden) void textsKept();
  else setTimeout(textsKept);
}

/**
 * Done once all of it is on the disk: wait for it before you say that something is kept. A browser that has no database
 * goes on with what it has.
 */
export function textsKept(): Promise<void> {
  if (waiting.size > 0) {
    writing ??= writeWaiting().finally(() => {
      writing = null;
    });
  }
  return writing ?? Promise.resolve();
}

async function writeWaiting(): Promise<void> {
  // Its number must be higher than those of all that is kept.
  await putBack();
  while (waiting.size > 0) {
    const changes = [...waiting].map(([key, text]) => ({ key, text, list: lists.get(key) }));
    waiting.clear();
    newest = Math.max(newest, reached()) + 1;
    writeText(reachedKey, String(newest));
    const isSafe = await writeTexts(
      newest,
      changes.map(({ key, text, list }) => ({ key, text, before: list?.safe })),
    ).then(
      () => true,
      () => false,
    );
    for (const { text, list } of changes) if (list) list.safe = isSafe && typeof text !== 'string' ? text : undefined;
  }
}

/** So many changes ago, `localStorage` has long been written: a power cut can't bring back what was forgotten by then. */
const longWritten = 1000;

let puttingBack: Promise<void> | null = null;

/** What this page has written meanwhile is newer than both. */
function putBack(): Promise<void> {
  const known = reached();
  puttingBack ??= readTextsAfter(known)
    .then(async (later) => {
      newest = Math.max(newest, later.newest);
      // Another window that writes has put everything back before, and what it writes now isn't missing.
      if (isTooLate || reached() !== known) return;
      const missed = [...later.texts].filter(([key]) => !waiting.has(key));
      const refused = missed.filter(([key, text]) => (text ? !writeText(key, text) : removeStored(key)));
      if (missed.length > 0 && refused.length === 0) writeText(reachedKey, String(newest));
      const isOver = ([key, number]: Place): boolean =>
        number < newest - longWritten && !readText(key) && !waiting.has(key);
      await forgetTexts(later.reached.filter(isOver));
    })
    .catch(() => {
      // Private windows of some browsers have no database: the texts are as safe as `localStorage`.
    });
  return puttingBack;
}

let isTooLate = false;
/** A slow computer that has just lost its power takes long to open what it keeps. */
const longestMs = 10_000;

/** Done once everything stands in `localStorage` that belongs there: wait for it before you read a kept text. */
export function textsRestored(): Promise<void> {
  restoring ??= Promise.race([
    putBack(),
    new Promise<void>((resolve) => {
      setTimeout(resolve, longestMs);
    }),
  ]).then(() => {
    // By now others have read what stands there.
    isTooLate = true;
  });
  return restoring;
}
