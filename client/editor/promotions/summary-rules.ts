/*
 * Turns a promotion rule into the words that the editor shows: its period, its terms and the label
 * of its kind. The period depends on a calendar day that the caller passes in, so the same rule
 * and day give the same result. Terms become one line for simple offers and one for each tier
 * otherwise. Dates and amounts that can't be used end as neutral texts, not as errors.
 */
import type { PromotionRule, PromotionTier } from '../../../contract/promotions';
import { promotionDiscountedUnitPrice } from '../../core/prices/decimals';
import { isMissing } from '../../core/values/missing-value';
import { money } from '../../ui/numbers/amounts';
import { storedDecimal } from '../../ui/numbers/stored-decimal';

/** What the editor says of an offer. */

/** The device's calendar day, "2026-03-05". */
export function localIsoDate(date = new Date()): string {
  // toISOString writes UTC, so the moment is shifted by the offset first. At 22:00 on 5 March in
  // UTC-3 it is already 6 March in UTC; less the 180 minutes, the text says 5 March.
  return new Date(date.getTime() - date.getTimezoneOffset() * 60_000).toISOString().slice(0, 10);
}

/** The day that a date begins with; empty when the calendar has no such day. */
function dayOf(value: unknown): string {
  const day = /^\d{4}-\d\d-\d\d/.exec(String(value ?? ''))?.[0] ?? '';
  const date = new Date(`${day}T00:00:00Z`);
  // Without a match the date is invalid, and the NaN check must come first because toISOString
  // would throw. An engine may roll 2023-02-30 over to 2 March, which the comparison with the text
  // catches.
  return !Number.isNaN(date.getTime()) && date.toISOString().startsWith(day) ? day : '';
}

function shownDay(day: string, today: string): string {
  if (!day) return '不限';
  const [year, month, date] = day.split('-').map(Number);
  return `${today.startsWith(day.slice(0, 4)) ? '' : `${year}年`}${month}月${date}日`;
}

interface OfferPeriod {
  days: string;
  /** Empty for an offer without an end. */
  left: string;
  state: 'running' | 'today' | 'expired';
}

export function periodOf(rule: PromotionRule, today: string): OfferPeriod {
  const start = dayOf(rule.starts_on || rule.starts_at);
  const end = dayOf(rule.ends_on || rule.ends_at);
  const days = `${shownDay(start, today)} 至 ${shownDay(end, today)}`;
  // An end that isn't a real day is treated like none at all.
  if (!end) return { days, left: '', state: 'running' };
  // Days without a time are read as UTC midnights, so the difference is in whole days and no clock
  // change disturbs it: from 2026-03-05 to 2026-03-08 is 3. Today must be given in this form.
  const left = Math.round((Date.parse(end) - Date.parse(today)) / 86_400_000);
  if (left < 0) return { days, left: `已截止 ${-left} 天`, state: 'expired' };
  return left === 0 ? { days, left: '今天截止', state: 'today' } : { days, left: `剩${left}天`, state: 'running' };
}

interface OfferTerm {
  text: string;
  /** Where the offer names the price of one piece. */
  unitPrice?: string;
}

/**
 * Number(null) is 0, so without the first check a null would be shown as a price of zero.
 */
const isAmount = (value: unknown): boolean => !isMissing(value) && Number.isFinite(Number(value));
const amount = (value: unknown): string => (isAmount(value) ? money(value) : '—');

/** Some tiers name the price of all their pieces together. The till never takes more than without the offer. */
function unitPriceOf(rule: PromotionRule, { quantity, unit_price, total_price }: PromotionTier): unknown {
  // A total price, or a unit price in tier_total mode, is divided by the pieces: 4500 for 6 gives
  // 750. The cap applies to quantity_price alone, and an undefined retail price becomes NaN, which
  // caps nothing.
  const total = total_price ?? (rule.price_mode === 'tier_total' ? unit_price : undefined);
  const price = total === undefined ? unit_price : total / quantity;
  return rule.type === 'quantity_price' && Number(price) > Number(rule.retail_price) ? rule.retail_price : price;
}

export function termsOf(rule: PromotionRule): OfferTerm[] {
  const { type, tiers = [] } = rule;
  if (type === 'buy_get') {
    return [{ text: `买${storedDecimal(rule.buy_quantity)}件送${storedDecimal(rule.gift_quantity)}件` }];
  }
  if (type === 'bound') return [{ text: '搭配优惠', unitPrice: amount(rule.bound_price) }];
  if (type === 'order_total') {
    // An amount of 0 or none falls back to the percentage.
    const off = Number(rule.amount_off) ? amount(rule.amount_off) : `${storedDecimal(rule.discount_percent)}%`;
    return [{ text: `满${amount(rule.amount_threshold)}减${off}` }];
  }
  // The remaining types are described tier by tier; a rule without tiers gives an empty list.
  return tiers.map((tier) => {
    const pieces = storedDecimal(tier.quantity);
    if (type !== 'quantity_discount') {
      const text = type === 'mixed_quantity_price' ? `混合满${pieces}件` : `满${pieces}件`;
      return { text, unitPrice: amount(unitPriceOf(rule, tier)) };
    }
    const { discount_percent: percent } = tier;
    const unitPrice = amount(promotionDiscountedUnitPrice(rule.retail_price, percent));
    return { text: `满${pieces}件减${storedDecimal(percent)}%`, unitPrice };
  });
}

interface OfferKind {
  label: string;
  /** The kind's tab on the promotions page. */
  tab?: string;
}

const kinds: Readonly<Partial<Record<string, OfferKind>>> = {
  buy_get: { label: '买赠', tab: 'promotion-tab-gift' },
  quantity_discount: { label: '数量折扣', tab: 'promotion-tab-quantity' },
  bound: { label: '绑定促销', tab: 'promotion-tab-combo' },
  quantity_price: { label: '数量定价', tab: 'promotion-tab-multi' },
  mixed_quantity_price: { label: '混合定价', tab: 'promotion-tab-mixed' },
  order_total: { label: '满额优惠', tab: 'promotion-tab-amount' },
};

/**
 * A type without an entry gets a general label and no tab.
 */
export const kindOf = ({ type }: PromotionRule): OfferKind => kinds[type] ?? { label: '促销' };
