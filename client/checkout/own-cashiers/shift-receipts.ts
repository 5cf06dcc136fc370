/*
 * Looks through the outage database in read-only mode, store by store and row by row, and stops at
 * the first row that may belong to the shift. A database that isn't listed means no sale, so it
 * isn't opened at all; a browser that can't list its databases gets an error instead of an answer.
 */
import type { Id } from '../../../contract/values';
import { answerOf, inDatabase } from '../../core/database-request';
import { isRecord } from '../../core/json-record';
import { outageDatabaseName } from '../session/device-database';

const storesOfSales = ['receipts', 'sales', 'outbox'] as const;

/** Whether anything was sold in this shift on this device. What can't be told apart counts as sold. */
export async function shiftHasReceipts(shiftId: Id): Promise<boolean> {
  if (!indexedDB.databases) throw new Error('无法核对本机收银单据');
  const known = await indexedDB.databases();
  if (!known.some(({ name }) => name === outageDatabaseName)) return false;
  return inDatabase(openAsItIs, storesOfSales, 'readonly', async (transaction) => {
    for (const name of storesOfSales) {
      if (await hasRowOf(transaction.objectStore(name), shiftId)) return true;
    }
    return false;
  });
}

function openAsItIs(): Promise<IDBDatabase> {
  const request = indexedDB.open(outageDatabaseName);
  // Opening a name that doesn't exist would create an empty database; aborting the upgrade makes
  // the open fail instead.
  request.onupgradeneeded = () => request.transaction?.abort();
  return answerOf(request);
}

function hasRowOf(store: IDBObjectStore, shiftId: Id): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const request = store.openCursor();
    request.onerror = () => reject(request.error ?? new Error('单据核对失败'));
    request.onsuccess = () => {
      const cursor = request.result;
      if (!cursor) resolve(false);
      else if (mayBeOf(cursor.value, shiftId)) resolve(true);
      else cursor.continue();
    };
  });
}

function mayBeOf(row: unknown, shiftId: Id): boolean {
  if (!isRecord(row)) return true;
  if (row.aggregate_type && row.aggregate_type !== 'SALE') return false;
  try {
    const shift = shiftOf(row) || shiftOf(row.payload) || shiftOf(JSON.parse(String(row.payload_json ?? '{}')));
    // A row that names no shift in itself, its payload or its JSON counts: without `payload_json`,
    // '{}' is parsed, no shift is found and the answer is true.
    return !shift || shift === shiftId;
  } catch {
    return true;
  }
}

const shiftOf = (record: unknown): unknown => (isRecord(record) ? record.shift_id : undefined);
