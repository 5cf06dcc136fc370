import {
  cashierRequired,
  checkoutPaths,
  type ServerReceipt,
  saleClock,
  scalePosting,
} from '../../../contract/checkout';
import { isAbortError } from '../../core/connection-errors';
import { answerOf } from '../../core/database-request';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { errorCode, errorMessage, errorStatus } from '../../core/requests/error';
import { withoutVendorNames } from '../../core/values/vendor-names';
import type { CheckoutReceipt } from '../services';
import { receiptMatchesScope } from '../session/belonging';
import { inOutageDatabase } from '../session/device-database';
import { tellSignInNeeded } from '../session/new-sign-in';
import { checkoutApi } from '../session/request';
import { assertCheckoutScope, checkoutScopeToken, currentCheckoutScope } from '../session/scope';
import { isFromEndedRight } from './ended-right';
import { afterFailure, type OutboxRow, outboxId } from './journal';
import { nativePresent, releaseFromHost } from './native-ledger';
import { canAutoPostReceipt, isPosted, isPostingDue, withServerRecord } from './receipt-rules';
import { changeReceipt } from './receipt-store';
import { notePlace } from './told-places';

/** The way of a sale to the server, and from there into the shop's books. Each step may be repeated without harm. */

const othersText = '这笔收银属于其他账号、门店或设备，没有上传';
const otherAnswerText = '服务器的答复不是这笔收银的，请稍后重试';

/** New rights make it no other till: what was sold under the old ones has to be sent, too. */
export function isOfThisTill(receipt: CheckoutReceipt): boolean {
  const scope = currentCheckoutScope();
  return receiptMatchesScope({ ...receipt, permission_version: scope.permission_version }, scope);
}

export const mayBeSent = (receipt: CheckoutReceipt): boolean => isOfThisTill(receipt) || isFromEndedRight(receipt);

/** Sent again as it is, it would be refused again. */
export const isFinalRefusal = (error: unknown): boolean => [400, 409, 413, 422].includes(errorStatus(error));

/** Whoever may sell is asked for a new authorization; for all others a 403 is the last word. */
export const isRefusedFor = (receipt: CheckoutReceipt, error: unknown): boolean =>
  isFinalRefusal(error) || (errorStatus(error) === 403 && isFromEndedRight(receipt));

/** Fails when the server doesn't have the sale afterwards. Whether it could enter it stands in the answer. */
export async function uploadReceipt(receipt: CheckoutReceipt): Promise<CheckoutReceipt> {
  const token = checkoutScopeToken();
  if (!mayBeSent(receipt)) throw new Error(othersText);
  try {
    if (!isFromEndedRight(receipt)) await sendOfflineShifts(token);
    assertCheckoutScope(token);
    const sent = receipt.status === 'uploaded' ? receipt : await send(receipt);
    const entered = isPostingDue(sent) ? await tryToPost(sent) : sent;
    assertCheckoutScope(token);
    return entered;
  } catch (error) {
    if (!isAbortError(error)) await keepFailure(receipt, error).catch(() => {});
    throw error;
  }
}

/** The server has to know the shift before it gets its sales. */
async function sendOfflineShifts(token: string): Promise<void> {
  if (nativePresent()) return;
  try {
    await window.VarnoCashierOffline?.syncPending(currentCheckoutScope(), checkoutApi);
  } catch (error) {
    assertCheckoutScope(token);
    // Whatever keeps a shift back says nothing against the sale: it waits, and nobody calls it refused.
    throw isAbortError(error) ? error : new Error(errorMessage(error), { cause: error });
  }
}

async function send(receipt: CheckoutReceipt): Promise<CheckoutReceipt> {
  const record = await ask(receipt, checkoutPaths.receipts, {
    headers: {
      'Content-Type': 'application/json',
      'Idempotency-Key': receipt.client_receipt_id,
      [saleClock]: new Date().toISOString(),
    },
    body: receipt.payload_raw ?? JSON.stringify(receipt.payload),
  });
  return markReceiptSynced(receipt, record);
}

async function ask(receipt: CheckoutReceipt, path: string, options: object): Promise<Partial<ServerReceipt>> {
  const { client_receipt_id, resource_id } = receipt;
  const way = isFromEndedRight(receipt) ? { formerDatabase: resource_id } : {};
  const record = await withinAnswerLimit((signal) =>
    checkoutApi<Partial<ServerReceipt> | null>(path, { method: 'POST', signal, ...way, ...options }),
  );
  const answered = record?.client_receipt_id;
  if (answered !== undefined && answered !== client_receipt_id) throw new Error(otherAnswerText);
  return record ?? {};
}

