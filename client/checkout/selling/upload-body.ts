/*
 * Builds the body that is sent for one sale from the cart, the amounts paid and the till's state.
 * The whole cart is priced once, and each line then picks its own result out of that. Cents pass
 * through `decimal` on the way out, while single payments keep their minor units.
 */
import type { CheckoutReceiptLine, CheckoutReceiptUpload, UploadedPayment } from '../../../contract/checkout';
import type { Cents } from '../../../contract/values';
import { cartPricing } from '../../core/cart-prices/cart';
import type { LinePricing } from '../../core/cart-prices/line';
import { decimal } from '../ledger/receipt-rules';
import type { CheckoutCartLine, PaymentEntry } from '../services';
import { checkoutStoreId } from '../session/belonging';
import { currentReceiptNumber, newOutageId } from '../session/receipt-number';
import { currentCheckoutScope } from '../session/scope';
import { presentShift } from '../shifts/present-shift';
import { checkout } from '../state';

/** What the server gets to know of the present order, priced as at that moment. */
export function buildReceiptUpload(
  cash: Cents,
  other: Cents,
  payments?: readonly PaymentEntry[],
  moment = new Date(),
): CheckoutReceiptUpload {
  const lines = [...checkout.cart.values()];
  // The same `moment` sets the prices and `created_at`. `receiptLine` gets its pricing by the line
  // object itself, so a copied line would find none and go out without its discount.
  const pricing = cartPricing(lines, moment);
  return {
    client_receipt_id: newOutageId(),
    store_id: checkoutStoreId(),
    receipt_number: currentReceiptNumber(),
    created_at: moment.toISOString(),
    paid_amount: decimal(cash + other),
    cash_paid_amount: decimal(cash),
    transfer_paid_amount: decimal(other),
    shift_id: presentShift(),
    cashier_entry_id: checkout.cashierEntry?.entry_id ?? null,
    offline_authorization_lease: currentCheckoutScope().offline_lease,
    ...(payments && { payments: payments.map(uploadedPayment) }),
    items: lines.map((line) => receiptLine(line, pricing.get(line))),
  };
}

/**
 * Empty rates and customers are left out as keys. Ten dollars go as 1000 with their rate; the
 * equivalent in pesos isn't sent.
 */
const uploadedPayment = ({ method, amount_minor, exchange_rate, customer_ref }: PaymentEntry): UploadedPayment => ({
  method,
  amount_minor,
  ...(exchange_rate && { exchange_rate }),
  ...(customer_ref && { customer_ref }),
});

/**
 * Without pricing, 3 at 250 cents give 750 and no discount. `??` keeps a total of 0.
 */
const receiptLine = (line: CheckoutCartLine, pricing: LinePricing | undefined): CheckoutReceiptLine => ({
  barcode: line.barcode,
  name: line.name,
  specification: line.specification,
  unit: line.unit,
  unit_price: decimal(line.unit_price_cents),
  quantity: line.quantity,
  line_total: decimal(pricing?.total ?? line.unit_price_cents * line.quantity),
  discount_amount: decimal(pricing?.discount ?? 0),
  promotion_info: pricing?.applied?.description ?? '',
  promotion_rule_id: String(pricing?.applied?.id ?? ''),
  scale_barcode: line.scale_barcode,
  source: line.source,
});
