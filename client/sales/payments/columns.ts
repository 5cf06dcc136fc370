import { paymentMethods, usualPaymentOrder } from '../../../contract/checkout';
import { type AmountName, amountNames, ownPayments, type ReportedPayment } from '../../../contract/sales';

/** The ways of paying as the reports have them: those of the till, and three columns that a shop uses as it likes. */

const ownPrefix = 'Personalizado ';

type Details = readonly [filterPlace: number, label: string, spanish?: string];

const details: Readonly<Record<ReportedPayment, Details>> = {
  qr: [3, '二维码 · QR', 'Código QR'],
  transfer: [2, '转账 · Transf.', 'Transferencia'],
  pvs: [10, 'PVS'],
  mercado_pago: [4, 'Mercado Pago'],
  point: [12, 'Point'],
  cuenta_dni: [9, 'Cuenta DNI'],
  pesos: [1, '比索现金 · Pesos', 'Efectivo en pesos'],
  dollars: [7, '美元现金 · Dólares', 'Efectivo en dólares'],
  credit: [6, '信用卡 · Crédito', 'Tarjeta de crédito'],
  debit: [5, '现金卡 · Débito', 'Tarjeta de débito'],
  fiado: [8, '赊账 · Fiado', 'Fiado'],
  coupon: [11, '代金券 · Cupón', 'Cupón'],
  f9: [13, '自定义 F9', `${ownPrefix}F9`],
  f10: [14, '自定义 F10', `${ownPrefix}F10`],
  f11: [15, '自定义 F11', `${ownPrefix}F11`],
};

export interface PaymentColumn {
  readonly code: ReportedPayment;
  readonly field: AmountName;
  /** "转账 · Transf." */
  readonly label: string;
  readonly spanish: string;
}

function columnOf(code: ReportedPayment): PaymentColumn {
  const [, label, spanish = label] = details[code];
  return { code, field: amountNames[code], label, spanish };
}

export const methodColumns: readonly PaymentColumn[] = paymentMethods.map(columnOf);
export const paymentColumns: readonly PaymentColumn[] = [...methodColumns, ...ownPayments.map(columnOf)];
/** What most people pay with comes first. */
export const usualPaymentColumns: readonly PaymentColumn[] = [...usualPaymentOrder, ...ownPayments].map(columnOf);

export const currencyOf = (code: string): 'ARS' | 'USD' => (code === 'dollars' ? 'USD' : 'ARS');

/** "转账" */
export const shortLabel = ({ label }: PaymentColumn): string => label.split(' · ')[0] ?? label;

export const spanishName = (code: string): string =>
  paymentColumns.find((known) => known.code === code)?.spanish ?? `${ownPrefix}${code.toUpperCase()}`;

/** Markup; empty for the shop's own columns. */
export const paymentIcon = (code: string): string => window.VarnoPaymentIcons?.html(code) ?? '';

/** As the receipts can be narrowed to them. */
export const reportedMethods = Object.freeze(
  [...paymentColumns]
    .sort((one, other) => details[one.code][0] - details[other.code][0])
    .map((column) => Object.freeze({ code: column.code, label: shortLabel(column), spanish: column.spanish })),
);
