import type { FundingSource } from '../../../contract/payment-notices';
import { html, type Markup, rawHtml } from '../../core/dom';

/** Where a payer's money came from, which has nothing to do with the way by which it was collected. */

interface FundingLook {
  readonly label: string;
  /** As the provider's own app calls it; "" where it has no name. */
  readonly spanish: string;
  /** Of the till's pictures and our own drawings. */
  readonly icon: string;
}

/** In the order in which they are offered. */
export const fundingLooks: Readonly<Record<FundingSource, FundingLook>> = {
  debit_card: { label: '现金卡', spanish: 'Tarjeta de débito', icon: 'debit' },
  credit_card: { label: '信用卡', spanish: 'Tarjeta de crédito', icon: 'credit' },
  mercado_cards: { label: 'MP银行卡', spanish: 'Tarjetas Mercado Pago', icon: 'mercado_pago' },
  account_money: { label: 'MP钱包', spanish: 'Dinero disponible', icon: 'mercado_pago' },
  consumer_credits: { label: 'MP信用额度', spanish: 'Mercado Crédito', icon: 'mercado_pago' },
  prepaid_card: { label: '预付卡', spanish: 'Tarjeta prepaga', icon: 'credit' },
  bank_account: { label: '银行账户', spanish: 'Cuenta bancaria', icon: 'bank_account' },
  other_wallet: { label: '其他钱包余额', spanish: 'Saldo en otras billeteras', icon: 'other_wallet' },
  unknown: { label: '待确认', spanish: '', icon: 'payment' },
};

/** What tells it, of a movement in the list or of one that was opened. */
export interface FundingFacts {
  readonly funding_source?: string;
  readonly method?: string;
  readonly payment_type_id?: string;
  /** A code, or an object that has it as its `id`. */
  readonly payment_method?: unknown;
  readonly payment_method_id?: unknown;
  readonly provider_payment_type?: string;
}

const isFundingSource = (code: string): code is FundingSource => Object.hasOwn(fundingLooks, code);

function paymentMethodOf({ payment_method, payment_method_id }: FundingFacts): unknown {
  const method = payment_method || payment_method_id;
  return typeof method === 'object' && method !== null && 'id' in method ? method.id : method;
}

export function fundingCode(facts?: FundingFacts | null): FundingSource {
  const code = facts?.funding_source || facts?.method || facts?.payment_type_id || 'unknown';
  const isBankTransfer =
    ['bank_account', 'bank_transfer'].includes(code) ||
    (code === 'unknown' && facts?.provider_payment_type === 'bank_transfer');
  // Wallets reach one another by the banks' network, but it is no bank's money.
  if (isBankTransfer) return facts && paymentMethodOf(facts) === 'interop_transfer' ? 'other_wallet' : 'bank_account';
  return isFundingSource(code) ? code : 'unknown';
}

export const fundingOf = (facts?: FundingFacts | null): FundingLook => fundingLooks[fundingCode(facts)];

const bankPicture = rawHtml(
  '<img class="mp-funding-bank-icon" src="/icons/funding-bank-account.png" width="24" height="24" alt="" aria-hidden="true" decoding="async">',
);

/** Only a bank account has a picture of its own here. */
export const fundingPicture = (code: string): Markup => (code === 'bank_account' ? bankPicture : html``);

/** A label with its picture, for a line of text. */
export const fundingHtml = (label: string, code: string): Markup => html`${fundingPicture(code)}${label}`;

/** What the ways of the money are called: whoever looks at one direction means receiving, or paying. */
export function channelTitle(direction: string): string {
  return { income: '收款方式', expense: '付款方式' }[direction] ?? '收支方式';
}
