/*
 * Draws carts with random promotion rules from a seed and compares two reckonings of their price.
 * randomCart makes one price level, then the rules, then the lines that those rules concern;
 * wronglyPriced runs cartPricing and cartTotals on each cart and holds the result against
 * plainCart. All draws of a cart come from one Chance in a fixed order, so adding, removing or
 * moving a draw changes what an old seed yields. largestCart builds one big cart from a constant
 * seed.
 */
import type { PromotionRule, PromotionSlot, PromotionTier, PromotionType } from '../../../contract/promotions';
import { Chance } from '../chance-under-test';
import { cartPricing, cartTotals } from './cart';
import type { CartLine } from './line';
import { plainCart } from './plain-cart-under-test';

/** Carts under offers as shops have them, and as no shop should. */

const fewProducts = ['7790000000011', '7790000000028', '7790000000035', '41', '42', '43', '44'];
const types: readonly PromotionType[] = [
  'buy_get',
  'quantity_discount',
  'quantity_price',
  'bound',
  'order_total',
  'mixed_quantity_price',
];

/** Small ones often, so that totals meet and halves of a cent occur. */
const cents = (chance: Chance): number => chance.whole(1, chance.oneOf([9, 200, 5000, 250_000, 99_999_999]));

/** With parts of a cent now and then. */
function pesos(chance: Chance, mostCents: number): number {
  const drawn = chance.whole(0, mostCents);
  // One in forty amounts gets half a cent more: 1234 drawn becomes 12.345 pesos, which has three
  // decimals.
  return (chance.happens(40) ? drawn + 0.5 : drawn) / 100;
}

const percent = (chance: Chance): number => chance.oneOf([5, 10, 12.5, 33.33, 50, 100, chance.whole(0, 10_000) / 100]);

/** Now and then two of one size. */
function tiers(chance: Chance, prices: (quantity: number) => Omit<PromotionTier, 'quantity'>): PromotionTier[] {
  // The extra 3 is a duplicate only if the first draw kept its own 3. The list can also come out
  // empty, which leaves a rule without tiers.
  const sizes = [...chance.some([1, 2, 3, 4, 6, 7, 10, 12]), ...(chance.happens(30) ? [3] : [])];
  return sizes.map((quantity) => ({ quantity, ...prices(quantity) }));
}

function slots(chance: Chance): PromotionSlot[] {
  // Half the rules get no slots at all. Otherwise the slots of one rule share the same days and
  // hours and differ only in the weekday.
  if (chance.happens(2)) return [];
  const week = [0, 1, 2, 3, 4, 5, 6];
  const days = chance.oneOf([{}, {}, { ends_on: '2026-05-06' }, { ends_on: '2026-05-07' }]);
  const hours = chance.oneOf([{}, {}, { starts_at: '00:00:00', ends_at: '23:59:59' }, { starts_at: '09:05:00' }]);
  return (chance.happens(3) ? week : chance.some(week)).map((weekday) => ({ weekday, ...days, ...hours }));
}

interface Shop {
  products: readonly string[];
  /** What a piece costs, more or less, in cents. */
  price: number;
}

/** One in twenty lacks an amount. */
function terms(chance: Chance, type: PromotionType, { products, price }: Shop): Partial<PromotionRule> {
  switch (type) {
    case 'buy_get':
      return { buy_quantity: chance.whole(1, 5), gift_quantity: chance.whole(1, 3) };
    case 'quantity_discount':
      return { tiers: tiers(chance, () => ({ discount_percent: percent(chance) })) };
    case 'quantity_price':
      // One in three prices a single piece, up to 1.2 times the shop's price. The others price the
      // whole tier, so the bound grows with the quantity, and price_mode says so. Either way a
      // tier may cost more than the ordinary price.
      return chance.happens(3)
        ? { tiers: tiers(chance, () => ({ unit_price: pesos(chance, price * 1.2) })) }
        : {
            tiers: tiers(chance, (quantity) => ({ unit_price: pesos(chance, price * quantity * 1.1) })),
            price_mode: 'tier_total',
          };
    case 'bound':
      // The related product comes from the same list as the rule's own barcode, so a product may
      // be bound to itself.
      return {
        related_barcode: chance.oneOf(products),
        bound_quantity: chance.whole(1, 3),
        ...(chance.happens(20) ? {} : { bound_price: pesos(chance, price) }),
      };
    case 'order_total':
      return {
        ...(chance.happens(20) ? {} : { amount_threshold: pesos(chance, price * 5) }),
        ...(chance.happens(2) ? { amount_off: pesos(chance, price * 3) } : { discount_percent: percent(chance) }),
      };
    case 'mixed_quantity_price':
      // Up to ten draws from the shop's products, with repeats: in a shop of seven, ten draws name
      // at least one product twice.
      return {
        products: Array.from({ length: chance.whole(1, 10) }, () => chance.oneOf(products)).map((barcode) => ({
          barcode,
          product_name: '',
          retail_price: 0,
        })),
        tiers: tiers(chance, (quantity) => ({ total_price: pesos(chance, price * quantity) })),
      };
  }
}

