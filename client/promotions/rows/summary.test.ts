/*
 * Checks the wording and the amounts of the summary lines for each type of promotion. One test
 * compares the discounted price shown with what `calculateLinePromotion` charges, so that the list
 * and the till can't drift apart. The last test covers how a product line reads with a size,
 * without one, and for a product that is gone.
 */
import { expect, test } from 'vitest';
import type { PromotionRule } from '../../../contract/promotions';
import { calculateLinePromotion } from '../../core/cart-prices/line';
import { money } from '../../ui/numbers/amounts';
import { promotionProductLine, promotionRuleSummary } from './summary';

/**
 * Cases that name no type are order totals.
 */
const rule = (changes: Partial<PromotionRule>): PromotionRule => ({
  id: '1',
  revision: 1,
  editable: true,
  type: 'order_total',
  name: '',
  starts_on: null,
  ends_on: null,
  weekdays: [],
  ...changes,
});

/**
 * Joins text and price into one string and turns non-breaking spaces into plain ones, so
 * expectations can be typed normally. An unknown amount comes out as '—'.
 */
function said(changes: Partial<PromotionRule>): string[] {
  return promotionRuleSummary(rule(changes)).map(({ text, price }) =>
    `${text}${price ? ` | ${price.caption} ${money(price.amount)}` : ''}`.replaceAll('\u00a0', ' '),
  );
}

// Some amounts are worked out rather than given. Two paid pieces of 1000 spread over three make
// 666,67, and 5000 over six pieces makes 833,33. Three pieces at the regular 800 cost 2400, less
// than the offer of 2500, so the regular total is shown. The step at 200 isn't active and leaves
// no line.
test.each<[Partial<PromotionRule>, string[]]>([
  [{ amount_threshold: 50000, amount_off: 5000 }, ['满 $ 50.000,00，减 $ 5.000,00']],
  [{ amount_threshold: 50000, discount_percent: 7.5 }, ['满 $ 50.000,00，减 7,5%']],
  [
    {
      steps: [
        { threshold: 100, value: 10, active: true },
        { threshold: 200, value: 30, active: false },
      ],
      total_mode: 'gift',
      payment_scope: 'cash',
      day_count: 30,
      notes: ['酒', '烟'],
    },
    ['满 $ 100,00，送 $ 10,00 代金券', '代金券有效 30 天', '仅限现金付款', '说明：酒、烟'],
  ],
  [
    { type: 'bound', bound_quantity: 2, retail_price: 1000, bound_price: 0 },
    ['每买 1 件，可搭配 2 件', '搭配商品原价 $ 1.000,00 | 搭配价 $ 0,00'],
  ],
  [{ type: 'buy_get', buy_quantity: 2, gift_quantity: 1, retail_price: 1000 }, ['买 2 送 1 件 | 优惠后均价 $ 666,67']],
  [
    { type: 'quantity_price', price_mode: 'tier_total', tiers: [{ quantity: 3, unit_price: 2500 }] },
    ['满 3 件 | 共 $ 2.500,00'],
  ],
  [{ type: 'quantity_price', tiers: [{ quantity: 3, unit_price: 900 }] }, ['满 3 件 | 每件 $ 900,00']],
  [
    { type: 'quantity_price', price_mode: 'tier_total', retail_price: 800, tiers: [{ quantity: 3, unit_price: 2500 }] },
    ['满 3 件 | 原价更低，共 $ 2.400,00'],
  ],
  [{ type: 'quantity_discount', tiers: [{ quantity: 3, discount_percent: 25 }] }, ['满 3 件，减 25% | 优惠后 —']],
  [{ type: 'quantity_discount' }, []],
  [
    { type: 'mixed_quantity_price', tiers: [{ quantity: 6, total_price: 5000 }] },
    ['任选 6 件，每件 $ 833,33 | 共 $ 5.000,00'],
  ],
])('%o', (changes, lines) => {
  expect(said(changes)).toEqual(lines);
});

// 25 percent off 1234.5 is 925.875. The two rules differ in nothing but their id, yet one price is
// rounded to the cent and the other to a whole amount, so the summary must pass the complete rule
// on to the shared calculation.
test.each([
  ['1', 925.88],
  ['quantity_discount:12:779', 926],
])('the discount of rule %s shows the price that the till takes', (id, amount) => {
  const offer = rule({
    id,
    type: 'quantity_discount',
    retail_price: 1234.5,
    tiers: [{ quantity: 3, discount_percent: 25 }],
  });
  expect(promotionRuleSummary(offer)[0]?.price?.amount).toBe(amount);
  const line = { barcode: '779', quantity: 3, unit_price_cents: 123_450, promotion_rules: [offer] };
  // Three pieces times 100 cents.
  expect(calculateLinePromotion(line).total).toBe(amount * 300);
});

test("a product's size reads as people write it, and its unit is explained", () => {
  const { text } = promotionProductLine({ name: '<b>', specification: '1.500', unit: 'KG', barcode: '779' });
  expect(text).toContain('title="&lt;b&gt;"');
  expect(text).toContain('<span title="单位：千克">规格 1,5 KG</span>');
  const unknown = promotionProductLine({ name: 'Té', specification: '', unit: 'u', barcode: '' });
  expect(unknown.text).toContain('未填规格');
  // Without a name the product counts as gone, and then nothing is said about its missing size.
  const gone = promotionProductLine({ name: undefined, specification: undefined, unit: undefined, barcode: '779' });
  expect(gone.text.replaceAll(/<[^>]*>|\s+/g, ' ')).toMatch(/商品库里已没有 +779 +$/);
});
