/*
 * Puts into words what a promotion gives, as lines of text with an optional price, and draws the
 * products it applies to. `promotionRuleSummary` picks the wording by type and hands tiers and
 * steps to helpers. Discounted prices come from the same function as the cart's, so list and till
 * round alike. An amount that is missing or unusable becomes null instead of 0, which leaves it to
 * the display to say that it is unknown.
 */
import type { PromotionRule, PromotionTier } from '../../../contract/promotions';
import { tierUnitPriceCents } from '../../core/cart-prices/line';
import { html, type Markup } from '../../core/dom';
import { money, percentage } from '../../ui/numbers/amounts';
import { buyGetAveragePrice } from '../kit/average';
import { specificationLabel } from '../kit/specification';

/** What an activity gives, in a few words a line. */
export interface SummaryLine {
  text: string;
  /** What the customer pays by it, as the till reckons it. */
  price?: { caption: string; amount: number | null };
}

const amountOf = (value: unknown): number | null => {
  // Blank input is caught before the conversion, since `Number('')` and `Number(null)` would be 0
  // and pass for a free product.
  const amount = String(value ?? '').trim() === '' ? Number.NaN : Number(value);
  return Number.isFinite(amount) && amount >= 0 ? amount : null;
};

function discountedPrice(rule: PromotionRule, tier: PromotionTier): number | null {
  const retail = amountOf(rule.retail_price);
  const percent = amountOf(tier.discount_percent);
  // A regular price of 0 is refused like a missing one, while a discount of 0 percent is allowed.
  if (!retail || percent === null || percent > 100) return null;
  // The calculation takes whole cents. Rounding is needed because decimals don't multiply exactly:
  // 1.15 * 100 gives 114.99999999999999.
  return tierUnitPriceCents(rule, tier, Math.round(retail * 100)) / 100;
}

function quantityPriceLine(
  { price_mode, retail_price }: PromotionRule,
  { quantity, total_price, unit_price }: PromotionTier,
): SummaryLine {
  // With 'tier_total' the price covers the whole tier, and `unit_price` stands in as that total
  // when `total_price` is missing. `pieces` scales the regular price to match: the tier's quantity
  // for a total, 1 for a price per piece.
  const [caption, amount, pieces] =
    price_mode === 'tier_total' ? ['共', total_price ?? unit_price, quantity] : ['每件', unit_price, 1];
  // An unknown regular price becomes NaN. No comparison with NaN is true, so the offer is then
  // shown as it stands.
  const regular = (amountOf(retail_price) ?? Number.NaN) * pieces;
  // The product has become cheaper than the offer, which the till then leaves out.
  const isDearer = Number(amount) > regular;
  const price = isDearer ? { caption: `原价更低，${caption}`, amount: regular } : { caption, amount: amountOf(amount) };
  return { text: `满 ${quantity} 件`, price };
}

/**
 * An amount of 0 or none at all falls through to the percentage.
 */
const offOrPercent = (amountOff: unknown, percent: unknown): string =>
  Number(amountOff) ? money(amountOff) : percentage(Number(percent));

/** Offers with steps are made in other programs; here they can only be read. */
function steppedOrderLines(rule: PromotionRule): SummaryLine[] {
  const { steps = [], total_mode, payment_scope, day_count, notes = [] } = rule;
  // The mode decides what `value` means: money on a voucher for 'gift', money off for
  // 'amount_off', and a percentage otherwise.
  const benefit = (value: number): string => {
    if (total_mode === 'gift') return `送 ${money(value)} 代金券`;
    return `减 ${total_mode === 'amount_off' ? money(value) : percentage(value)}`;
  };
  const lines = steps.flatMap(({ threshold, value, active }) =>
    active ? [`满 ${money(threshold)}，${benefit(value)}`] : [],
  );
  if (total_mode === 'gift') lines.push(`代金券有效 ${day_count ?? '—'} 天`);
  lines.push(payment_scope === 'cash' ? '仅限现金付款' : '任何付款方式都可以');
  if (notes.length) lines.push(`说明：${notes.join('、')}`);
  return lines.map((text) => ({ text }));
}

