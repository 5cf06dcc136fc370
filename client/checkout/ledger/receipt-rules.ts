import { type PostingStatus, type ServerReceipt, scalePosting } from '../../../contract/checkout';
import type { Cents, Decimal, Instant } from '../../../contract/values';
import type { CheckoutReceipt } from '../services';

/** What a sale still needs, and what the server's answers change about it. */

export const isPosted = ({ posting_status }: { posting_status?: PostingStatus }): boolean =>
  posting_status === 'posted';

/** The shop's books have it. */
export const isDone = (receipt: CheckoutReceipt): boolean => isPosted(receipt) || Boolean(receipt.settled_at);

/** It has to be sent, or to be entered. */
export const isOpen = (receipt: CheckoutReceipt): boolean =>
  !isDone(receipt) && (receipt.status === 'pending' || receipt.auto_post === true);

/** Older releases entered what a scale has weighed in another way: somebody has to look at it first. */
export const canAutoPostReceipt = ({ payload, scale_posting_contract }: CheckoutReceipt): boolean =>
  scale_posting_contract === scalePosting.contract || !payload?.items?.some(({ scale_barcode }) => scale_barcode);

export const isPostingDue = (receipt: CheckoutReceipt): boolean =>
  receipt.auto_post === true && !isPosted(receipt) && canAutoPostReceipt(receipt);

/** What was entered stays so: a late answer may tell of the time before. */
export function withServerRecord(
  receipt: CheckoutReceipt,
  record: Partial<ServerReceipt>,
  synced_at: Instant,
): CheckoutReceipt {
  const { upload_refused: _refused, seller_shut_out: _shutOut, posting_error: lastError, ...kept } = receipt;
  const sent = { ...kept, status: 'uploaded', synced_at, server_id: record.id ?? receipt.server_id ?? '' } as const;
  if (isPosted(receipt) && !isPosted(record)) return { ...sent, posting_error: '' };
  // The server doesn't remember why it refused to enter a sale.
  const reason = isPosted(record) || receipt.status === 'pending' ? '' : lastError;
  return {
    ...sent,
    posting_status: record.posting_status || receipt.posting_status || 'not_posted',
    pos_register: record.pos_register || receipt.pos_register || '',
    pos_receipt_number: record.pos_receipt_number || receipt.pos_receipt_number || '',
    posted_at: record.posted_at || receipt.posted_at || '',
    posting_error: record.posting_error || reason || '',
  };
}

/** As the server wants amounts: "12.50". */
export const decimal = (cents: Cents): Decimal => (cents / 100).toFixed(2);

const isAmount = (value: unknown): value is number => Number.isFinite(value) && Number(value) >= 0;

export const receiptItemCount = ({ item_count, payload }: CheckoutReceipt): number =>
  isAmount(item_count) ? item_count : payload.items.reduce((sum, { quantity }) => sum + Number(quantity), 0);

export const receiptTotalCents = ({ total_cents, payload }: CheckoutReceipt): Cents =>
  isAmount(total_cents) ? total_cents : Math.round(Number(payload.paid_amount) * 100);

export function receiptStatusLabel(receipt: CheckoutReceipt): string {
  if (isPosted(receipt)) return `已入账 · ${receipt.pos_register} 号台`;
  if (receipt.settled_at) return '已人工处理';
  if (receipt.upload_refused) return '店里没有接受 · 待处理';
  return receipt.auto_post || receipt.posting_status === 'pending' ? '待入账' : '已保存 · 未入账';
}
