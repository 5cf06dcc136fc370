/*
 * Joins label, currency, report key and picture of each payment code into one frozen entry, in the
 * order of the contract's `paymentMethods`. Labels are a full record over the code type, so a code
 * added to the contract doesn't compile until it has a label here.
 */
import { type PaymentMethod, paymentMethods } from '../../../contract/checkout';
import { amountNames } from '../../../contract/sales';
import type { PaymentMethodEntry } from '../services';
import { methodPictures } from './pictures';

const labels: Readonly<Record<PaymentMethod, string>> = {
  qr: '二维码 · QR',
  transfer: '转账 · Transferencia',
  pvs: 'PVS',
  mercado_pago: 'Mercado Pago',
  point: 'Point',
  cuenta_dni: 'Cuenta DNI',
  pesos: '比索现金 · Pesos',
  dollars: '美元现金 · Dólares',
  credit: '信用卡 · Crédito',
  debit: '现金卡 · Débito',
  fiado: '赊账 · Fiado',
  coupon: '代金券 · Cupón',
};

export const currencyOf = (code: PaymentMethod): 'ARS' | 'USD' => (code === 'dollars' ? 'USD' : 'ARS');

export const methods: readonly PaymentMethodEntry[] = Object.freeze(
  paymentMethods.map((code) =>
    Object.freeze({
      code,
      reportKey: amountNames[code],
      label: labels[code],
      currency: currencyOf(code),
      ...methodPictures[code],
    }),
  ),
);

/**
 * Compares without converting, so a value of another type is refused, and the caller may use the
 * code as a key afterwards.
 */
export const isPaymentMethod = (code: unknown): code is PaymentMethod => paymentMethods.some((known) => known === code);

/** "信用卡 · Crédito" */
export const paymentLabel = (code: PaymentMethod): string => labels[code];
