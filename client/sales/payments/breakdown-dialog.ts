/*
 * Draws the sales figures and, from the same summary, a dialog that splits the sum by way of
 * paying. `showStats` keeps the summary in module state and returns the markup of the figures; a
 * click on the sum later has `open` draw the dialog from what was kept. `startBreakdownDialog`
 * must run when the figures' container and the dialog are already on the page, since its listeners
 * sit on those two elements. What stands inside the container may be replaced freely, because
 * clicks are caught there by delegation.
 */
import type { SalesSummary } from '../../../contract/sales';
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import type { PaymentShare } from '../published';
import { paymentBreakdown } from './breakdown';
import { paymentIcon, spanishName } from './columns';
import { paymentMoney } from './money';
import { ringParts, shareColor, sharedTotal, shareText } from './shares';
import { documentStats } from './stats';

const dialog = (): HTMLDialogElement | null => $<HTMLDialogElement>('#salesPaymentBreakdown');

/**
 * Null until figures were drawn from a summary, and again after `showStats()` without one; `open`
 * then does nothing.
 */
let shownSummary: SalesSummary | null = null;

/** Markup of the figures. The dialog never shows other numbers than these. */
export function showStats(summary: SalesSummary | null = null): string {
  shownSummary = summary;
  // An open dialog would go on showing the former summary beside the new figures.
  if (dialog()?.open) dialog()?.close();
  return documentStats(summary).text;
}

function noteOf({ code, ars, currency }: PaymentShare): string {
  if (code === 'fiado') return '未实收';
  if (currency !== 'USD') return '';
  return ars === null ? '汇率未核实，没有折算' : `折合 ${paymentMoney(ars)}`;
}

function shareCard(share: PaymentShare, index: number, total: number): Markup {
  const { code, label, amount, currency } = share;
  const picture =
    paymentIcon(code) || html`<span class="sales-payment-generic-icon">${rawHtml(icon('wallet'))}</span>`.text;
  const spanish = spanishName(code);
  // Ways without a Chinese name, such as Mercado Pago, have the same text for both: it is marked
  // as Spanish and the second line stays empty.
  const isSpanish = spanish === label;
  const note = noteOf(share);
  return html`<article style="--share-color:${shareColor(index)}">
    ${rawHtml(picture)}
    <div><b${isSpanish && rawHtml(' lang="es-AR"')}>${label}</b><span>${shareText(share, total)}</span></div>
    <div><small lang="es-AR">${!isSpanish && spanish}</small><strong>${paymentMoney(amount, currency)}</strong></div>
    ${note && html`<small class="sales-payment-note">${note}</small>`}
  </article>`;
}

const incompleteShares = '占比按可折算的正额计算，未核实汇率的美元或负额仅列出金额。';
const nothingPaid = '当前筛选范围内暂无付款方式数据。';

function breakdown(summary: SalesSummary): Markup {
  const shares = paymentBreakdown(summary);
  if (shares.length === 0) return html`<p class="note">${nothingPaid}</p>`;
  // Pesos 1000, fiado 500 and 10 dollars without a sure rate give 1500 here: shares of 66,7% and
  // 33,3%, and a dash for the dollars.
  const total = sharedTotal(shares);
  const ring = ringParts(shares);
  const isWithoutDollars = shares.some(({ ars }) => ars === null);
  const columns = shares.length > 3 ? 'sales-payment-breakdown-grid is-two-columns' : 'sales-payment-breakdown-grid';
  // `ring` is empty when no share is above zero, as with a lone refund of -500; the sum inside it
  // is then left out too.
  return html`${ring && html`<div class="sales-payment-ring" style="background:conic-gradient(${ring})"><div><span>合计</span><strong data-auto-fit-number>${paymentMoney(total)}</strong>${isWithoutDollars && html`<span>不含未折算的美元</span>`}</div></div>`}
    <div class="${columns}">${shares.map((share, index) => shareCard(share, index, total))}</div>
    ${shares.some(({ ars }) => ars === null || ars < 0) && html`<p class="note">${incompleteShares}</p>`}`;
}

function open(): void {
  if (!shownSummary) return;
  setHtml($('#salesPaymentBreakdownContent'), breakdown(shownSummary));
  dialog()?.showModal();
  // A closed dialog has no layout to measure, so fitting is asked for only after `showModal`.
  window.VarnoNumericFit?.scheduleFit();
}

/** The sum leads to how it was paid. */
export function startBreakdownDialog(): void {
  $('#salesDocumentsStats')?.addEventListener('click', ({ target }) => {
    if (target instanceof Element && target.closest('.sales-payment-breakdown-open')) open();
  });
  dialog()?.addEventListener('click', ({ target }) => {
    // A click on the backdrop arrives with the dialog element itself as its target.
    const isBeside = target === dialog();
    if (isBeside || (target instanceof Element && target.closest('.close-sign'))) dialog()?.close();
  });
}
