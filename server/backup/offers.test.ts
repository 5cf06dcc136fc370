/*
 * Checks that a device which copies the catalogue hears of every product whose offers have
 * changed, though the product itself hasn't. `heardOf` brings a cursor up to date, makes one
 * change and reads what the feed holds after it. The tests compare that answer as a whole, so a
 * product too many fails them just as one too few does. They share one shop and make new products
 * for themselves, which keeps their offers apart.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { backupPaths, type ProductFeedPage } from '../../contract/backup';
import type { PromotionContent, PromotionRule } from '../../contract/promotions';
import { type ActivityShop, startActivityShop } from '../promotions/shop-under-test';
import { addDays, storeDay } from '../store/store-time';

let activities: ActivityShop;
beforeAll(async () => {
  activities = await startActivityShop();
});
afterAll(() => activities.shop.close());

const today = storeDay(Date.now());
const period = { starts_on: today, ends_on: addDays(today, 9) };

/** What a device that is up to date hears of `change`: each product with its offers. */
async function heardOf(change: () => Promise<unknown>): Promise<Record<string, PromotionRule[] | 'none'>> {
  const read = async (cursor: number): Promise<ProductFeedPage> =>
    (await activities.owner.get<ProductFeedPage>(`${backupPaths.feed}?limit=5000&cursor=${cursor}`)).body;
  // Read before the change, so that the second reading holds nothing but its effects. One page has
  // to reach the end of the catalogue, hence the limit of 5000.
  const { next_cursor } = await read(0);
  await change();
  const { events, offers_included } = await read(next_cursor);
  expect(offers_included).toBe(true);
  // The feed leaves out `promotion_rules` when there are none, which becomes 'none' here; a
  // deleted product would read the same.
  return Object.fromEntries(events.map(({ barcode, promotion_rules }) => [barcode, promotion_rules ?? 'none']));
}

interface Offer {
  content(first: string, second: string): PromotionContent;
  /** Its days, if not these. */
  days?: typeof period;
  /** Whose price it changes. */
  names: 'the first' | 'both';
}

const discount = (barcode: string, discount_percent: number): PromotionContent => {
  const tiers = [{ quantity: 1, discount_percent }];
  return { type: 'quantity_discount', barcode, tiers, product_tiers: { [barcode]: tiers } };
};
const mixed = (products: string[]): PromotionContent => ({
  type: 'mixed_quantity_price',
  products,
  tiers: [{ quantity: 2, total_price: 1500 }],
});

test.each<[string, Offer]>([
  ['of one product', { content: (barcode) => discount(barcode, 10), names: 'the first' }],
  ['of several together', { content: (...products) => mixed(products), names: 'both' }],
  [
    'with a companion',
    {
      content: (barcode, related_barcode) => ({
        type: 'bound',
        barcode,
        related_barcode,
        bound_quantity: 1,
        bound_price: 500,
      }),
      names: 'both',
    },
  ],
  [
    'that begins next week',
    {
      // An offer has to reach devices ahead of its first day, so this one is expected in the feed
      // although it begins only in seven days.
      content: (barcode) => discount(barcode, 10),
      days: { starts_on: addDays(today, 7), ends_on: addDays(today, 8) },
      names: 'the first',
    },
  ],
])(
  'devices copy a product anew when an offer %s is made or deleted',
  async (_title, { content, days = period, names }) => {
    const { newProduct, requestOf, create, remove } = activities;
    const [first, second] = [await newProduct(1000), await newProduct(1000)];
    // `discount` ignores the second barcode, so that product must not turn up in the feed at all.
    const concerned = names === 'both' ? [first, second] : [first];
    const request = requestOf(content(first, second), days);
    const made = await heardOf(() => create(request));
    const offer = expect.objectContaining({ type: request.type, ...days });
    expect(made).toEqual(Object.fromEntries(concerned.map((barcode) => [barcode, [offer]])));

    // The id and revision come from the feed's own copy of the offer, and the deletion has to name
    // the revision it means.
    const rule = made[first]?.[0] as PromotionRule;
    const deleted = await heardOf(() => remove(rule.id, { [rule.id]: rule.revision }));
    expect(deleted).toEqual(Object.fromEntries(concerned.map((barcode) => [barcode, 'none'])));
  },
);

test('a changed offer reaches the products that it leaves, keeps and takes in; one that is over goes', async () => {
  const { newProduct, requestOf, create, change, withStore } = activities;
  const [left, kept, added] = [await newProduct(1000), await newProduct(1000), await newProduct(1000)];
  const { body: rule } = await create(requestOf(mixed([left, kept]), period));
  // The name and days stay as they were, so the products are the only thing that changes.
  const seen = { ...period, name: rule.name, expected_revision: rule.revision };
  const changed = await heardOf(() => change(rule.id, requestOf(mixed([kept, added]), seen)));
  // The product that was dropped has to come too, without offers, or devices would go on selling
  // it at the old price. The one that was kept comes because its offer has a new content.
  expect(changed).toEqual({ [left]: 'none', [kept]: [expect.anything()], [added]: [expect.anything()] });
  // Moves the last day to yesterday directly in the table, so the feed has to notice the change
  // without the route for offers. `left` no longer belongs to the offer and must stay away.
  const end = `UPDATE promotion_rules SET terms = json_set(terms, '$.ends_on', ?) WHERE id = ?`;
  const over = await heardOf(async () => withStore((db) => db.prepare(end).run(addDays(today, -1), rule.id)));
  expect(over).toEqual({ [kept]: 'none', [added]: 'none' });
});

test('an offer on whole purchases makes devices come, though it belongs to no product', async () => {
  const { requestOf, create } = activities;
  const offer = requestOf({ type: 'order_total', amount_threshold: 30_000, amount_off: 2000 });
  // Only the values are compared, as the test doesn't mind which product carries the news. There
  // must be exactly one, and it shows no offers: the purchase offer isn't attached to it.
  expect(Object.values(await heardOf(() => create(offer)))).toEqual(['none']);
});
