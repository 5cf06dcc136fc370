/*
 * Checks the rules that decide what becomes of a sale after it was made: whether it is open and
 * how it is labelled, what a server answer may change, how long a failed sending waits, and which
 * rows it gives for items and stock. The tests build their sales with `item` and `receipt`, which
 * give a plain unsent sale that each case changes in the fields it is about. They work on plain
 * objects with a fixed time, so no database or server is needed.
 */
import { expect, test } from 'vitest';
import type { CheckoutReceiptLine } from '../../../contract/checkout';
import type { CheckoutReceipt } from '../services';
import { afterFailure, isWaiting, outboxRow, saleItemRows, stockRows } from './journal';
import { canAutoPostReceipt, isOpen, receiptStatusLabel, withServerRecord } from './receipt-rules';

const soldAt = '2026-05-07T15:00:00.000Z';
/**
 * The amounts fit together, 2 × 1234.50 = 2469.00; whoever changes one of them in a test has to
 * mind the others.
 */
const item = (change: Partial<CheckoutReceiptLine> = {}): CheckoutReceiptLine => ({
  barcode: '7790001',
  name: 'YERBA',
  specification: '1',
  unit: 'kg',
  unit_price: '1234.50',
  quantity: 2,
  line_total: '2469.00',
  discount_amount: '0.00',
  promotion_info: '',
  promotion_rule_id: '',
  scale_barcode: '',
  source: 'backup',
  ...change,
});
/**
 * The cast lets a sale leave out fields that a real one has. `change` is spread last, so a payload
 * given there replaces the one made from `items`.
 */
const receipt = (change: Partial<CheckoutReceipt> = {}, items = [item()]): CheckoutReceipt =>
  ({
    client_receipt_id: 'sale-1',
    created_at: soldAt,
    status: 'pending',
    auto_post: true,
    payload: { items },
    ...change,
  }) as CheckoutReceipt;

const weighed = [item({ scale_barcode: '2000001012345' })];

// Each row holds a name, whether the sale is open, its label and the sale. A refused sale stays
// open because it is still pending, until `settled_at` closes it. One that was uploaded with
// `auto_post` false is closed although the books don't have it: nothing is left that would be done
// by itself.
test.each<[string, boolean, string, CheckoutReceipt]>([
  ['just sold', true, '待入账', receipt()],
  [
    'sent, and the shop’s computer was away',
    true,
    '待入账',
    receipt({ status: 'uploaded', posting_status: 'pending' }),
  ],
  ['refused', true, '店里没有接受 · 待处理', receipt({ upload_refused: true })],
  ['refused and entered by hand', false, '已人工处理', receipt({ upload_refused: true, settled_at: soldAt })],
  [
    'sent by a release that entered nothing',
    false,
    '已保存 · 未入账',
    receipt({ status: 'uploaded', auto_post: false }),
  ],
  ['entered', false, '已入账 · 98 号台', receipt({ status: 'uploaded', posting_status: 'posted', pos_register: '98' })],
])('a sale that is %s is open: %s', (_, open, label, sale) => {
  expect([isOpen(sale), receiptStatusLabel(sale)]).toEqual([open, label]);
});

// The first sale has a scale barcode and no contract, the second has both, and the third was not
// weighed and so needs none. The contract is written out here, so this test fails when
// `scalePosting.contract` changes.
test('what a scale has weighed is entered by itself only under the present contract', () => {
  const scale_posting_contract = 'unit-v1';
  const sales = [receipt({}, weighed), receipt({ scale_posting_contract }, weighed), receipt()];
  expect(sales.map(canAutoPostReceipt)).toEqual([false, true, true]);
});

// The second answer says pending and has an empty number, as one does that was overtaken on its
// way; neither may replace what the first has brought.
test('a late answer never takes a sale out of the books again', () => {
  const entered = withServerRecord(receipt(), { id: '7', posting_status: 'posted', pos_receipt_number: '42' }, soldAt);
  const later = withServerRecord(entered, { id: '7', posting_status: 'pending', pos_receipt_number: '' }, soldAt);
  expect(later).toMatchObject({ status: 'uploaded', posting_status: 'posted', pos_receipt_number: '42' });
});

// The first sale is still pending, so its error belongs to the sending and is cleared once an
// answer arrives. `sent` is uploaded already, so its error is about the entering: it outlasts a
// pending answer and goes with a posted one.
test('why a sale could not be entered stays until it is; why it could not be sent goes with the sending', () => {
  const sent = withServerRecord(receipt({ upload_refused: true, posting_error: '金额不对' }), {}, soldAt);
  expect(sent).toMatchObject({ posting_error: '', posting_status: 'not_posted' });
  expect(sent).not.toHaveProperty('upload_refused');
  const waiting = withServerRecord({ ...sent, posting_error: '没有收银员' }, { posting_status: 'pending' }, soldAt);
  expect(waiting.posting_error).toBe('没有收银员');
  expect(withServerRecord(waiting, { posting_status: 'posted' }, soldAt).posting_error).toBe('');
});

// Each failure builds on the row that the last one returned. The wait doubles from 2 seconds up to
// the eighth failure, 2^8 = 256, and then stays there. Of the 400 characters of the message 300
// are kept.
test('failed sendings wait longer and longer, up to 256 seconds', () => {
  const now = Date.parse(soldAt);
  let row = outboxRow(receipt());
  const waits = Array.from({ length: 10 }, () => {
    row = afterFailure(row, 'x'.repeat(400), now);
    return (Date.parse(row.next_attempt_at) - now) / 1000;
  });
  expect(waits).toEqual([2, 4, 8, 16, 32, 64, 128, 256, 256, 256]);
  expect([row.attempt_count, row.last_error_message.length]).toEqual([10, 300]);
  // The wait ends exactly at its instant: one millisecond before it the row still waits, at
  // 256,000 it is due.
  expect([isWaiting(row, now + 255_999), isWaiting(row, now + 256_000)]).toEqual([true, false]);
  // The clock was two hours fast, and somebody has set it right.
  expect(isWaiting(row, now - 7_200_000)).toBe(false);
});

// The second line has no barcode, quantity 0 and no total. It is named by its position, counts as
// one piece, 1000 thousandths, and takes its total from the unit price, 1234.50 or 123,450 cents.
test('a sale’s lines take their pieces out of the stock', () => {
  const sale = receipt({}, [item(), item({ barcode: '', quantity: 0, line_total: '' })]);
  expect(saleItemRows(sale)).toMatchObject([
    { line_id: 'sale-1:1', product_id: '7790001', quantity_milli: 2000, line_total_cents: 246_900 },
    { line_id: 'sale-1:2', product_id: 'manual:2', barcode: '', quantity_milli: 1000, line_total_cents: 123_450 },
  ]);
  // The stock rows have the same quantities with the sign turned, including the piece assumed for
  // the line without a quantity.
  expect(stockRows(sale).map((row) => row.quantity_delta_milli)).toEqual([-2000, -1000]);
});
