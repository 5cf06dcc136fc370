/*
 * Sets up the shop's promotions from the tables of offers below. Each offer gives its days
 * relative to today, and fillPromotions turns them into dates, looks up the products under the
 * offer's heading and adds one rule for each. Offers on the whole purchase and the mixed one are
 * added without a barcode. Categories and products must be in the database first, as barcodes and
 * prices are read from there.
 */
import type { Database } from 'better-sqlite3';
import type { PromotionTier } from '../../../contract/promotions';
import { addPromotionRule, type PromotionTerms } from '../promotions';
import { addDays, storeDay } from '../store-time';
import { tens } from './articles-as-products';

interface OfferedProduct {
  barcode: string;
  price: number;
}

interface Offer {
  /**
   * For an offer on several products this is also the key that groups their rules.
   */
  name: string;
  /** First and last day, counted from today. */
  days: readonly [number, number | null];
  /** Each day unless it says otherwise. */
  weekdays?: number[];
}

interface OfferOnProducts extends Offer {
  /** Under which heading the products stand, and how many take part. */
  among: string;
  /**
   * An upper limit: a heading with fewer products gives fewer rules.
   */
  count: number;
  /**
   * Called once for each product, so that terms can depend on its price or barcode.
   */
  terms(product: OfferedProduct): Pick<PromotionTerms, 'type'> & Partial<PromotionTerms>;
}

/**
 * Sunday is 0 and Saturday 6.
 */
const wholeWeek = [0, 1, 2, 3, 4, 5, 6];

const discount = (...tiers: [quantity: number, percent: number][]) => ({
  type: 'quantity_discount' as const,
  tiers: tiers.map(([quantity, discount_percent]) => ({ quantity, discount_percent })),
});

/** So many pieces together cost as much as these few. */
const priceOf = ({ price }: OfferedProduct, ...tiers: [quantity: number, paid: number][]) => ({
  type: 'quantity_price' as const,
  price_mode: 'tier_total' as const,
  tiers: tiers.map(([quantity, paid]): PromotionTier => ({ quantity, unit_price: price * paid })),
});

const onProducts: readonly OfferOnProducts[] = [
  {
    name: '酸奶买二送一',
    days: [-5, 24],
    among: '酸奶',
    count: 3,
    terms: () => ({ type: 'buy_get', buy_quantity: 2, gift_quantity: 1 }),
  },
  { name: '饼干买多更省', days: [-12, 40], among: '饼干', count: 6, terms: () => discount([3, 10], [6, 15]) },
  {
    name: '周四葡萄酒九折',
    days: [-30, null],
    weekdays: [4],
    among: '葡萄酒',
    count: 8,
    terms: () => discount([1, 10]),
  },
  {
    name: '洗发水第二件半价',
    days: [-3, 11],
    among: '洗发护发',
    count: 4,
    // Two pieces for the price of one and a half: at 4000 each, the pair costs 6000.
    terms: (product) => priceOf(product, [2, 1.5]),
  },
  {
    name: '牛奶整箱优惠',
    days: [-40, 60],
    among: '牛奶',
    count: 2,
    terms: (product) => priceOf(product, [6, 5.5], [12, 10.5]),
  },
  { name: '果汁八折', days: [-9, 0], among: '果汁', count: 3, terms: () => discount([2, 20]) },
  {
    name: '巧克力买三送一',
    days: [-45, -4],
    among: '巧克力',
    count: 2,
    terms: () => ({ type: 'buy_get', buy_quantity: 3, gift_quantity: 1 }),
  },
  { name: '下周咖啡茶特价', days: [7, 21], among: '咖啡茶', count: 4, terms: () => discount([2, 12.5]) },
];

/** Such as other programs leave in a shop's database: hours, prices for one piece, ids that tell the kind. */
const fromElsewhere: readonly OfferOnProducts[] = [
  {
    name: '晚市面包七折',
    days: [-15, 30],
    weekdays: [1, 2, 3, 4, 5],
    among: '包装面包',
    count: 1,
    // The schedule names the same weekdays as the offer above; change both together.
    terms: () => ({
      ...discount([1, 30]),
      schedule: [1, 2, 3, 4, 5].map((weekday) => ({ weekday, starts_at: '19:00:00', ends_at: '21:30:00' })),
    }),
  },
  {
    name: '大米批发价',
    days: [-60, null],
    among: '米面豆类',
    count: 1,
    // Unlike `priceOf`, this sets no price_mode, and the amount is for one piece: a price of 2000
    // gives tens(1760).
    terms: ({ price }) => ({ type: 'quantity_price', tiers: [{ quantity: 10, unit_price: tens(price * 0.88) }] }),
  },
  {
    name: '洗衣液老客户价',
    days: [-90, 90],
    among: '洗衣',
    count: 1,
    // The id and the editable flag are passed on with the terms into the rule.
    terms: ({ barcode }) => ({ ...discount([2, 7.5]), id: `quantity_discount:7:${barcode}`, editable: false }),
  },
];

