/*
 * Turns a receipt into the rows that the till's ledger keeps. Listed payments are written back as
 * typed amounts and run through the same calculation as the payment dialog, so stored equivalents
 * are never taken over. Receipts without such a list fall back to their cash and transfer totals.
 */
import { paymentMethods } from '../../../contract/checkout';
import type { Cents, Id, Instant } from '../../../contract/values';
import { currencyOf } from '../payment-methods/catalogue';
import type { CheckoutReceipt, PaymentEntry } from '../services';
import { methodPaymentAmounts, type PaymentInput } from './amounts';

/** A payment as the till's own ledger keeps it. */
interface PaymentLedgerRow {
  /**
   * Built from the receipt's id and the payment type, so the same receipt gives the same ids
   * again.
   */
  payment_id: string;
  transaction_id: Id;
  payment_type: string;
  /**
   * Always the peso value; for dollars, `amount_minor` holds the amount in the payment's own
   * currency.
   */
  amount_cents: Cents;
  status: 'committed';
  created_at: Instant;
  method?: string;
  amount_minor?: number;
  currency?: 'ARS' | 'USD';
  equivalent_cents?: Cents;
  exchange_rate?: string;
  customer_ref?: string;
  /** What stays in the drawer or arrives on an account, and what the customer owes. */
  received_cents?: Cents;
  receivable_cents?: Cents;
}

/** Receipts of older releases, and what the server sends back, may know less about their payments. */
type PaidReceipt = Partial<Pick<CheckoutReceipt, 'cash_paid_cents' | 'transfer_paid_cents' | 'change_cents'>> & {
  client_receipt_id: Id;
  payments?: readonly StoredPayment[] | null | undefined;
  payload?: { payments?: readonly StoredPayment[] | null | undefined };
};

type StoredPayment = Pick<PaymentEntry, 'method' | 'amount_minor' | 'exchange_rate' | 'customer_ref'>;

/** Checked and reckoned anew, whatever they carry; null where only cash and the rest are known. */
export function receiptPaymentEntries(receipt: Pick<PaidReceipt, 'payments' | 'payload'>): PaymentEntry[] | null {
  // An empty list on the receipt itself still counts as a list; the payload is asked only when
  // there is none.
  const payments = receipt.payments ?? receipt.payload?.payments;
  if (!Array.isArray(payments)) return null;
  // What was due plays no part here, so the total is merely the largest safe integer. All known
  // methods are passed, not just those that the shop has enabled now.
  const result = methodPaymentAmounts(Number.MAX_SAFE_INTEGER, payments.map(asTyped), paymentMethods);
  if (!result.valid) throw new Error(result.error);
  return result.payments;
}

function asTyped({ method, amount_minor, exchange_rate, customer_ref }: StoredPayment): PaymentInput {
  if (!Number.isSafeInteger(amount_minor) || amount_minor < 0) throw new Error('收银记录里的付款金额不正确');
  // Padding keeps a digit before the point: 5 becomes "005" and then "0.05", 1000 becomes "10.00".
  const cents = String(amount_minor).padStart(3, '0');
  return { method, value: `${cents.slice(0, -2)}.${cents.slice(-2)}`, exchange_rate, customer_ref };
}

export function paymentLedgerRows(receipt: PaidReceipt, created_at: Instant): PaymentLedgerRow[] {
  const transaction_id = String(receipt.client_receipt_id);
  const row = (payment_type: string, amount_cents: Cents): PaymentLedgerRow => ({
    payment_id: `payment:${transaction_id}:${payment_type}`,
    transaction_id,
    payment_type,
    amount_cents,
    status: 'committed',
    created_at,
  });
  const entries = receiptPaymentEntries(receipt);
  if (entries) {
    return entries.map((entry) => ({ ...row(entry.method, entry.equivalent_cents), ...detailsOf(entry, receipt) }));
  }
  const { cash_paid_cents: cash = 0, transfer_paid_cents: transfer = 0 } = receipt;
  // A total that is missing or 0 leaves no row.
  return [row('CASH', cash), row('TRANSFER', transfer)].filter(({ amount_cents }) => amount_cents > 0);
}

function detailsOf(entry: PaymentEntry, { change_cents = 0 }: PaidReceipt): Partial<PaymentLedgerRow> {
  const { method, equivalent_cents } = entry;
  const isCredit = method === 'fiado';
  // Change is taken from the pesos alone: 500 given with 200 back leaves 300. Other methods keep
  // their full equivalent.
  const kept = method === 'pesos' ? equivalent_cents - change_cents : equivalent_cents;
  return {
    ...entry,
    currency: currencyOf(method),
    received_cents: isCredit ? 0 : kept,
    receivable_cents: isCredit ? equivalent_cents : 0,
  };
}
