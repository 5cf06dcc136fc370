/*
 * Runs the till's ledger beside a host that keeps its own copy of the sales, and checks which
 * sales stand when one side fails. openHost puts a bridge on the window that passes calls on,
 * notes the size of migrated batches and can lose the reply to a save. Sales enter through
 * saveLocalTransaction, go out with syncPendingReceipts and come back from the host with
 * importNativeLedgerReceipts.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openIdentityPort } from '../../../../hosts/identity/open';
import { isAcceptedByHost, saveLocalTransaction } from '../../../checkout/ledger/sale';
import { markReceiptSynced } from '../../../checkout/ledger/sending';
import { openSellingTill, refusal, type SalesServer, soldReceipt } from '../../../checkout/ledger/server-under-test';
import {
  importNativeLedgerReceipts,
  migrateReceiptsToNativeLedger,
  syncPendingReceipts,
} from '../../../checkout/ledger/sync';
import type { CheckoutReceipt } from '../../../checkout/services';
import { readStoredRecord } from '../../../checkout/session/device-database';
import { openIdentityChannel } from '../../../core/sign-in/native-identity';

let server: SalesServer;
let migrated: number[];
/** The app does what it is asked, and the page never hears of it. */
let isDeaf = false;

beforeEach(async () => {
  server = await openSellingTill();
  migrated = [];
  isDeaf = false;
});

afterEach(() => {
  // The next test starts without a bridge, which the migration test needs while it makes its first
  // 120 sales.
  Reflect.deleteProperty(window, 'NativeIdentity');
});

function openHost(): void {
  const { call } = openIdentityChannel(openIdentityPort());
  const value = {
    generation: 0,
    async call(operation: string, payload: Record<string, unknown> = {}) {
      if (operation === 'ledger.migrate') migrated.push(JSON.parse(String(payload.raw)).length);
      const answer = await call(operation, payload);
      // Thrown after the host has answered, so the host has already dealt with the sale when the
      // page sees a failure.
      if (isDeaf && operation === 'ledger.save') throw new Error('原生回复未确定');
      return answer;
    },
  };
  // Without configurable, afterEach could not delete the property.
  Object.defineProperty(window, 'NativeIdentity', { value, configurable: true });
}

const kept = (number: number): Promise<CheckoutReceipt | undefined> => readStoredRecord('receipts', `sale-${number}`);

test('a host keeps each sale until the shop’s books have it, and its older copy changes nothing', async () => {
  openHost();
  for (const number of [1, 2]) await saveLocalTransaction(soldReceipt(number));
  server.fail = (request) => (request === 'post sale-1' ? refusal(503) : undefined);
  await syncPendingReceipts();
  expect(await importNativeLedgerReceipts()).toBe(1);
  expect((await kept(1))?.status).toBe('uploaded');
  server.fail = () => undefined;
  await syncPendingReceipts();
  expect(await importNativeLedgerReceipts()).toBe(0);
  // Two sales over two rounds make two sends: the second round finishes sale 1 without sending it
  // again.
  expect(server.asked.filter((request) => request.startsWith('send'))).toHaveLength(2);
});

test('a sale that the host has taken stands, although the page could not keep it', async () => {
  openHost();
  // The spy sits on the prototype, so every put into IndexedDB fails until it is restored. The
  // import below has to write again.
  const full = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  const failure = await saveLocalTransaction(soldReceipt(1)).catch((error: unknown) => error);
  full.mockRestore();
  expect(isAcceptedByHost(failure)).toBe(true);
  expect(await importNativeLedgerReceipts()).toBe(1);
  expect((await kept(1))?.status).toBe('pending');
});

test('what was sold before the host had a ledger moves there, fifty at a time', async () => {
  for (let number = 1; number <= 120; number += 1) await saveLocalTransaction(soldReceipt(number));
  // One of the 120 is already posted, which leaves 119 to move: 50 + 50 + 19.
  await markReceiptSynced(soldReceipt(120), { posting_status: 'posted' });
  openHost();
  expect(await migrateReceiptsToNativeLedger()).toBe(true);
  expect(migrated).toEqual([50, 50, 19]);
  expect(await importNativeLedgerReceipts()).toBe(119);
});

test('a sale whose answer from the app got lost stands; one that the app refused does not', async () => {
  openHost();
  isDeaf = true;
  await saveLocalTransaction(soldReceipt(1));
  const other = { ...soldReceipt(1).payload, paid_amount: '99.00' };
  // Replies arrive again, so the rejection below is not the lost reply of the bridge.
  isDeaf = false;
  await expect(saveLocalTransaction(soldReceipt(1, { payload: other }))).rejects.toThrow('同一交易编号的内容不同');
  expect((await kept(1))?.payload.paid_amount).toBe('10.00');
});
