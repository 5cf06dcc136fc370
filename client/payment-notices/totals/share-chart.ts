/*
 * Draws the ring and the legend lines with which sums are shared out among channels. Callers give
 * rows that already carry `percent` and `offset`; `ringHtml` makes the arcs of them, `ringSum` the
 * amount for the middle, and `legendRow` one line with picture, share and amount.
 */
import type { PaymentChannel } from '../../../contract/payment-notices';
import { html, type Markup } from '../../core/dom';
import { quantity } from '../../ui/numbers/amounts';
import { isPictogram, paymentPicture } from './pictograms';
import { raisedMoney } from './raised-cents';
import type { Share } from './shares';

/** A ring that shows how the channels share a sum, and one line for each of them. */

interface SharingRow extends Share {
  readonly channel: PaymentChannel;
  readonly amount: number;
  readonly name: string;
  readonly icon: string;
  readonly color: string;
}

/**
 * With a `pathLength` of 100 the dashes count in percent: 25 percent at an offset of 50 draws a
 * quarter, followed by a gap of 75, and the negative dash offset moves its start half way round.
 */
const arc = ({ percent, offset, color }: SharingRow): Markup =>
  html`<circle cx="95" cy="95" r="74" pathLength="100" stroke-width="26" stroke-dasharray="${percent} ${100 - percent}" stroke-dashoffset="${-offset}" style="stroke: ${color}"/>`;

/** `spoken` says what is drawn to those who can't see it. */
export function ringHtml(rows: readonly SharingRow[], spoken: string, centre: Markup): Markup {
  const arcs = rows.filter(({ percent }) => percent > 0).map(arc);
  // An SVG circle starts at three o'clock; the turn by -90 degrees lets the first arc begin at the
  // top.
  return html`<div class="mp-payment-donut" role="img" aria-label="${spoken}"><svg viewBox="0 0 190 190" fill="none"><circle cx="95" cy="95" r="74" stroke="#edf2f5" stroke-width="26"/><g transform="rotate(-90 95 95)">${arcs}</g></svg><div class="mp-payment-donut-centre">${centre}</div></div>`;
}

/** The sum gets smaller until it fits into the ring. */
export const ringSum = (minor: number, currency: string): Markup =>
  html`<strong data-auto-fit-number data-auto-fit-minimum-size="9">${raisedMoney(minor, currency)}</strong>`;

export function legendRow(row: SharingRow, currency: string, note: Markup | false): Markup {
  const { channel, icon, name, percent, amount, color } = row;
  // An icon without a drawing of its own falls back to that of `payment`.
  const picture = paymentPicture(icon, isPictogram(icon) ? icon : 'payment');
  return html`<li class="mp-payment-method" data-collection-channel="${channel}" style="--mp-method-color: ${color}"><i class="mp-payment-dot"></i>${picture}<span class="mp-payment-name">${name} <span>${quantity(percent, { atMost: 1 })}%</span>${note}</span><strong class="mp-payment-method-amount">${raisedMoney(amount, currency)}</strong><i class="mp-bar" style="--width: ${percent.toFixed(2)}%"></i></li>`;
}
