/*
 * Keeps the sales that tills send and enters them into the shop's books in a second step.
 * takeReceipt stores a sale in till_receipts and its payments in till_payments; postReceipt needs
 * that row, books it and marks it as posted. Both can be repeated: the first knows a sale by its
 * client id and a hash of its content, the second by its posting status. Their writes run in
 * immediate transactions, and recordOf turns a stored row into the answer.
 */
import { createHash } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import { cashierRequired, type PostingStatus, type ServerReceipt, scalePosting } from '../../contract/checkout';
import type { Cents, Id, Instant } from '../../contract/values';
import { conflict, notFound, notReady } from '../requests/errors';
import { canonicalJson } from '../requests/idempotency';
import { type Fields, fieldsOf } from '../requests/input';
import { placeInBooks } from '../store/chapters';
import { type BookedPayment, bookSale } from '../store/sales/book';
import { refuseIfSoldLater } from './ended-tills';
import { shiftOfSale } from './late-sales';
import { readReceipt } from './receipt-input';
import { timeOfSale } from './sale-time';
import { findShift, registerOfDevice } from './shifts';
import type { Till } from './till';

interface ReceiptRow {
  id: number;
  client_receipt_id: Id;
  /**
   * Of the content as it was first sent. A later upload under the same client id has to match it.
   */
  request_hash: string;
  account_id: Id;
  device_id: Id;
  shift_id: Id | null;
  cashier_entry_id: Id | null;
  receipt_number: string;
  created_at: Instant;
  total_cents: Cents;
  cash_paid_cents: Cents;
  transfer_paid_cents: Cents;
  fiado_cents: Cents;
  item_count: number;
  /**
   * JSON text, as items is. A null goes out as null, not as an empty list.
   */
  payments: string | null;
  items: string;
  posting_status: PostingStatus;
  pos_register: string;
  pos_receipt_number: string;
  posted_at: Instant | null;
  /**
   * Where it is 1, sellerOf sets no earliest time for the sale, and openShift may move the row to
   * a new shift.
   */
  of_lost_shift: 0 | 1;
}

/**
 * Leaves out the columns that are the server's own business, such as the hash and the account, and
 * derives the sums that aren't stored.
 */
function recordOf(row: ReceiptRow, storeId: Id, books_place: string): ServerReceipt {
  const {
    request_hash: _hash,
    account_id: _account,
    cashier_entry_id: _entry,
    of_lost_shift: _isLate,
    ...receipt
  } = row;
  // With 150000 paid for a total of 100000, change is 50000. Received leaves out credit: a total
  // of 100000 with 30000 fiado gives 70000.
  const paid = row.cash_paid_cents + row.transfer_paid_cents;
  return {
    ...receipt,
    id: String(row.id),
    store_id: storeId,
    change_cents: paid - row.total_cents,
    received_cents: row.total_cents - row.fiado_cents,
    paid_cents: paid,
    payments: row.payments === null ? null : JSON.parse(row.payments),
    items: JSON.parse(row.items),
    // The till that asked keeps why it was refused.
    posting_error: '',
    books_place,
  };
}

const findReceipt = (db: Database, clientReceiptId: Id): ReceiptRow | undefined =>
  db.prepare<[Id], ReceiptRow>('SELECT * FROM till_receipts WHERE client_receipt_id = ?').get(clientReceiptId);

/**
 * One error for a receipt that doesn't exist and for one of another account, so the answer doesn't
 * tell which it was.
 */
const noSuchReceipt = () => notFound('没有找到这张收银单据，请先上传。');

function requireReceipt(db: Database, clientReceiptId: Id): ReceiptRow {
  const receipt = findReceipt(db, clientReceiptId);
  if (!receipt) throw noSuchReceipt();
  return receipt;
}

/** Each till asks every half minute, and knows the older ones. */
const mostOfShift = 200;

/** The newest first. */
export function receiptsOfShift(db: Database, { id, storeId }: { id: Id; storeId: Id }): ServerReceipt[] {
  const place = placeInBooks(db);
  return db
    .prepare<[Id, number], ReceiptRow>('SELECT * FROM till_receipts WHERE shift_id = ? ORDER BY id DESC LIMIT ?')
    .all(id, mostOfShift)
    .map((row) => recordOf(row, storeId, place));
}

