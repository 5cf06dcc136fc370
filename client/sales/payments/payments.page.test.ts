/*
 * Runs the payment views in a real page, with their styles, because visibility and letter sizes
 * depend on layout. Before each test the body is rebuilt and `startPayments` is called on it. The
 * tests then go through `showStats` for the figures and the dialog, and through
 * `window.VarnoSalesPayments` for cells, fitting and the cards that stand in for the dialog.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import type { SalesDocument, SalesSummary } from '../../../contract/sales';
import { element } from '../../ui/page-under-test';
import breakdown from './breakdown.html?raw';
import { showStats } from './breakdown-dialog';
import { startPayments } from './start';
import '../documents/panel.css';
import './panel.css';

/**
 * The dollars have no sure rate, and there is no `average_amount`; tests that need one add it.
 */
const summary = {
  sale_amount: 1500,
  receipt_count: 1200,
  item_count: 2.5,
  cash_amount: 1000,
  on_account_amount: 500,
  usd_amount: 10,
  usd_equivalent_amount: null,
  usd_rate_verified: false,
} as SalesSummary;

const stats = (): HTMLElement => element('#salesDocumentsStats');
/**
 * `\s` also matches the no-break space after a currency sign, so expected texts can use plain
 * spaces.
 */
const plain = (found: Element): string => found.textContent.replace(/\s+/g, ' ').trim();
const values = (): string[] => [...stats().querySelectorAll('strong')].map(plain);

beforeEach(() => {
  document.body.innerHTML = `<div id="salesDocumentsStats"></div>${breakdown}
    <table class="sales-documents" style="width:150px;--sales-documents-body-font-size:11px"><tbody><tr></tr></tbody></table>`;
  // Has to follow the new markup: the listeners belong to elements, and those of the last test are
  // gone.
  startPayments();
});

test('the figures are dashes until there are some, and an average needs receipts', () => {
  stats().innerHTML = showStats();
  expect(values()).toEqual(['—', '—', '—', '—']);
  element('.sales-payment-breakdown-open').click();
  // No summary is kept yet, so the click must not open an empty dialog.
  expect(element<HTMLDialogElement>('dialog').open).toBe(false);
  stats().innerHTML = showStats({ ...summary, average_amount: 7 });
  expect(values()).toEqual(['$ 1.500,00', '1.200 张', '$ 7,00', '2,5 件']);
  stats().innerHTML = showStats({ ...summary, receipt_count: 0 });
  // With no receipts and no average given, the third figure is a zero, not a dash or a failed
  // division.
  expect(values()[2]).toBe('$ 0,00');
});

test('the sum tells how it was paid, and never of other receipts than the figures', () => {
  stats().innerHTML = showStats(summary);
  element('.sales-payment-breakdown-open').click();
  // Shares are of 1500, pesos plus fiado: 1000 is 66,7% and 500 is 33,3%. The dollars come last
  // because their worth in pesos is unknown.
  expect([...document.querySelectorAll('dialog article')].map(plain)).toEqual([
    '比索现金66,7% Efectivo en pesos$ 1.000,00',
    '赊账33,3% Fiado$ 500,00 未实收',
    '美元现金— Efectivo en dólaresUSD 10,00 汇率未核实，没有折算',
  ]);
  expect(plain(element('dialog'))).toContain('占比按可折算的正额计算');
  stats().innerHTML = showStats();
  expect(element<HTMLDialogElement>('dialog').open).toBe(false);
});

describe('a receipt', () => {
  // The zero for QR must vanish, and the long cash amount, rounded up without decimals, is what
  // overflows its place later.
  const receipt = { cash_amount: 123_456_789.5, transfer_amount: 5, qr_amount: 0, sale_amount: 20 } as SalesDocument;
  const draw = (key: string): HTMLElement => {
    const row = element('tr');
    // The quotes in the label would break the `data-label` attribute if they weren't escaped. A
    // column that isn't about payments gives undefined, hence an empty row.
    row.innerHTML = window.VarnoSalesPayments?.cell(receipt, { key, label: '"付款"' }, { showDecimals: false }) ?? '';
    return row;
  };

  test('shows only what it was paid with', () => {
    const items = [...draw('payments').querySelectorAll('.sales-document-payment')].map(plain);
    // The ways stand in the order of the columns, not by amount: 5 comes before 123 million.
    expect(items).toEqual(['转账$ 5', '比索现金$ 123.456.790']);
    expect(plain(draw('cash_amount'))).toBe('$ 123.456.790');
    expect(draw('operator').childElementCount).toBe(0);
  });

  test('keeps its letters where an amount has room below its name', () => {
    const table = element('table');
    table.style.cssText =
      'width: 420px; --sales-documents-header-font-size: 20px; --sales-documents-body-font-size: 20px';
    const cell = draw('payments');
    window.VarnoSalesPayments?.fitDocuments(table);
    const sizes = [...cell.querySelectorAll<HTMLElement>('.sales-document-value')].map(({ style }) => style.fontSize);
    // An empty inline size means that `fitDocuments` measured the amount and left it to the style
    // sheet.
    expect(sizes).toEqual(['', '']);
  });

  test('has smaller letters where an amount is too long, and no others', () => {
    const amounts = [...draw('payments').querySelectorAll<HTMLElement>('.sales-document-value')];
    // A fixed width of 60px makes the long amount overflow whatever the table's layout does, while
    // "$ 5" still fits.
    for (const amount of amounts) Object.assign(amount.style, { display: 'block', width: '60px', overflow: 'hidden' });
    window.VarnoSalesPayments?.fitDocuments(element('table'));
    const [short, long] = amounts.map(({ style }) => style.fontSize);
    expect(short).toBe('');
    expect(Number.parseFloat(long ?? '')).toBeLessThan(16);
    // Smaller letters alone aren't enough; the amount must truly fit into its 60px.
    expect(amounts[1]?.scrollWidth).toBeLessThanOrEqual(60);
  });
});

test('without the dialog the sum opens a card for each way of paying', async () => {
  const cards = window.VarnoSalesPayments?.summary(summary);
  stats().innerHTML = `<article class="sales-stat"><strong>$ 1.500</strong></article>${cards}`;
  const dollars = element('[data-report-method="dollars"]');
  // Folding happens in a timer after the markup was made, so the test waits for it before it
  // clicks.
  await expect.poll(() => dollars.checkVisibility()).toBe(false);
  const sum = element('.sales-stat');
  sum.click();
  expect([dollars.checkVisibility(), sum.ariaExpanded]).toEqual([true, 'true']);
  expect(plain(dollars)).toContain('折合 ARS：汇率未核实');
  // The click left the cards open, so Enter on the same card has to close them.
  sum.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  expect(dollars.checkVisibility()).toBe(false);
});
