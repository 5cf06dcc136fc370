/*
 * Turns a stored receipt into the model that goes to the printer, or throws a message for the
 * cashier. `build` first brings lines and payments to whole cents and then compares them: the
 * lines must sum to the total, and so must the payments less the change. `exact` guards the
 * amounts and their sums along the way.
 */
import type { CheckoutReceiptLine, PaymentMethod } from '../../../contract/checkout';
import type { Cents } from '../../../contract/values';
import type { CheckoutReceipt, PaymentEntry, ReceiptPrintModel } from '../services';
import { cleaned, receiptLineTitle } from './line-title';

/** What the customer takes home must be right to the cent: a sale that doesn't add up isn't printed. */

const mostLines = 100;
/**
 * Printed where the register or the operator is empty.
 */
const nothing = '—';

/**
 * Also the list of accepted methods: `paymentsOf` refuses a payment whose method has no label
 * here.
 */
const paperLabels: Readonly<Record<PaymentMethod, string>> = {
  qr: 'QR',
  transfer: 'Transferencia',
  pvs: 'PVS',
  mercado_pago: 'Mercado Pago',
  point: 'Point',
  cuenta_dni: 'Cuenta DNI',
  pesos: 'Efectivo',
  dollars: 'Dólares (ARS)',
  credit: 'Tarjeta de crédito',
  debit: 'Tarjeta de débito',
  fiado: 'Fiado',
  coupon: 'Cupón',
};

export function build(receipt: CheckoutReceipt): ReceiptPrintModel {
  const lines = receipt.payload?.items;
  if (!receipt.client_receipt_id || !Array.isArray(lines) || lines.length === 0 || lines.length > mostLines) {
    throw new Error('单据缺少已保存的商品明细，或商品超过100行');
  }
  const items = lines.map(itemOf);
  const total_cents = exact('Total', receipt.total_cents);
  // Line totals count with their discount already taken off: 7000 and 1000 fit a total of 8000,
  // but not one of 8001.
  if (sum('Total', items, 'total_cents') !== total_cents) throw new Error('商品小计和交易总金额不一致');

  const payments = paymentsOf(receipt);
  const change_cents = exact('Vuelto', receipt.change_cents ?? 0);
  // What is owed as fiado counts as paid here and is taken off again for `received_cents`: 9000
  // with 2500 on fiado gives 6500.
  const paid = sum('Suma de pagos', payments, 'amount_cents');
  const paidBy = (method: PaymentMethod): Cents =>
    payments.find((payment) => payment.method === method)?.amount_cents ?? 0;
  // Only cash comes back as cash.
  if (paid - change_cents !== total_cents || change_cents > paidBy('pesos')) {
    throw new Error('实付、现金找零和交易总金额不一致');
  }
  const context = receipt.receipt_print_context;
  const pending_cents = paidBy('fiado');
  return {
    id: cleaned(receipt.client_receipt_id, 160),
    resource_id: cleaned(receipt.resource_id, 200),
    created_at: momentOf(receipt),
    register: cleaned(context?.register || receipt.pos_register, 40) || nothing,
    operator: cleaned(context?.operator, 40) || nothing,
    sample: receipt.receipt_sample === true,
    items,
    payments,
    total_cents,
    change_cents,
    received_cents: paid - pending_cents,
    pending_cents,
  };
}

/** Named as on the paper. */
function exact(label: string, cents: unknown): Cents {
  // Fractions, NaN, negative numbers, numbers kept as text and sums beyond the safe integers all
  // end here; nothing is converted.
  if (typeof cents !== 'number' || !Number.isSafeInteger(cents) || cents < 0) {
    throw new Error(`${label}：金额不正确，不能打印小票`);
  }
  return cents;
}

const sum = <Field extends string>(label: string, rows: readonly Record<Field, Cents>[], field: Field): Cents =>
  rows.reduce((total, row) => exact(label, total + row[field]), 0);