/**
 * Whatever stands here besides name, days and weekdays goes into the rule as it is.
 */
const onPurchases: readonly (Offer & Partial<PromotionTerms>)[] = [
  { name: '满三万减两千', days: [-10, 50], amount_threshold: 30_000, amount_off: 2000 },
  { name: '周末满五万九五折', days: [-10, null], weekdays: [6, 0], amount_threshold: 50_000, discount_percent: 5 },
  {
    name: '满额送代金券',
    days: [-70, -8],
    steps: [
      { threshold: 40_000, value: 2000, active: true },
      { threshold: 80_000, value: 5000, active: true },
      { threshold: 150_000, value: 12_000, active: false },
    ],
    total_mode: 'gift',
    payment_scope: 'cash',
    day_count: 15,
    notes: ['每张小票限用一张'],
  },
];

/** Every kind of offer: running, over and to come, of one product and of several. A small shop has fewer. */
export function fillPromotions(db: Database, now: number): void {
  // All dates hang on this day: [-45, -4] is already over, [7, 21] has yet to begin, and null as
  // the last day leaves the end open.
  const today = storeDay(now);
  const general = ({ name, days: [first, last], weekdays = wholeWeek }: Offer) => ({
    name,
    starts_on: addDays(today, first),
    ends_on: last === null ? null : addDays(today, last),
    weekdays,
  });
  // The heading must match the section's name exactly. If nothing matches, the list is empty and
  // the offer is left out without an error.
  const packed = db.prepare<[string, number], OfferedProduct>(`
    SELECT p.barcode, p.retail_price AS price FROM products p JOIN categories c ON c.id = p.subcategory_id
    WHERE c.name = ? AND p.product_form = 'NORMAL' ORDER BY p.gid LIMIT ?`);

  for (const { days, weekdays, name, ...terms } of onPurchases) {
    addPromotionRule(db, null, { type: 'order_total', ...general({ days, weekdays, name }), ...terms });
  }
  for (const offer of [...fromElsewhere, ...onProducts]) {
    // Reversed, so the product with the lowest gid gets its rule last.
    for (const product of packed.all(offer.among, offer.count).reverse()) {
      const group = offer.count > 1 ? { group_key: offer.name } : {};
      // The terms come last and would win over a general field of the same name.
      addPromotionRule(db, product.barcode, { ...general(offer), ...group, ...offer.terms(product) });
    }
  }

  // Of about the same price, or nobody would take the cheaper ones.
  const cans = packed.all('罐头', 60).sort((a, b) => a.price - b.price);
  // The tiers start from the cheapest can, so that even the cheapest mix saves: at 1000 each,
  // three cost tens(2800) instead of 3000.
  const [cheapest] = cans;
  if (cheapest) {
    addPromotionRule(db, null, {
      type: 'mixed_quantity_price',
      ...general({ name: '罐头任选更便宜', days: [-6, 36] }),
      products: cans.slice(0, 5).map(({ barcode }) => ({ barcode })),
      tiers: [
        { quantity: 3, total_price: tens(cheapest.price * 2.8) },
        { quantity: 6, total_price: tens(cheapest.price * 5.2) },
      ],
    });
  }
  const [pasta] = packed.all('意面', 1);
  const [sauce] = packed.all('调味酱料', 1);
  // The rule stands under the pasta's barcode and names the sauce, so both are needed. A sauce of
  // 2500 is then offered at tens(2000).
  if (pasta && sauce) {
    addPromotionRule(db, pasta.barcode, {
      type: 'bound',
      ...general({ name: '买意面，酱料更便宜', days: [-2, 28] }),
      related_barcode: sauce.barcode,
      bound_quantity: 1,
      bound_price: tens(sauce.price * 0.8),
    });
  }
}
