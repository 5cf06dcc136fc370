/*
 * Puts together what a row says about one movement, as plain data. activityItem takes the kind and
 * label from operationOf and the source of the money from fundingOf, and derives name, status and
 * flags from the same record. With a name, that becomes the title and the label moves to the
 * description; without one, the label is the title.
 */
import type { MPPaymentRecord, PaymentStatus } from '../../../contract/payment-notices';
import { cleanText } from '../console-state/clean-text';
import { none } from '../console-state/formats';
import { fundingOf } from '../console-state/funding';
import type { Pictogram } from '../totals/pictograms';
import { type ActivityAmount, activityAmount } from './amounts';
import type { PaymentTime } from './days';
import { hasRefund, operationOf } from './operations';
import { partyPicture } from './party-picture';

/** One movement as the list shows it. */
export interface ActivityItem {
  readonly id: string;
  readonly merchant: string;
  readonly title: string;
  /** What was done, where the title is the other party's name; else empty. */
  readonly description: string;
  readonly kind: Pictogram;
  readonly activityIcon: string;
  readonly settlementIcon: string;
  /** Where the money came from. */
  readonly method: string;
  readonly avatar: string;
  readonly amount: ActivityAmount;
  /** Empty for a payment that simply went through. */
  readonly status: string;
  readonly failed: boolean;
  /** The money isn't there, or not all of it. */
  readonly abnormal: boolean;
  /** Nobody knows yet how it ends. */
  readonly uncertain: boolean;
  readonly statusTone: 'is-negative' | '';
  readonly time: string;
  readonly timestamp: string;
}

const statusNames: Readonly<Record<PaymentStatus, string>> = {
  approved: '',
  pending: '处理中',
  in_process: '处理中',
  authorized: '待扣款',
  rejected: '失败',
  cancelled: '已取消',
  refunded: '已退款',
  charged_back: '已拒付',
  in_mediation: '争议中',
};
/**
 * Typed as unknown, so that a status outside PaymentStatus can be looked up as well.
 */
const lost: readonly unknown[] = ['rejected', 'cancelled', 'refunded', 'charged_back'] satisfies PaymentStatus[];

function statusText(record: Partial<MPPaymentRecord>): string {
  const { status = '', refunded_minor = 0, amount_minor = 0 } = record;
  // A refund is told before the status: approved with 40 of 100 given back reads 已部分退款, with all
  // 100 已退款.
  if (hasRefund(record)) return refunded_minor >= amount_minor ? '已退款' : '已部分退款';
  // An own key is asked for, since "toString" would otherwise find an inherited function.
  return Object.hasOwn(statusNames, status) ? statusNames[status as PaymentStatus] : '状态待确认';
}

/** Customers' names are no business of whoever stands behind the counter; a nickname names nobody. */
function partyName(record: Partial<MPPaymentRecord>, showCounterparty: boolean): string {
  const { direction, counterparty_name, counterparty_name_source } = record;
  if (direction === 'income' && !showCounterparty) return '';
  // The source "payer.nickname" ends this way; the label then becomes the title.
  if (direction === 'expense' && cleanText(counterparty_name_source).endsWith('.nickname')) return '';
  return cleanText(counterparty_name);
}

/**
 * Kinds that have a picture of their own. The rest, such as toll or card, show the picture of the
 * funding instead.
 */
const kindsWithPicture: readonly Pictogram[] = [
  'transfer',
  'point',
  'qr',
  'pix',
  'payment_link',
  'checkout',
  'point_tap',
];

export function activityItem(
  record: Partial<MPPaymentRecord>,
  time: PaymentTime | null,
  showCounterparty: boolean,
): ActivityItem {
  const { kind, label } = operationOf(record);
  const name = partyName(record, showCounterparty);
  const funding = fundingOf(record);
  const isLost = lost.includes(record.status);
  // A part given back of an approved payment counts too, although its status is not among the lost
  // ones.
  const abnormal = isLost || hasRefund(record);
  // abnormal rules out uncertain: a pending payment with a refund is abnormal alone. Without a
  // readable time the timestamp stays empty.
  return {
    id: String(record.id ?? ''),
    merchant: String(record.merchant_id ?? ''),
    title: name || label,
    description: name && label,
    kind,
    activityIcon: kindsWithPicture.includes(kind) ? kind : funding.icon,
    settlementIcon: funding.icon,
    method: funding.label,
    avatar: partyPicture(record.counterparty_avatar_data),
    amount: activityAmount(record),
    status: statusText(record),
    failed: record.status === 'rejected',
    abnormal,
    uncertain: !abnormal && record.status !== 'approved',
    statusTone: abnormal ? 'is-negative' : '',
    time: time?.clock ?? none,
    timestamp: (time && record.timestamp) || '',
  };
}
