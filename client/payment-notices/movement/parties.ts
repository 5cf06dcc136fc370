/*
 * Shows who stood on the two sides of a payment. Where the context asks for a flow, the shop's
 * account and the other one are brought into one common shape and drawn as an ordered list.
 * Otherwise a single block names the party from the context, and with no party there is nothing to
 * draw.
 */
import type { MPAccount, MPPaymentDetail } from '../../../contract/payment-notices';
import { html, type Markup } from '../../core/dom';
import { cleanText } from '../console-state/clean-text';
import { type ContextModel, descriptionLabel } from './context';
import { accountLines, partyName } from './counterparty';
import { describe, fundingText } from './facts';

type Payment = Partial<MPPaymentDetail>;

interface Account {
  readonly name: string;
  readonly lines: readonly string[];
  readonly isOwn: boolean;
}

function ownAccount(payment: Payment, context: ContextModel, accounts: readonly MPAccount[]): Account {
  // Both ids become text first, so 123 and "123" count as the same account.
  const account = accounts.find(({ id }) => String(id) === String(payment.merchant_id));
  const alias = cleanText(account?.profile?.alias, 80);
  const cvu = cleanText(account?.profile?.cvu, 80);
  // The name falls back from the profile's display name to the account's name and then to a
  // general wording. A missing alias drops its line, while a missing CVU is said openly.
  return {
    name: cleanText(account?.profile?.display_name) || cleanText(account?.name) || '本店收款账户',
    lines: [
      ...(alias ? [`Alias：${alias}`] : []),
      cvu ? `CVU：${cvu}` : '未设置 CVU',
      // Of money that came in it says where the payer had it.
      ...(context.expense ? [fundingText(payment, context)] : []),
    ],
    isOwn: true,
  };
}

const otherAccount = (payment: Payment): Account => ({
  name: cleanText(partyName(payment), 80) || '对方账户',
  lines: accountLines(payment),
  isOwn: false,
});

const accountCard = ({ name, lines, isOwn }: Account): Markup =>
  html`<li class="mp-detail-account"><span class="mp-detail-account-icon"><img src="/payment-logos/mercado-pago.svg" alt="" width="20" height="20"></span><div><strong>${name}</strong>${isOwn && html` <span class="mp-detail-own">本店</span>`}${lines.map((line) => html`<p>${line}</p>`)}</div></li>`;

/** A transfer's two accounts, in the order in which the money went. */
function flowSection(payment: Payment, context: ContextModel, accounts: readonly MPAccount[]): Markup {
  // Written in the order of income, from the other account to the shop's. An expense turns the
  // fresh array round, because the ordered list has to start where the money left.
  const sides = [otherAccount(payment), ownAccount(payment, context, accounts)];
  if (context.expense) sides.reverse();
  return html`<section class="mp-detail-parties"><h2>资金来源与去向</h2><ol class="mp-detail-timeline">${sides.map(accountCard)}</ol></section>`;
}

/** Who paid, or was paid. */
export function partiesSection(payment: Payment, context: ContextModel, accounts: readonly MPAccount[]): Markup | null {
  if (context.showFlow) return flowSection(payment, context, accounts);
  const { party } = context;
  if (!party) return null;
  const { label, fields } = party;
  // Only a name that is really the payment's description goes through the translations, so
  // "Varios" becomes "其他". Any other party's name is shown as it is, even if it happens to match
  // such a word.
  const name = label === descriptionLabel ? describe(party.name) : party.name;
  const list = fields.map(([term, value]) => html`<div><dt>${term}</dt><dd>${value}</dd></div>`);
  return html`<section class="mp-detail-counterparty" aria-label="${label}"><h2>${label}</h2><strong class="mp-counterparty-name">${name}</strong>${list.length > 0 && html`<dl>${list}</dl>`}</section>`;
}
