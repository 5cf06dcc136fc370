/*
 * Keeps records in one object store of an IndexedDB database. Both operations share a connection
 * that is opened at first use and forgotten when it fails or closes, so that the next use opens
 * another. A change reads, updates and writes within one transaction, and its promise settles only
 * when that transaction has completed or aborted.
 */
import { answerOf, beginTransaction } from '../../core/database-request';
import type { OfflineCreate, OfflineDraftStore } from '../new-products/services';

const records = 'drafts';

/** A database of the browser with records under keys that their owner makes. */
export const indexedStorage: OfflineCreate['indexedStorage'] = <Stored>(
  scope: () => string,
  name = 'varno-offline-new-products-v1',
): OfflineDraftStore<Stored> => {
  let opening: Promise<IDBDatabase> | null = null;
  const forget = (): void => {
    opening = null;
  };

  async function open(): Promise<IDBDatabase> {
    // Callers that arrive while the database is opening share the same attempt.
    opening ??= openDatabase(name, forget);
    const mine = opening;
    try {
      return await mine;
    } catch (error) {
      // Another caller may have begun a new attempt by now; only the failed one is forgotten.
      if (opening === mine) forget();
      throw error;
    }
  }

  return {
    scope,
    async list() {
      const transaction = (await open()).transaction(records);
      const [stored] = await Promise.all([answerOf(transaction.objectStore(records).getAll()), ended(transaction)]);
      return stored;
    },
    async transaction(key, update) {
      // What is about to be sent must be known here even if the battery dies at once.
      const transaction = beginTransaction(await open(), [records]);
      const store = transaction.objectStore(records);
      const reading = store.get(key);
      let outcome: ReturnType<typeof update>;
      // The wrapper tells a thrown null or undefined from nothing thrown.
      let thrown: { error: unknown } | null = null;
      // The update has to answer synchronously: the transaction would commit by itself while a
      // promise was awaited. An empty answer deletes the record.
      reading.onsuccess = () => {
        try {
          outcome = update(reading.result ?? null);
          if (outcome) store.put(outcome, key);
          else store.delete(key);
        } catch (error) {
          thrown = { error };
          transaction.abort();
        }
      };
      return ended(transaction).then(
        () => outcome,
        (error) => {
          // After abort() the transaction has no error of its own, so the one that update or put
          // threw is handed back unchanged.
          throw thrown ? thrown.error : error;
        },
      );
    },
  };
};

function ended(transaction: IDBTransaction): Promise<void> {
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error ?? new Error('本机草稿保存失败'));
  });
}

function openDatabase(name: string, forget: () => void): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(name, 1);
    let isGivenUp = false;
    request.onupgradeneeded = () => request.result.createObjectStore(records);
    request.onerror = () => reject(request.error ?? new Error('打不开本机存放新商品的地方，请重试'));
    request.onblocked = () => {
      // A blocked request can still succeed later. Its caller has already been told of the
      // failure, so that connection is closed at once.
      isGivenUp = true;
      reject(new Error('本机存放新商品的地方被另一个页面占用，请关闭其他页面后重试'));
    };
    request.onsuccess = () => {
      const database = request.result;
      if (isGivenUp) return database.close();
      // The browser closes it when the user clears the site's data; the next use opens it anew.
      database.onclose = forget;
      // Another connection wants to delete or upgrade the database, and would be blocked while
      // this one stays open.
      database.onversionchange = () => {
        database.close();
        forget();
      };
      resolve(database);
    };
  });
}
