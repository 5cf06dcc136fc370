import type { ReportedPayment } from '../../../contract/sales';

/** One number tells how a sale was paid. It is stored: a way that comes later takes the next bit, and none changes. */
const bits: Readonly<Record<ReportedPayment, number>> = {
  qr: 1,
  transfer: 2,
  pvs: 4,
  mercado_pago: 8,
  point: 16,
  cuenta_dni: 32,
  pesos: 64,
  dollars: 128,
  credit: 256,
  debit: 512,
  fiado: 1024,
  coupon: 2048,
  f9: 4096,
  f10: 8192,
  f11: 16_384,
};
const bitOf = new Map(Object.entries(bits));

export const bitsOf = (methods: Iterable<string>): number =>
  [...new Set(methods)].reduce((sum, method) => sum + (bitOf.get(method) ?? 0), 0);

/** The same in SQL, of one payment. */
export const bitOfMethod = `CASE method ${[...bitOf].map(([method, bit]) => `WHEN '${method}' THEN ${bit}`).join(' ')} ELSE 0 END`;