/**
 * Keeps a sale, once however often it is sent. Whether its shift is closed by now, or its cashier has gone, makes no
 * difference: the customer has paid.
 */
export function takeReceipt(till: Till, body: unknown, idempotencyKey: string | undefined): ServerReceipt {
  const fields = fieldsOf(body);
  // A renewed authorization doesn't make it another sale.
  const { offline_authorization_lease: _lease, ...content } = fields.values;
  // Any other field that changes gives another hash, and with it a refusal further down.
  const hash = createHash('sha256').update(canonicalJson(content)).digest('hex');
  const id = fields.text('client_receipt_id', { max: 100 });
  // The header may be missing, but if it is there it has to name the same receipt as the body.
  if (idempotencyKey !== undefined && idempotencyKey !== id)
    throw conflict('收银单据的编号前后不一致，没有上传。', 'REQUEST_CHANGED');
  // Looking up and storing belong in one transaction, else two uploads of the same sale could both
  // find nothing and both insert.
  const take = till.db.transaction((): ServerReceipt => {
    // A known sale skips the checks in keep, so sending it again succeeds even if those checks
    // would by now refuse it.
    const known = findReceipt(till.db, id) ?? keep(till, fields, hash);
    if (known.request_hash !== hash) throw conflict('同一张收银单据的内容有变化，没有重复上传。', 'REQUEST_CHANGED');
    return recordOf(known, till.storeId, placeInBooks(till.db));
  });
  // Immediate takes the write lock before the lookup, so no other connection can write between the
  // two.
  return take.immediate();
}

/**
 * Runs inside takeReceipt's transaction: if a payment can't be stored, the receipt goes too.
 */
function keep(till: Till, fields: Fields, hash: string): ReceiptRow {
  const storeId = fields.optionalText('store_id', { max: 100 });
  // A sale that names no store is accepted as one of this store.
  if (storeId !== undefined && storeId !== till.storeId)
    throw conflict('这张收银单据属于其他门店，没有上传。', 'OTHER_STORE');
  const sent = readReceipt(fields);
  refuseIfSoldLater(till, sent.created_at);
  // The takings become rows of their own, which shiftTotals and takingsOf read; payments and items
  // are stored as JSON for the answer.
  const { takings, payments, items, ...receipt } = sent;
  const { db } = till;
  const { lastInsertRowid } = db
    .prepare(
      `INSERT INTO till_receipts (client_receipt_id, request_hash, account_id, device_id, shift_id, cashier_entry_id,
         receipt_number, created_at, total_cents, cash_paid_cents, transfer_paid_cents, fiado_cents, item_count, payments, items,
         of_lost_shift)
       VALUES (@client_receipt_id, @request_hash, @account_id, @device_id, @shift_id, @cashier_entry_id,
         @receipt_number, @created_at, @total_cents, @cash_paid_cents, @transfer_paid_cents, @fiado_cents, @item_count,
         @payments, @items, @of_lost_shift)`,
    )
    .run({
      ...receipt,
      ...shiftOfSale(till, sent),
      request_hash: hash,
      account_id: till.accountId,
      device_id: till.deviceId,
      payments: payments && JSON.stringify(payments),
      items: JSON.stringify(items),
    });
  const addTaking = db.prepare(
    `INSERT INTO till_payments (receipt_id, method, amount_minor, equivalent_cents)
     VALUES (?, @method, @amount_minor, @equivalent_cents)`,
  );
  // The row id fills the question mark, the taking's fields fill the named parameters.
  for (const taking of takings) addTaking.run(lastInsertRowid, taking);
  // Read back, so that the answer has the columns that the insert left to the table, such as
  // posting_status.
  return requireReceipt(db, receipt.client_receipt_id);
}

/**
 * Enters a sale into the shop's books, once. While the store's computer is away the wish is kept, and the till asks again.
 */