/**
 * The dates lie around 7 May 2026, the day of every random cart: a rule that starts on the 8th is
 * too early for it, one that ended on the 6th too late. An empty string is drawn three times in
 * five.
 */
function ruleOf(chance: Chance, number: number, shop: Shop): PromotionRule {
  const type = chance.oneOf(types);
  return {
    id: type === 'quantity_discount' && chance.happens(2) ? `${type}:${number}:a` : String(number),
    revision: 1,
    editable: true,
    type,
    name: '',
    starts_on: chance.oneOf(['', '', '', '2026-05-07', '2026-05-08']),
    ends_on: chance.oneOf(['', '', '', '2026-05-06', '2026-05-07']),
    weekdays: [],
    schedule: slots(chance),
    barcode: chance.oneOf(shop.products),
    ...terms(chance, type, shop),
  };
}

function concerns({ type, products: together, barcode, related_barcode }: PromotionRule, product: string): boolean {
  // An order_total rule goes to every product, though it carries a drawn barcode too. A rule with
  // a products list is matched by that list alone, and its own barcode is ignored.
  if (type === 'order_total') return true;
  return together ? together.some((one) => one.barcode === product) : [barcode, related_barcode].includes(product);
}

export interface RandomCart {
  lines: CartLine[];
  moment: Date;
}

export function randomCart(seed: number): RandomCart {
  const chance = new Chance(seed);
  const price = cents(chance);
  const shop = { products: fewProducts, price };
  // Numbering from 5 lets ids reach two digits in longer lists, where order as text and order as
  // number differ: "10" sorts before "5" as text.
  const rules = Array.from({ length: chance.whole(0, 12) }, (_, index) => ruleOf(chance, index + 5, shop));
  const lineOf = (barcode: string): CartLine => ({
    barcode,
    quantity: chance.whole(1, chance.oneOf([1, 4, 12, 40])),
    unit_price_cents: chance.happens(3) ? cents(chance) : price,
    promotion_rules: rules.filter((rule) => concerns(rule, barcode)),
  });
  const lines = chance.some(fewProducts).map(lineOf);
  // A line without a barcode carries no rules; the weighed line after it may be a second line of
  // product 42, with the same rules.
  if (chance.happens(4)) lines.push({ barcode: '', quantity: 2, unit_price_cents: price });
  if (chance.happens(4)) lines.push({ ...lineOf('42'), scale_barcode: '2000042012345' });
  // 09:04:59 and 09:05:00 stand on either side of the slots that start at 09:05:00.
  const [hours, minutes, seconds] = chance.oneOf([[0, 0, 0] as const, [9, 4, 59] as const, [9, 5, 0] as const]);
  // a Thursday
  return { lines, moment: new Date(2026, 4, 7, hours, minutes, seconds) };
}

/** 200 products of a shop in which 300 offers of all types are in force at any time. */
export function largestCart(): CartLine[] {
  const chance = new Chance(1);
  const products = Array.from({ length: 200 }, (_, index) => String(7_790_000_000_000 + index));
  const rules = Array.from({ length: 300 }, (_, index): PromotionRule => {
    const schedule = [0, 1, 2, 3, 4, 5, 6].map((weekday) => ({ weekday, starts_on: '2026-01-01' }));
    // The spread comes first, so that the fixed dates and the slots for all seven weekdays replace
    // the drawn ones.
    return { ...ruleOf(chance, index, { products, price: 100_000 }), starts_on: null, ends_on: null, schedule };
  });
  // Each line gets its own copies of its rules, whereas lines of a random cart share the rule
  // objects.
  return products.map((barcode) => ({
    barcode,
    quantity: chance.whole(1, 12),
    unit_price_cents: chance.whole(50_000, 200_000),
    promotion_rules: structuredClone(rules.filter((rule) => concerns(rule, barcode))),
  }));
}

/** Carts that cost something else than by the slow reckoning, each with the seed that draws it again. */
export function wronglyPriced(firstSeed: number, carts: number): string[] {
  const wrong: string[] = [];
  for (let seed = firstSeed; seed < firstSeed + carts; seed += 1) {
    const { lines, moment } = randomCart(seed);
    const leftOut = new Set<string>();
    const pricing = cartPricing(lines, moment, ({ id }) => leftOut.add(id));
    // A missing rule becomes an empty id, since JSON.stringify would drop an undefined property.
    const charged = [...pricing.values()].map(({ total, applied, offer }) => ({
      total,
      applied: applied?.id ?? '',
      offer: offer?.id ?? '',
    }));
    const { total } = cartTotals(lines, moment, pricing);
    const is = JSON.stringify({ lines: charged, total, leftOut: [...leftOut].sort() });
    // Compared as text, so plainCart must return its properties in the same order as the object
    // above, and its leftOut sorted.
    const should = JSON.stringify(plainCart(lines, moment));
    // A negative line is reported even when both reckonings agree on it.
    if (is !== should || charged.some((line) => line.total < 0)) wrong.push(`SEED=${seed}\n  ${is}\n  ${should}`);
  }
  return wrong;
}