/** A sale that can't be entered now has been sent nevertheless. */
async function tryToPost(receipt: CheckoutReceipt): Promise<CheckoutReceipt> {
  try {
    return await postReceipt(receipt);
  } catch (error) {
    if (isAbortError(error)) throw error;
    return { ...receipt, posting_error: errorMessage(error) };
  }
}

export async function postReceipt(receipt: CheckoutReceipt): Promise<CheckoutReceipt> {
  if (!mayBeSent(receipt)) throw new Error(othersText);
  if (!canAutoPostReceipt(receipt)) throw new Error('旧秤签交易请在单据详情中确认后重试入账');
  const { client_receipt_id: id, scale_posting_contract: contract } = receipt;
  try {
    const record = await ask(receipt, `${checkoutPaths.receipts}/${encodeURIComponent(id)}/post`, {
      headers: contract === scalePosting.contract ? { [scalePosting.header]: contract } : {},
      preserveDatabaseSessionOnForbidden: true,
    });
    return await markReceiptSynced(receipt, record);
  } catch (error) {
    if (!isAbortError(error)) await keepPostingFailure(receipt, error);
    if (errorCode(error) === cashierRequired) tellSignInNeeded('needed');
    throw error;
  }
}

async function keepPostingFailure(receipt: CheckoutReceipt, error: unknown): Promise<void> {
  const posting_error = errorMessage(error);
  // A server that was set up anew from a backup has lost the sale: it gets it once more.
  const status = errorStatus(error) === 404 ? 'pending' : receipt.status;
  await changeReceipt(receipt.client_receipt_id, (kept = receipt) => ({ ...kept, status, posting_error }));
}

/** Joins what the server says to what this device knows. A host keeps the sale until the shop's books have it. */
export async function markReceiptSynced(
  receipt: CheckoutReceipt,
  record: Partial<ServerReceipt> = {},
): Promise<CheckoutReceipt> {
  const token = checkoutScopeToken();
  const id = receipt.client_receipt_id;
  if (isPosted(record)) await releaseFromHost(receipt);
  const merged = await changeReceipt(
    id,
    async (kept = receipt, transaction) => {
      assertCheckoutScope(token);
      const now = new Date().toISOString();
      await acknowledgeJournal(transaction, id, record, now);
      if (isPosted(record) && record.books_place) await notePlace(transaction, kept.resource_id, record.books_place);
      const payments = window.VarnoCheckoutReceipt?.restorePayments(kept, record);
      return withServerRecord({ ...kept, ...payments }, record, now);
    },
    ['sales', 'outbox'],
  );
  assertCheckoutScope(token);
  return merged;
}

async function acknowledgeJournal(
  transaction: IDBTransaction,
  id: string,
  record: Partial<ServerReceipt>,
  now: string,
): Promise<void> {
  const [sales, outbox] = [transaction.objectStore('sales'), transaction.objectStore('outbox')];
  const [sale, row] = await Promise.all([
    answerOf(sales.get(id)),
    answerOf<OutboxRow | undefined>(outbox.get(outboxId(id))),
  ]);
  if (sale) sales.put({ ...sale, sync_status: 'ACKED', updated_at: now });
  if (!row) return;
  outbox.put({
    ...row,
    status: 'ACKED',
    ack_json: JSON.stringify(record),
    acked_at: now,
    updated_at: now,
    last_error_code: '',
    last_error_message: '',
  } satisfies OutboxRow);
}

async function keepFailure(receipt: CheckoutReceipt, error: unknown): Promise<void> {
  const { client_receipt_id: id, status } = receipt;
  if (status === 'pending' && isRefusedFor(receipt, error)) {
    const refusal = {
      upload_refused: true,
      seller_shut_out: isFromEndedRight(receipt),
      posting_error: errorMessage(error),
    };
    await changeReceipt(id, (kept = receipt) => ({ ...kept, ...refusal }));
  }
  await recordOutboxFailure(id, error);
}

/** The next try has to wait, the longer the more have failed. */
const recordOutboxFailure = (id: string, error: unknown): Promise<void> =>
  inOutageDatabase(['outbox'], 'readwrite', async (transaction) => {
    const outbox = transaction.objectStore('outbox');
    const row = await answerOf<OutboxRow | undefined>(outbox.get(outboxId(id)));
    if (row) await answerOf(outbox.put(afterFailure(row, withoutVendorNames(errorMessage(error)), Date.now())));
  });
