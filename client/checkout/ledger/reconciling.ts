/*
 * Asks the server for the sales of the open shift and merges into this device's store those that
 * are new or changed. The request carries the places in the books that this till was told, so the
 * same call shows whether the server still knows them. Each record passes the shift check, then
 * the comparison with what is kept, and reaches the store through markReceiptSynced. A caller gets
 * a list only when the server reports restored books; every other outcome is null.
 */
import {
  booksPlaces,
  booksRestored,
  type CheckoutReceiptLine,
  checkoutPaths,
  type ServerReceipt,
} from '../../../contract/checkout';
import type { CurrencyTest } from '../../core/current';
import { errorCode } from '../../core/requests/error';
import type { CheckoutReceipt } from '../services';
import { checkoutStoreId, shiftMatchesScope } from '../session/belonging';
import { readStoredRecord } from '../session/device-database';
import { checkoutApi } from '../session/request';
import { currentCheckoutScope, holdTill } from '../session/scope';
import { checkout } from '../state';
import { sellerName } from './held-sales';
import { decimal, isPosted } from './receipt-rules';
import { isOfThisTill, markReceiptSynced } from './sending';
import { settlePlaces, toldPlaces } from './told-places';

/**
 * What the server knows of this till's open shift, also when this device has lost it. Never fails: it comes again. Where the
 * server has lost sales that it had, these are the places in its books that this device was told and it doesn't know.
 */
export async function reconcileServerReceipts(isWanted: CurrencyTest = () => true): Promise<string[] | null> {
  const isSameTill = holdTill();
  const { resource_id } = currentCheckoutScope();
  // Stands outside the try so that the catch can still hand it back. An empty list differs from
  // null for the caller: sendPendingReceipts goes on to makeUpForLoss with it.
  let told: string[] = [];
  const isCurrent = (): boolean => isSameTill() && isWanted();
  try {
    told = await toldPlaces(resource_id);
    const path = `${checkoutPaths.receipts}?${booksPlaces}=${told.join()}`;
    const records = await checkoutApi<ServerReceipt[] | null>(path);
    // Reached only when the server has answered without refusing; a refusal jumps to the catch
    // with the told places still in hand.
    await settlePlaces(resource_id, told);
    for (const record of records ?? []) {
      // Asked again before each record, because takeOver awaits and the till may change meanwhile.
      // Records already taken over stay.
      if (!isCurrent()) return null;
      if (isOfThisShift(record)) await takeOver(record);
    }
  } catch (error) {
    // Of all else the next half minute asks again.
    if (errorCode(error) === booksRestored && isCurrent()) return told;
  }
  return null;
}

/**
 * While no store is known here, the store isn't compared; device and shift still have to match.
 */
function isOfThisShift({ store_id, device_id, shift_id }: ServerReceipt): boolean {
  const shift = checkout.cashierEntry?.shift;
  const store = checkoutStoreId();
  return (
    (!store || store === store_id) &&
    shiftMatchesScope(shift) &&
    device_id === currentCheckoutScope().device_id &&
    shift_id === shift?.id
  );
}

async function takeOver(record: ServerReceipt): Promise<void> {
  const kept = await readStoredRecord<CheckoutReceipt>('receipts', record.client_receipt_id);
  // A kept sale that is posted is left alone. A pending one is taken even if its posting status is
  // the same, since the record shows that the server has it. An uploaded 'not_posted' sale is
  // skipped until the record says something else, such as 'posted'.
  if (kept && !bringsNews(kept, record)) return;
  await markReceiptSynced(kept && isOfThisTill(kept) ? kept : receiptOf(record), record);
}

/** Every half minute the whole shift comes, and of most sales nothing has changed. */
const bringsNews = (kept: CheckoutReceipt, record: ServerReceipt): boolean =>
  !isPosted(kept) && (kept.status === 'pending' || kept.posting_status !== record.posting_status);

/**
 * Rebuilds a sale that this device lacks. Account, rights and seller come from whoever is at the
 * till now, the amounts from the record.
 */
function receiptOf(record: ServerReceipt): CheckoutReceipt {
  const { account_key, resource_id, device_id, permission_version, lease_id } = currentCheckoutScope();
  const { client_receipt_id, store_id, created_at, shift_id, receipt_number, payments } = record;
  // As 'uploaded' it isn't sent again by uploadReceipt, and auto_post is set only while the server
  // calls the posting pending.
  return {
    client_receipt_id,
    store_id,
    created_at,
    account_key,
    seller_name: sellerName(),
    resource_id,
    device_id,
    permission_version,
    lease_id,
    item_count: record.item_count,
    total_cents: record.total_cents,
    cash_paid_cents: record.cash_paid_cents,
    transfer_paid_cents: record.transfer_paid_cents,
    change_cents: record.change_cents,
    fiado_cents: record.fiado_cents,
    received_cents: record.received_cents,
    status: 'uploaded',
    auto_post: record.posting_status === 'pending',
    payload: {
      client_receipt_id,
      store_id,
      shift_id,
      cashier_entry_id: null,
      offline_authorization_lease: null,
      receipt_number,
      created_at,
      paid_amount: decimal(record.paid_cents),
      cash_paid_amount: decimal(record.cash_paid_cents),
      transfer_paid_amount: decimal(record.transfer_paid_cents),
      ...(payments && { payments }),
      items: record.items.map(lineOf),
    },
  };
}

const lineOf = (item: ServerReceipt['items'][number]): CheckoutReceiptLine => ({
  barcode: item.barcode,
  name: item.name,
  specification: item.specification,
  unit: item.unit,
  unit_price: decimal(item.unit_price_cents),
  quantity: item.quantity,
  line_total: decimal(item.line_total_cents),
  discount_amount: decimal(item.discount_cents ?? 0),
  promotion_info: item.promotion_info ?? '',
  promotion_rule_id: item.promotion_rule_id ?? '',
  scale_barcode: item.scale_barcode ?? '',
  source: item.source,
});
