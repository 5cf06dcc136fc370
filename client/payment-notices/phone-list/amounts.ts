/*
 * Turns a payment's amount into the text and the tone that its row shows. activityAmount first
 * turns away what isAmount refuses, then has the number written in its currency. A whole refund
 * wins over the direction: such an amount has no sign and a tone of its own.
 */
import type { MPPaymentRecord } from '../../../contract/payment-notices';
import { formatOf } from '../console-state/formats';
import { isAmount } from '../movement-money/amounts';
import { hasRefund } from './operations';

type Tone = '' | 'is-income' | 'is-expense' | 'is-refunded';

export interface ActivityAmount {
  readonly label: string;
  readonly tone: Tone;
}

const isCents = ({ type }: Intl.NumberFormatPart): boolean => type === 'decimal' || type === 'fraction';

/** Without cents where there are none: most amounts are whole, and the column is narrow. */
function amountText(minor: number, currency: string): string {
  const parts = formatOf(currency).formatToParts(minor / 100);
  // 150000 is written as 1.500, while 150050 keeps its cents as 1.500,50.
  const shown = minor % 100 === 0 ? parts.filter((part) => !isCents(part)) : parts;
  const text = shown.map(({ value }) => value).join('');
  return /^[A-Z]{3}$/.test(currency) ? text : `${text}（币种待确认）`;
}

/**
 * The refund must be above zero, or a payment of 0 with nothing given back would count as
 * refunded.
 */
const isWhollyRefunded = ({ status, refunded_minor = 0, amount_minor = 0 }: Partial<MPPaymentRecord>): boolean =>
  status === 'refunded' || (isAmount(refunded_minor) && refunded_minor > 0 && refunded_minor >= amount_minor);

const signs = { income: '+ ', expense: '- ' } as const;

function toneOf({ direction, status, ...record }: Partial<MPPaymentRecord>): Tone {
  if (direction === 'expense') return 'is-expense';
  return direction === 'income' && status === 'approved' && !hasRefund(record) ? 'is-income' : '';
}

export function activityAmount(record: Partial<MPPaymentRecord>): ActivityAmount {
  const { amount_minor, currency = '', direction } = record;
  if (!isAmount(amount_minor)) return { label: '金额待确认', tone: '' };
  const text = amountText(amount_minor, currency);
  if (isWhollyRefunded(record)) return { label: text, tone: 'is-refunded' };
  // An own key is asked for, so that a direction such as "toString" gets no sign.
  const sign = direction && Object.hasOwn(signs, direction) ? signs[direction] : '';
  return { label: `${sign}${text}`, tone: toneOf(record) };
}
