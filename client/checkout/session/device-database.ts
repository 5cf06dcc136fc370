import { answerOf, inOpenDatabase } from '../../core/database-request';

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

export const inOutageDatabase = inOpenDatabase<OutageStore>(openOutageDatabase);

export const readAllFromStore = <T>(name: OutageStore): Promise<T[]> =>
  inOutageDatabase([name], 'readonly', (transaction) => answerOf<T[]>(transaction.objectStore(name).getAll()));

export const readStoredRecord = <T>(name: OutageStore, key: string): Promise<T | undefined> =>
  inOutageDatabase([name], 'readonly', (transaction) =>
    answerOf<T | undefined>(transaction.objectStore(name).get(key)),
  );

export const writeStoredRecord = (name: OutageStore, record: object): Promise<unknown> =>
  inOutageDatabase([name], 'readwrite', (transaction) => answerOf(transaction.objectStore(name).put(record)));