/** "12.5" is 1250 cents; nothing is rounded or guessed. */
function receiptAmountCents(label: string, text: unknown): Cents {
  // Without a match `pesos` stays undefined, as for "80,00" or "80.000".
  const [, pesos, cents = ''] = /^(\d+)(?:\.(\d{1,2}))?$/.exec(String(text)) ?? [];
  if (pesos === undefined) throw new Error(`${label}：单据里的金额格式不正确，不能打印小票`);
  // Pads on the right, so the "5" of "12.5" becomes 50 cents and not 5: 12 × 100 + 50 = 1250.
  return exact(label, Number(pesos) * 100 + Number(cents.padEnd(2, '0')));
}

function itemOf(line: CheckoutReceiptLine): ReceiptPrintModel['items'][number] {
  const quantity = String(line.quantity);
  // Also stops very small numbers, since 0.0000001 turns into the text "1e-7".
  if (!/^\d+(\.\d{1,6})?$/.test(quantity) || Number(quantity) === 0) {
    throw new Error('单据里的商品数量不正确，不能打印小票');
  }
  const total_cents = receiptAmountCents('Subtotal', line.line_total);
  const discount_cents = receiptAmountCents('Descuento', line.discount_amount ?? '0');
  return {
    title: receiptLineTitle(line) || 'Artículo',
    barcode: cleaned(line.barcode, 32),
    quantity,
    unit_cents: receiptAmountCents('Precio', line.unit_price),
    total_cents,
    discount_cents,
    original_cents: exact('Importe sin descuento', total_cents + discount_cents),
  };
}

type StoredPayment = Pick<PaymentEntry, 'method' | 'amount_minor'> & Partial<PaymentEntry>;

/** Each way to pay once, in the order in which they were used. */
function paymentsOf(receipt: CheckoutReceipt): ReceiptPrintModel['payments'] {
  // The receipt's own payments come before those of its payload, and the cash and transfer sums
  // serve only when both are missing. An empty list isn't missing, so it doesn't fall through.
  const payments: readonly StoredPayment[] = receipt.payments ??
    receipt.payload.payments ?? [
      { method: 'pesos', amount_minor: receipt.cash_paid_cents ?? 0 },
      { method: 'transfer', amount_minor: receipt.transfer_paid_cents ?? 0 },
    ];
  // A Map keeps a key where it was first set, so a later payment by the same method adds to its
  // amount without moving it.
  const amounts = new Map<PaymentMethod, Cents>();
  for (const payment of payments) {
    const { method, amount_minor } = payment;
    // Skipped before the method is checked, so a zero by an unknown method doesn't stop the print.
    if (exact('Importe del pago', amount_minor) === 0) continue;
    if (!Object.hasOwn(paperLabels, method)) throw new Error('单据里有不认识的付款方式，不能打印小票');
    amounts.set(method, exact('Pago', (amounts.get(method) ?? 0) + pesosOf(payment)));
  }
  return [...amounts].map(([method, amount_cents]) => ({ method, label: paperLabels[method], amount_cents }));
}

/**
 * Dollars without a peso value become undefined, which `exact` refuses, instead of passing dollar
 * cents off as pesos.
 */
const pesosOf = ({ method, amount_minor, equivalent_cents }: StoredPayment): Cents =>
  exact('Pago convertido', equivalent_cents ?? (method === 'dollars' ? undefined : amount_minor));

/** Without its zone the paper would show another hour than the till. */
function momentOf({ created_at, payload }: CheckoutReceipt): string {
  const moment = created_at || payload.created_at;
  // `Date.parse` alone isn't enough: it accepts a time without a zone and reads it as local.
  if (!/(Z|[+-]\d\d:\d\d)$/.test(moment) || Number.isNaN(Date.parse(moment))) {
    throw new Error('单据的销售时间不正确，不能打印小票');
  }
  return moment;
}
