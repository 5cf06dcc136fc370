/** What the browser's own database answers. */
export const answerOf = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

/**
 * The one way to begin a transaction that changes something. Otherwise the browser says that it is kept before the disk
 * has it, and a power cut takes the last ones.
 */
export const beginTransaction = (
  database: IDBDatabase,
  names: readonly string[],
  mode: IDBTransactionMode = 'readwrite',
): IDBTransaction => database.transaction(names, mode, { durability: 'strict' });

/** All of it is kept or nothing. What `work` throws undoes it. */
async function finishTransaction<T>(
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

type InTransaction<Name extends string> = <T>(
  names: readonly Name[],
  mode: IDBTransactionMode,
  work: (transaction: IDBTransaction) => T | Promise<T>,
) => Promise<T>;

/**
 * Transactions in a database that is asked often: to open it takes longer than most of what is done there. It is closed
 * when another page changes or deletes it.
 */
export function inOpenDatabase<Name extends string>(open: () => Promise<IDBDatabase>): InTransaction<Name> {
  let connection: Promise<IDBDatabase> | undefined;
  const forget = (): void => {
    connection = undefined;
  };
  const connect = (): Promise<IDBDatabase> => {
    connection ??= open().then((database) => {
      database.onclose = forget;
      database.onversionchange = () => {
        forget();
        database.close();
      };
      return database;
    });
    connection.catch(forget);
    return connection;
  };
  return async (names, mode, work) => {
    const database = await connect();
    let transaction: IDBTransaction;
    try {
      transaction = beginTransaction(database, names, mode);
    } catch {
      // The browser has closed it by itself.
      forget();
      transaction = beginTransaction(await connect(), names, mode);
    }
    return finishTransaction(transaction, work);
  };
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
    return await finishTransaction(beginTransaction(database, names, mode), work);
  } finally {
    database.close();
  }
}
