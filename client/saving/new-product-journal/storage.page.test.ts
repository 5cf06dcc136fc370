/*
 * Tries indexedStorage on a real browser database: writing and deleting, failed updates,
 * simultaneous changes and reopening after deletion. Each test has a database with a random name,
 * and a second store on the same name, with its own connection, plays the other page.
 */
import { afterEach, expect, test } from 'vitest';
import { indexedStorage } from './storage';

interface Note {
  text: string;
}

const opened: string[] = [];
const open = (name = `notes-${crypto.randomUUID()}`) => {
  opened.push(name);
  return { name, store: indexedStorage<Note>(() => 'ana', name) };
};
afterEach(() => {
  // Taking the names out with splice empties the list for the next test. A name opened twice is
  // deleted twice, which does no harm.
  for (const name of opened.splice(0)) indexedDB.deleteDatabase(name);
});

test('a record is written, changed and taken away under its key, and another page finds it', async () => {
  const { name, store } = open();
  expect(await store.list()).toEqual([]);
  expect(await store.transaction('b', () => ({ text: 'one' }))).toEqual({ text: 'one' });
  await store.transaction('a', (before) => before ?? { text: 'two' });
  await store.transaction('b', (before) => ({ text: `${before?.text} more` }));
  // Records come back in the order of their keys, so 'a' comes first although 'b' was written
  // earlier.
  expect(await open(name).store.list()).toEqual([{ text: 'two' }, { text: 'one more' }]);
  expect(await store.transaction('b', () => null)).toBeNull();
  expect(await store.list()).toEqual([{ text: 'two' }]);
});

test('what can not be written leaves the record as it was', async () => {
  const { store } = open();
  await store.transaction('a', () => ({ text: 'one' }));
  const refusal = new Error('no');
  const refuse = () => {
    throw refusal;
  };
  await expect(store.transaction('a', refuse)).rejects.toBe(refusal);
  // A function can't be cloned into the database, so here the put fails and not the update.
  await expect(store.transaction('a', () => ({ text: () => 'no record' }) as never)).rejects.toThrow();
  expect(await store.list()).toEqual([{ text: 'one' }]);
});

test('two pages that change one record at once lose nothing', async () => {
  const { name, store } = open();
  const add = (before: Note | null) => ({ text: `${before?.text ?? ''}x` });
  const other = open(name).store;
  // Odd turns use one connection and even turns the other. If reading and writing were separate
  // transactions, two turns could read the same text and fewer than 20 letters would remain.
  await Promise.all(Array.from({ length: 20 }, (_, turn) => (turn % 2 ? store : other).transaction('a', add)));
  expect(await store.list()).toEqual([{ text: 'x'.repeat(20) }]);
});

test('the store opens anew after its data was cleared', async () => {
  const { name, store } = open();
  await store.transaction('a', () => ({ text: 'one' }));
  await new Promise((cleared, failed) => {
    // The store's connection is still open here. It has to close itself when the deletion is
    // announced, or this request would stay blocked.
    const request = indexedDB.deleteDatabase(name);
    request.onsuccess = cleared;
    request.onerror = failed;
  });
  expect(await store.list()).toEqual([]);
});
