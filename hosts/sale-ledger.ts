import type { CheckoutReceipt } from '../client/checkout/services';
import { readRecord, recordNames, removeRecord, writeRecord } from './records';

/**
 * Sales as the app keeps them, each as it was when the customer paid, until the page says that the shop's books have it.
 * What happens to a sale meanwhile is for the page to know.
 */

interface LedgerReply {
  status: 'committed' | 'duplicate' | 'failed';
  message?: string;
}

/** Each has a record of its own: two windows that save at once don't write over one another. */
const prefix = 'sale:';
const saleOf = (name: string): CheckoutReceipt | null => readRecord<CheckoutReceipt | null>(name, null);
const contentOf = ({ payload_raw, payload }: CheckoutReceipt): string => payload_raw ?? JSON.stringify(payload);

export const saveSale = (raw: string): LedgerReply => keep(JSON.parse(raw));

function keep(sale: CheckoutReceipt): LedgerReply {
  const name = prefix + sale.client_receipt_id;
  const earlier = saleOf(name);
  if (!earlier) writeRecord(name, sale);
  else if (contentOf(earlier) !== contentOf(sale)) {
    return { status: 'failed', message: '同一交易编号的内容不同，已阻止重复或覆盖' };
  }
  return { status: earlier ? 'duplicate' : 'committed' };
}

/** What the page kept before the app had a ledger. A sale that is here already stays as it is. */
export function takeOverSales(raw: string): LedgerReply {
  (JSON.parse(raw) as CheckoutReceipt[]).forEach(keep);
  return { status: 'committed' };
}

export const releaseSale = (id: string): void => removeRecord(prefix + id);

export const listSales = (): { receipts: CheckoutReceipt[] } => ({
  receipts: recordNames(prefix).flatMap((name) => saleOf(name) ?? []),
});
