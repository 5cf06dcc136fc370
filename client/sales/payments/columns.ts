import { usualPaymentOrder } from '../../../contract/checkout';
import type { SalesAmounts } from '../../../contract/sales';

/** The ways of paying as the reports have them: those of the till, and three columns that a shop uses as it likes. */

export interface PaymentColumn {
  readonly code: string;
  readonly field: keyof SalesAmounts;
  /** "转账 · Transf." */
  readonly label: string;
  readonly spanish: string;
}

const column = (code: string, field: keyof SalesAmounts, label: string, spanish = label): PaymentColumn => ({
  code,
  field,
  label,
  spanish,
});

const ownPrefix = 'Personalizado ';

export const methodColumns: readonly PaymentColumn[] = [
  column('qr', 'qr_amount', '二维码 · QR', 'Código QR'),
  column('transfer', 'transfer_amount', '转账 · Transf.', 'Transferencia'),
  column('pvs', 'pvs_amount', 'PVS'),
  column('mercado_pago', 'mercado_pago_amount', 'Mercado Pago'),
  column('point', 'point_amount', 'Point'),
  column('cuenta_dni', 'cuenta_dni_amount', 'Cuenta DNI'),
  column('pesos', 'cash_amount', '比索现金 · Pesos', 'Efectivo en pesos'),
  column('dollars', 'usd_amount', '美元现金 · Dólares', 'Efectivo en dólares'),
  column('credit', 'card_amount', '信用卡 · Crédito', 'Tarjeta de crédito'),
  column('debit', 'debit_card_amount', '现金卡 · Débito', 'Tarjeta de débito'),
  column('fiado', 'on_account_amount', '赊账 · Fiado', 'Fiado'),
  column('coupon', 'voucher_amount', '代金券 · Cupón', 'Cupón'),
];

const ownColumns: readonly PaymentColumn[] = [
  column('f9', 'f9_amount', '自定义 F9', `${ownPrefix}F9`),
  column('f10', 'f10_amount', '自定义 F10', `${ownPrefix}F10`),
  column('f11', 'f11_amount', '自定义 F11', `${ownPrefix}F11`),
];

export const paymentColumns: readonly PaymentColumn[] = [...methodColumns, ...ownColumns];

/** What most people pay with comes first. */
export const usualPaymentColumns: readonly PaymentColumn[] = [
  ...usualPaymentOrder.flatMap((code) => methodColumns.filter((known) => known.code === code)),
  ...ownColumns,
];

export const currencyOf = (code: string): 'ARS' | 'USD' => (code === 'dollars' ? 'USD' : 'ARS');

/** "转账" */
export const shortLabel = ({ label }: PaymentColumn): string => label.split(' · ')[0] ?? label;

export const spanishName = (code: string): string =>
  paymentColumns.find((known) => known.code === code)?.spanish ?? `${ownPrefix}${code.toUpperCase()}`;

/** Markup; empty for the shop's own columns. */
export const paymentIcon = (code: string): string => window.VarnoPaymentIcons?.html(code) ?? '';

/** As the receipts can be narrowed to them. */
export const reportedMethods = Object.freeze(
  [
    'pesos',
    'transfer',
    'qr',
    'mercado_pago',
    'debit',
    'credit',
    'dollars',
    'fiado',
    'cuenta_dni',
    'pvs',
    'coupon',
    'point',
    'f9',
    'f10',
    'f11',
  ].flatMap((code) =>
    paymentColumns
      .filter((known) => known.code === code)
      .map((known) => Object.freeze({ code, label: shortLabel(known), spanish: known.spanish })),
  ),
);
