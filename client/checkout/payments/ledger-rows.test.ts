/*
 * Checks how receipts turn into ledger rows, from payments listed by method as well as from bare
 * cash and transfer totals, and how stored payments are recalculated or refused.
 */
import { expect, test } from 'vitest';
import { paymentLedgerRows, receiptPaymentEntries } from './ledger-rows';

const noon = '2026-05-07T15:00:00.000Z';

test('each payment has a row: what came in without the change, and what is owed', () => {
  // Of 500 in pesos 200 went back as change, so 300 is received. The dollars count 1000 × 1050.5 =
  // 1,050,500, and the 700 on credit is receivable only.
  const rows = paymentLedgerRows(
    {
      client_receipt_id: 'sale-1',
      change_cents: 200,
      payments: [
        { method: 'pesos', amount_minor: 500 },
        { method: 'dollars', amount_minor: 1000, exchange_rate: '1050.5' },
        { method: 'fiado', amount_minor: 700, customer_ref: '王阿姨' },
      ],
    },
    noon,
  );
  expect(rows).toMatchObject([
    {
      payment_id: 'payment:sale-1:pesos',
      amount_cents: 500,
      received_cents: 300,
      receivable_cents: 0,
      currency: 'ARS',
    },
    { payment_type: 'dollars', amount_cents: 1_050_500, amount_minor: 1000, currency: 'USD', exchange_rate: '1050.5' },
    { method: 'fiado', received_cents: 0, receivable_cents: 700, customer_ref: '王阿姨', created_at: noon },
  ]);
});

test('older receipts know only cash and the rest', () => {
  const receipt = { client_receipt_id: 'sale-1', cash_paid_cents: 1000, transfer_paid_cents: 0 };
  // The transfer of 0 gets no row, so the list holds cash alone.
  expect(paymentLedgerRows(receipt, noon)).toEqual([
    expect.objectContaining({ payment_id: 'payment:sale-1:CASH', payment_type: 'CASH', amount_cents: 1000 }),
  ]);
});

test('a stored payment is reckoned anew, and one that makes no sense is refused', () => {
  const stored = { method: 'dollars' as const, amount_minor: 5, exchange_rate: '1000', equivalent_cents: 1 };
  // The stored equivalent of 1 is ignored: 5 × 1000 gives 5000.
  expect(receiptPaymentEntries({ payload: { payments: [stored] } })).toMatchObject([{ equivalent_cents: 5000 }]);
  expect(() => receiptPaymentEntries({ payments: [{ method: 'qr', amount_minor: -1 }] })).toThrow('金额不正确');
});
