/*
 * Checks the step from a stored sale to the model for the paper: how payments are merged and
 * named, which sales are refused, how quantities and prices are read and how a line's title is put
 * together. `sale` makes a receipt that adds up, and the tests change the fields they are about.
 */
import { describe, expect, test } from 'vitest';
import type { CheckoutReceiptLine } from '../../../contract/checkout';
import type { CheckoutReceipt, PaymentEntry } from '../services';
import { receiptLineTitle } from './line-title';
import { build } from './print-model';

/**
 * 2 × 40.00 less 10.00 gives 70.00; with the 10 of the second usual line the sale comes to 8000
 * cents.
 */
const line: CheckoutReceiptLine = {
  barcode: '7790001234018',
  name: 'ACEITE',
  specification: '1.500',
  unit: 'L',
  unit_price: '40.00',
  quantity: 2,
  line_total: '70.00',
  discount_amount: '10.00',
  promotion_info: '',
  promotion_rule_id: '',
  scale_barcode: '',
  source: 'backup',
};

/**
 * The peso value follows the amount unless it is given. Dollars need their own: `pay('dollars',
 * 200, 3000)` is 2 dollars worth 30 pesos.
 */
const pay = (method: PaymentEntry['method'], amount_minor: number, equivalent_cents = amount_minor): PaymentEntry => ({
  method,
  amount_minor,
  currency: method === 'dollars' ? 'USD' : 'ARS',
  equivalent_cents,
});

/** 80,00 pesos in two lines, paid with a hundred. */
function sale(changes: Partial<CheckoutReceipt> = {}, items: Partial<CheckoutReceiptLine>[] = []): CheckoutReceipt {
  const created_at = '2026-05-07T15:00:00.000Z';
  // An empty list means the two usual lines, so a sale without any line has to be made by
  // replacing the payload.
  const lines = items.length ? items : [{}, { unit_price: '10', quantity: 1, line_total: '10', discount_amount: '0' }];
  return {
    client_receipt_id: 'sale-1',
    account_key: 'ana',
    store_id: 'store-1',
    resource_id: 'shop-1',
    device_id: 'device-1',
    permission_version: '1',
    lease_id: 'lease-1',
    created_at,
    item_count: 3,
    total_cents: 8000,
    cash_paid_cents: 10_000,
    transfer_paid_cents: 0,
    change_cents: 2000,
    payments: [pay('pesos', 10_000)],
    status: 'pending',
    payload: {
      client_receipt_id: 'sale-1',
      store_id: 'store-1',
      receipt_number: 'TD-1',
      created_at,
      paid_amount: '100.00',
      cash_paid_amount: '100.00',
      transfer_paid_amount: '0.00',
      shift_id: null,
      cashier_entry_id: null,
      offline_authorization_lease: null,
      items: lines.map((item) => ({ ...line, ...item })),
    },
    ...changes,
  };
}

const payments = (receipt: CheckoutReceipt): [string, number][] =>
  build(receipt).payments.map(({ label, amount_cents }) => [label, amount_cents]);

test('a sale in dollars, cash and on credit shows pesos, what was handed over and what is owed', () => {
  // 3000 + 3000 + 0 + 2500 + 500 is 9000, and less 1000 change it is the total of 8000. The two
  // cash payments become 3500 at the place of the first, the zero on credit drops out, and 9000
  // less 2500 on fiado leaves 6500 received.
  const paid = [pay('dollars', 200, 3000), pay('pesos', 3000), pay('credit', 0), pay('fiado', 2500), pay('pesos', 500)];
  const receipt = sale({ payments: paid, change_cents: 1000 });
  expect(payments(receipt)).toEqual([
    ['Dólares (ARS)', 3000],
    ['Efectivo', 3500],
    ['Fiado', 2500],
  ]);
  expect(build(receipt)).toMatchObject({ received_cents: 6500, pending_cents: 2500, change_cents: 1000 });
  expect(build(receipt).items[0]).toMatchObject({ total_cents: 7000, discount_cents: 1000, original_cents: 8000 });
});

