import { answerOf, inOpenDatabase } from './database-request';

/** The copies of kept texts that are on the disk as soon as the browser says so, each under the number of its change. */

/** A list is a JSON array: a change of one entry needn't write the others again. */
export type KeptText = string | ReadonlyMap<string, string>;

interface TextChange {
  readonly key: string;
  readonly text: KeptText;
  /** Entries that are known to stand there already. */
  readonly before?: ReadonlyMap<string, string> | undefined;
}

export const listText = (entries: Iterable<string>): string => `[${[...entries].join()}]`;

function open(): Promise<IDBDatabase> {
  const request = indexedDB.open('varno-kept-texts-v1', 1);
  request.onupgradeneeded = () => {
    // Under [key, number of the change]: a text, or the names of a list's entries
    request.result.createObjectStore('texts');
    // Under [key, name]
    request.result.createObjectStore('entries');
  };
  return answerOf(request);
}

const inTexts = inOpenDatabase<'texts' | 'entries'>(open);

/** An array stands after every text and number. */
const allOf = (key: string): IDBKeyRange => IDBKeyRange.bound([key], [key, []]);

export const writeTexts = (number: number, changes: readonly TextChange[]): Promise<void> =>
  inTexts(['texts', 'entries'], 'readwrite', (transaction) => {
    const texts = transaction.objectStore('texts');
    for (const { key, text, before } of changes) {
      // What another window has written later stays.
      texts.delete(IDBKeyRange.bound([key], [key, number], false, true));
      texts.put(typeof text === 'string' ? text : [...text.keys()], [key, number]);
      if (typeof text !== 'string') writeEntries(transaction.objectStore('entries'), { key, text, before });
    }
    // A page that is being closed hears no answers any more.
    transaction.commit();
  });

interface ListChange {
  key: string;
  text: ReadonlyMap<string, string>;
  before: ReadonlyMap<string, string> | undefined;
}

function writeEntries(entries: IDBObjectStore, { key, text, before }: ListChange): void {
  if (!before) entries.delete(allOf(key));
  for (const [name, entry] of text) if (before?.get(name) !== entry) entries.put(entry, [key, name]);
  for (const name of before?.keys() ?? []) if (!text.has(name)) entries.delete([key, name]);
}

export type Place = [key: string, number: number];

interface LaterTexts {
  /** Of the last change that is kept here. */
  newest: number;
  /** Empty for what was forgotten. */
  texts: ReadonlyMap<string, string>;
  /** The places of the others. */
  reached: readonly Place[];
}

/** What was changed after the change of this number. */
export const readTextsAfter = (reached: number): Promise<LaterTexts> =>
  inTexts(['texts', 'entries'], 'readonly', async (transaction) => {
    const texts = transaction.objectStore('texts');
    const places = (await answerOf(texts.getAllKeys())) as Place[];
    // The last of each key counts: they stand in the order of their numbers.
    const later = new Map(places.filter(([, number]) => number > reached));
    const found = [...later].map(async ([key, number]): Promise<[string, string]> => {
      const text: string | string[] = await answerOf(texts.get([key, number]));
      if (typeof text === 'string') return [key, text];
      const entries = transaction.objectStore('entries');
      const listed = await Promise.all(text.map((name) => answerOf<string | undefined>(entries.get([key, name]))));
      return [key, listText(listed.filter((entry) => entry !== undefined))];
    });
    return {
      newest: Math.max(0, ...places.map(([, number]) => number)),
      texts: new Map(await Promise.all(found)),
      reached: places.filter(([, number]) => number <= reached),
    };
  });

export async function forgetTexts(places: readonly Place[]): Promise<void> {
  if (places.length === 0) return;
  await inTexts(['texts'], 'readwrite', (transaction) => {
    for (const place of places) transaction.objectStore('texts').delete(place);
  });
}
