/*
 * Checks how any requested text becomes a page of the settings, purchase or sales area, including
 * the fallbacks for unknown names and for pages whose feature flag is false.
 */
import { describe, expect, test } from 'vitest';
import { managementTarget } from './settings-pages';
import { purchaseTarget, salesTarget } from './sub-targets';

describe('an area opens on a page that exists and that the account may see', () => {
  test.each([
    ['version', 'profile'],
    ['account', 'profile'],
    ['tutorial', 'tutorial'],
    ['somewhere', 'system'],
  ])('settings asked for %s open %s', (wanted, opened) => {
    expect(managementTarget(wanted)).toBe(opened);
  });

  // Only an explicit false takes a page away, so `{}` allows them all. Without `purchase_analysis`
  // both `results` and `history` drop out and the first page left is `pdfCatalogs`.
  test.each([
    ['history', {}, 'history'],
    ['history', { purchase_analysis: false }, 'pdfCatalogs'],
    ['results', { purchase_analysis: false, purchase_management: false }, 'crawler'],
    ['somewhere', {}, 'results'],
    ['results', { purchase_analysis: false, purchase_management: false, supplier_management: false }, null],
  ])('purchase asked for %s with %o opens %s', (wanted, features, opened) => {
    expect(purchaseTarget(wanted, features)).toBe(opened);
  });

  test('sales without the right to tax invoices open the documents in their place', () => {
    expect(salesTarget('tax-invoices', { tax_invoice_query: false })).toBe('documents');
    expect(salesTarget('tax-invoices', {})).toBe('tax-invoices');
    expect(salesTarget('mp-broadcast', {})).toBe('documents');
  });
});
