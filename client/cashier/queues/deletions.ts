/*
 * Keeps deletion events in IndexedDB and posts them to the shop when a flush is asked for.
 * `enqueue` writes a record under its scope and operation, `flush` reads back the records of one
 * scope and sends them one after another, and a record is discarded once the reply to it matches.
 * The scope key ties these steps together: it begins each record's key and also names the running
 * pass in `passes`.
 */
import { type CashierDeletionEvent, type CashierDeletionReply, cashierPaths } from '../../../contract/cashier';
import type { CheckoutApi } from '../../checkout/services';
import type { CurrencyTest } from '../../core/current';
import { answerOf, inDatabase } from '../../core/database-request';
import type { ScopedIdentity } from '../../core/identity';
import type { CashierDeletions } from '../services';

/** What cashiers took out of orders waits here until the shop has written it down. */

interface QueuedDeletion {
  key: string;
  scope: string;
  body: CashierDeletionEvent;
}

const failed = '删除记录保存失败';

/**
 * Encoding the parts keeps a ':' inside one from passing for the separator: 'ana', 'shop-1' and
 * 'device-1' give 'ana:shop-1:device-1'. A missing part gives '', which `enqueue` refuses and
 * `sendAll` leaves alone.
 */
function scopeKey({ account_key, resource_id, device_id }: ScopedIdentity): string {
  const parts = [account_key, resource_id, device_id];
  return parts.every(Boolean) ? parts.map(encodeURIComponent).join(':') : '';
}

function openQueue(): Promise<IDBDatabase> {
  const opening = indexedDB.open('lumatra-cashier-deletions-v1', 1);
  opening.onupgradeneeded = () => opening.result.createObjectStore('events', { keyPath: 'key' });
  return answerOf(opening);
}

/** Done when the device has written it, not when it was asked to. */
const inQueue = <T>(mode: IDBTransactionMode, work: (events: IDBObjectStore) => Promise<T>): Promise<T> =>
  inDatabase(openQueue, ['events'], mode, (transaction) => work(transaction.objectStore('events')));

async function enqueue(scope: ScopedIdentity, body: CashierDeletionEvent): Promise<string> {
  const own = scopeKey(scope);
  if (!own || !body.operation_id) throw new Error('收银登录资料不完整，删除没有记录');
  const key = `${own}:${body.operation_id}`;
  // Lookup and put share one transaction, so no other write comes between them. The same operation
  // with the same body changes nothing; with another body it throws and the first record stays.
  await inQueue('readwrite', async (events) => {
    const known = await answerOf<QueuedDeletion | undefined>(events.get(key));
    if (!known) await answerOf(events.put({ key, scope: own, body } satisfies QueuedDeletion));
    else if (JSON.stringify(known.body) !== JSON.stringify(body)) throw new Error(failed);
  });
  return key;
}

const discard = (key: string): Promise<void> => inQueue('readwrite', (events) => answerOf(events.delete(key)));

const passes = new Map<string, Promise<void>>();

/** One pass at a time: a second one would send the same events again. */
function flush(scope: ScopedIdentity, api: CheckoutApi, isCurrent: CurrencyTest = () => true): Promise<void> {
  const own = scopeKey(scope);
  const known = passes.get(own);
  if (known) return known;
  // The `finally` callback runs later, not at once, so the entry is set before it can be removed.
  // Whoever joins a running pass shares its promise, and his own `api` and `isCurrent` go unused.
  const pass = sendAll(own, scope.resource_id, { api, isCurrent }).finally(() => passes.delete(own));
  passes.set(own, pass);
  return pass;
}

async function sendAll(
  own: string,
  resourceId: string,
  { api, isCurrent }: { api: CheckoutApi; isCurrent: CurrencyTest },
): Promise<void> {
  if (!own) return;
  // Covers the keys that begin with this scope and ':'. `getAll` answers in key order, thus by
  // operation_id and not by the time of queueing.
  const range = IDBKeyRange.bound(`${own}:`, `${own}:\uffff`);
  const waiting = await inQueue('readonly', (events) => answerOf<QueuedDeletion[]>(events.getAll(range)));
  for (const { key, body } of waiting) {
    if (!isCurrent()) return;
    const reply = await api<CashierDeletionReply>(
      `${cashierPaths.deletions}?resource_id=${encodeURIComponent(resourceId)}`,
      { method: 'POST', json: body },
    ).catch(() => null);
    const isConfirmed =
      reply?.accepted === true && reply.resource_id === resourceId && reply.operation_id === body.operation_id;
    // The first unconfirmed event ends the pass, so it and those behind it wait for the next
    // flush.
    if (!isConfirmed) return;
    await discard(key);
  }
}

export const deletions: CashierDeletions = { enqueue, discard, flush };
