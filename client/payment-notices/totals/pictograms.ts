import { type Markup, rawHtml } from '../../core/dom';
import { type IconName, icon } from '../../ui/look/icons';
import { fundingPicture } from '../console-state/funding';

/** How money moved, drawn in lines. */
const names = {
  transfer: 'transfer',
  point: 'terminal',
  qr: 'qr',
  card: 'card',
  payment: 'cash',
  toll: 'toll',
  online: 'web',
  pix: 'diamond',
  payment_link: 'link',
  checkout: 'cart',
  point_tap: 'tap',
  other_wallet: 'wallet',
  unknown: 'help',
} as const satisfies Record<string, IconName>;

export type Pictogram = keyof typeof names;

export const isPictogram = (code: string): code is Pictogram => Object.hasOwn(names, code);

const pictogram = (code: Pictogram): Markup => rawHtml(icon(names[code], 'mp-pictogram'));

/** The till's picture of a way to pay, which the staff know; the drawing where the till has none. */
export function paymentPicture(code: string, otherwise: Pictogram): Markup {
  const picture = window.VarnoPaymentIcons?.html(code);
  return picture ? rawHtml(picture) : pictogram(otherwise);
}

/** These look the same on every till and need no picture from there. */
const ownDrawings = ['pix', 'payment_link', 'checkout', 'point_tap', 'other_wallet'];

/** How money moved, or where it came from. */
export function moneyPicture(code: string, otherwise: Pictogram): Markup {
  if (code === 'bank_account') return fundingPicture(code);
  return ownDrawings.includes(code) && isPictogram(code) ? pictogram(code) : paymentPicture(code, otherwise);
}
