import type { ServerReceipt } from '../../../contract/checkout';
import type { ScopedIdentity } from '../../core/identity';
import { receiptPaymentEntries } from '../payments/ledger-rows';
import type { CheckoutReceipt, CheckoutShiftContext } from '../services';
import { shiftMatchesScope } from '../session/belonging';
import { checkout } from '../state';

/** What a sale must know of itself to be printed, now and next week. */

const unknown = '—';

/** Which register and which cashier stand on the paper. */
export function identity(
  register: { register_code: string } | null | undefined,
  context: CheckoutShiftContext | null,
  scope: ScopedIdentity,
): { register: string; operator: string } {
  const staff = context?.staff;
  // Without the network only the sign-in knows who works here.
  const entry = shiftMatchesScope(checkout.cashierEntry?.shift, scope) ? checkout.cashierEntry : undefined;
  const codes = [
    context?.shift?.register_code,
    register?.register_code,
    staff?.register_code,
    entry?.shift.register_code,
  ];
  const people = [
    staff?.operator_code,
    staff?.cashier_code,
    entry?.cashier.number,
    context?.user_id,
    scope.account_key,
  ];
  return { register: firstOf(codes), operator: firstOf(people) };
}

const firstOf = (texts: readonly (string | undefined)[]): string => String(texts.find(Boolean) ?? unknown);

const paymentFields = [
  'cash_paid_cents',
  'transfer_paid_cents',
  'change_cents',
  'payments',
  'received_cents',
  'fiado_cents',
] as const;

export function restorePayments(receipt: CheckoutReceipt, record: Partial<ServerReceipt>): Partial<CheckoutReceipt> {
  const lacking = paymentFields.filter(
    (field) => (receipt[field] ?? null) === null && (record[field] ?? null) !== null,
  );
  return Object.fromEntries(lacking.map((field) => [field, record[field]]));
}

/** The server keeps the dollars and their rate; the paper shows pesos. */
export function withPesoValues(receipt: CheckoutReceipt): CheckoutReceipt {
  const payments = receiptPaymentEntries(receipt);
  return payments ? { ...receipt, payments } : receipt;
}
