import type { Id } from '../../../contract/values';
import { answerOf } from '../../core/database-request';
import type { CheckoutReceipt } from '../services';
import { inOutageDatabase, readStoredRecord } from '../session/device-database';

/** Which sale has which number: beside the receipts, so that nobody has to read them all. */

interface NumberedReceipt {
  key: string;
  client_receipt_id: Id;
}

const numberKey = (number: string): string => `receipt-number:${number}`;
const areNumberedKey = 'receipts-numbered';

export function noteNumber(records: IDBObjectStore, { client_receipt_id, payload }: CheckoutReceipt): void {
  // What hosts and earlier releases have kept may lack it.
  const number = payload?.receipt_number;
  if (number) records.put({ key: numberKey(number), client_receipt_id } satisfies NumberedReceipt);
}

/** Undefined when nothing was sold under this number. */
export async function saleNumbered(number: string): Promise<Id | undefined> {
  await numbersNoted();
  return (await readStoredRecord<NumberedReceipt>('records', numberKey(number)))?.client_receipt_id;
}

let noting: Promise<void> | null = null;

/** The first time it reads the sales of years: let nobody wait for a payment behind it. */
export function numbersNoted(): Promise<void> {
  noting ??= noteEarlierNumbers().finally(() => {
    noting = null;
  });
  return noting;
}

const mostAtOnce = 200;

/** Earlier releases kept receipts without them. Some at a time: a sale may want to be kept in between. */
async function noteEarlierNumbers(): Promise<void> {
  if (await readStoredRecord('records', areNumberedKey)) return;
  for (let last: Id | undefined = ''; last !== undefined; ) {
    const range = IDBKeyRange.lowerBound(last, true);
    last = await inOutageDatabase(['receipts', 'records'], 'readwrite', async (transaction) => {
      const records = transaction.objectStore('records');
      const receipts = transaction.objectStore('receipts');
      const piece = await answerOf<CheckoutReceipt[]>(receipts.getAll(range, mostAtOnce));
      for (const receipt of piece) noteNumber(records, receipt);
      if (piece.length < mostAtOnce) records.put({ key: areNumberedKey });
      return piece.length < mostAtOnce ? undefined : piece.at(-1)?.client_receipt_id;
    });
  }
}
