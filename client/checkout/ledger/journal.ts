/*
 * Turns one receipt into the rows that are stored beside it: the sale, its lines, the stock
 * movements and the outbox entry that steers sending. The first four are pure derivations whose
 * ids come from the receipt's own number, so the same receipt gives the same ids again. The outbox
 * row then changes with each failed attempt, and its next time tells whether the sale has to wait.
 */
import type { CheckoutReceiptLine } from '../../../contract/checkout';
import type { Id, Instant } from '../../../contract/values';
import type { CheckoutReceipt } from '../services';
import { toCents } from '../session/typed-money';

/** What one sale writes down on this device beside its receipt, for whoever adds up or sends sales. */

export interface OutboxRow {
  outbox_id: string;
  aggregate_type: 'SALE';
  aggregate_id: Id;
  operation: 'CREATE';
  idempotency_key: Id;
  payload_json: string;
  status: 'PENDING' | 'FAILED' | 'ACKED';
  attempt_count: number;
  /** Not before then. */
  next_attempt_at: Instant;
  last_error_code: string;
  last_error_message: string;
  created_at: Instant;
  updated_at: Instant;
  ack_json?: string;
  acked_at?: Instant;
}

export const outboxId = (sale: Id): string => `outbox:sale:${sale}`;

/** Its time, in all rows. */
export const soldAt = ({ created_at, payload }: CheckoutReceipt): Instant =>
  created_at || payload.created_at || new Date().toISOString();

export function saleRow(receipt: CheckoutReceipt, source_platform: string) {
  const { client_receipt_id, store_id, account_key, payload, total_cents = 0 } = receipt;
  // Cash and transfer only, so 600 and 400 cents make 1000; credit stays apart in fiado_cents. It
  // also stands in for received_cents where that is missing.
  const paid_cents = (receipt.cash_paid_cents ?? 0) + (receipt.transfer_paid_cents ?? 0);
  const occurred_at = soldAt(receipt);
  return {
    transaction_id: client_receipt_id,
    store_id: store_id ?? '',
    shift_id: payload.shift_id ?? null,
    cashier_account_key: account_key ?? '',
    source_platform,
    occurred_at,
    total_cents,
    paid_cents,
    received_cents: receipt.received_cents ?? paid_cents,
    fiado_cents: receipt.fiado_cents ?? 0,
    status: 'COMMITTED',
    sync_status: 'PENDING',
    payload_json: JSON.stringify(payload),
    updated_at: occurred_at,
  };
}

/**
 * Goods without a barcode are told apart by their line, so two typed-in items in one sale don't
 * merge.
 */
const productIdOf = (item: CheckoutReceiptLine, line: number): string => item.barcode || `manual:${line}`;
const piecesOf = ({ quantity }: CheckoutReceiptLine): number => Math.max(1, Number(quantity) || 1);

export const saleItemRows = ({ client_receipt_id, payload }: CheckoutReceipt) =>
  payload.items.map((item, index) => {
    // Counted from 1 in the order of the items. Line and stock ids are built from it, so the items
    // must keep their order.
    const line_no = index + 1;
    // A given line total wins over this price times the quantity. Without one, 333 cents for 2.5
    // pieces come to 832.5 and are rounded to 833.
    const unit_price_cents = toCents(item.unit_price);
    return {
      line_id: `${client_receipt_id}:${line_no}`,
      transaction_id: client_receipt_id,
      line_no,
      product_id: productIdOf(item, line_no),
      barcode: item.barcode ?? '',
      name_snapshot: item.name ?? '',
      quantity_milli: Math.round(piecesOf(item) * 1000),
      unit_price_cents,
      line_total_cents: item.line_total ? toCents(item.line_total) : Math.round(unit_price_cents * piecesOf(item)),
      promotion_rule_id: item.promotion_rule_id ?? '',
    };
  });

/**
 * Built from the sale's lines so that both agree on product and number. Goods leave the shop,
 * hence the minus: three pieces are -3000.
 */
export const stockRows = (receipt: CheckoutReceipt) =>
  saleItemRows(receipt).map(({ line_no, product_id, quantity_milli }) => ({
    event_id: `stock:${receipt.client_receipt_id}:${line_no}`,
    transaction_id: receipt.client_receipt_id,
    store_id: receipt.store_id ?? '',
    product_id,
    event_type: 'SALE',
    quantity_delta_milli: -quantity_milli,
    occurred_at: soldAt(receipt),
    sync_status: 'PENDING',
  }));

export function outboxRow(receipt: CheckoutReceipt): OutboxRow {
  // Read once, because it may fall back to the clock, and all the times in the row have to be
  // equal.
  const at = soldAt(receipt);
  return {
    outbox_id: outboxId(receipt.client_receipt_id),
    aggregate_type: 'SALE',
    aggregate_id: receipt.client_receipt_id,
    operation: 'CREATE',
    idempotency_key: receipt.client_receipt_id,
    payload_json: JSON.stringify(receipt.payload),
    status: 'PENDING',
    attempt_count: 0,
    next_attempt_at: at,
    last_error_code: '',
    last_error_message: '',
    created_at: at,
    updated_at: at,
  };
}

const longestMessage = 300;
const longestWaitMs = 2 ** 8 * 1000;

/** After 2, 4, 8 … seconds, and from the eighth time on every 256. */
export function afterFailure(row: OutboxRow, message: string, now: number): OutboxRow {
  const attempt_count = (row.attempt_count ?? 0) + 1;
  // The first failure gives 2000 ms, the eighth 256000; a tenth would give 1024000 and is cut to
  // 256000.
  const waitMs = Math.min(2 ** attempt_count * 1000, longestWaitMs);
  return {
    ...row,
    status: 'FAILED',
    attempt_count,
    next_attempt_at: new Date(now + waitMs).toISOString(),
    last_error_code: 'NETWORK_OR_SERVER',
    last_error_message: (message || '上传没有完成').slice(0, longestMessage),
    updated_at: new Date(now).toISOString(),
  };
}

/** A clock that was set back since makes nobody wait until it is that late again. */
export function isWaiting(row: OutboxRow | undefined, now: number): boolean {
  // A sale without a row, or one that has not failed yet, may go at once.
  if (row?.status !== 'FAILED') return false;
  const left = Date.parse(row.next_attempt_at) - now;
  // No wait is ever set longer than the limit, so an hour left can only come from a changed clock
  // and is ignored. An unreadable time gives NaN, fails both comparisons and holds nothing back
  // either.
  return left > 0 && left <= longestWaitMs;
}
