/*
 * Draws a card for each way of paying and lets the card with the sum fold them in and out.
 * `methodCards` returns the markup and schedules `bindMethodCards`, which turns the sum's card
 * into a button and starts with the cards folded. Whether they are open is kept in the container's
 * `data-payments-expanded`, so the container carries the state while the cards in it may be
 * redrawn.
 */
import type { SalesDocument, SalesSummary } from '../../../contract/sales';
import { $, html, type Markup, rawHtml } from '../../core/dom';
import { currencyOf, type PaymentColumn, paymentIcon, usualPaymentColumns } from './columns';
import { paymentMoney } from './money';

/** The ways of paying among the figures themselves, for a page without the dialog that tells of them. */

type Amounts = SalesDocument | SalesSummary;

/**
 * The timer runs after the present synchronous code, so the caller has to insert the markup before
 * it yields; otherwise the binding finds the old contents.
 */
export function methodCards(amounts: Amounts): string {
  // The cards stand on the page only once the caller has put them there.
  setTimeout(() => bindMethodCards($('#salesDocumentsStats')));
  return html`${usualPaymentColumns.map((column) => methodCard(column, amounts))}`.text;
}

function methodCard({ code, field, label }: PaymentColumn, amounts: Amounts): Markup {
  return html`<article class="sales-payment-stat" data-report-method="${code}" data-report-field="${field}"><div class="sales-payment-heading">${rawHtml(paymentIcon(code))}<span>${label}</span></div><strong>${paymentMoney(amounts[field], currencyOf(code))}</strong>${noteOf(code, amounts)}</article>`;
}

function noteOf(code: string, { usd_equivalent_amount: pesos, usd_rate_verified }: Amounts): Markup | '' {
  if (code === 'fiado') return html`<small>应收，尚未实收</small>`;
  if (code !== 'dollars') return '';
  // Only an explicit false or a missing peso amount counts as unknown; an undefined
  // `usd_rate_verified` beside an amount shows that amount.
  const isUnknown = usd_rate_verified === false || pesos === null || pesos === undefined;
  return html`<small>折合 ARS：${isUnknown ? '汇率未核实' : paymentMoney(pesos)}</small>`;
}

const toggleSelector = ':scope > [data-sales-payments-toggle]';
const hints = { true: '点击收起全部付款明细', false: '点击展开全部付款明细' };
const bound = new WeakSet<Element>();

function show(container: HTMLElement, card: HTMLElement, isOpen: boolean): void {
  container.dataset.paymentsExpanded = String(isOpen);
  card.ariaExpanded = String(isOpen);
  card.title = hints[`${isOpen}`];
}

/** The card with the sum shows and hides those of the ways of paying. */
export function bindMethodCards(container: Element | null): void {
  const card = container?.querySelector<HTMLElement>(':scope > [data-sales-stat="amount"], :scope > .sales-stat');
  if (!(container instanceof HTMLElement) || !card) return;
  card.dataset.salesPaymentsToggle = '';
  card.role = 'button';
  card.tabIndex = 0;
  // Runs at each binding, also for a known container, so freshly drawn figures start folded.
  show(container, card, false);
  // A second pair of listeners would toggle twice for one press and leave everything as it was.
  if (bound.has(container)) return;
  bound.add(container);
  const toggle = (event: Event): void => {
    // Looked up at each press, because the card that was bound first may have been replaced since.
    const pressed = container.querySelector<HTMLElement>(toggleSelector);
    if (!pressed || !(event.target instanceof Node) || !pressed.contains(event.target)) return;
    // Keeps the space bar from scrolling the page.
    event.preventDefault();
    const isOpen = container.dataset.paymentsExpanded !== 'true';
    show(container, pressed, isOpen);
    if (isOpen) window.VarnoNumericFit?.scheduleFit();
  };
  container.addEventListener('click', toggle);
  // An article with the role of a button gets no click from the keyboard by itself.
  container.addEventListener('keydown', (event) => {
    if (event.key === 'Enter' || event.key === ' ') toggle(event);
  });
}
