/*
 * Checks with worked sums how withSales adds sales kept on this device to the totals that the shop
 * has given for a shift.
 */
import { expect, test } from 'vitest';
import type { CashierShift, ShiftTotals } from '../../../contract/checkout';
import type { CheckoutReceipt } from '../services';
import { withSales } from './sales-here';

const shift = { id: 'shift-1', opening_cash_cents: 5000 } as CashierShift;
const sale = (fields: Partial<CheckoutReceipt>): CheckoutReceipt => ({ change_cents: 0, ...fields }) as CheckoutReceipt;
/**
 * Amounts are in the minor unit of the method's own currency, so dollars need an exchange rate.
 */
const paid = (method: string, amount_minor: number, more: object = {}) => ({ method, amount_minor, ...more }) as never;

test('a shift counts what was sold here as the shop will: without change, and credit apart', () => {
  const known: Partial<ShiftTotals> = {
    ...{ current_cash_sales_cents: 1000, cash_sales_cents: 1000, other_received_cents: 0, fiado_cents: 0 },
    ...{ receipt_count: 1, payment_method_totals: { pesos: { equivalent_cents: 1000 } } },
  };
  const sales = [
    sale({ payments: [paid('pesos', 2000), paid('dollars', 100, { exchange_rate: '1400' })], change_cents: 500 }),
    sale({ payments: [paid('fiado', 300, { customer_ref: '林' }), paid('debit', 700)] }),
    // An older release has kept it.
    sale({ cash_paid_cents: 900, transfer_paid_cents: 50, change_cents: 400 }),
  ];
  // Cash is 1000 + (2000 - 500) + (900 - 400) = 3000. The rest is 100 × 1400 = 140_000 for the
  // dollars, 700 debit and 50 transfer, together 140_750; the 300 on credit stay out of both.
  expect(withSales({ ...shift, ...known }, sales)).toEqual({
    ...shift,
    current_cash_sales_cents: 3000,
    cash_sales_cents: 3000,
    other_received_cents: 140_750,
    fiado_cents: 300,
    receipt_count: 4,
    payment_method_totals: {
      pesos: { equivalent_cents: 3000 },
      dollars: { equivalent_cents: 140_000, amount_minor: 100 },
      fiado: { equivalent_cents: 300 },
      debit: { equivalent_cents: 700 },
      transfer: { equivalent_cents: 50 },
    },
  });
  // A shift without totals starts from zeros.
  expect(withSales(shift, [])).toMatchObject({ receipt_count: 0, cash_sales_cents: 0 });
});
