import type { SalesAmounts } from '../../../contract/sales';

/** Under which name each way of paying stands in the reports. F9 to F11 were keys of an older till. */
export const amountNames = {
  qr: 'qr_amount',
  transfer: 'transfer_amount',
  pvs: 'pvs_amount',
  mercado_pago: 'mercado_pago_amount',
  point: 'point_amount',
  cuenta_dni: 'cuenta_dni_amount',
  pesos: 'cash_amount',
  dollars: 'usd_amount',
  credit: 'card_amount',
  debit: 'debit_card_amount',
  fiado: 'on_account_amount',
  coupon: 'voucher_amount',
  f9: 'f9_amount',
  f10: 'f10_amount',
  f11: 'f11_amount',
} as const satisfies Record<string, keyof SalesAmounts>;

/** Each way has a bit, so that one number tells how a sale was paid. They are stored: new ways come last. */
const bits = new Map(Object.keys(amountNames).map((method, place) => [method, 2 ** place]));

export const bitsOf = (methods: Iterable<string>): number =>
  [...new Set(methods)].reduce((sum, method) => sum + (bits.get(method) ?? 0), 0);

/** The same in SQL, of one payment. */
export const bitOfMethod = `CASE method ${[...bits].map(([method, bit]) => `WHEN '${method}' THEN ${bit}`).join(' ')} ELSE 0 END`;
