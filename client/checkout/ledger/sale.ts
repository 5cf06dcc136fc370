import { answerOf } from '../../core/database-request';
import { paymentLedgerRows } from '../payments/ledger-rows';
import type { CheckoutReceipt } from '../services';
import { inOutageDatabase, writeStoredRecord } from '../session/device-database';
import { assertCheckoutScope, checkoutScopeToken } from '../session/scope';
import { outboxRow, saleItemRows, saleRow, soldAt, stockRows } from './journal';
import { keepInNativeLedger, nativePresent } from './native-ledger';
import { changeReceipt, putReceipt, receiptStores } from './receipt-store';

/** Keeps a sale on this device: whole or not at all, and once. */

const otherContentText = '同一交易编号的内容不同，已阻止重复或覆盖';

const failuresAfterAcceptance = new WeakSet<object>();

/** The sale stands in the host's ledger, whatever failed afterwards: this device copies it from there later. */
export const isAcceptedByHost = (error: unknown): boolean =>
  typeof error === 'object' && error !== null && failuresAfterAcceptance.has(error);

/** `note` is a record of what is being sold: this device has it as soon as it has the sale, and before a host does. */
export async function saveLocalTransaction(receipt: CheckoutReceipt, note?: { key: string }): Promise<CheckoutReceipt> {
  if (!nativePresent()) return keepWithJournal(receipt, note);
  const token = checkoutScopeToken();
  if (note) {
    // A device that can't write it may still have a host that keeps the sale.
    await writeStoredRecord('records', note).catch(() => {});
    assertCheckoutScope(token);
  }
  const sale = { ...receipt, payload_raw: receipt.payload_raw ?? JSON.stringify(receipt.payload) };
  await keepInNativeLedger(sale);
  try {
    assertCheckoutScope(token);
    return await changeReceipt(sale.client_receipt_id, (kept) => kept ?? sale);
  } catch (error) {
    if (typeof error === 'object' && error !== null) failuresAfterAcceptance.add(error);
    throw error;
  }
}

function keepWithJournal(receipt: CheckoutReceipt, note?: { key: string }): Promise<CheckoutReceipt> {
  const journal = ['records', 'sales', 'sale_items', 'payments', 'inventory_events', 'outbox'] as const;
  return inOutageDatabase([...receiptStores, ...journal], 'readwrite', async (transaction) => {
    const sale = saleRow(receipt, window.LumatraPlatform?.clientIdentity().platform ?? 'WEB');
    const sales = transaction.objectStore('sales');
    const earlier = await answerOf<typeof sale | undefined>(sales.get(sale.transaction_id));
    // What has happened to it since then stays.
    if (earlier?.payload_json === sale.payload_json) return receipt;
    if (earlier) throw new Error(otherContentText);
    if (note) transaction.objectStore('records').put(note);
    sales.put(sale);
    putReceipt(transaction, receipt);
    for (const row of saleItemRows(receipt)) transaction.objectStore('sale_items').put(row);
    for (const row of stockRows(receipt)) transaction.objectStore('inventory_events').put(row);
    for (const row of paymentLedgerRows(receipt, soldAt(receipt))) transaction.objectStore('payments').put(row);
    transaction.objectStore('outbox').put(outboxRow(receipt));
    return receipt;
  });
}
