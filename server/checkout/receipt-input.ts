/*
 * Turns an uploaded sale into whole cents and refuses it unless its figures agree with each other.
 * `readReceipt` reads the lines and the payments, works out what each payment is worth in pesos,
 * and compares the sums with the totals that the till sent. A receipt without a list of payments
 * gets one made from its cash and transfer totals, so the same checks serve both. Finally the
 * change is taken off the pesos, which makes the takings add up to the price of the goods.
 */
import { decimalParts, exactly, rounded, times } from '../../client/core/prices/decimals';
import {
  type PaymentMethod,
  paymentMethods,
  type ServerReceiptItem,
  type UploadedPayment,
} from '../../contract/checkout';
import type { Cents, Decimal, Id, Instant } from '../../contract/values';
import { invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';

/** What one way of paying brought in, without the change. */
export interface Taking {
  method: PaymentMethod;
  /** Of dollars: US cents. */
  amount_minor: number;
  /**
   * In peso cents whatever the method, so takings of different methods can be added up.
   */
  equivalent_cents: Cents;
}

/** A sale as a till has kept it, in whole cents and checked: the shift's figures are added up from it. */
export interface SentReceipt {
  client_receipt_id: Id;
  receipt_number: string;
  created_at: Instant;
  shift_id: Id | null;
  cashier_entry_id: Id | null;
  /**
   * Added up from the lines here, not read from a field of the receipt.
   */
  total_cents: Cents;
  /**
   * What the customer handed over, with the change still in it; the pesos in `takings` are without
   * it.
   */
  cash_paid_cents: Cents;
  /**
   * Everything that wasn't paid in pesos, dollars and "fiado" included: the checks require cash
   * and this to make up the whole payment.
   */
  transfer_paid_cents: Cents;
  fiado_cents: Cents;
  item_count: number;
  /**
   * Null if the till sent no such list; `takings` is filled even then.
   */
  payments: UploadedPayment[] | null;
  items: ServerReceiptItem[];
  takings: Taking[];
}

const mostLines = 2000;
/**
 * The most that `cents` can read, twelve digits and two decimals. It's far below the largest
 * integer that a number holds exactly.
 */
const largestAmount = 99_999_999_999_999;
const sum = (amounts: readonly number[]): number => amounts.reduce((total, amount) => total + amount, 0);
const mismatch = () => invalidInput('这笔收银的付款与商品金额对不上，没有上传。请把这笔单据交给店主核对。');

export function readReceipt(fields: Fields): SentReceipt {
  const items = fields.records('items', mostLines).map(readItem);
  if (items.length === 0) throw invalidInput('收银单据里没有商品。', 'items');
  const cash_paid_cents = cents(fields, 'cash_paid_amount');
  const transfer_paid_cents = cents(fields, 'transfer_paid_amount');
  const payments = fields.has('payments') ? fields.records('payments', paymentMethods.length).map(readPayment) : null;
  // From here on both kinds of receipt look the same.
  const paid = payments?.map(worthOf) ?? totalsOnly(cash_paid_cents, transfer_paid_cents);
  const amountOf = (method: PaymentMethod): Cents =>
    sum(paid.filter((taking) => taking.method === method).map((taking) => taking.equivalent_cents));

  const total_cents = sum(items.map((item) => item.line_total_cents));
  const paidCents = sum(paid.map((taking) => taking.equivalent_cents));
  // For goods of 80.50 paid with 100.00 in cash this is 10000 - 8050 = 1950. A negative result
  // means that too little was paid.
  const change = paidCents - total_cents;
  // Each method may appear once, and the three totals sent must match the payments. A transfer of
  // 90.00 for goods of 80.50 fails without cash, as the 950 cents over can't be handed back out of
  // pesos.
  const isSound =
    new Set(paid.map(({ method }) => method)).size === paid.length &&
    amountOf('pesos') === cash_paid_cents &&
    paidCents === cash_paid_cents + transfer_paid_cents &&
    paidCents === cents(fields, 'paid_amount') &&
    paidCents <= largestAmount &&
    // Change is given in pesos, out of those that the customer gave.
    change >= 0 &&
    change <= cash_paid_cents;
  if (!isSound) throw mismatch();
  // Quantities are rounded to thousandths after adding, so 0.1 and 0.2 make 0.3 and not
  // 0.30000000000000004. Pesos that went back entirely as change leave no taking.
  return {
    client_receipt_id: fields.text('client_receipt_id', { max: 100 }),
    receipt_number: fields.text('receipt_number', { max: 60 }),
    created_at: readInstant(fields, 'created_at'),
    shift_id: fields.optionalText('shift_id', { max: 100 }) ?? null,
    cashier_entry_id: fields.optionalText('cashier_entry_id', { max: 100 }) ?? null,
    total_cents,
    cash_paid_cents,
    transfer_paid_cents,
    fiado_cents: amountOf('fiado'),
    item_count: Math.round(sum(items.map((item) => item.quantity)) * 1000) / 1000,
    payments,
    items,
    takings: paid
      .map((taking) => (taking.method === 'pesos' ? less(taking, change) : taking))
      .filter(({ equivalent_cents }) => equivalent_cents > 0),
  };
}

/**
 * Only for pesos, where both amounts are the same number. For dollars the change would have to be
 * converted first.
 */
const less = ({ method, equivalent_cents }: Taking, change: Cents): Taking => {
  const kept = equivalent_cents - change;
  return { method, amount_minor: kept, equivalent_cents: kept };
};

/** "12.50", as tills write amounts. */
function cents(fields: Fields, name: string): Cents {
  // With exactly two decimals required, dropping the point is enough: "12.50" becomes 1250 without
  // any fraction to round. A minus sign doesn't match.
  const text = fields.text(name, { pattern: /^\d{1,12}\.\d\d$/, message: '收银单据的金额格式不正确。' });
  return Number(text.replace('.', ''));
}

function readInstant(fields: Fields, name: string): Instant {
  // `Date.parse` alone would accept other spellings too, so the pattern asks for an ISO date
  // first. A month 13 passes the pattern and is caught as NaN.
  const at = Date.parse(fields.text(name, { max: 40, pattern: /^\d{4}-\d\d-\d\dT/ }));
  if (Number.isNaN(at)) throw invalidInput('收银单据的时间不正确。', name);
  // Always written in UTC, whatever offset the till used.
  return new Date(at).toISOString();
}

function readItem(item: Fields): ServerReceiptItem {
  const unit_price_cents = cents(item, 'unit_price');
  const quantity = item.number('quantity', { min: 0.001, max: 1_000_000 });
  // A price of 1,000,000,000.00 times 1000 comes to 100,000,000,000,000 cents, one above the
  // limit, and is refused.
  if (unit_price_cents * quantity > largestAmount) throw mismatch();
  return {
    barcode: item.keptText('barcode'),
    name: item.keptText('name'),
    specification: item.keptText('specification'),
    unit: item.keptText('unit'),
    unit_price_cents,
    quantity,
    line_total_cents: cents(item, 'line_total'),
    discount_cents: item.has('discount_amount') ? cents(item, 'discount_amount') : 0,
    promotion_info: item.keptText('promotion_info'),
    promotion_rule_id: item.keptText('promotion_rule_id'),
    scale_barcode: item.keptText('scale_barcode'),
    source: item.keptText('source'),
  };
}

function readPayment(payment: Fields): UploadedPayment {
  // The method decides which further field is required: a rate for dollars, a customer for
  // "fiado". An amount of zero isn't a payment and is refused.
  const method = payment.oneOf('method', paymentMethods, '收银单据里有不能识别的付款方式。');
  return {
    method,
    amount_minor: payment.whole('amount_minor', { min: 1, max: largestAmount }),
    ...(method === 'dollars' ? { exchange_rate: readRate(payment) } : {}),
    ...(method === 'fiado' ? { customer_ref: payment.text('customer_ref', { max: 128 }) } : {}),
  };
}

const readRate = (payment: Fields): Decimal =>
  payment.text('exchange_rate', { max: 20, pattern: /^\d+(\.\d{1,6})?$/, message: '美元汇率不正确。' });

/**
 * A rate is there only for dollars; without one the amount is in peso cents already. 1000 US cents
 * at "1050.5" are worth 1,050,500.
 */
const worthOf = ({ method, amount_minor, exchange_rate }: UploadedPayment): Taking => ({
  method,
  amount_minor,
  equivalent_cents: exchange_rate === undefined ? amount_minor : inPesos(amount_minor, exchange_rate),
});

/** To the nearest cent, halves upward, in whole numbers: the till has reckoned in the same way. */
function inPesos(dollarCents: number, rate: Decimal): Cents {
  const pesos = decimalParts(rate);
  if (!pesos) throw mismatch();
  // Multiplied exactly and rounded once at the end: 3 cents at "0.5" are 1.5 and become 2. Another
  // rounding here could differ from the till's by a cent, and the sale would be refused as a
  // mismatch.
  return rounded(times(exactly(dollarCents), pesos), 0);
}

/** Of a sale that older tills have kept. */
const totalsOnly = (cash: Cents, transfer: Cents): Taking[] =>
  [
    { method: 'pesos' as const, amount_minor: cash, equivalent_cents: cash },
    { method: 'transfer' as const, amount_minor: transfer, equivalent_cents: transfer },
  ].filter(({ equivalent_cents }) => equivalent_cents > 0);