test('a sale of an older release knows only cash and the rest', () => {
  // With no `payments` in the receipt or its payload, `build` falls back on these two sums: 10,000
  // less the usual 2000 change is 8000.
  const { payments: _, ...older } = sale({ cash_paid_cents: 5000, transfer_paid_cents: 5000 });
  expect(payments(older)).toEqual([
    ['Efectivo', 5000],
    ['Transferencia', 5000],
  ]);
});

/**
 * One line worth the whole 8000 cents, so a row fails for the field it spoils and not for a wrong
 * total.
 */
const whole = { unit_price: '80', line_total: '80', discount_amount: '0', quantity: 1 };
/**
 * Only the peso value is taken out. The amount stays above zero, because a payment of zero is
 * skipped before its conversion is looked at.
 */
const { equivalent_cents: _, ...bareDollars } = pay('dollars', 100);

// The last column is a part of the message, so a row must fail at its own check. The credit row
// does balance, 10,000 − 2000 = 8000, and is refused only because no cash was paid from which 2000
// could come back.
test.each<[string, CheckoutReceipt, string]>([
  ['without a line', sale({ payload: { ...sale().payload, items: [] } }), '超过100行'],
  [
    'with 101 lines',
    sale(
      {},
      Array.from({ length: 101 }, () => ({})),
    ),
    '超过100行',
  ],
  ['whose lines give another total', sale({ total_cents: 8001 }), '商品小计和交易总金额不一致'],
  ['with a decimal comma', sale({}, [{ ...whole, line_total: '80,00' }]), '金额格式'],
  ['with three decimals', sale({}, [{ ...whole, unit_price: '80.000' }]), '金额格式'],
  ['of nothing', sale({}, [{ ...whole, quantity: 0 }]), '数量'],
  ['of less than nothing', sale({}, [{ ...whole, quantity: -1 }]), '数量'],
  ['weighed too finely', sale({}, [{ ...whole, quantity: 1.1234567 }]), '数量'],
  ['whose change comes from a card', sale({ payments: [pay('credit', 10_000)] }), '实付、现金找零'],
  ['paid short', sale({ payments: [pay('pesos', 9999)] }), '实付、现金找零'],
  ['in dollars without their pesos', sale({ payments: [bareDollars as PaymentEntry] }), 'Pago convertido'],
  ['with half a cent', sale({ change_cents: 0.5 }), 'Vuelto'],
  ['at an hour of no zone', sale({ created_at: '2026-05-07T15:00:00' }), '销售时间'],
])('a sale %s isn’t printed', (_, receipt, message) => {
  expect(() => build(receipt)).toThrow(message);
});

test('an eighth of a kilo and prices without cents are exact', () => {
  // 0.125 × 640.50 would be 80.0625. The sale passes because `build` takes the stored line total
  // and doesn't multiply.
  const [item] = build(sale({}, [{ ...whole, quantity: 0.125, unit_price: '640.5' }])).items;
  expect(item).toMatchObject({ quantity: '0.125', unit_cents: 64_050, total_cents: 8000 });
});

// The columns are name, specification, unit and title. A name that already ends in the short size
// stays as written, whatever its blanks and capitals; the long size at its end is replaced;
// otherwise the short size is added. "11.5L" doesn't count as ending in "1.5L", because a digit
// stands right before the match.
describe('a line’s title', () => {
  test.each([
    ['ACEITE', '1.500', 'L', 'ACEITE 1.5L'],
    ['ACEITE 1.500L', '1.500', 'L', 'ACEITE 1.5L'],
    ['ACEITE 1.5 l', '1.500', 'L', 'ACEITE 1.5 l'],
    ['ACEITE 11.5L', '1.500', 'L', 'ACEITE 11.5L 1.5L'],
    ['AGUA', '2,00 L', 'L', 'AGUA 2 L'],
    ['FIDEOS', '500G', 'G', 'FIDEOS 500G'],
    ['HUEVOS', '', 'DOCENA', 'HUEVOS DOCENA'],
    ['ALMACEN', '', '', 'ALMACEN'],
    ['', '1KG', '', '1KG'],
    ['PAN\u001b@\nLACTAL', '', '', 'PAN @ LACTAL'],
  ])('%j, %j, %j', (name, specification, unit, title) => {
    expect(receiptLineTitle({ name, specification, unit })).toBe(title);
  });
});
