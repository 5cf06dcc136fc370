/*
 * Holds the pricing of a cart against amounts worked out by hand, then against exact fractions on
 * random carts. Small builders make rules and lines that differ from a plain default only in the
 * terms a case is about, and each case prices them at one fixed moment. The cases climb from
 * whether an offer is in force, through one line by itself, to offers on several lines and on the
 * whole order. Expected amounts are whole cents, while prices inside rules are in pesos.
 */
import { expect, test } from 'vitest';
import type { PromotionRule } from '../../../contract/promotions';
import { seedOfTest } from '../chance-under-test';
import { cartPricing, cartTotals } from './cart';
import { isPromotionActive } from './in-force';
import { type CartLine, calculateLinePromotion } from './line';
import { wronglyPriced } from './random-carts-under-test';

/**
 * Months count from 0, so this is 7 May 2026 by the device's clock, and its weekday is 4.
 */
const thursdayAtNoon = new Date(2026, 4, 7, 12);

/**
 * Without terms the rule has no dates and no schedule, so it is in force at any moment. Rules
 * share the id '1' unless a case names another, and rules on the cart with the same id count as
 * copies of one offer.
 */
const rule = (terms: Partial<PromotionRule>): PromotionRule => ({
  id: '1',
  revision: 1,
  editable: true,
  type: 'buy_get',
  name: '活动',
  starts_on: null,
  ends_on: null,
  weekdays: [],
  ...terms,
});
const line = (barcode: string, quantity: number, unit_price_cents: number, ...rules: PromotionRule[]): CartLine => ({
  barcode,
  quantity,
  unit_price_cents,
  promotion_rules: rules,
});

/**
 * Seven whole days that all ended six days before the test's moment. No slot is open any more, so
 * only the exception for numbered discounts can keep such a rule in force.
 */
const week = [0, 1, 2, 3, 4, 5, 6].map((weekday) => ({ weekday, ends_on: '2026-05-01', ends_at: '23:59:59' }));
const numbered = 'quantity_discount:12:7790';

// First and last days and hours are inclusive: an end at 12:00:00 still holds at noon, a start at
// 12:00:01 doesn't yet. The `weekdays` field has no say, only `schedule` does.
test.each<[string, boolean, Partial<PromotionRule>]>([
  ['on its last day', true, { starts_on: '2026-05-07', ends_on: '2026-05-07' }],
  ['the day before it starts', false, { starts_on: '2026-05-08' }],
  ['the day after it ended', false, { ends_on: '2026-05-06' }],
  ['within its hours', true, { schedule: [{ weekday: 4, starts_at: '09:00:00', ends_at: '12:00:00' }] }],
  ['a second before them', false, { schedule: [{ weekday: 4, starts_at: '12:00:01' }] }],
  ['on another weekday', false, { schedule: [{ weekday: 5 }] }],
  ['on a weekday that only its editor ticks', true, { weekdays: [5] }],
  ['after its week ended', false, { schedule: week }],
  ['after the week of a prolonged discount ended', true, { id: numbered, schedule: week }],
  ['after a part of such a week ended', false, { id: numbered, schedule: week.slice(1) }],
  ['after the prolonged discount ended too', false, { id: numbered, schedule: week, ends_on: '2026-05-06' }],
])('%s an offer is in force: %s', (_, isActive, terms) => {
  expect(isPromotionActive(rule(terms), thursdayAtNoon)).toBe(isActive);
});

/**
 * The same 9.5 means 950 cents for each piece, or 950 for three together under `tier_total`. Four
 * pieces at 1000 then cost 4 × 950 = 3800, or 950 + 1000 = 1950.
 */
const ownQuantityPrice = rule({ id: 'own:A', type: 'quantity_price', tiers: [{ quantity: 3, unit_price: 9.5 }] });
/**
 * The tier starts at one piece, so every quantity reaches it.
 */
const percent = (discount_percent: number, id = '1'): PromotionRule =>
  rule({ id, type: 'quantity_discount', tiers: [{ quantity: 1, discount_percent }] });

// The last two columns are the ids of the offer that lowers the price and of the offer shown; the
// second defaults to the first and is given only where they differ. Seven pieces at 300 under two
// plus one hold two full sets, so five are paid: 1500. 15 % off 1999 leaves 1699.15, which is 1699
// to the cent and 1700 in whole pesos.
test.each<[string, number, number, PromotionRule[], number, string?, string?]>([
  ['buy two, get one', 7, 300, [rule({ buy_quantity: 2, gift_quantity: 1 })], 1500, '1'],
  ['too few for the gift', 2, 300, [rule({ buy_quantity: 3, gift_quantity: 1 })], 600, '', '1'],
  ['15 % off', 1, 1999, [percent(15)], 1699, '1'],
  ['15 % off in whole pesos', 1, 1999, [percent(15, numbered)], 1700, numbered],
  ['a quantity price for each piece', 4, 1000, [ownQuantityPrice], 3800, 'own:A'],
  ['a quantity price for the whole tier', 4, 1000, [{ ...ownQuantityPrice, price_mode: 'tier_total' }], 1950, 'own:A'],
  ['an offer dearer than the ordinary price', 4, 900, [ownQuantityPrice], 3600, '', 'own:A'],
  ['the cheaper of two offers', 4, 1000, [percent(4), ownQuantityPrice], 3800, 'own:A'],
  ['the first of two equal ones', 4, 1000, [percent(5), ownQuantityPrice], 3800, '1'],
])('%s: %d pieces at %d', (_, quantity, unit, rules, total, applied = '', offer = applied) => {
  const pricing = calculateLinePromotion(line('A', quantity, unit, ...rules), thursdayAtNoon);
  expect([pricing.total, pricing.applied?.id ?? '', pricing.offer?.id]).toEqual([total, applied, offer]);
  expect(pricing.discount).toBe(quantity * unit - total);
});

