/*
 * Recognises an incoming payment that was refused and builds the note that explains why to the
 * shopkeeper.
 */
import type { MPPaymentDetail } from '../../../contract/payment-notices';
import { html, type Markup } from '../../core/dom';
import { cleanText } from '../console-state/clean-text';

export const attemptTitle = '付款未成功';

const noFunds = '付款人的余额或额度不足';
/**
 * A Map finds only its own keys, so a status such as 'constructor' falls through to the general
 * sentence.
 */
const reasons = new Map([
  ['insufficient_amount', noFunds],
  ['cc_rejected_insufficient_amount', noFunds],
  ['bank_error', '付款人的银行系统出错'],
  ['rejected_by_bank', '付款人的银行拒绝了付款'],
]);

/** Somebody tried to pay, and the provider refused. */
export const isFailedAttempt = ({ direction, status }: Partial<MPPaymentDetail>): boolean =>
  direction === 'income' && status === 'rejected';

/** The customer may show this very number as his proof. */
export function attemptNote(payment: Partial<MPPaymentDetail>): Markup | null {
  if (!isFailedAttempt(payment)) return null;
  // The reason sent with the payment wins over the table, and the general sentence comes last, so
  // the note is never without one.
  const reason =
    cleanText(payment.rejection_reason, 300) ||
    reasons.get(payment.status_detail ?? '') ||
    'Mercado Pago 没有通过这次付款';
  return html`<div class="mp-payment-attempt-note"><strong>顾客这次没有付成</strong><p>原因：${reason}</p><small>本次不计入收支。此编号属于未成功的付款尝试，不是成功收款的单号。</small></div>`;
}
