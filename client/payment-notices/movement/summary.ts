/*
 * Builds the sum at the head of the phone's view, together with a flag and a footnote for the
 * caller. A payment whose deductions model holds a refund is handed over to the refund panels; any
 * other becomes rows from `moneySum`, closed by a total and the time. The heading that joins fee
 * and release timing is shared with the dialog.
 */
import type { MPPaymentDetail } from '../../../contract/payment-notices';
import { html, type Markup } from '../../core/dom';
import { unconfirmed } from '../movement-money/amounts';
import { deductionsModel } from '../movement-money/deductions';
import { momentText } from '../movement-money/moments';
import { feeLabel, type MoneyRow, moneySum, rowMoney } from '../movement-money/money-rows';
import { feeRate, type ReleaseModel } from '../movement-money/release';
import { refundPanels } from './refund-panels';

type Payment = Partial<MPPaymentDetail>;

/**
 * For a refund `note` is empty, because the panels print their closing note themselves.
 */
export interface Summary {
  readonly content: Markup;
  readonly isRefund: boolean;
  readonly note: string;
}

/**
 * Once released, the model's full text is enough. Before that the short form is used, with the
 * date in brackets if there is one.
 */
const releaseText = (release: ReleaseModel): string =>
  release.state === 'released' ? release.text : `${release.short}${release.date && `（${release.date}）`}`;

/** When the money can be spent. */
const releaseNote = (release: ReleaseModel | null): Markup | null =>
  release &&
  html`<span class="mp-release-timing" data-release-state="${release.state}" title="${release.title}">${releaseText(release)}</span>`;

/** The provider keeps more of money that it hands out sooner, so the two are read together. */
export function feeHeading(payment: Payment, release: ReleaseModel | null): Markup {
  // Without a rate the heading still appears, with the "unconfirmed" wording and a title that
  // explains why.
  const rate = feeRate(payment);
  const explanation = rate ? '手续费占付款金额的比例' : '官方还没有给出手续费，暂时算不出比例';
  return html`<span class="mp-fee-heading mp-fee-label">${feeLabel} <span class="mp-fee-rate" title="${explanation}">${rate ?? unconfirmed}</span></span>${releaseNote(release)}`;
}

type Look = readonly [className: string, source?: string];
/**
 * Kinds that aren't listed here, such as gross or net, get neither an extra class nor a source.
 */
const looks: Partial<Record<MoneyRow['kind'], Look>> = {
  fee: ['mp-fee-row'],
  deduction: ['mp-detail-deduction', 'official'],
  subtotal: ['mp-detail-deduction', 'subtotal'],
};

/**
 * `label` replaces only the text of the row; hint and amount still come from `row`. An inferred
 * row is marked as such whatever source its kind would have.
 */
function moneyRow(row: MoneyRow, currency: unknown, label: Markup | string = row.label): Markup {
  const [className = '', source = ''] = looks[row.kind] ?? [];
  const hint = row.hint && html`<small class="mp-deduction-hint">${row.hint}</small>`;
  const origin = row.isInferred && html`<small class="mp-deduction-origin">按实收金额推算</small>`;
  return html`<div class="mp-detail-money-row ${className}" data-deduction-source="${row.isInferred ? 'inferred' : source}"><span>${label}${hint}${origin}</span><strong>${rowMoney(row, currency)}</strong></div>`;
}

/** From what was paid to what arrived. `grossLabel` says what was done. */
export function summaryOf(payment: Payment, grossLabel: string, release: ReleaseModel | null): Summary {
  const model = deductionsModel(payment);
  // Checked before `moneySum`, so a refunded payment never gets the ordinary rows.
  if (model?.refund) return { content: refundPanels(payment, model, model.refund), isRefund: true, note: '' };
  const { currency, direction, timestamp } = payment;
  const { rows, total, note } = moneySum(payment, grossLabel, release);
  // The fee heading of income already carries the release timing. The total shows it only when no
  // row is a fee, so that it doesn't appear twice.
  const hasFee = rows.some(({ kind }) => kind === 'fee');
  const lines = rows.map((row) =>
    moneyRow(row, currency, row.kind === 'fee' && direction === 'income' ? feeHeading(payment, release) : row.label),
  );
  return {
    content: html`${lines}<div class="mp-detail-total">${moneyRow(total, currency)}${!hasFee && releaseNote(release)}<p class="mp-detail-time">${momentText(timestamp)}</p></div>`,
    isRefund: false,
    note,
  };
}
