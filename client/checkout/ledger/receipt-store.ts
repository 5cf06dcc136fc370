import type { Id } from '../../../contract/values';
import { answerOf } from '../../core/database-request';
import type { CheckoutReceipt } from '../services';
import { inOutageDatabase, type OutageStore, readStoredRecord } from '../session/device-database';
import { noteNumber } from './receipt-numbers';
import { isOpen } from './receipt-rules';

/**
 * The sales that this device remembers. They are never deleted, and some hundred come every day: beside them stands which
 * are open and which belong to a shift, so that nobody has to read them all.
 */

export const receiptStores: readonly OutageStore[] = ['receipts', 'records'];

interface Place {
  /** Those of one kind stand in the order in which they were sold. */
  key: string;
  client_receipt_id: Id;
}

const openPlaces = 'open-receipt:';
const shiftPlaces = (shift: Id): string => `shift-receipt:${shift}:`;
const isListedKey = 'receipts-listed';

/** The one way to write a receipt; the transaction has `receiptStores`. */
export function putReceipt(transaction: IDBTransaction, receipt: CheckoutReceipt): void {
  const { client_receipt_id, created_at } = receipt;
  transaction.objectStore('receipts').put(receipt);
  const records = transaction.objectStore('records');
  noteNumber(records, receipt);
  const place = `${created_at}:${client_receipt_id}`;
  const shift = receipt.shift_id || receipt.payload?.shift_id;
  if (shift) records.put({ key: shiftPlaces(shift) + place, client_receipt_id } satisfies Place);
  if (isOpen(receipt)) records.put({ key: openPlaces + place, client_receipt_id } satisfies Place);
  else records.delete(openPlaces + place);
}

/** Whatever another window or an answer has written meanwhile is what `change` gets. Undefined: nothing to keep. */
export function changeReceipt<T extends CheckoutReceipt | undefined>(
  id: Id,
  change: (kept: CheckoutReceipt | undefined, transaction: IDBTransaction) => T | Promise<T>,
  otherStores: readonly OutageStore[] = [],
): Promise<T> {
  return inOutageDatabase([...receiptStores, ...otherStores], 'readwrite', async (transaction) => {
    const kept = await answerOf<CheckoutReceipt | undefined>(transaction.objectStore('receipts').get(id));
    const receipt = await change(kept, transaction);
    if (receipt && receipt !== kept) putReceipt(transaction, receipt);
    return receipt;
  });
}

/** The oldest first, whoever sold them. */
export const openReceipts = (): Promise<CheckoutReceipt[]> => receiptsAt(openPlaces);

/** The oldest first. */
export const newestOfShift = (shift: Id, count: number): Promise<CheckoutReceipt[]> =>
  receiptsAt(shiftPlaces(shift), count);

async function receiptsAt(beginning: string, newest = Number.POSITIVE_INFINITY): Promise<CheckoutReceipt[]> {
  if (!(await readStoredRecord('records', isListedKey))) await listEarlierReceipts();
  return inOutageDatabase(receiptStores, 'readonly', async (transaction) => {
    const range = IDBKeyRange.bound(beginning, `${beginning}\uffff`);
    const places = await answerOf<Place[]>(transaction.objectStore('records').getAll(range));
    const receipts = transaction.objectStore('receipts');
    const wanted = places.slice(-newest).map(({ client_receipt_id }) => receipts.get(client_receipt_id));
    const found = await Promise.all(wanted.map((request) => answerOf<CheckoutReceipt | undefined>(request)));
    return found.filter((receipt) => receipt !== undefined);
  });
}

/** Earlier releases kept receipts without their places. */
const listEarlierReceipts = (): Promise<void> =>
  inOutageDatabase(receiptStores, 'readwrite', async (transaction) => {
    const receipts = transaction.objectStore('receipts');
    for (let last = ''; ; ) {
      const piece = await answerOf<CheckoutReceipt[]>(receipts.getAll(IDBKeyRange.lowerBound(last, true), 200));
      for (const receipt of piece) putReceipt(transaction, receipt);
      last = piece.at(-1)?.client_receipt_id ?? '';
      if (!last) break;
    }
    await answerOf(transaction.objectStore('records').put({ key: isListedKey }));
  });
