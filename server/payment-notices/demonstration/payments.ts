import type { FundingSource, PaymentChannel, PaymentStatus } from '../../../contract/payment-notices';
import type { Id } from '../../../contract/values';
import { Lottery, Random } from '../../store/demo/random';
import { dayMs, storeInstant, storeTime } from '../../store/store-time';
import type { Movement, PaymentFacts } from '../records/movements';
import { chargesOf, settle } from './charges';
import { drawPayer, payee } from './payers';

/** Where a payment came in. */
export interface Till {
  merchant_id: Id;
  store_id: string;
  pos_id: string;
}

/** What the demonstration decides of a payment; all else follows from it. */
export interface DemoPayment extends Till {
  id: string;
  at: number;
  amount: number;
  channel: PaymentChannel;
  source: FundingSource;
  currency?: string;
  status?: PaymentStatus;
  /** The till's receipt, where it asked for the payment itself. */
  reference?: string;
  /** Given back so long after it was paid. */
  refunds?: { afterMs: number; amount: number }[];
  /** Until it can be spent; 0 when at once. */
  releaseDays?: number;
  facts?: Partial<PaymentFacts>;
}

const cardSources: readonly FundingSource[] = ['credit_card', 'debit_card', 'prepaid_card', 'mercado_cards'];
const cards = [
  { payment_method_id: 'debvisa', card_brand_name: 'Visa Débito', card_issuer_name: 'Banco Río Manso' },
  { payment_method_id: 'debmaster', card_brand_name: 'Mastercard Débito', card_issuer_name: 'Banco del Litoral Norte' },
  { payment_method_id: 'maestro', card_brand_name: 'Maestro', card_issuer_name: 'OTROS' },
  { payment_method_id: 'visa', card_brand_name: 'Visa', card_issuer_name: 'Banco Río Manso' },
  { payment_method_id: 'master', card_brand_name: 'Mastercard', card_issuer_name: 'Banco del Litoral Norte' },
  { payment_method_id: 'amex', card_brand_name: 'American Express', card_issuer_name: '' },
] as const;

/** Money that came in, or was to come in. The same number gives the same payment, with the same payer. */
export function incomeOf(payment: DemoPayment): Movement {
  const { id, at, amount, channel, source, status = 'approved', reference = '', releaseDays = 0 } = payment;
  const random = new Random(Number(id.slice(-9)));
  const isSettled = ['approved', 'in_mediation', 'refunded'].includes(status);
  const { refunded_minor = 0, ...figures } = isSettled
    ? settle(
        { id, amount },
        chargesOf(amount, channel, source),
        payment.refunds?.map((refund) => ({ at: storeInstant(at + refund.afterMs), amount: refund.amount })),
      )
    : failedFigures(status);
  const isTransfer = channel === 'transfer';
  return {
    ...placeOf(payment),
    id,
    direction: 'income',
    status,
    currency: payment.currency ?? 'ARS',
    channel,
    funding_source: source,
    paid_at: storeTime(at),
    amount_minor: amount,
    refunded_minor,
    reference,
    facts: {
      ...drawPayer(random, isTransfer),
      ...typeOf(source),
      ...(cardSources.includes(source) ? drawCard(random, source) : {}),
      operation_type: isTransfer ? 'money_transfer' : 'regular_payment',
      description: isTransfer ? 'Varios' : 'Compra',
      date_created: storeInstant(at - 4000),
      ...(isSettled ? { date_approved: storeInstant(at), ...releaseOf(at, releaseDays) } : {}),
      ...figures,
      ...payment.facts,
    },
  };
}

/** Money that went out: the provider keeps nothing of it. */
export function expenseOf(payment: DemoPayment & { to: string; description: string }): Movement {
  const { merchant_id, id, at, amount, channel, source, status = 'approved' } = payment;
  return {
    merchant_id,
    store_id: '',
    pos_id: '',
    id,
    direction: 'expense',
    status,
    currency: payment.currency ?? 'ARS',
    channel,
    funding_source: source,
    paid_at: storeTime(at),
    amount_minor: amount,
    refunded_minor: 0,
    reference: '',
    facts: {
      ...payee(new Random(Number(id.slice(-9))), payment.to),
      ...typeOf(source),
      operation_type: channel === 'transfer' ? 'money_transfer' : 'regular_payment',
      description: payment.description,
      date_created: storeInstant(at),
      ...(status === 'approved' ? { date_approved: storeInstant(at) } : {}),
      ...payment.facts,
    },
  };
}

/** Transfers reach the account, and no terminal. */
const placeOf = ({ merchant_id, store_id, pos_id, channel }: DemoPayment): Till =>
  channel === 'transfer' ? { merchant_id, store_id: '', pos_id: '' } : { merchant_id, store_id, pos_id };

/** Of a payment that is still open nobody knows yet what will arrive. */
const failedFigures = (status: PaymentStatus): Partial<PaymentFacts> & { refunded_minor?: number } =>
  ['rejected', 'cancelled', 'charged_back'].includes(status) ? { net_minor: 0 } : {};

