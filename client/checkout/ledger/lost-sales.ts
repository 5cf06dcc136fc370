import { checkoutPaths, type KnownSales, mostAskedSales, scalePosting } from '../../../contract/checkout';
import type { Id } from '../../../contract/values';
import { answerOf } from '../../core/database-request';
import type { CheckoutReceipt } from '../services';
import { inOutageDatabase, readStoredRecord } from '../session/device-database';
import { checkoutApi } from '../session/request';
import { currentCheckoutScope } from '../session/scope';
import { isPosted } from './receipt-rules';
import { changeReceipt } from './receipt-store';
import { isOfThisTill } from './sending';
import { replacePlaces } from './told-places';

/** Sales that the shop had, and has lost with everything since the copy that was put back. */

const ask = (client_receipt_ids: readonly Id[]): Promise<KnownSales> =>
  checkoutApi<KnownSales>(checkoutPaths.knownSales, { method: 'POST', json: { client_receipt_ids } });

/** All that this device remembers, whoever sold it. */
const allSales = (): Promise<Id[]> =>
  inOutageDatabase(['receipts'], 'readonly', async (transaction) =>
    (await answerOf(transaction.objectStore('receipts').getAllKeys())).map(String),
  );

/**
 * They are to be sent again; answers how many of this till's there are. `told` are the places in the books that weren't known
 * any more: they are kept until this is done, so whoever is interrupted begins anew.
 */
export async function findLostSales(told: readonly string[]): Promise<number> {
  const { resource_id } = currentCheckoutScope();
  const ids = await allSales();
  // What is sold meanwhile is told its own place.
  let place: string | undefined;
  const lost: CheckoutReceipt[] = [];
  for (let start = 0; start === 0 || start < ids.length; start += mostAskedSales) {
    const answer = await ask(ids.slice(start, start + mostAskedSales));
    place ??= answer.books_place;
    lost.push(...(await takeBack(answer, resource_id)));
  }
  await replacePlaces(resource_id, told, place ?? '');
  return lost.filter(isOfThisTill).length;
}

async function takeBack(missing: KnownSales, resource: Id): Promise<CheckoutReceipt[]> {
  const ids = [...missing.unknown, ...missing.not_posted];
  const kept = await Promise.all(ids.map((id) => readStoredRecord<CheckoutReceipt>('receipts', id)));
  const sent = kept
    .filter((receipt) => receipt !== undefined)
    .filter((receipt) => receipt.resource_id === resource && isLost(receipt, missing));
  if (sent.length === 0) return [];
  // What was on its way when the shop was asked is there by now.
  const answer = await ask(sent.map((receipt) => receipt.client_receipt_id));
  const lost = sent.filter((receipt) => isLost(receipt, answer));
  const statusOf = (id: Id) => (answer.unknown.includes(id) ? 'pending' : 'uploaded');
  await Promise.all(
    lost.map(({ client_receipt_id: id }) =>
      changeReceipt(id, (receipt) => receipt && asBeforeSending(receipt, statusOf(id))),
    ),
  );
  return lost;
}

/** What somebody has entered by hand he enters again. */
function isLost(receipt: CheckoutReceipt, { unknown, not_posted }: KnownSales): boolean {
  const { client_receipt_id: id, status, settled_at } = receipt;
  if (status !== 'uploaded' || settled_at) return false;
  return unknown.includes(id) || (isPosted(receipt) && not_posted.includes(id));
}

function asBeforeSending(receipt: CheckoutReceipt, status: CheckoutReceipt['status']): CheckoutReceipt {
  const { posting_status, pos_register, pos_receipt_number, posted_at, posting_error, ...kept } = receipt;
  if (posting_status !== 'posted') return { ...kept, status };
  // Nobody need look at it again before it's entered.
  return { ...kept, status, auto_post: true, scale_posting_contract: scalePosting.contract };
}
