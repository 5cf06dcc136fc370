import type { Database } from 'better-sqlite3';
import { addPromotionRule, type PromotionTerms } from '../promotions';
import { addDays, storeDay } from '../store-time';
import { tens } from './articles-as-products';

interface OfferedProduct {
  barcode: string;
  price: number;
  companion: string;
  companion_price: number;
}

type Offer = Pick<PromotionTerms, 'type' | 'name'> & Partial<PromotionTerms>;

/** The shop's offers follow one another in this order. */
const offers: readonly ((product: OfferedProduct) => Offer)[] = [
  () => ({
    type: 'quantity_discount',
    name: '买多更省',
    tiers: [
      { quantity: 3, discount_percent: 10 },
      { quantity: 6, discount_percent: 15 },
    ],
  }),
  () => ({ type: 'buy_get', name: '买二送一', buy_quantity: 2, gift_quantity: 1 }),
  ({ price }) => ({
    type: 'quantity_price',
    name: '整包优惠',
    tiers: [{ quantity: 6, unit_price: tens(price * 0.88), total_price: tens(price * 0.88) * 6 }],
  }),
  ({ companion, companion_price }) => ({
    type: 'bound',
    name: '搭着买',
    related_barcode: companion,
    bound_quantity: 1,
    bound_price: tens(companion_price * 0.8),
  }),
];

/** For products that already cost less by the piece. Most offers run now; some are over, and some have no end. */
export function fillPromotions(db: Database, now: number): void {
  const today = storeDay(now);
  const products = db.prepare<[], OfferedProduct>(`
    SELECT barcode, retail_price AS price, lag(barcode, 1, barcode) OVER latest AS companion,
      lag(retail_price, 1, retail_price) OVER latest AS companion_price
    FROM products WHERE promotion_start_quantity > 0
    WINDOW latest AS (ORDER BY updated_at DESC) ORDER BY updated_at DESC LIMIT 40`);
  for (const [index, product] of products.all().entries()) {
    const offer = offers[index % offers.length];
    if (!offer) continue;
    addPromotionRule(db, product.barcode, {
      starts_on: addDays(today, -20 - index),
      ends_on: index % 7 === 6 ? null : addDays(today, ((index * 5 + 6) % 34) - 3),
      weekdays: [0, 1, 2, 3, 4, 5, 6],
      ...offer(product),
    });
  }
}
