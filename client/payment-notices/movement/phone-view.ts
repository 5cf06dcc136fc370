/*
 * Puts a movement together for the phone in one column: heading with status, sum, attempt note,
 * parties, card, facts and closing footnote. The models of release and context are made first and
 * passed down. The summary decides whether the heading section is styled as a refund and what the
 * footnote says, so it has to exist before the markup is built.
 */
import type { MPAccount, MPPaymentDetail } from '../../../contract/payment-notices';
import { html, type Markup } from '../../core/dom';
import { releaseModel } from '../movement-money/release';
import type { MPActivityItem } from '../published';
import { attemptNote, attemptTitle, isFailedAttempt } from './attempt';
import { cardBlock } from './card';
import { type ContextModel, contextModel } from './context';
import { fundingFacts, numberLabel, otherFacts } from './facts';
import { partiesSection } from './parties';
import { placeFacts } from './places';
import { type StatusTone, statusText, statusTone } from './status';
import { summaryOf } from './summary';

type Payment = Partial<MPPaymentDetail>;

/**
 * The marks are decoration and hidden from screen readers; the status text beside them carries the
 * meaning.
 */
const marks: Readonly<Record<StatusTone, string>> = { good: '✓', bad: '!', pending: '…' };

/** One movement on the phone, from top to bottom. */
export function phoneView(payment: Payment, item: MPActivityItem, accounts: readonly MPAccount[]): Markup {
  const release = releaseModel(payment);
  const context = contextModel(payment);
  // The list's description names the gross amount, and its title stands in when the description is
  // empty.
  const summary = summaryOf(payment, item.description || item.title, release);
  const card = cardBlock(payment);
  const tone = statusTone(payment, release);
  // A failed attempt gets a title of its own, since the list's title could read like a finished
  // payment.
  const title = isFailedAttempt(payment) ? attemptTitle : item.title;
  const status = html`<p class="mp-detail-status ${tone}"><span aria-hidden="true">${marks[tone]}</span>${release?.statusLabel ?? statusText(payment, item)}</p>`;
  return html`<section class="mp-detail-summary${summary.isRefund && ' mp-refund-summary'}"><div class="mp-detail-heading"><h1 id="mpTransactionTitle" tabindex="-1">${title}</h1>${status}</div>${summary.content}</section>
${attemptNote(payment)}
${partiesSection(payment, context, accounts)}
${card}
${factsSection(payment, context, card !== null)}
<p class="mp-detail-footnote">${summary.note}</p>`;
}

const fact = (label: string, value: string | Markup, key?: Markup): Markup =>
  html`<div class="mp-detail-fact"><span>${label}</span><strong>${value}</strong>${key}</div>`;

/**
 * `hasCard` keeps the funding facts from repeating the card block. The movement's number comes
 * first and is the one fact with a copy button, which takes its spoken label from the same
 * `numberLabel`.
 */
function factsSection(payment: Payment, context: ContextModel, hasCard: boolean): Markup {
  const number = numberLabel(payment);
  const copy = html`<button class="key dense" type="button" id="mpCopyTransaction" aria-label="复制${number}">复制</button>`;
  const places = placeFacts(payment).map(([label, value]) => fact(label, value));
  const facts = [...(hasCard ? [] : fundingFacts(payment, context)), ...otherFacts(payment, context)];
  // The places are worked out in any case but shown only where the context allows locations.
  return html`<section class="mp-detail-facts">${fact(number, payment.id ?? '', copy)}${context.showLocations && html`<div class="mp-detail-business-row">${places}</div>`}${facts.map(([label, value]) => fact(label, value))}</section>`;
}
