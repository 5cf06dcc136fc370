/*
 * Fills the statistics area above the cards, with the totals once they are known or with spinners
 * while they are awaited. Both functions replace the whole content of the same element, so the
 * last call decides what stands there.
 */
import type { SalesDetailTotals } from '../../../contract/sales';
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { countFigure, moneyFigure, receiptFigures, receiptStats } from '../receipt-cards/stats';

/** The three large figures above the cards. */

const labels = { times: '销售次数', quantity: '销售数量', amount: '销售金额' };

export function showFigures(totals: Partial<SalesDetailTotals>, isReceipt: boolean): void {
  // The fitting looks for data-detail-fit, so the receipt's own money mark is renamed to it. A
  // string pattern replaces the first occurrence only.
  const figures = isReceipt
    ? rawHtml(receiptStats(totals).text.replace('data-receipt-money', 'data-detail-fit'))
    : html`${[
        countFigure(labels.times, totals.line_count, '次'),
        countFigure(labels.quantity, totals.quantity, '件'),
        moneyFigure(labels.amount, totals.amount, 'data-detail-fit'),
      ]}`;
  setHtml($('#salesDetailsStats'), figures);
}

const waiting = (label: string): Markup =>
  html`<article class="sales-stat"><div><span>${label}</span><strong><span class="busy-ring detail-stat-spinner"></span></strong></div></article>`;

export function showFiguresComing(isReceipt: boolean): void {
  const coming = Object.values(isReceipt ? receiptFigures : labels);
  setHtml($('#salesDetailsStats'), html`${coming.map(waiting)}`);
}
