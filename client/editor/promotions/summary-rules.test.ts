/*
 * Checks how an offer's dates and terms are put into words, without a page. Each row changes a few
 * fields of a complete basic rule and names the expected text, with the calendar day fixed at 5
 * March 2026 for the periods.
 */
import { expect, test } from 'vitest';
import type { PromotionRule } from '../../../contract/promotions';
import { periodOf, termsOf } from './summary-rules';

const rule = (changes: Partial<PromotionRule>): PromotionRule => ({
  id: '1',
  revision: 1,
  editable: true,
  type: 'buy_get',
  name: '',
  starts_on: null,
  ends_on: null,
  weekdays: [],
  ...changes,
});

// A time after the end day is ignored, so that offer still ends today. The year appears where it
// differs from the present one, and 30 February counts as no date.
test.each([
  ['2026-03-01', '2026-03-04', '3月1日 至 3月4日', '已截止 1 天', 'expired'],
  ['2026-03-01', '2026-03-05T23:59', '3月1日 至 3月5日', '今天截止', 'today'],
  ['2025-12-28', '2026-03-08', '2025年12月28日 至 3月8日', '剩3天', 'running'],
  ['2023-02-30', null, '不限 至 不限', '', 'running'],
])('from %s to %s', (starts_on, ends_on, days, left, state) => {
  expect(periodOf(rule({ starts_on, ends_on }), '2026-03-05')).toEqual({ days, left, state });
});

// Totals are divided by the pieces: 4500 / 6 = 750 and 5000 / 6 = 833.33. A tier price of 750
// gives way to the lower retail price of 700.
test.each<[Partial<PromotionRule>, string]>([
  [{ type: 'buy_get', buy_quantity: 2, gift_quantity: 1 }, '买2件送1件'],
  [{ type: 'bound', bound_price: 890 }, '搭配优惠 $ 890,00'],
  [{ type: 'order_total', amount_threshold: 50000, amount_off: 5000 }, '满$ 50.000,00减$ 5.000,00'],
  [{ type: 'order_total', amount_threshold: 50000, amount_off: 0, discount_percent: 7.5 }, '满$ 50.000,00减7,5%'],
  [
    { type: 'quantity_discount', retail_price: 1000, tiers: [{ quantity: 3, discount_percent: 15 }] },
    '满3件减15% $ 850,00',
  ],
  [{ type: 'quantity_price', tiers: [{ quantity: 6, unit_price: 800 }, { quantity: 12 }] }, '满6件 $ 800,00，满12件 —'],
  [{ type: 'quantity_price', price_mode: 'tier_total', tiers: [{ quantity: 6, unit_price: 4500 }] }, '满6件 $ 750,00'],
  [{ type: 'quantity_price', retail_price: 700, tiers: [{ quantity: 6, unit_price: 750 }] }, '满6件 $ 700,00'],
  [{ type: 'mixed_quantity_price', tiers: [{ quantity: 6, total_price: 5000 }] }, '混合满6件 $ 833,33'],
])('%o reads as %s', (changes, terms) => {
  const lines = termsOf(rule(changes)).map(({ text, unitPrice }) => [text, unitPrice].filter(Boolean).join(' '));
  // Non-breaking spaces in the amounts become plain ones, so the expected texts can be typed
  // normally.
  expect(lines.join('，').replaceAll('\u00a0', ' ')).toBe(terms);
});