/**
 * There is no default case. A type added to the contract needs its own case here, or callers that
 * map over the lines receive undefined.
 */
export function promotionRuleSummary(rule: PromotionRule): SummaryLine[] {
  const { type, tiers = [] } = rule;
  switch (type) {
    case 'quantity_discount':
      return tiers.map((tier) => ({
        text: `满 ${tier.quantity} 件，减 ${percentage(Number(tier.discount_percent))}`,
        price: { caption: '优惠后', amount: discountedPrice(rule, tier) },
      }));
    case 'quantity_price':
      return tiers.map((tier) => quantityPriceLine(rule, tier));
    case 'buy_get': {
      const { retail_price, buy_quantity, gift_quantity } = rule;
      const amount = buyGetAveragePrice(retail_price, buy_quantity, gift_quantity);
      return [{ text: `买 ${buy_quantity} 送 ${gift_quantity} 件`, price: { caption: '优惠后均价', amount } }];
    }
    case 'bound': {
      // For this type `retail_price` is worded as the regular price of the companion, not of the
      // main product.
      const { bound_quantity, retail_price, bound_price } = rule;
      return [
        { text: bound_quantity ? `每买 1 件，可搭配 ${bound_quantity} 件` : '买主商品，可搭配' },
        { text: `搭配商品原价 ${money(retail_price)}`, price: { caption: '搭配价', amount: amountOf(bound_price) } },
      ];
    }
    case 'order_total':
      // Even an empty list of steps takes this path; the plain amounts are used when `steps` is
      // missing.
      if (rule.steps) return steppedOrderLines(rule);
      return [
        { text: `满 ${money(rule.amount_threshold)}，减 ${offOrPercent(rule.amount_off, rule.discount_percent)}` },
      ];
    case 'mixed_quantity_price':
      // The price per piece is a quotient for reading, 5000 / 6 as 833,33; the total beside it is
      // the exact offer.
      return tiers.map(({ quantity, total_price }) => ({
        text: `任选 ${quantity} 件，每件 ${money(Number(total_price) / quantity)}`,
        price: { caption: '共', amount: amountOf(total_price) },
      }));
  }
}

/** By the code in small letters; other codes are said as they are. */
const PROMOTION_UNIT_NAMES: Readonly<Record<string, string>> = {
  u: '件',
  g: '克',
  kg: '千克',
  l: '升',
  ml: '毫升',
  m: '米',
  bolsa: '袋',
};

const goneProduct = '商品库里已没有';

/**
 * The keys are required although their values may be undefined, so a caller can't leave one out
 * unnoticed.
 */
interface NamedProduct {
  name: string | undefined;
  specification: string | undefined;
  unit: string | undefined;
  barcode: string | undefined;
}

/** Of several that count together; their sizes aren't known here. */
export function mixedProducts({ products = [] }: PromotionRule): Markup {
  const items = products.map(
    ({ barcode, product_name, retail_price }) =>
      html`<li class="preview-product-line"><b class="preview-product-name" title="${product_name} ${barcode}">${product_name || `${goneProduct} ${barcode}`}</b
        ><small>${money(retail_price)}</small></li>`,
  );
  return html`<ul class="promotion-mixed">${items}</ul>`;
}

export function promotionProductLine({ name = '', specification, unit = '', barcode }: NamedProduct): Markup {
  const size = specification ? specificationLabel({ specification, unit }) : '';
  // ' KG ' finds 'kg'; a unit that isn't in the table explains itself with its own code.
  const unitName = PROMOTION_UNIT_NAMES[unit.trim().toLowerCase()] ?? unit.trim();
  // The small text has three states: the size, a note that none was filled in, or nothing about
  // size when the product has no name.
  return html`<div class="preview-product-line">
    <b class="preview-product-name" title="${name}">${name || goneProduct}</b>
    <small>${size ? html`<span title="${unitName && `单位：${unitName}`}">规格 ${size}</span>` : name && '未填规格'}${
      barcode && html`<span>${barcode}</span>`
    }</small>
  </div>`;
}
