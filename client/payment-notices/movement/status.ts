import type { MPPaymentDetail } from '../../../contract/payment-notices';
import { hasRefund } from '../movement-money/refund';
import { awaitingRelease, type ReleaseModel } from '../movement-money/release';
import type { MPActivityItem } from '../published';

type Payment = Partial<MPPaymentDetail>;

/** The list says nothing of a payment that simply went through. */
export const statusText = ({ direction }: Payment, item: MPActivityItem): string =>
  item.status || (direction === 'expense' ? '付款成功' : '收款成功');

export type StatusTone = 'good' | 'bad' | 'pending';
const lost = ['rejected', 'cancelled', 'refunded', 'charged_back'];

/** Money that can't be spent yet isn't there yet. */
export function statusTone(payment: Payment, release: ReleaseModel | null): StatusTone {
  if (release) return release.statusLabel === awaitingRelease ? 'pending' : 'good';
  if (lost.includes(payment.status ?? '') || hasRefund(payment)) return 'bad';
  return payment.status === 'approved' ? 'good' : 'pending';
}
