import type { Id } from '../../../contract/values';
import type { CheckoutReceipt } from '../services';
import { readStoredRecord } from '../session/device-database';
import { assertCheckoutScope, checkoutScopeToken } from '../session/scope';
import { isDone } from './receipt-rules';
import { changeReceipt, openReceipts } from './receipt-store';

/** The phone app and the desktop shell keep sales in a ledger of their own, which outlives the page and all it stores. */

interface LedgerReply {
  status?: string;
  message?: string;
  receipts?: CheckoutReceipt[];
}

type LedgerOperation = 'ledger.list' | 'ledger.migrate' | 'ledger.acknowledge';

const refusedText = '这台设备的收银账本没有保存成功，请重试';

export const nativePresent = (): boolean => window.NativeIdentity !== undefined;

/** Null where there is no such ledger. */
export async function callNativeLedger(
  operation: LedgerOperation,
  payload: Record<string, unknown> = {},
): Promise<LedgerReply | null> {
  const channel = window.NativeIdentity;
  if (!channel) return null;
  const token = checkoutScopeToken();
  const reply = await channel.call<LedgerReply | null>(operation, payload);
  assertCheckoutScope(token);
  if (reply?.status === 'failed') throw new Error(reply.message || refusedText);
  return reply;
}

const accepted: readonly unknown[] = ['committed', 'duplicate'];

/**
 * Done when the ledger has the sale; fails with the reason why it hasn't. To whom the till belongs by now makes no
 * difference: the customer has paid.
 */
export async function keepInNativeLedger(receipt: CheckoutReceipt): Promise<void> {
  let reply: LedgerReply | null | undefined;
  try {
    reply = await window.NativeIdentity?.call('ledger.save', { raw: JSON.stringify(receipt) });
  } catch (error) {
    // Only the answer may have been lost.
    if (await isInNativeLedger(receipt.client_receipt_id).catch(() => false)) return;
    throw error;
  }
  if (reply && !accepted.includes(reply.status)) throw new Error(reply.message || refusedText);
}

/** Fails when the ledger doesn't answer: then nobody knows. */
async function isListed(isMeant: (receipt: CheckoutReceipt) => boolean): Promise<boolean> {
  const reply = await window.NativeIdentity?.call<LedgerReply | null>('ledger.list');
  return reply?.receipts?.some(isMeant) === true;
}

export const isInNativeLedger = (id: Id): Promise<boolean> =>
  isListed(({ client_receipt_id }) => client_receipt_id === id);

export const isNumberInNativeLedger = (number: string): Promise<boolean> =>
  isListed(({ payload }) => payload?.receipt_number === number);

/** It needn't keep the sale any longer. */
export const releaseFromHost = ({ client_receipt_id: transaction_id }: CheckoutReceipt): Promise<unknown> =>
  callNativeLedger('ledger.acknowledge', { transaction_id });

/** Somebody has entered it into the books by hand: it is sent no more. */
export async function settleReceipt(receipt: CheckoutReceipt): Promise<void> {
  const settled_at = new Date().toISOString();
  await changeReceipt(receipt.client_receipt_id, (kept = receipt) => ({ ...kept, settled_at }));
  await releaseFromHost(receipt);
}

/** All that isn't in the shop's books yet, whoever sold it, also when the page has lost what it stored. */
export const unsentReceipts = async (): Promise<CheckoutReceipt[]> => [
  ...(await openReceipts()),
  ...(await hostReceipts()),
];

/**
 * Sales that the host keeps and this device doesn't know. Of all others the host has the copy from when they were sold,
 * and this device what has become of them.
 */
async function hostReceipts(): Promise<CheckoutReceipt[]> {
  const listed = (await callNativeLedger('ledger.list'))?.receipts ?? [];
  const known = await Promise.all(
    listed.map(({ client_receipt_id: id }) => readStoredRecord<CheckoutReceipt>('receipts', id)),
  );
  for (const receipt of known) {
    // The host hasn't heard it, or has been given the sale once more.
    if (receipt && isDone(receipt)) await releaseFromHost(receipt);
  }
  return listed.filter((_, index) => !known[index]);
}