function releaseOf(at: number, days: number): Partial<PaymentFacts> {
  return { money_release_at: storeInstant(at + days * dayMs), money_release_status: days > 0 ? 'pending' : 'released' };
}

function typeOf(source: FundingSource): Partial<PaymentFacts> {
  if (source === 'bank_account') return { payment_type_id: 'bank_transfer', payment_method: 'cvu' };
  if (source === 'other_wallet') return { payment_type_id: 'bank_transfer', payment_method: 'interop_transfer' };
  if (source === 'unknown') return {};
  return { payment_type_id: source === 'mercado_cards' ? 'prepaid_card' : source, payment_method: source };
}

function drawCard(random: Random, source: FundingSource): Partial<PaymentFacts> {
  const card = random.of(source === 'debit_card' ? cards.slice(0, 3) : cards.slice(3));
  const isHidden = random.chance(0.1);
  return {
    ...card,
    card_last_four: isHidden ? '' : String(random.whole(0, 9999)).padStart(4, '0'),
    card_last_four_hidden: isHidden,
    card_is_virtual: random.chance(0.1),
    installments: source === 'credit_card' && random.chance(0.2) ? random.of([3, 6]) : 1,
  };
}

/** A payment that the till took down, by one of the ways that come through the provider. */
export interface TillPayment {
  /** No other payment has it; a sale may have several. */
  number: number;
  at: number;
  amount: number;
  method: string;
  receipt: string;
  till: Till;
}

type Way = readonly [PaymentChannel, FundingSource, number];
/** How people pay who, at the till, are said to have paid in this way; the last number is the share. */
const waysOf: Readonly<Record<string, readonly Way[]>> = {
  qr: [
    ['qr', 'account_money', 40],
    ['qr', 'other_wallet', 30],
    ['qr', 'debit_card', 16],
    ['qr', 'bank_account', 14],
  ],
  mercado_pago: [
    ['qr', 'account_money', 58],
    ['qr', 'debit_card', 14],
    ['qr', 'credit_card', 9],
    ['qr', 'consumer_credits', 5],
    ['point_tap', 'debit_card', 6],
    ['payment_link', 'credit_card', 3],
    ['checkout', 'account_money', 2],
    ['online', 'credit_card', 1],
    ['pix', 'other_wallet', 2],
  ],
  transfer: [
    ['transfer', 'bank_account', 55],
    ['transfer', 'account_money', 25],
    ['transfer', 'other_wallet', 20],
  ],
  point: [
    ['point', 'debit_card', 50],
    ['point', 'credit_card', 35],
    ['point', 'prepaid_card', 8],
    ['point', 'mercado_cards', 7],
  ],
};
const lotteries = new Map(
  Object.entries(waysOf).map(([method, ways]) => [method, new Lottery(ways.map(([, , share]) => share))]),
);
export const electronicMethods = Object.keys(waysOf);

/** Days until the money of a card can be spent. */
const releaseDaysOf = (channel: PaymentChannel, source: FundingSource): number => {
  if (source === 'credit_card') return 10;
  return channel === 'point' || channel === 'checkout' ? 1 : 0;
};

/** A refused attempt before the payment has a number of its own. */
const idOf = (number: number, attempt: 0 | 1): string => String(121_000_000_000 + number * 2 + attempt);

/**
 * What the provider has of a payment at the till. In the past some went wrong: a first attempt was refused, or the money was
 * given back.
 */
export function movementsOfSale(
  { number, at, amount, method, receipt, till }: TillPayment,
  isPast: boolean,
): Movement[] {
  const random = new Random(number);
  const [channel, source] = waysOf[method]?.[lotteries.get(method)?.draw(random) ?? 0] ?? ['unknown', 'unknown'];
  const paidAt = at - random.whole(8, 70) * 1000;
  const payment: DemoPayment = {
    ...till,
    id: idOf(number, 1),
    at: paidAt,
    amount,
    channel,
    source,
    reference: channel === 'transfer' ? '' : receipt,
    releaseDays: releaseDaysOf(channel, source),
  };
  const luck = isPast ? random.next() : 1;
  if (luck < 0.02 && channel !== 'transfer')
    return [
      incomeOf({
        ...payment,
        id: idOf(number, 0),
        at: paidAt - 45_000,
        status: 'rejected',
        facts: { status_detail: random.of(['cc_rejected_insufficient_amount', 'bank_error', 'other']) },
      }),
      incomeOf(payment),
    ];
  if (luck < 0.024) return [incomeOf({ ...payment, status: 'refunded', refunds: [{ afterMs: 1_500_000, amount }] })];
  if (luck < 0.03) {
    const part = Math.round((amount * random.between(0.1, 0.6)) / 100) * 100;
    return [incomeOf({ ...payment, refunds: part > 0 ? [{ afterMs: 2_400_000, amount: part }] : [] })];
  }
  if (luck < 0.0305) return [incomeOf({ ...payment, status: 'charged_back' })];
  return [incomeOf(payment)];
}
