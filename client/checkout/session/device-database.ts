import { answerOf } from '../../core/database-request';
/** What the till keeps on this device: products, sales and what is still to be sent. */

export const outageDatabaseName = 'lumatra-outage-checkout-v1';

const stores = {
  products: 'barcode',
  /** Single records, such as the catalogue's header and the ways to pay. */
  records: 'key',
  receipts: 'client_receipt_id',
  sales: 'transaction_id',
  sale_items: 'line_id',
  payments: 'payment_id',
  inventory_events: 'event_id',
  outbox: 'outbox_id',
  sync_events: 'event_id',
} as const;

export type OutageStore = keyof typeof stores;

/** Whoever opens it closes it. */
export function openOutageDatabase(): Promise<IDBDatabase> {
  const request = indexedDB.open(outageDatabaseName, 2);
  request.onupgradeneeded = () => {
    for (const [name, keyPath] of Object.entries(stores)) {
      if (!request.result.objectStoreNames.contains(name)) request.result.createObjectStore(name, { keyPath });
    }
  };
  return answerOf(request);
}

let connection: Promise<IDBDatabase> | undefined;

const forgetConnection = (): void => {
  connection = undefined;
};

/** To open it takes longer than most of what the till does there. It is closed when another page changes or deletes it. */
function outageDatabase(): Promise<IDBDatabase> {
  connection ??= openOutageDatabase().then((database) => {
    database.onclose = forgetConnection;
    database.onversionchange = () => {
      forgetConnection();
      database.close();
    };
    return database;
  });
  connection.catch(forgetConnection);
  return connection;
}

export async function inOutageDatabase<T>(
  names: readonly OutageStore[],
  mode: IDBTransactionMode,
  work: (transaction: IDBTransaction) => T | Promise<T>,
): Promise<T> {
  const database = await outageDatabase();
  let transaction: IDBTransaction;
  try {
    transaction = begin(database, names, mode);
  } catch {
    // The browser has closed it by itself.
    forgetConnection();
    transaction = begin(await outageDatabase(), names, mode);
  }
  return finish(transaction, work);
}

/** One transaction in a database that isn't asked often: it is opened for that alone. */
export async function inDatabase<T>(
  open: () => Promise<IDBDatabase>,
  names: readonly string[],
  mode: IDBTransactionMode,
  work: (transaction: IDBTransaction) => T | Promise<T>,
): Promise<T> {
  const database = await open();
  try {
    return await finish(begin(database, names, mode), work);
  } finally {
    database.close();
  }
}

// Otherwise the browser says that a sale is kept before the disk has it, and a power cut takes the last ones.
const begin = (database: IDBDatabase, names: readonly string[], mode: IDBTransactionMode): IDBTransaction =>
  database.transaction(names, mode, { durability: 'strict' });

/** All of it is kept or nothing. What `work` throws undoes it. */
async function finish<T>(
  transaction: IDBTransaction,
  work: (transaction: IDBTransaction) => T | Promise<T>,
): Promise<T> {
  const ended = new Promise<void>((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error ?? new Error('这台设备没有保存成功，请重试'));
  });
  try {
    const [result] = await Promise.all([work(transaction), ended]);
    return result;
  } catch (error) {
    if (transaction.error === null) tryToAbort(transaction);
    await ended.catch(() => {});
    throw error;
  }
}

function tryToAbort(transaction: IDBTransaction): void {
  try {
    transaction.abort();
  } catch {
    // it has ended already
  }
}

export const readAllFromStore = <T>(name: OutageStore): Promise<T[]> =>
  inOutageDatabase([name], 'readonly', (transaction) => answerOf<T[]>(transaction.objectStore(name).getAll()));

export const readStoredRecord = <T>(name: OutageStore, key: string): Promise<T | undefined> =>
  inOutageDatabase([name], 'readonly', (transaction) =>
    answerOf<T | undefined>(transaction.objectStore(name).get(key)),
  );

export const writeStoredRecord = (name: OutageStore, record: object): Promise<unknown> =>
  inOutageDatabase([name], 'readwrite', (transaction) => answerOf(transaction.objectStore(name).put(record)));
