/*
 * Follows the two tax amounts through the comparison to the percentage shown, and checks when it
 * warns: above 15, below 0, or without any tax on purchases to compare with.
 */
import { expect, test } from 'vitest';
import { combineTaxInvoiceParts } from './comparison';
import { taxDifferencePercentView } from './percentages';

test.each([
  [115, 100, '15.00%', false],
  [115.01, 100, '15.01%', true],
  [100, 100, '0.00%', false],
  [99, 100, '-1.00%', true],
  [12_345, 100, '12,245.00%', true],
  [115, 0, '—', true],
])('%d of tax on sales and %d on purchases differ by %s', (tax_amount, inbound_tax, display, warning) => {
  // The dates and the other totals only complete the types; the percentage depends on the two tax
  // amounts alone.
  const days = { month: '2026-03', start_date: '2026-03-01', end_date: '2026-03-31' };
  const output = { ...days, outbound: { total_amount: 0, tax_amount, invoice_total: 0 } };
  const inbound = {
    ...{ inbound_total: 0, inbound_tax, bank_deposit_total: 0, updated_at: '' },
    ...{ mercado_pago: null, cuenta_dni: null, other_platform: null },
  };
  const { comparison } = combineTaxInvoiceParts(output, { ...days, inbound, arca: {} });
  const view = taxDifferencePercentView(comparison.tax_difference_percent);
  // The wording of a reason is left open: a warning needs some text, and no warning an empty one.
  expect(view).toEqual({ display, warning, reason: warning ? expect.stringMatching(/./) : '' });
});
