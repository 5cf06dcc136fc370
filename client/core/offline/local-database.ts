import type { LeaseSigningKey, OfflineAuthorizationLease, User } from '../../../contract/core';
import type { Dashboard } from '../../../contract/database';
import type { PurchaseResultRow, ResultRun, ResultRunIndex } from '../../../contract/purchase';
import type { CurrencyTest } from '../current';
import { answerOf, beginTransaction } from '../database-request';
import { textsRestored } from '../kept-texts';

const databaseName = 'varno-offline-v1';

/** A user as the page sees him while it is offline. */
export type OfflineUser = User & { developer_access: false; offline_session: true };

export interface CachedAccount {
  current_user?: OfflineUser;
  cached_at: string;
}

/** The store `meta`, by key. */
export interface MetaRecords {
  offline_authorization_lease: OfflineAuthorizationLease;
  offline_authorization_public_key: Pick<LeaseSigningKey, 'signing_key_id' | 'public_key'> & { enrolled_at: string };
  offline_authorization_clock: { trusted_floor_ms: number };
  offline_authorization_reconcile: { status: string; checked_at: string };
  /** Whose data the device holds. */
  offline_auth: CachedAccount;
  dashboard: Partial<Omit<Dashboard, 'current_user'>> & { current_user: OfflineUser };
  account: OfflineUser;
  sync: Pick<ResultRunIndex, 'schema_version' | 'generated_at'> & { synced_at: string };
}

/** The store `datasets`: a result run with all that belongs to it. */
export interface CachedRun extends ResultRun {
  rows: PurchaseResultRow[];
  combos: unknown[];
  cached_at: string;
}

type StoreName = 'meta' | 'datasets';

/** Longer than this the page's start doesn't wait for the device's own storage, which may never answer. */
const openingLimitMs = 3000;

/** What the device keeps for working without a network. Writing that is out of date never reaches it. */
export class LocalDatabase {
  #opening: { database: Promise<IDBDatabase>; limit: Promise<never> } | null = null;
  readonly #pending = new Set<{ transaction: IDBTransaction; isCurrent: CurrencyTest }>();

  /** Fails while the opening takes too long; once it has ended after all, the database serves as ever. */
  open(): Promise<IDBDatabase> {
    this.#opening ??= { database: this.#openAnew(), limit: failAfter(openingLimitMs, '这台设备的本地存储没有响应') };
    return Promise.race([this.#opening.database, this.#opening.limit]);
  }

  async #openAnew(): Promise<IDBDatabase> {
    try {
      return await this.#open();
    } catch (error) {
      this.#opening = null;
      throw error;
    }
  }

  async read<Key extends keyof MetaRecords>(key: Key): Promise<MetaRecords[Key] | undefined> {
    const database = await this.open();
    return readRecord(database.transaction('meta'), key);
  }

  async readRuns(): Promise<CachedRun[]> {
    const database = await this.open();
    return answerOf(database.transaction('datasets').objectStore('datasets').getAll());
  }

  /** One transaction, kept only if the work is still current when it ends. */
  async write<T>(
    stores: StoreName[],
    isCurrent: CurrencyTest,
    work: (transaction: IDBTransaction) => Promise<T>,
  ): Promise<T> {
    const database = await this.open();
    const transaction = beginTransaction(database, stores);
    const pending = { transaction, isCurrent };
    this.#pending.add(pending);
    const committed = new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve();
      transaction.onabort = () => reject(transaction.error ?? new Error('离线数据库事务已取消'));
    });
    try {
      const [answer] = await Promise.all([
        work(transaction).then((value) => {
          if (isCurrent()) commit(transaction);
          else abort(transaction);
          return value;
        }),
        committed,
      ]);
      return answer;
    } catch (error) {
      abort(transaction);
      await committed;
      throw error;
    } finally {
      this.#pending.delete(pending);
    }
  }

  /** Called whenever the account or the lease has changed. */
  abortOutdated(): void {
    for (const { transaction, isCurrent } of this.#pending) if (!isCurrent()) abort(transaction);
  }

  async #open(): Promise<IDBDatabase> {
    const request = indexedDB.open(databaseName, 1);
    request.onupgradeneeded = () => {
      const { objectStoreNames } = request.result;
      if (!objectStoreNames.contains('meta')) request.result.createObjectStore('meta');
      if (!objectStoreNames.contains('datasets')) request.result.createObjectStore('datasets', { keyPath: 'id' });
    };
    const database = await answerOf(request);
    // The marks of whose data these are must be the last ones, too.
    await textsRestored();
    const forget = (): void => {
      this.#opening = null;
    };
    // The browser closes it when the user clears the site's data; the next use opens it anew.
    database.onclose = forget;
    database.onversionchange = () => {
      database.close();
      forget();
    };
    return database;
  }
}

function failAfter(milliseconds: number, message: string): Promise<never> {
  const failure = new Promise<never>((_resolve, reject) => {
    setTimeout(() => reject(new Error(message)), milliseconds);
  });
  // Nobody may be waiting by then.
  failure.catch(() => {});
  return failure;
}

export function readRecord<Key extends keyof MetaRecords>(
  transaction: IDBTransaction,
  key: Key,
): Promise<MetaRecords[Key] | undefined> {
  return answerOf(transaction.objectStore('meta').get(key));
}

/** Nobody waits for it alone: a record that can't be kept ends the whole transaction. */
export function keepRecord<Key extends keyof MetaRecords>(
  transaction: IDBTransaction,
  key: Key,
  record: MetaRecords[Key],
): void {
  transaction.objectStore('meta').put(record, key);
}

export function removeRecord(transaction: IDBTransaction, key: keyof MetaRecords): void {
  transaction.objectStore('meta').delete(key);
}

/** At once, where it would otherwise first wait for each answer. */
function commit(transaction: IDBTransaction): void {
  try {
    transaction.commit();
  } catch {
    // it has ended already
  }
}

function abort(transaction: IDBTransaction): void {
  try {
    transaction.abort();
  } catch {
    // it has ended already
  }
}
