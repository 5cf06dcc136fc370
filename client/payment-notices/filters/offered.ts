import type { PaymentChannel, PaymentStatus } from '../../../contract/payment-notices';
import { fundingLooks } from '../console-state/funding';
import { filterSelect, type PhoneFilterName, titleOf } from './chosen';

/** What can be chosen in one of the phone's filters. */
export interface OfferedChoice {
  readonly code: string;
  readonly name: string;
  /** As the provider's own app calls it. */
  readonly note?: string;
}

const channels = [
  { code: 'transfer', name: '转账', note: 'Transferencia' },
  { code: 'point', name: '刷卡机', note: 'Point' },
  { code: 'qr', name: '二维码', note: 'Código QR' },
  { code: 'pix', name: 'Pix', note: 'Pix' },
  { code: 'payment_link', name: '付款链接', note: 'Link de pago' },
  { code: 'checkout', name: '线上结账', note: 'Checkout' },
  { code: 'point_tap', name: '手机感应收款', note: 'Point Tap' },
] as const satisfies readonly (OfferedChoice & { code: PaymentChannel })[];

const fundingNotes: Readonly<Record<string, string>> = {
  debit_card: 'Tarjeta de débito',
  credit_card: 'Tarjeta de crédito',
  mercado_cards: 'Tarjetas Mercado Pago',
  account_money: 'Dinero disponible',
  consumer_credits: 'Mercado Crédito',
  prepaid_card: 'Tarjeta prepaga',
  bank_account: 'Cuenta bancaria',
  other_wallet: 'Saldo en otras billeteras',
};

const sources: readonly OfferedChoice[] = Object.entries(fundingLooks).map(([code, { label }]) => ({
  code,
  name: label,
  note: fundingNotes[code] ?? '',
}));

/** "" stands for those that nobody here knows. */
const statusOrder: readonly string[] = [
  'approved',
  'pending',
  'in_process',
  'authorized',
  'in_mediation',
  '',
  'rejected',
  'cancelled',
  'refunded',
  'charged_back',
] satisfies (PaymentStatus | '')[];

/** Several statuses that have one name stand where the first of them would. */
function rankOf({ code }: OfferedChoice): number {
  const ranks = code.split(',').map((status) => statusOrder.indexOf(status));
  return Math.min(...ranks.map((rank) => (rank < 0 ? statusOrder.indexOf('') : rank)));
}

/** Whoever looks for a status means its name: those that share one are one choice. */
export function statusChoices(listed: readonly OfferedChoice[]): OfferedChoice[] {
  const codes = new Map<string, string>();
  for (const { code, name } of listed) codes.set(name, [codes.get(name), code].filter(Boolean).join(','));
  return [...codes].map(([name, code]) => ({ code, name })).sort((a, b) => rankOf(a) - rankOf(b));
}

/** Marks the option that makes a select hold several codes. */
export const severalMark = 'data-mp-multi';

function choicesOfSelect(name: PhoneFilterName): readonly OfferedChoice[] {
  const listed = [...(filterSelect(name)?.options ?? [])]
    .filter((option) => option.value && option.value !== 'failures' && !option.hasAttribute(severalMark))
    // The provider's terminals are "radios" to whoever translates their names by machine.
    .map(({ value, text }) => ({ code: value, name: name === 'pos' ? text.replaceAll('收音机', '刷卡机') : text }));
  return name === 'status' ? statusChoices(listed) : listed;
}

export function offeredChoices(name: PhoneFilterName): readonly OfferedChoice[] {
  if (name === 'channel') return channels;
  const offered = name === 'funding' ? sources : choicesOfSelect(name);
  for (const choice of offered) knownNames.set(`${name} ${choice.code}`, choice.name);
  return offered;
}

/** Also of what is no longer offered. */
const knownNames = new Map<string, string>(channels.map(({ code, name }) => [`channel ${code}`, name]));

export const nameOfChoice = (name: PhoneFilterName, code: string): string =>
  knownNames.get(`${name} ${code}`) ?? `${titleOf(name)} ${code.split(':').at(-1)}`;
