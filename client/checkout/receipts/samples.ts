/*
 * Makes up receipts from fixed goods and payments. `sample` works out total, change and peso texts
 * from the tables and takes account, database and device from the current scope, so the result
 * passes the same checks as a real sale before it prints. `receipt_sample` marks it for the model
 * and for the preview's print key.
 */
import type { CheckoutReceiptLine } from '../../../contract/checkout';
import type { Cents, Decimal } from '../../../contract/values';
import type { CheckoutReceipt, CheckoutReceiptPaper, PaymentEntry } from '../services';
import { currentCheckoutScope } from '../session/scope';

/** Receipts that try the printer. They are never kept, sent or counted. */

type SampleKind = NonNullable<Parameters<CheckoutReceiptPaper['sample']>[0]>;
/**
 * Price and discount are in cents. The price is for one piece, the discount for the whole line: 3
 * × 285,000 − 120,300 = 734,700.
 */
type Goods = readonly [name: string, size: string, barcode: string, quantity: number, price: Cents, discount?: Cents];

const yerba: Goods = ['YERBA MATE SUAVE SIN PALO', '500G', '7790001234025', 2, 219_050];
const cheese: Goods = ['QUESO CREMOSO HORMA ENTERA', '4.250KG', '7790001234032', 1, 459_990];
const storeGoods: Goods = ['ALMACEN', '', '1', 1, 170_000];
/**
 * Comes to 734,700 + 438,100 + 459,990 + 170,000 = 1,802,790 cents. The oil's name already ends in
 * its size, so its title shows the shortening to "1.5L".
 */
const groceries: readonly Goods[] = [
  ['ACEITE DE GIRASOL 1.500L', '1.500L', '7790001234018', 3, 285_000, 120_300],
  yerba,
  cheese,
  storeGoods,
];
/**
 * Long amounts for the paper: the four lines come to 503,130,275 cents.
 */
const largeGoods: readonly Goods[] = [
  ['ACEITE DE GIRASOL TAMBOR', '200L', '7790001234018', 3, 92_500_050],
  ['YERBA MATE POR PALLET', '500KG', '7790001234025', 2, 125_000_075, 25_000_015],
  cheese,
  storeGoods,
];

const paid = (method: PaymentEntry['method'], cents: Cents): PaymentEntry => ({
  method,
  amount_minor: cents,
  currency: 'ARS',
  equivalent_cents: cents,
});

/**
 * Payments must reach the total of their goods, and the excess may not be more than the pesos, or
 * `build` refuses the sample. For `mixed`, 2,200,000 less 1,802,790 is 397,210 change, within the
 * 520,000 in cash. Keep this in mind when changing goods or prices.
 */
const samples: Record<SampleKind, { goods: readonly Goods[]; payments: PaymentEntry[] }> = {
  mixed: { goods: groceries, payments: [paid('qr', 1_000_000), paid('pesos', 520_000), paid('credit', 680_000)] },
  single: { goods: groceries, payments: [paid('pesos', 2_200_000)] },
  large: {
    goods: largeGoods,
    payments: [paid('transfer', 200_000_000), paid('pesos', 30_000_000), paid('qr', 300_000_000)],
  },
};

export function sample(kind: SampleKind = 'mixed'): CheckoutReceipt {
  const { goods, payments } = samples[kind];
  const { account_key, resource_id, device_id, permission_version, lease_id, store_id } = currentCheckoutScope();
  const id = `receipt-sample-${kind}-${Date.now()}`;
  const created_at = new Date().toISOString();
  const total = goods.reduce((sum, line) => sum + totalOf(line), 0);
  const tendered = payments.reduce((sum, { equivalent_cents }) => sum + equivalent_cents, 0);
  // Takes the first cash entry only, so a sample should list its pesos once.
  const cash = payments.find(({ method }) => method === 'pesos')?.equivalent_cents ?? 0;
  return {
    client_receipt_id: id,
    account_key,
    resource_id,
    device_id,
    permission_version,
    lease_id,
    store_id,
    created_at,
    item_count: goods.reduce((count, [, , , quantity]) => count + quantity, 0),
    total_cents: total,
    cash_paid_cents: cash,
    transfer_paid_cents: tendered - cash,
    change_cents: tendered - total,
    payments,
    status: 'pending',
    receipt_sample: true,
    receipt_print_context: { register: '001', operator: 'PRUEBA' },
    payload: {
      client_receipt_id: id,
      store_id,
      receipt_number: id,
      created_at,
      paid_amount: decimal(tendered),
      cash_paid_amount: decimal(cash),
      transfer_paid_amount: decimal(tendered - cash),
      shift_id: null,
      cashier_entry_id: null,
      offline_authorization_lease: null,
      items: goods.map(lineOf),
    },
  };
}

const totalOf = ([, , , quantity, price, discount = 0]: Goods): Cents => quantity * price - discount;
/**
 * Always two decimals with a dot, as `build` reads them back: 219,050 becomes "2190.50".
 */
const decimal = (cents: Cents): Decimal => (cents / 100).toFixed(2);

/**
 * The unit stays empty because the size text already has it: "500G" is printed as it stands. With
 * no size either, as for "ALMACEN", the title is the name alone.
 */
function lineOf(goods: Goods): CheckoutReceiptLine {
  const [name, specification, barcode, quantity, price, discount = 0] = goods;
  return {
    barcode,
    name,
    specification,
    unit: '',
    unit_price: decimal(price),
    quantity,
    line_total: decimal(totalOf(goods)),
    discount_amount: decimal(discount),
    promotion_info: '',
    promotion_rule_id: '',
    scale_barcode: '',
    source: 'sample',
  };
}
