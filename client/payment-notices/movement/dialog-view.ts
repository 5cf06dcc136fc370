/*
 * Lays out one movement for the wide dialog as two blocks: the sums, the parties and any card in
 * one, and a definition list of facts that opens with the status in the other. The context and
 * release models are worked out once at the start and handed to the helpers, so wording, tone and
 * sums rest on the same reading of the payment. The matching list item may be absent and serves
 * only as a source for the status text.
 */
import type { MPAccount, MPPaymentDetail } from '../../../contract/payment-notices';
import { html, type Markup } from '../../core/dom';
import { cleanText } from '../console-state/clean-text';
import { momentText } from '../movement-money/moments';
import { type MoneyRow, moneySum, rowMoney } from '../movement-money/money-rows';
import { type ReleaseModel, releaseModel, releaseTime } from '../movement-money/release';
import type { MPActivityItem } from '../published';
import { attemptNote } from './attempt';
import { cardBlock } from './card';
import { contextModel } from './context';
import { type Fact, fundingFacts, numberLabel, otherFacts } from './facts';
import { partiesSection } from './parties';
import { placeFacts } from './places';
import { statusText, statusTone } from './status';
import { feeHeading } from './summary';

type Payment = Partial<MPPaymentDetail>;

/** The same movement in the computer's dialog: the money and whose it was at the left, the facts beside it. */
export function dialogView(payment: Payment, item: MPActivityItem | undefined, accounts: readonly MPAccount[]): Markup {
  const context = contextModel(payment);
  const release = releaseModel(payment);
  const card = cardBlock(payment);
  const account = accounts.find(({ id }) => String(id) === String(payment.merchant_id));
  // The row for the release time needs both a release model and a date that `releaseTime` accepts;
  // otherwise null leaves the row out.
  const releasedAt = release && releaseTime(payment.money_release_at) ? payment.money_release_at : null;
  // The order here is the order on screen. Funding facts are left out when there is a card block,
  // which would otherwise say the same thing twice.
  const facts: Fact[] = [
    ['收支类型', context.expense ? '支出' : '收入'],
    ['交易时间', momentText(payment.timestamp)],
    ...(releasedAt ? [['资金可用时间', momentText(releasedAt)] as const] : []),
    ['账户', cleanText(account?.name) || String(payment.merchant_id ?? '')],
    [context.expense ? '付款方式' : '收款方式', cleanText(payment.channel_label)],
    ...(card ? [] : fundingFacts(payment, context)),
    ...(context.showLocations ? placeFacts(payment) : []),
    [numberLabel(payment), payment.id ?? ''],
    ...otherFacts(payment, context),
  ];
  // A release label outranks the list's wording. Without a list item the payment's own label is
  // used, so the dialog can still be drawn.
  const status = release?.statusLabel ?? (item ? statusText(payment, item) : cleanText(payment.status_label));
  const tone = statusTone(payment, release);
  return html`<div class="mp-movement-sum">${attemptNote(payment)}${sumList(payment, release)}${partiesSection(payment, context, accounts)}${card}</div>
<dl class="mp-movement-facts"><div class="${tone === 'pending' && 'mp-release-pending'}"><dt>状态</dt><dd>${status}</dd></div>${facts.map(([term, value]) => html`<div><dt>${term}</dt><dd>${value}</dd></div>`)}</dl>`;
}

function sumList(payment: Payment, release: ReleaseModel | null): Markup {
  const isIncome = payment.direction === 'income';
  const { rows, total, note } = moneySum(payment, '金额', release);
  // Income ends with a row for what arrived. If the total is of another kind, a net row with a
  // null amount takes its place, so an unsettled total isn't passed off as received money.
  const arrived: MoneyRow = total.kind === 'net' ? total : { kind: 'net', label: '实收金额', minor: null };
  const pair = (row: MoneyRow): Markup => {
    const hint = row.hint && html`<small>${row.hint}</small>`;
    // For income the fee's heading brings its rate and the release timing, and replaces both label
    // and hint.
    const term = row.kind === 'fee' && isIncome ? feeHeading(payment, release) : html`${row.label}${hint}`;
    return html`<div class="mp-sum-${row.kind}"><dt>${term}</dt><dd>${rowMoney(row, payment.currency)}</dd></div>`;
  };
  return html`<dl>${[...rows, ...(isIncome ? [arrived] : [])].map(pair)}</dl><p class="mp-detail-footnote">${note}</p>`;
}
