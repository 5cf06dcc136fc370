/*
 * Turns a sales summary into cards for amount, receipts, average and quantity, each a label with
 * its figure. Without a summary every figure is null, so the card shows a dash and the button that
 * opens the payment details is disabled.
 */
import type { SalesSummary } from '../../../contract/sales';
import { html, type Markup, rawHtml } from '../../core/dom';
import { salesCount } from '../session/amounts';
import { paymentMoney } from './money';

/** The large figures of all receipts that were chosen, with dashes while there are none. */
export function documentStats(summary: SalesSummary | null): Markup {
  const hint = html`<em class="sales-payment-breakdown-hint">付款明细 ›</em>`;
  const open = html`<button class="sales-payment-breakdown-open" type="button" aria-haspopup="dialog" aria-label="查看付款明细"${!summary && rawHtml(' disabled')}></button>`;
  return html`${[
    card('amount', html`销售金额${hint}`, summary && paymentMoney(summary.sale_amount || 0), open),
    card('receipts', '单据数量', summary && counted(salesCount(summary.receipt_count), '张')),
    card('average', '平均每单', summary && paymentMoney(average(summary))),
    card('quantity', '商品数量', summary && counted(salesCount(summary.item_count), '件')),
  ]}`;
}

/**
 * An average that came with the summary wins; otherwise it is worked out, so 300 over 4 receipts
 * gives 75. Without receipts the answer is 0, which keeps the division away from zero.
 */
function average({ sale_amount, receipt_count, average_amount }: SalesSummary): number {
  return receipt_count > 0 ? (average_amount ?? sale_amount / receipt_count) : 0;
}

const counted = (number: string, unit: string): Markup => html`${number} <small>${unit}</small>`;

const card = (key: string, label: Markup | string, value: Markup | string | null, more?: Markup): Markup =>
  html`<article class="sales-stat sales-document-stat" data-sales-stat="${key}"><div><span>${label}</span><strong data-auto-fit-number>${value ?? '—'}</strong></div>${more}</article>`;
