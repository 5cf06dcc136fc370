import { chargeSources, type MPFinancialCharge, type MPPaymentDetail } from '../../../contract/payment-notices';
import { amountOrNull, isAmount, sumOf } from './amounts';

/** What a refund did to a payment. Whatever isn't known for sure is null. */
export interface RefundModel {
  readonly fee: number | null;
  readonly charges: readonly MPFinancialCharge[];
  readonly taxes: readonly MPFinancialCharge[];
  readonly originalTax: number | null;
  readonly feeRefund: number | null;
  readonly taxRefund: number | null;
  /** What the payer got back. */
  readonly grossRefund: number | null;
  /** What it did to the shop's money: less is lost than was given back, since fee and taxes come back too. */
  readonly change: number | null;
  readonly netBefore: number | null;
  readonly netAfter: number | null;
  /** Every charge is known, and they agree with what the provider says has arrived. */
  readonly complete: boolean;
  readonly partial: boolean;
}

export const mostCharges = 100;

export const hasRefund = ({ status, refunded_minor }: Partial<MPPaymentDetail>): boolean =>
  status === 'refunded' || (isAmount(refunded_minor) && refunded_minor > 0);

function isCharge(charge: Partial<MPFinancialCharge> | null): charge is MPFinancialCharge {
  if (!charge) return false;
  const { name, source, kind, original_minor, refunded_minor } = charge;
  return (
    typeof name === 'string' &&
    source === chargeSources.chargesDetails &&
    (kind === 'fee' || kind === 'tax') &&
    isAmount(original_minor) &&
    (refunded_minor === null || (isAmount(refunded_minor) && refunded_minor <= original_minor))
  );
}

const originalOf = (charges: readonly MPFinancialCharge[]): number | null =>
  sumOf(charges.map((charge) => charge.original_minor));
const refundedOf = (charges: readonly MPFinancialCharge[]): number | null =>
  sumOf(charges.map((charge) => charge.refunded_minor));

function grossRefundOf({ refunded_known, refunded_minor, amount_minor }: Partial<MPPaymentDetail>): number | null {
  if (refunded_known === false || !isAmount(refunded_minor) || !isAmount(amount_minor)) return null;
  return refunded_minor > 0 && refunded_minor <= amount_minor ? refunded_minor : null;
}

/** `knownFee` is the fee as the payment itself gives it. Null for a payment of which nothing was given back. */
export function refundModel(payment: Partial<MPPaymentDetail>, knownFee: number | null): RefundModel | null {
  if (!hasRefund(payment)) return null;
  const listed: readonly MPFinancialCharge[] = Array.isArray(payment.financial_charges)
    ? payment.financial_charges
    : [];
  const charges = listed.filter(isCharge);
  const isListed =
    payment.financial_charges_complete === true && listed.length <= mostCharges && charges.length === listed.length;
  const fees = charges.filter(({ kind }) => kind === 'fee');
  const taxes = charges.filter(({ kind }) => kind === 'tax');

  const feeTotal = originalOf(fees);
  const fee = knownFee ?? (isListed && fees.length > 0 ? feeTotal : null);
  const originalTax = isListed ? originalOf(taxes) : null;
  const feeRefund = isListed && fee !== null && fee === feeTotal ? refundedOf(fees) : null;
  const taxRefund = isListed ? refundedOf(taxes) : null;
  const grossRefund = grossRefundOf(payment);
  const change = sumOf([grossRefund === null ? null : -grossRefund, feeRefund, taxRefund]);

  const gross = amountOrNull(payment.amount_minor);
  const before = sumOf([gross, fee === null ? null : -fee, originalTax === null ? null : -originalTax]);
  const after = sumOf([before, change]);
  // The provider may tell what had arrived before the refund, or what was left after it.
  const net = amountOrNull(payment.net_minor);
  const agrees = isListed && before !== null && net !== null && (net === before || net === after);
  const isReconciled = agrees && after !== null;
  return {
    fee,
    charges,
    taxes,
    originalTax,
    feeRefund,
    taxRefund,
    grossRefund,
    change,
    netBefore: agrees ? before : null,
    netAfter: isReconciled ? after : null,
    complete: isReconciled,
    partial: grossRefund !== null && gross !== null && grossRefund < gross,
  };
}