/**
 * The map keeps the order in which lines went in, so the totals stand in the order of the cart.
 * Its keys are the line objects, so each line must be an object of its own.
 */
const totalsOf = (lines: CartLine[]): number[] =>
  [...cartPricing(lines, thursdayAtNoon).values()].map(({ total }) => total);

test('a companion is cheaper as far as the pieces of its product reach', () => {
  const pair = rule({ type: 'bound', barcode: 'A', related_barcode: 'B', bound_quantity: 2, bound_price: 3 });
  // One A allows two B at 300; the other three stay at 500, which makes 2100.
  expect(totalsOf([line('A', 1, 1000, pair), line('B', 5, 500, pair)])).toEqual([1000, 2100]);
  // Half price on B gives 1250, less than the 2100 under the pair, so the line keeps its own
  // offer.
  expect(totalsOf([line('A', 1, 1000, pair), line('B', 5, 500, percent(50, '2'))])).toEqual([1000, 1250]);
});

test('the best offer on the order is shared out over all lines but those without a barcode and from the scales', () => {
  const tenth = rule({ id: '10', type: 'order_total', amount_threshold: 60.01, discount_percent: 10 });
  const same = { ...tenth, id: '9' };
  const lines = [line('A', 1, 1000, same, tenth), line('B', 2, 1000), line('C', 1, 3001)];
  const others = [line('', 1, 5000), { ...line('D', 1, 5000), scale_barcode: '2000000123456' }];
  // The three lines cost 6001, exactly the threshold, and 10 % of that is 600 after rounding.
  // Exact shares are about 99.98, 199.97 and 300.05; the two cents lost by rounding down go to the
  // first two, so the cuts are 100, 200 and 300.
  expect(totalsOf([...lines, ...others])).toEqual([900, 1800, 2701, 5000, 5000]);
  // Both offers take off the same, and the first by id wins. Ids compare as text, so '10' comes
  // before '9'.
  expect(cartPricing(lines, thursdayAtNoon).get(lines[2] as CartLine)?.applied?.id).toBe('10');
  // Without the third line the base is 3000. The two lines that take no part don't help to reach
  // the threshold.
  expect(totalsOf([...lines.slice(0, 2), ...others])).toEqual([1000, 2000, 5000, 5000]);
});

test('products carry copies of an offer, and the one that came into the cart last is the newest', () => {
  const offer = (amount_off: number) => rule({ type: 'order_total', amount_threshold: 0, amount_off });
  // Both copies have one id, so only the later one counts: 100 cents off, 50 for each line.
  expect(totalsOf([line('A', 1, 1000, offer(5)), line('B', 1, 1000, offer(1))])).toEqual([950, 950]);
});

// The first has no `amount_threshold`, the second asks for 12.5 cents, and half a gift at 101
// would leave 151.5 cents. The sound discount still applies: 101 less 10 % is 90.9, so 91 a piece
// and 182 for two.
test('an offer that can’t be priced is left out and named; the rest is priced', () => {
  const faulty = [
    rule({ id: 'steps', type: 'order_total', steps: [{ threshold: 10, value: 5, active: true }] }),
    rule({
      id: 'cents',
      type: 'quantity_price',
      price_mode: 'tier_total',
      tiers: [{ quantity: 1, unit_price: 0.125 }],
    }),
    rule({ id: 'half', buy_quantity: 1, gift_quantity: 0.5 }),
  ];
  const lines = [line('A', 2, 101, ...faulty, percent(10, 'good'))];
  const leftOut = new Set<string>();
  const pricing = cartPricing(lines, thursdayAtNoon, ({ id }) => leftOut.add(id));
  // The finished pricing is handed in, so the totals add up those very amounts instead of pricing
  // the cart again.
  expect(cartTotals(lines, thursdayAtNoon, pricing)).toEqual({ quantity: 2, subtotal: 202, discount: 20, total: 182 });
  expect([...leftOut].sort()).toEqual(['cents', 'half', 'steps']);
});

test('any cart costs what exact fractions say, to the cent', () => {
  const seed = seedOfTest();
  expect(wronglyPriced(seed, 20_000)).toEqual([]);
});
