import type { CashierShift, PaymentMethod, ShiftTotals } from '../../../contract/checkout';
import type { Cents } from '../../../contract/values';
import { $ } from '../../core/dom';
import { newestOfShift, openReceipts } from '../ledger/receipt-store';
import { reconcileServerReceipts } from '../ledger/reconciling';
import { isOfThisTill } from '../ledger/sending';
import { receiptPaymentEntries } from '../payments/ledger-rows';
import type { CheckoutReceipt, CheckoutShiftContext } from '../services';

/** Sales that the shop doesn't know yet belong to the shift like all others: their cash lies in the drawer. */

type Shift = CashierShift & Partial<ShiftTotals>;
type Taking = { method: PaymentMethod; equivalent_cents: Cents; amount_minor?: number };

const nothingSold: ShiftTotals = {
  current_cash_sales_cents: 0,
  cash_sales_cents: 0,
  other_received_cents: 0,
  fiado_cents: 0,
  receipt_count: 0,
  payment_method_totals: {},
};

export const withSales = (shift: Shift, sales: readonly CheckoutReceipt[]): CashierShift & ShiftTotals =>
  sales.reduce<CashierShift & ShiftTotals>(withSale, { ...nothingSold, ...shift });

function withSale(shift: CashierShift & ShiftTotals, sale: CheckoutReceipt): CashierShift & ShiftTotals {
  const takings = takingsOf(sale);
  const sum = (isMeant: (method: PaymentMethod) => boolean): Cents =>
    takings.reduce((total, { method, equivalent_cents }) => total + (isMeant(method) ? equivalent_cents : 0), 0);
  const cash = sum((method) => method === 'pesos');
  const fiado = sum((method) => method === 'fiado');
  return {
    ...shift,
    current_cash_sales_cents: shift.current_cash_sales_cents + cash,
    cash_sales_cents: shift.cash_sales_cents + cash,
    other_received_cents: shift.other_received_cents + sum(() => true) - cash - fiado,
    fiado_cents: shift.fiado_cents + fiado,
    receipt_count: shift.receipt_count + 1,
    payment_method_totals: takings.reduce(withTaking, shift.payment_method_totals),
  };
}

function withTaking(
  totals: ShiftTotals['payment_method_totals'],
  taking: Taking,
): ShiftTotals['payment_method_totals'] {
  const { method, equivalent_cents, amount_minor = 0 } = taking;
  const before = totals[method];
  const total = { equivalent_cents: (before?.equivalent_cents ?? 0) + equivalent_cents };
  const dollars = method === 'dollars' && { amount_minor: (before?.amount_minor ?? 0) + amount_minor };
  return { ...totals, [method]: { ...total, ...dollars } };
}

/**
 * Without the change, which is given in pesos. What has come back from the shop doesn't say what dollars were worth, and
 * older releases only knew cash and the rest.
 */
function takingsOf(sale: CheckoutReceipt): Taking[] {
  const { cash_paid_cents, transfer_paid_cents, change_cents = 0 } = sale;
  const paid: Taking[] = receiptPaymentEntries(sale) ?? [
    { method: 'pesos', equivalent_cents: cash_paid_cents },
    { method: 'transfer', equivalent_cents: transfer_paid_cents },
  ];
  return paid.map((taking) =>
    taking.method === 'pesos' ? { ...taking, equivalent_cents: taking.equivalent_cents - change_cents } : taking,
  );
}

const isOfShift =
  (shift: string) =>
  (sale: CheckoutReceipt): boolean =>
    (sale.shift_id || sale.payload.shift_id) === shift;

export const unsentOfShift = async (shift: string): Promise<CheckoutReceipt[]> =>
  (await openReceipts()).filter((sale) => sale.status === 'pending' && isOfShift(shift)(sale) && isOfThisTill(sale));

/** It is read anew when the panel opens: at the end of a day without a network adding up takes longer than a sale may. */
const isPanelOpen = (): boolean => $('#outageSettingsDialog[open]') !== null;

/** A shift that only this device can tell of. */
export async function withAllSales(context: CheckoutShiftContext): Promise<CheckoutShiftContext> {
  const { shift } = context;
  if (!shift || !isPanelOpen()) return context;
  const sales = (await newestOfShift(shift.id, Number.POSITIVE_INFINITY)).filter(isOfThisTill);
  return { ...context, shift: withSales(shift, sales) };
}

const mostTries = 3;
const idsOf = (sales: readonly CheckoutReceipt[]): string => sales.map((sale) => sale.client_receipt_id).join();

/** A sale that arrives while the shop answers would be missing or counted twice: then it is asked again. */
export async function withUnsentSales(
  ask: () => Promise<CheckoutShiftContext>,
  known: string | undefined,
): Promise<CheckoutShiftContext> {
  if (!isPanelOpen()) return ask();
  // One after the other: a sale that arrives between them would be in neither.
  let before = known ? await unsentOfShift(known) : [];
  let context = await ask();
  for (let tries = 1; context.shift; tries += 1) {
    // The answer to one of them may have been lost: the shop counts it already.
    if (before.length) await reconcileServerReceipts();
    const unsent = await unsentOfShift(context.shift.id);
    if (idsOf(unsent) === idsOf(before) || tries === mostTries) {
      return { ...context, shift: withSales(context.shift, unsent) };
    }
    [before, context] = [unsent, await ask()];
  }
  return context;
}
