import { type PaymentMethod, paymentMethods } from '../../../contract/checkout';
import type { PaymentMethodEntry } from '../services';

/** The twelve ways to pay: what they are called, and where their pictures are. */

type Picture = Pick<PaymentMethodEntry, 'path' | 'imageWidth' | 'imageHeight'>;
type Crop = readonly [x: number, y: number, width: number, height: number];

const shared: Picture = { path: 'icons/payment-methods-user.png', imageWidth: 1586, imageHeight: 992 };
const ownPicture = (path: string): Picture => ({ path, imageWidth: 1254, imageHeight: 1254 });

/** `icons.css` cuts out the same pieces. */
const details: Record<PaymentMethod, readonly [reportKey: string, label: string, crop: Crop, picture?: Picture]> = {
  qr: ['qr_amount', '二维码 · QR', [40, 140, 280, 275]],
  transfer: ['transfer_amount', '转账 · Transferencia', [350, 130, 280, 285]],
  pvs: ['pvs_amount', 'PVS', [640, 220, 300, 150]],
  mercado_pago: ['mercado_pago_amount', 'Mercado Pago', [950, 185, 300, 230]],
  point: ['point_amount', 'Point', [1270, 125, 290, 295]],
  cuenta_dni: ['cuenta_dni_amount', 'Cuenta DNI', [40, 500, 280, 280]],
  pesos: ['cash_amount', '比索现金 · Pesos', [330, 520, 300, 255]],
  dollars: ['usd_amount', '美元现金 · Dólares', [640, 525, 300, 260]],
  credit: ['card_amount', '信用卡 · Crédito', [955, 540, 300, 220]],
  debit: ['debit_card_amount', '现金卡 · Débito', [1260, 540, 300, 220]],
  fiado: ['on_account_amount', '赊账 · Fiado', [245, 211, 774, 681], ownPicture('icons/payment-fiado-user.png')],
  coupon: ['voucher_amount', '代金券 · Cupón', [122, 171, 999, 700], ownPicture('icons/payment-coupon-user.png')],
};

export const currencyOf = (code: PaymentMethod): 'ARS' | 'USD' => (code === 'dollars' ? 'USD' : 'ARS');

export const methods: readonly PaymentMethodEntry[] = Object.freeze(paymentMethods.map(entryOf));

function entryOf(code: PaymentMethod): PaymentMethodEntry {
  const [reportKey, label, [x, y, width, height], picture = shared] = details[code];
  const crop = Object.freeze({ x, y, width, height });
  return Object.freeze({ code, reportKey, label, currency: currencyOf(code), ...picture, crop });
}

export const isPaymentMethod = (code: unknown): code is PaymentMethod => paymentMethods.some((known) => known === code);

/** "信用卡 · Crédito" */
export const paymentLabel = (code: PaymentMethod): string => details[code][1];
