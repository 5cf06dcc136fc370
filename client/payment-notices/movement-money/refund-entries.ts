import { type MPPaymentDetail, type MPRefund, refundSources } from '../../../contract/payment-notices';
import { mostCharges } from './refund';

const sources: readonly string[] = Object.values(refundSources);

/** The refunds of this very payment; the provider may send others along. */
export function refundEntries({ id, refunds }: Partial<MPPaymentDetail>): MPRefund[] {
  const listed = Array.isArray(refunds) ? refunds : [];
  return listed
    .filter(
      (refund) =>
        /^\d{1,100}$/.test(refund?.id) && String(refund.payment_id) === String(id) && sources.includes(refund.source),
    )
    .slice(0, mostCharges);
}

const openStatuses: Readonly<Record<string, string>> = {
  pending: '处理中',
  in_process: '处理中',
  rejected: '失败',
  cancelled: '已取消',
};

/** Empty once the money is back with the payer. */
export const refundStatus = ({ status }: MPRefund): string =>
  status === 'approved' ? '' : (openStatuses[status] ?? '待核对');
