/*
 * Sets a refunded payment out in two panels: the payment as it stood before, and the refund with
 * what it left. The rows come from the deductions and refund models; the refund records add times,
 * numbers and single amounts. How sure the wording sounds depends on two separate flags:
 * `refunds_complete` for the list of records, and the model's `complete` for the sums.
 */
import type { MPPaymentDetail, MPRefund } from '../../../contract/payment-notices';
import { html, type Markup } from '../../core/dom';
import { buenosAiresTime } from '../../ui/dates/buenos-aires-time';
import { none } from '../console-state/formats';
import { amountOrNull } from '../movement-money/amounts';
import type { DeductionsModel } from '../movement-money/deductions';
import { type MoneyRow, rowMoney, rowsBeforeRefund, rowsOfRefund } from '../movement-money/money-rows';
import type { RefundModel } from '../movement-money/refund';
import { refundEntries, refundStatus } from '../movement-money/refund-entries';
import { paymentNumberLabel } from './facts';

/** What had come in before the refund, and what it took back: two sums that are easily taken for one. */

const fact = (label: string, value: unknown): Markup =>
  html`<div class="mp-refund-meta"><span>${label}</span><strong>${value || none}</strong></div>`;

function money(row: MoneyRow, currency: unknown, className = ''): Markup {
  // An unknown amount isn't coloured as a credit, even in a credit row.
  const credit = row.kind === 'credit' && row.minor !== null ? ' mp-refund-credit' : '';
  const rate = row.hint && html`<small class="mp-refund-rate">${row.hint}</small>`;
  return html`<div class="mp-refund-fact${credit}${className && ` ${className}`}"><span>${row.label}${rate}</span><strong>${rowMoney(row, currency)}</strong></div>`;
}

function timeText(instant: string | null | undefined): string {
  // A missing instant becomes an empty text, which gives an invalid date and so an empty result;
  // `fact` then shows its placeholder.
  const time = new Date(instant ?? '');
  return Number.isNaN(time.getTime()) ? '' : buenosAiresTime(time).slice(0, 16).replace('T', ' ');
}

function before(payment: Partial<MPPaymentDetail>, model: DeductionsModel): Markup {
  const rows = rowsBeforeRefund(model).map((row) =>
    money(row, payment.currency, row.kind === 'net' ? 'mp-refund-net-before' : ''),
  );
  // The first moment that is filled in wins, with approval ahead of the others; `||` also passes
  // over empty texts.
  const paidAt = payment.date_approved || payment.timestamp || payment.date_created;
  return html`<section class="mp-refund-panel"><h3 class="mp-refund-panel-title">退款前的付款</h3>${fact('付款时间', timeText(paidAt))}${fact(paymentNumberLabel, payment.id)}${rows}</section>`;
}

/**
 * Without an entry, time and number still appear with the placeholder, and only the status is left
 * out.
 */
function entryFacts(entry: MPRefund | undefined): Markup {
  const status = entry ? refundStatus(entry) : '';
  return html`${fact('退款时间', timeText(entry?.date_created))}${fact('退款单号', entry?.id)}${status && fact('退款状态', status)}`;
}

function entryBlock(entry: MPRefund, place: number, currency: unknown): Markup {
  const amount = amountOrNull(entry.amount_minor);
  // A refund of 1500 is shown as -1500 and an unknown one stays null. Subtracting from 0 keeps a
  // zero from becoming -0, which plain negation would give.
  const principal: MoneyRow = { kind: 'refund', label: '本笔退款本金', minor: amount === null ? null : 0 - amount };
  return html`<section class="mp-refund-event"><h4>第 ${place + 1} 笔退款</h4>${entryFacts(entry)}${money(principal, currency)}</section>`;
}

/**
 * A single record is called the only refund just when the list is known to be complete. Two or
 * more are several in any case.
 */
function titleOf(count: number, isListed: boolean): string {
  if (count > 1) return '多次退款';
  return count === 1 && isListed ? '一次退款' : '退款';
}

/**
 * Incomplete figures get the model's own note. "Fully returned" takes both a remainder of exactly
 * 0 and a refund that isn't partial, as a partial one may also leave nothing.
 */
function closingNote({ complete, netAfter, partial }: RefundModel, openNote: string): string {
  if (!complete) return openNote;
  return netAfter === 0 && !partial
    ? '付款已全部退回，这笔交易没有留下收入。'
    : '退款后商户实收，是这笔付款最后留在账户里的钱。';
}

/** What it took from the shop, and what is left. */
function outcome(rows: readonly MoneyRow[], { complete, change }: RefundModel, currency: unknown): Markup {
  // An unknown outcome has its own look. With complete figures, a change of null counts as 0 and
  // so not as an increase.
  const tone = complete ? Number(change) > 0 && 'is-increase' : 'is-unknown';
  const debit = `mp-refund-net-debit ${tone || ''}`;
  return html`<div class="mp-refund-total">${rows.map((row) => money(row, currency, row.kind === 'net' ? 'mp-refund-net-after' : debit))}</div>`;
}

function after(payment: Partial<MPPaymentDetail>, refund: RefundModel, openNote: string): Markup {
  const { currency } = payment;
  const entries = refundEntries(payment);
  const isOne = entries.length <= 1;
  const isListed = payment.refunds_complete === true;
  const given = rowsOfRefund(refund, isOne);
  // `splice` takes the last two rows out of `given` as well as returning them, so they appear in
  // the outcome and not again among the rows above it. It has to run before `given` is drawn.
  const left = given.splice(-2);
  const customer: MoneyRow = { kind: 'gross', label: '退给顾客', minor: refund.grossRefund };
  return html`<section class="mp-refund-panel"><h3 class="mp-refund-panel-title">${titleOf(entries.length, isListed)}</h3>
${isOne ? entryFacts(entries[0]) : entries.map((entry, place) => entryBlock(entry, place, currency))}
${!isListed && html`<small class="mp-refund-record-note">官方的退款记录可能还不完整。</small>`}
${given.map((row) => money(row, currency))}
${outcome(left, refund, currency)}
<div class="mp-refund-customer">${money(customer, currency)}</div>
<p class="mp-refund-context-note">${closingNote(refund, openNote)}</p></section>`;
}

export const refundPanels = (payment: Partial<MPPaymentDetail>, model: DeductionsModel, refund: RefundModel): Markup =>
  html`${before(payment, model)}${after(payment, refund, model.note)}`;
