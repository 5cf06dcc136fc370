/*
 * Formats the figures above a receipt: a label with a count or a sum of money, where a missing
 * value becomes a dash. `receiptStats` puts three of them together and also works without totals.
 */
import type { SalesDetailTotals } from '../../../contract/sales';
import { html, type Markup, rawHtml } from '../../core/dom';
import { isMissing } from '../../core/values/missing-value';
import { quantity } from '../../ui/numbers/amounts';
import { salesDetailsMoney } from '../session/amounts';

/** "1.234,5", or a dash. With a third decimal "9,468" would be read as thousands. */
export function salesDetailsNumber(value: unknown): string {
  // Missing values are caught first, as `Number(null)` would turn them into 0 and hide that
  // nothing is known.
  const number = isMissing(value) ? Number.NaN : Number(value);
  return Number.isFinite(number) ? quantity(number, { atMost: 2 }) : '—';
}

/**
 * `mark` is a bare attribute such as `data-receipt-money`, by which `fitWidths` finds the figure,
 * so it has to be a fixed word from the code.
 */
export const moneyFigure = (label: string, amount: unknown, mark: string): Markup =>
  html`<article class="sales-stat"><div><span>${label}</span><strong ${rawHtml(mark)}>${salesDetailsMoney(amount)}</strong></div></article>`;

/**
 * Without a count the unit is dropped too, leaving the dash alone.
 */
export const countFigure = (label: string, count: unknown, unit: string): Markup =>
  html`<article class="sales-stat"><div><span>${label}</span><span class="sales-stat-value-line"><strong>${salesDetailsNumber(count)}</strong>${!isMissing(count) && html`<small>${unit}</small>`}</span></div></article>`;

export const receiptFigures = { products: '商品种类', quantity: '商品数量', amount: '单据金额' };

/** The large figures of a receipt. */
export const receiptStats = ({
  product_count,
  quantity: sold,
  receipt_amount,
  amount,
}: Partial<SalesDetailTotals> = {}): Markup =>
  html`${[
    countFigure(receiptFigures.products, product_count, '种'),
    countFigure(receiptFigures.quantity, sold, '件'),
    moneyFigure(receiptFigures.amount, receipt_amount ?? amount, 'data-receipt-money'),
  ]}`;