export function postReceipt(till: Till, clientReceiptId: Id, contract: string | undefined, now: number): ServerReceipt {
  const { db, storeId } = till;
  const row = requireReceipt(db, clientReceiptId);
  // Managers may post the sales of other accounts.
  if (row.account_id !== till.accountId && !till.isManager) throw noSuchReceipt();
  const receipt = recordOf(row, storeId, placeInBooks(db));
  // Comes before the checks for the scale contract and the connection, so a sale that is already
  // booked gets its answer even while the store's computer is away.
  if (receipt.posting_status === 'posted') return receipt;
  // Without the current contract just the sales with a scale barcode are held back; others pass.
  if (contract !== scalePosting.contract && receipt.items.some(({ scale_barcode }) => scale_barcode))
    throw conflict('旧秤签交易请在单据详情中确认后重试入账', 'SCALE_CONTRACT_REQUIRED');
  if (!till.isConnected) {
    // Written outside a transaction, for the error thrown next would roll it back.
    db.prepare(`UPDATE till_receipts SET posting_status = 'pending' WHERE id = ?`).run(row.id);
    throw notReady(
      till.replaced ? `单据已保存，还不能入账：${till.replaced}` : '门店电脑暂时没有响应，单据已保存，稍后自动入账。',
    );
  }
  // The booking and the mark stand or fall together. If the mark were lost after the booking, the
  // next attempt would book the sale again.
  const post = db.transaction(() => {
    const { register, cashierId, since } = sellerOf(db, row);
    const number = bookSale(db, {
      register,
      cashierId,
      soldAt: timeOfSale(Date.parse(row.created_at), since, now),
      bookedAt: now,
      lines: receipt.items.map((item) => ({
        barcode: item.barcode,
        name: item.name,
        quantity: item.quantity,
        priceCents: item.unit_price_cents,
        amountCents: item.line_total_cents,
        scaleBarcode: item.scale_barcode,
        promotion: item.promotion_rule_id
          ? { id: item.promotion_rule_id, description: item.promotion_info }
          : undefined,
      })),
      payments: takingsOf(db, row.id),
    });
    db.prepare(
      `UPDATE till_receipts SET posting_status = 'posted', pos_register = ?, pos_receipt_number = ?, posted_at = ?
       WHERE id = ?`,
    ).run(register, number, new Date(now).toISOString(), row.id);
  });
  post.immediate();
  // The row read at the start still has the old status, so it is fetched once more.
  return recordOf(requireReceipt(db, clientReceiptId), storeId, placeInBooks(db));
}

/** Who signed in for this sale; else whose shift it was; else who signed in last at this till. */
function sellerOf(db: Database, receipt: ReceiptRow): { register: string; cashierId: number; since: number } {
  // The lowest choice wins. Within the third, the negated start puts the newest entry first:
  // starts of 100 and 200 become -100 and -200, and -200 sorts ahead. A null id matches no row,
  // and the join drops cashiers who no longer exist.
  const cashierId = db
    .prepare<ReceiptRow, number>(
      `SELECT c.id FROM cashiers c JOIN (
         SELECT cashier_id, 1 AS choice, 0 AS at FROM till_entries WHERE id = @cashier_entry_id AND account_id = @account_id
         UNION ALL SELECT cashier_id, 2, 0 FROM till_shifts WHERE id = @shift_id
         UNION ALL SELECT cashier_id, 3, -started_at FROM till_entries WHERE device_id = @device_id
       ) seller ON seller.cashier_id = c.id ORDER BY choice, at LIMIT 1`,
    )
    .pluck()
    .get(receipt);
  if (cashierId === undefined) throw conflict('这张单据没有收银员，请先登录收银员，再重试入账。', cashierRequired);
  const shift = receipt.shift_id === null ? undefined : findShift(db, receipt.shift_id);
  // Without a shift the register is the one this device had last. A since of 0 takes away
  // timeOfSale's lower bound, so the sale keeps its own time unless that lies in the future.
  return {
    register: shift?.register_code ?? registerOfDevice(db, receipt.device_id),
    cashierId,
    since: receipt.of_lost_shift ? 0 : (shift?.opened_at ?? 0),
  };
}

/**
 * Dollars are booked in their own cents beside their worth: 1000 dollar cents at 1200 give
 * amountCents 1000 and pesosCents 1200000. For other methods both are the same.
 */
const takingsOf = (db: Database, receiptId: number): BookedPayment[] =>
  db
    .prepare<[number], BookedPayment>(
      `SELECT method, iif(method = 'dollars', amount_minor, equivalent_cents) AS amountCents,
         equivalent_cents AS pesosCents
       FROM till_payments WHERE receipt_id = ?`,
    )
    .all(receiptId);
