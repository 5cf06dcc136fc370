/*
 * Turns typed payments into whole cents and decides whether they can settle a total. The main path
 * checks the list as a whole, converts each entry, drops the zeros and then sums what is left in
 * pesos. Any rule that is broken on the way throws a PaymentError, which ends as an invalid result
 * with its text, so callers needn't catch it. A second, simpler calculation serves tills that know
 * just cash and online, and shares none of these steps.
 */
import { type PaymentMethod, paymentMethods } from '../../../contract/checkout';
import type { Cents } from '../../../contract/values';
import { decimalParts, halfUp } from '../../core/prices/decimals';
import { currencyOf, isPaymentMethod } from '../payment-methods/catalogue';
import type { PaymentEntry, PaymentValidation } from '../services';
import { toCents } from '../session/typed-money';
import { strictPaymentCents } from './typed-amount';

/** One way to pay as it was typed. */
export interface PaymentInput {
  /**
   * Any text may come in here; it is checked against the known methods before use.
   */
  method: string;
  value: string;
  /** Of dollars: pesos for one. */
  exchange_rate?: string | undefined;
  /** Of credit: who owes it. */
  customer_ref?: string | undefined;
}

/**
 * Counted after the spaces at both ends are gone.
 */
const longestCustomer = 128;
/**
 * Zeros at the end don't count: 1050.500000 has one decimal.
 */
const mostRateDecimals = 4;

/** What is wrong with the payments, in the cashier's words. */
class PaymentError extends Error {}

/**
 * Whether the customer can pay so, and what he gets back. Change comes out of the cash in pesos alone. Too little is no
 * mistake yet: `difference` says how much is missing.
 */
export function methodPaymentAmounts(
  total: Cents,
  entries: readonly PaymentInput[],
  enabled: readonly string[],
): PaymentValidation {
  try {
    const isInput = Number.isSafeInteger(total) && total >= 0 && Array.isArray(entries) && Array.isArray(enabled);
    if (!isInput || entries.length > paymentMethods.length) throw new PaymentError('付款数据不正确，请重新打开结账');
    const codes = entries.map(({ method }) => method);
    // Runs before zeros are dropped, so a method listed twice fails even if both amounts are
    // blank.
    if (!codes.every(isPaymentMethod) || new Set(codes).size !== codes.length) {
      throw new PaymentError('付款方式重复或不存在，请重新打开结账');
    }
    return validation(
      total,
      entries.flatMap((entry) => paymentEntry(entry, enabled) ?? []),
    );
  } catch (error) {
    // Other errors are faults of the program and go on to the caller instead of being shown as a
    // payment mistake.
    if (error instanceof PaymentError) return { valid: false, error: error.message };
    throw error;
  }
}

function validation(total: Cents, payments: PaymentEntry[]): PaymentValidation {
  // Without a method it adds up everything, in pesos.
  const sumOf = (method?: PaymentMethod): Cents =>
    payments.reduce((sum, entry) => (method && entry.method !== method ? sum : sum + entry.equivalent_cents), 0);
  const paid = sumOf();
  if (!Number.isSafeInteger(paid)) throw new PaymentError('付款合计过大');
  const [cash, fiado] = [sumOf('pesos'), sumOf('fiado')];
  const difference = paid - total;
  // For 10,00, a payment of 12,00 by qr alone leaves 2,00 of change and no cash to take it from. A
  // negative difference passes.
  if (difference > cash) throw new PaymentError('找零只能从比索现金里找，请减少其他付款方式的金额');
  // Credit brings in no money and change goes out again: 1100 paid with 700 on credit for a total
  // of 1000 gives 1100 - 700 - 100 = 300.
  const received = paid - fiado - Math.max(0, difference);
  return { valid: true, payments, paid, cash, transfer: paid - cash, difference, fiado, received };
}

/** Null for what isn't used. */
function paymentEntry(input: PaymentInput, enabled: readonly string[]): PaymentEntry | null {
  const method = input.method as PaymentMethod;
  const amount_minor = strictPaymentCents(input.value);
  if (Number.isNaN(amount_minor)) throw new PaymentError('付款金额不正确，最多两位小数');
  // Must come before the checks below, so that an unused row needs no enabled method, rate or
  // customer.
  if (amount_minor === 0) return null;
  if (!enabled.includes(method)) throw new PaymentError('这种付款方式没有启用');
  const entry: PaymentEntry = { method, amount_minor, currency: currencyOf(method), equivalent_cents: amount_minor };
  if (method === 'dollars') {
    const exchange_rate = plainRate(input.exchange_rate);
    return { ...entry, exchange_rate, equivalent_cents: pesosFor(amount_minor, exchange_rate) };
  }
  return method === 'fiado' ? { ...entry, customer_ref: customerOf(input) } : entry;
}

function customerOf({ customer_ref = '' }: PaymentInput): string {
  const customer = customer_ref.trim();
  if (customer && customer.length <= longestCustomer) return customer;
  throw new PaymentError('赊账必须填写顾客信息（最多128字）');
}

function plainRate(typed = ''): string {
  // Only the first comma is replaced and grouping isn't understood: "1.050,5" becomes "1.050.5"
  // and is refused, so the caller has to pass plain digits.
  const rate = typed.trim().replace(',', '.');
  const [, whole, decimals = ''] = /^(\d+)(?:\.(\d{1,6}))?$/.exec(rate) ?? [];
  if (whole === undefined) throw new PaymentError('请填写美元汇率（一美元合多少比索）');
  if (decimals.replace(/0+$/, '').length > mostRateDecimals) throw new PaymentError('美元汇率最多四位小数');
  return rate;
}

/** To the nearest cent, halves up. */
function pesosFor(dollarCents: number, rate: string): Cents {
  const pesos = decimalParts(rate);
  if (!pesos?.n) throw new PaymentError('美元汇率必须大于 0');
  // BigInt keeps the product exact beyond the safe integers; the limit is checked before it
  // becomes a number again. 1000 cents at 1050.5 give 1050500.
  const cents = halfUp(BigInt(dollarCents) * pesos.n, pesos.d);
  if (cents > BigInt(Number.MAX_SAFE_INTEGER)) throw new PaymentError('美元换算金额过大');
  return Number(cents);
}

interface CashAndOnline {
  valid: boolean;
  cash: Cents;
  transfer: Cents;
  paid?: Cents;
  difference?: Cents;
  error?: string;
}

/** The same for tills that know two ways to pay: cash, and all the rest. */
export function paymentAmounts(total: Cents, cashText: unknown, onlineText: unknown): CashAndOnline {
  const [cash = 0, transfer = 0] = [cashText, onlineText].map((value) => {
    const text = String(value ?? '').trim();
    return text ? toCents(text) : 0;
  });
  // Written as a negation so that NaN, from text that can't be read, fails too; `cash < 0` would
  // let it through.
  if (!(cash >= 0 && transfer >= 0)) return { valid: false, cash, transfer };
  const sums = { cash, transfer, paid: cash + transfer, difference: cash + transfer - total };
  // While the online part is no more than the total, any change is no more than the cash. Paying
  // too little is valid here as well, with a negative difference.
  if (transfer <= total) return { valid: true, ...sums };
  return { valid: false, ...sums, error: '线上付款不能超过应收金额；请核对到账金额，找零仅从现金付款计算' };
}
