/*
 * Turns the text fields of a request into a PaymentsQuery and tests kinds against it. Reading
 * refuses what can't be understood by throwing; isChosen then works on the finished query without
 * touching the database. Range, amount and reference aren't part of a kind, so isChosen passes
 * over them and they have to be applied to the payments themselves.
 */
import { parseNumber } from '../../../client/ui/numbers/argentine-numbers';
import {
  failedPaymentStatuses,
  fundingSources,
  type MPRecordsQuery,
  type MultiSelectFilter,
  paymentChannels,
} from '../../../contract/payment-notices';
import { invalidInput } from '../../requests/errors';
import { Fields } from '../../requests/input';
import { readSalesRange, type SalesRange } from '../../sales/range';
import type { PaymentKind } from './kinds';

/** What a list of movements is asked for. Nothing chosen is no filter. */
export interface PaymentsQuery {
  range: SalesRange;
  merchant: string;
  selected: Record<MultiSelectFilter, string[]>;
  channels: string[];
  fundingSources: string[];
  /** As they were sent: sources of money, channels or groups of them. */
  methods: string[];
  /**
   * Set only when an amount is looked for, in hundredths; never together with a reference.
   */
  amountMinor: number | undefined;
  reference: string;
}

export function readPaymentsQuery(query: Fields<keyof MPRecordsQuery>): PaymentsQuery {
  const methods = codesOf(query, 'method');
  const sources = codesOf(query, 'funding_source');
  const text = query.optionalText('query', { max: 100 }) ?? '';
  // Without a query_mode the text is taken for an amount.
  const isReference = query.has('query_mode') && query.oneOf('query_mode', ['amount', 'reference']) === 'reference';
  // "failures" is spelled out into its statuses here, so that kinds can be compared code by code.
  return {
    range: readPaymentsRange(query),
    merchant: query.optionalText('merchant') ?? '',
    selected: {
      direction: codesOf(query, 'direction'),
      status: codesOf(query, 'status').flatMap((status) => (status === 'failures' ? failedPaymentStatuses : status)),
      store: codesOf(query, 'store'),
      pos: codesOf(query, 'pos'),
    },
    channels: codesOf(query, 'channel'),
    // A phone that doesn't know yet whether we can tell them apart sends the sources as methods only.
    fundingSources: sources.length > 0 ? sources : methods.filter((method) => isAmong(fundingSources, method)),
    methods,
    amountMinor: text && !isReference ? readAmount(text) : undefined,
    reference: isReference ? text : '',
  };
}

/** Each code once. */
function codesOf(query: Fields<keyof MPRecordsQuery>, name: keyof MPRecordsQuery): string[] {
  // " qr,,qr,pix" gives qr and pix: trimmed, without blanks, in the order of first mention.
  const codes = (query.optionalText(name, { max: 2000 }) ?? '').split(',').map((code) => code.trim());
  return [...new Set(codes)].filter((code) => code !== '');
}

/** Days, or minutes within them. */
export function readPaymentsRange(query: Fields<'start' | 'end'>): SalesRange {
  // "2026-03-12" is a day, "2026-03-12T15:42" a minute; anything longer than ten characters is
  // passed on as a time as well as a day.
  const start = query.text('start', { message: '请选择开始日期。' });
  const end = query.text('end', { message: '请选择结束日期。' });
  return readSalesRange(
    new Fields({
      start_date: start.slice(0, 10),
      end_date: end.slice(0, 10),
      ...(start.length > 10 ? { start_at: start } : {}),
      ...(end.length > 10 ? { end_at: end } : {}),
    }),
  );
}

function readAmount(text: string): number {
  const amount = parseNumber(text);
  // Where parseNumber finds no number, NaN fails the check below. Rounding is needed because 0.29
  // * 100 gives 28.999999999999996.
  const minor = Math.round((amount ?? Number.NaN) * 100);
  if (!Number.isSafeInteger(minor) || minor < 0) throw invalidInput('请只输入金额，例如 12.500,50。', 'query');
  return minor;
}

/**
 * Filters of different names must all agree, while the codes within one are alternatives.
 */
export const isChosen =
  ({ merchant, selected, channels, fundingSources, methods }: PaymentsQuery) =>
  (kind: PaymentKind): boolean =>
    (merchant === '' || merchant === kind.merchant_id) &&
    allows(selected.direction, kind.direction) &&
    allows(selected.status, kind.status) &&
    allows(selected.store, kind.store_id) &&
    allows(selected.pos, kind.pos_id) &&
    allows(channels, kind.channel) &&
    allows(fundingSources, kind.funding_source) &&
    (methods.length === 0 || methods.some((method) => isMethodOf(kind, method)));

const allows = (chosen: readonly string[], code: string): boolean => chosen.length === 0 || chosen.includes(code);

const cards: readonly string[] = ['credit_card', 'debit_card', 'prepaid_card'];

/**
 * "cards" and "bank_transfer" are no codes of a kind, so they are translated first. A method that
 * is known nowhere matches no kind.
 */
function isMethodOf({ channel, funding_source }: PaymentKind, method: string): boolean {
  if (method === 'cards') return cards.includes(funding_source);
  if (method === 'bank_transfer') return funding_source === 'bank_account';
  // "unknown" is a word of both: who looks for it doesn't know where the money comes from.
  if (isAmong(fundingSources, method)) return funding_source === method;
  return isAmong(paymentChannels, method) && channel === method;
}

const isAmong = (codes: readonly string[], code: string): boolean => codes.includes(code);
