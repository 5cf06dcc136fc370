/*
 * Builds the block about the card behind a payment, or null where no card can be named with
 * certainty. The channel is judged first, then the type of payment; the title, caption and tail
 * are filled from whatever is known.
 */
import type { MPPaymentDetail } from '../../../contract/payment-notices';
import { html, type Markup, rawHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { cleanText } from '../console-state/clean-text';
import { fundingLooks } from '../console-state/funding';
import { isCardType } from './context';

type Payment = Partial<MPPaymentDetail>;

const cardChannels = ['point', 'point_tap'];
/**
 * Matches the whole name only: 'OTROS' counts as no issuer, while 'Otro Banco' is kept.
 */
const noIssuer = /^(?:otros?|other|unknown)$/i;
const anyCard = '银行卡';

function tailText({ card_last_four, card_last_four_hidden }: Payment): string {
  // Anything but exactly four digits is not shown, so '042' reads as hidden or not provided.
  if (/^\d{4}$/.test(card_last_four ?? '')) return `尾号 ${card_last_four}`;
  return card_last_four_hidden === true ? '尾号已隐藏' : '尾号未提供';
}

/** A code scanned by the customer's phone says nothing sure of the card behind it. */
function wasPaidByCard({ channel = 'unknown', direction, payment_type_id, method }: Payment): boolean {
  // The channel overrules the type: a transfer marked debit_card still gives no block.
  if (channel === 'transfer' || (channel === 'qr' && direction !== 'expense')) return false;
  return cardChannels.includes(channel) || isCardType(payment_type_id) || isCardType(method);
}

/** The card, as far as the provider tells: enough to find the customer's slip by. */
export function cardBlock(payment: Payment): Markup | null {
  if (!wasPaidByCard(payment)) return null;
  const issuer = cleanText(payment.card_issuer_name, 100);
  const brand = cleanText(payment.card_brand_name, 40);
  // With issuer 'OTROS' and brand 'Maestro' the title is Maestro; with neither it is the general
  // word.
  const title = (!noIssuer.test(issuer) && issuer) || brand || anyCard;
  const type = [payment.payment_type_id, payment.method].find(isCardType);
  // A brand that became the title is left out of the caption, and so is the general word when it
  // is the title.
  const parts = [brand === title ? '' : brand, type ? fundingLooks[type].label : anyCard];
  const caption = parts.filter((part) => part && part !== title).join(' · ');
  const virtual = payment.card_is_virtual === true && html` <span class="mp-card-virtual">虚拟卡</span>`;
  return html`<section class="mp-detail-card" aria-label="银行卡信息"><h2>付款用的银行卡</h2><div class="mp-detail-card-content"><span class="mp-detail-card-icon" aria-hidden="true">${rawHtml(icon('card'))}</span><div><strong>${title}</strong><p>${caption && `${caption} · `}<span class="mp-card-tail">${tailText(payment)}</span>${virtual}</p></div></div></section>`;
}
