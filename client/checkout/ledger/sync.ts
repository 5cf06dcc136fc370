import { isAbortError } from '../../core/connection-errors';
import { answerOf } from '../../core/database-request';
import type { CheckoutReceipt } from '../services';
import { inOutageDatabase } from '../session/device-database';
import { tellTill } from '../session/message';
import { tellSignInNeeded } from '../session/new-sign-in';
import {
  assertCheckoutScope,
  checkoutScopeToken,
  currentCheckoutScope,
  hasAuthorizedDatabaseScope,
} from '../session/scope';
import { checkout } from '../state';
import { isWaiting, type OutboxRow, outboxId } from './journal';
import { findLostSales } from './lost-sales';
import { callNativeLedger, nativePresent, unsentReceipts } from './native-ledger';
import { renderShiftReceipts } from './receipt-list';
import { isOpen, isPostingDue } from './receipt-rules';
import { changeReceipt, openReceipts } from './receipt-store';
import { reconcileServerReceipts } from './reconciling';
import { isRefusedFor, mayBeSent, uploadReceipt } from './sending';
import { toldPlaces } from './told-places';

/** Somebody asked during a run, whose first requests may have failed while the connection was still coming back. */
let isAskedAgain = false;
let isLineBack = false;

/** What failed because there was no line needn't wait any longer: else newer sales would arrive before it. */
export function syncAfterOutage(): Promise<void> {
  isLineBack = true;
  return syncPendingReceipts();
}

let latestRun: Promise<void> | undefined;

let finished = 0;
/** Whoever shows what became of the sales looks again when there are more. */
export const finishedRuns = (): number => finished;

/**
 * Sends what hasn't been sent, one after the other, the oldest first. Who asks during a run waits for it and for the next:
 * a shift is closed, and its cash counted, once this is done.
 */
export async function syncPendingReceipts(): Promise<void> {
  if (!navigator.onLine) return;
  isAskedAgain = checkout.syncing;
  if (!checkout.syncing) latestRun = sendPendingReceipts();
  await latestRun;
}

async function sendPendingReceipts(): Promise<void> {
  const { scopeGeneration } = checkout;
  checkout.syncing = true;
  try {
    const token = checkoutScopeToken();
    const due = await dueReceipts(Date.now());
    assertCheckoutScope(token);
    await sendInTurn(due, token);
    if (!hasAuthorizedDatabaseScope()) return;
    const unknownPlaces = await reconcileServerReceipts();
    assertCheckoutScope(token);
    if (unknownPlaces) await makeUpForLoss(unknownPlaces);
    await renderShiftReceipts();
  } catch (error) {
    if (!isAbortError(error)) throw error;
  } finally {
    finished += 1;
    // Another account's run may have begun since.
    if (checkout.scopeGeneration === scopeGeneration) checkout.syncing = false;
  }
  if (isAskedAgain) await syncPendingReceipts();
}

/** A copy of the shop's data was put back: what this device has sold since is sent once more. */
async function makeUpForLoss(unknownPlaces: readonly string[]): Promise<void> {
  try {
    const found = await findLostSales(unknownPlaces);
    // Of a device that was never told any nobody knew what it has.
    if (unknownPlaces.length === 0) await reconcileServerReceipts();
    if (found === 0) return;
    isAskedAgain = true;
    tellTill(`店里的数据恢复过，正在补传 ${found} 笔收银`);
    tellSignInNeeded('perhaps');
    await migrateReceiptsToNativeLedger();
  } catch (error) {
    // Whatever was found is sent, and the next half minute looks for the others.
    if (isAbortError(error)) throw error;
  }
}

/** Before anybody has signed in. A device that has nothing to send isn't always a till, and asks the server nothing. */
export async function syncLeftovers(): Promise<void> {
  if ((await unsentReceipts()).some(mayBeSent)) await syncPendingReceipts();
}

/** Once it's connected, a device that has sold hears also whether the shop has lost something since. */
export async function seeToEarlierSales(): Promise<void> {
  const hasSold = hasAuthorizedDatabaseScope() && (await toldPlaces(currentCheckoutScope().resource_id)).length > 0;
  await (hasSold ? syncPendingReceipts() : syncLeftovers());
}

async function sendInTurn(receipts: readonly CheckoutReceipt[], token: string): Promise<void> {
  for (const receipt of receipts) {
    assertCheckoutScope(token);
    try {
      await uploadReceipt(receipt);
    } catch (error) {
      if (isAbortError(error)) throw error;
      // One that is refused for good doesn't hold up the others; a line that is down does.
      if (!isRefusedFor(receipt, error)) return;
    }
  }
}

async function dueReceipts(now: number): Promise<CheckoutReceipt[]> {
  const due = (await unsentReceipts()).filter(
    (receipt) => isOpen(receipt) && mayBeSent(receipt) && (receipt.status === 'pending' || isPostingDue(receipt)),
  );
  const waits = await outboxRows(due);
  const hasLineFailed = ({ upload_refused }: CheckoutReceipt): boolean => isLineBack && !upload_refused;
  const ready = due.filter((receipt, index) => hasLineFailed(receipt) || !isWaiting(waits[index], now));
  isLineBack = false;
  return ready.sort((a, b) => (a.created_at < b.created_at ? -1 : 1));
}

const outboxRows = (receipts: readonly CheckoutReceipt[]): Promise<(OutboxRow | undefined)[]> =>
  inOutageDatabase(['outbox'], 'readonly', (transaction) => {
    const outbox = transaction.objectStore('outbox');
    return Promise.all(
      receipts.map((receipt) => answerOf<OutboxRow | undefined>(outbox.get(outboxId(receipt.client_receipt_id)))),
    );
  });

const mostMigrated = 50;

/** What was sold before the host had a ledger. */
export async function migrateReceiptsToNativeLedger(): Promise<boolean> {
  if (!nativePresent()) return false;
  const token = checkoutScopeToken();
  // Without an answer it won't take anything either.
  await callNativeLedger('ledger.list');
  const receipts = await openReceipts();
  for (let start = 0; start < receipts.length; start += mostMigrated) {
    assertCheckoutScope(token);
    await callNativeLedger('ledger.migrate', { raw: JSON.stringify(receipts.slice(start, start + mostMigrated)) });
  }
  return true;
}

/** Sales that the host keeps come back after the page has lost what it stored. */
export async function importNativeLedgerReceipts(): Promise<number> {
  const token = checkoutScopeToken();
  const listed = (await callNativeLedger('ledger.list'))?.receipts ?? [];
  for (const receipt of listed) {
    assertCheckoutScope(token);
    await changeReceipt(receipt.client_receipt_id, (kept) => kept ?? receipt);
  }
  return listed.length;
}
