/*
 * Decides from a payment's description, channel, method and type what was done, and names it.
 * operationOf takes the first entry of operations that applies, then picks one of its labels by
 * direction, status and refund. The order of that list is therefore a rule: toll stands before the
 * channels, and the entry that accepts everything must stay last.
 */
import type { MPPaymentRecord } from '../../../contract/payment-notices';
import { cleanText } from '../console-state/clean-text';
import type { Pictogram } from '../totals/pictograms';

/** What a movement is called, by what was done. */

interface Operation {
  readonly kind: Pictogram;
  readonly applies: (record: Partial<MPPaymentRecord>) => boolean;
  readonly income: string;
  readonly expense: string;
  /** Where nobody says whether money came or went. */
  readonly other: string;
  /** An income that went through, and of which nothing was given back. */
  readonly settled?: string;
}

/**
 * "peaje" counts when it is the whole description, whereas "telepase" may stand anywhere in it, as
 * in "TelePase 12".
 */
function isToll({ description }: Partial<MPPaymentRecord>): boolean {
  const text = cleanText(description, 500).toLowerCase();
  return text === 'peaje' || text.includes('telepase') || /pago\s+de\s+peaje/.test(text);
}

const throughChannel =
  (channel: string): Operation['applies'] =>
  (record) =>
    record.channel === channel;

/**
 * These outrank the method. Transfer is tried before them, so without this list a qr payment by
 * bank_transfer would be called a transfer.
 */
const channelsOfTheirOwn = ['point', 'qr', 'pix', 'payment_link', 'checkout', 'point_tap', 'online'];
const transferTypes = ['money_transfer', 'bank_transfer', 'transfer'];
const cards = ['credit_card', 'debit_card', 'prepaid_card'];

/**
 * A missing channel counts as unknown, so the method or the type can still make it a transfer.
 */
function isTransfer({ channel = 'unknown', method, operation_type = '' }: Partial<MPPaymentRecord>): boolean {
  if (channel === 'transfer') return true;
  return (
    !channelsOfTheirOwn.includes(channel) && (method === 'bank_transfer' || transferTypes.includes(operation_type))
  );
}

/**
 * Shared by the card and the payment entries, which differ in kind and not in words.
 */
const unnamed = { income: '收款记录', expense: '付款支出', other: '收支记录', settled: '收款到账' };

/** The first that applies names the movement. */
const operations: readonly Operation[] = [
  { kind: 'toll', applies: isToll, income: '高速通行费', expense: '高速通行费', other: '高速通行费' },
  {
    kind: 'transfer',
    applies: isTransfer,
    income: '转账记录',
    expense: '转账支出',
    other: '转账记录',
    settled: '收到转账',
  },
  {
    kind: 'point',
    applies: throughChannel('point'),
    income: '刷卡机收款',
    expense: '刷卡机付款',
    other: '刷卡机交易',
  },
  { kind: 'qr', applies: throughChannel('qr'), income: '二维码收款', expense: '二维码付款', other: '二维码交易' },
  { kind: 'pix', applies: throughChannel('pix'), income: 'Pix收款', expense: 'Pix付款', other: 'Pix收款' },
  {
    kind: 'payment_link',
    applies: throughChannel('payment_link'),
    income: '付款链接收款',
    expense: '付款链接付款',
    other: '付款链接收款',
  },
  {
    kind: 'checkout',
    applies: throughChannel('checkout'),
    income: '线上结账收款',
    expense: '线上结账付款',
    other: '线上结账收款',
  },
  {
    kind: 'point_tap',
    applies: throughChannel('point_tap'),
    income: '手机感应收款',
    expense: '手机感应付款',
    other: '手机感应收款',
  },
  { kind: 'online', applies: throughChannel('online'), income: '线上收款', expense: '线上付款', other: '线上交易' },
  { kind: 'card', applies: ({ method = '' }) => cards.includes(method), ...unnamed },
  { kind: 'payment', applies: () => true, ...unnamed },
];

/**
 * A missing figure becomes NaN, and NaN > 0 is false, so it counts as no refund.
 */
export const hasRefund = ({ refunded_minor }: Partial<MPPaymentRecord>): boolean => Number(refunded_minor) > 0;

export function operationOf(record: Partial<MPPaymentRecord>): { kind: Pictogram; label: string } {
  const { kind, ...labels } = operations.find(({ applies }) => applies(record)) ?? { kind: 'payment', ...unnamed };
  const isSettled = record.status === 'approved' && !hasRefund(record);
  if (record.direction === 'expense') return { kind, label: labels.expense };
  if (record.direction !== 'income') return { kind, label: labels.other };
  // A settled transfer reads 收到转账, a pending one 转账记录. An operation without a settled label, such
  // as point, uses its income label for both.
  return { kind, label: (isSettled && labels.settled) || labels.income };
}
