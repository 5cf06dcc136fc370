/*
 * Tells for each payment method which image it is drawn from and which rectangle of it to cut out.
 * Most methods share one sheet; fiado and coupon have an image each.
 */
import type { PaymentMethod } from '../../../contract/checkout';

export interface MethodPicture {
  readonly path: string;
  readonly imageWidth: number;
  readonly imageHeight: number;
  /** Its piece of the picture. `icons.css` cuts out the same. */
  readonly crop: { readonly x: number; readonly y: number; readonly width: number; readonly height: number };
}

/**
 * Takes the image first and the rectangle second, so the sheet's size is written once for all its
 * pieces. Rectangles are measured on the full image: coupon runs from 122 to 1121 of 1254 across.
 */
const pieceOf =
  (path: string, imageWidth: number, imageHeight: number) =>
  (x: number, y: number, width: number, height: number): MethodPicture =>
    Object.freeze({ path, imageWidth, imageHeight, crop: Object.freeze({ x, y, width, height }) });

const shared = pieceOf('icons/payment-methods-user.png', 1586, 992);

export const methodPictures: Readonly<Record<PaymentMethod, MethodPicture>> = {
  qr: shared(40, 140, 280, 275),
  transfer: shared(350, 130, 280, 285),
  pvs: shared(640, 220, 300, 150),
  mercado_pago: shared(950, 185, 300, 230),
  point: shared(1270, 125, 290, 295),
  cuenta_dni: shared(40, 500, 280, 280),
  pesos: shared(330, 520, 300, 255),
  dollars: shared(640, 525, 300, 260),
  credit: shared(955, 540, 300, 220),
  debit: shared(1260, 540, 300, 220),
  fiado: pieceOf('icons/payment-fiado-user.png', 1254, 1254)(245, 211, 774, 681),
  coupon: pieceOf('icons/payment-coupon-user.png', 1254, 1254)(122, 171, 999, 700),
};
