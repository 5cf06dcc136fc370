/*
 * Exercises the promotion routes over a running test shop, from creation to refusal. The tests
 * share one shop and its database, so rules made by one remain for the next; most tests therefore
 * make their own products and look only at their own group of rules. The small builders below give
 * the content of a request, requestOf completes it, and the answers are then compared with what
 * the directory lists.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { PromotionContent, PromotionRule, PromotionTier } from '../../contract/promotions';
import { addPromotionRule } from '../store/promotions';
import { addDays, storeDay } from '../store/store-time';
import { type ActivityShop, type General, startActivityShop } from './shop-under-test';

/**
 * Set in beforeAll, as are the barcodes below, so nothing may read them while the tests are still
 * being collected.
 */
let activities: ActivityShop;
/** In no activity. */
let free: string;
/**
 * Costs 149.99, one centavo less than the 150 that pair asks for a companion, so that pair must be
 * refused with it.
 */
let cheap: string;
beforeAll(async () => {
  activities = await startActivityShop();
  free = await activities.newProduct(1000);
  cheap = await activities.newProduct(149.99);
});
afterAll(() => activities.shop.close());

const today = storeDay(Date.now());

/**
 * The first barcode is the product from which the activity is opened; each barcode, the first
 * included, gets its own entry in product_quantities.
 */
const gifts = (...barcodes: string[]): PromotionContent => ({
  type: 'buy_get',
  barcode: barcodes[0] ?? '',
  buy_quantity: 2,
  gift_quantity: 1,
  product_quantities: Object.fromEntries(barcodes.map((code) => [code, { buy_quantity: 2, gift_quantity: 1 }])),
});
/**
 * Calls byTiers, which is declared further down. That works because it is called only once a test
 * runs.
 */
const discounts = (...tiers: (readonly [quantity: number, discount_percent: number])[]): PromotionContent =>
  byTiers(
    'quantity_discount',
    tiers.map(([quantity, discount_percent]) => ({ quantity, discount_percent })),
  );
const totals = (...tiers: (readonly [quantity: number, unit_price: number])[]): PromotionContent =>
  byTiers(
    'quantity_price',
    tiers.map(([quantity, unit_price]) => ({ quantity, unit_price })),
  );
/**
 * Reads free at the time of the call, so it has to be called inside a test or a callback, after
 * beforeAll.
 */
const byTiers = (type: 'quantity_discount' | 'quantity_price', tiers: PromotionTier[]): PromotionContent => ({
  type,
  barcode: free,
  tiers,
  product_tiers: { [free]: tiers },
});
/**
 * The price of 150 suits a companion that costs at least as much alone, such as one at 200.
 */
const pair = (barcode: string, related_barcode: string): PromotionContent => ({
  type: 'bound',
  barcode,
  related_barcode,
  bound_quantity: 1,
  bound_price: 150,
});
/**
 * Leaves the benefit open, so that a test can also send both kinds or neither, which the routes
 * must refuse.
 */
const orders = (benefit: { amount_off?: number; discount_percent?: number }): PromotionContent => ({
  type: 'order_total',
  amount_threshold: 100,
  ...benefit,
});

/**
 * An activity on several products is stored as one rule per product, tied together by group_key; a
 * rule's id finds only one of them.
 */
const barcodesOf = (rules: readonly PromotionRule[], { group_key }: PromotionRule): (string | undefined)[] =>
  rules.filter((rule) => rule.group_key === group_key).map(({ barcode }) => barcode);

test('products join and leave an activity, also the one from which it was opened', async () => {
  const { newProduct, requestOf, create, change, rules, revisionsOf, remove } = activities;
  // The products may be made at once because newProduct raises its counter before it first waits,
  // so no two get the same barcode.
  const [first = '', second = '', third = ''] = await Promise.all([100, 200, 300].map((price) => newProduct(price)));
  const { body: made } = await create(requestOf(gifts(first, second)));
  expect(barcodesOf(await rules(), made)).toEqual([first, second]);
  expect(made).toMatchObject({ barcode: first, retail_price: 100 });

  // The change is addressed to the rule of the first product, which it also takes out. The
  // activity must survive that, and the answer is then the rule of the second.
  const exchange = requestOf(gifts(second, third), { expected_revisions: await revisionsOf(made) });
  const { body: changed } = await change(made.id, exchange);
  expect(changed.barcode).toBe(second);
  // Sorted, since the order of the rules doesn't matter here. Later barcodes are higher, so second
  // comes before third.
  expect(barcodesOf(await rules(), made).sort()).toEqual([second, third]);

  expect((await remove(changed.id, await revisionsOf(changed))).status).toBe(204);
  expect(barcodesOf(await rules(), made)).toEqual([]);
  // With the rules gone there are no revisions left to read, so one is written by hand. A repeated
  // removal finds nothing and gets 404.
  expect((await remove(changed.id, { [changed.id]: 2 })).status).toBe(404);
});

test('tills hear of each product whose price has changed', async () => {
  const { newProduct, requestOf, create, change, revisionsOf, withStore } = activities;
  const [first, second, third] = [await newProduct(100), await newProduct(200), await newProduct(300)];
  const { body: made } = await create(requestOf(gifts(first, second)));
  // Pluck gives the bare barcode of each row instead of an object; null stands for a change that
  // names no product.
  const told = (): (string | null)[] =>
    withStore((db) =>
      db.prepare<[], string | null>("SELECT barcode FROM database_changes WHERE kind = 'promotions'").pluck().all(),
    );
  // Rows from earlier tests and from the creation above are counted here and cut off below, which
  // leaves what the next two calls add.
  const before = told().length;
  await change(made.id, requestOf(gifts(second, third), { expected_revisions: await revisionsOf(made) }));
  await create(requestOf(orders({ discount_percent: 5 })));
  // The last one is on whole purchases.
  expect(told().slice(before).sort()).toEqual([first, second, third, null]);
});

test('a save whose answer was lost is answered again and stored once', async () => {
  const { newProduct, requestOf, create, change, rules, revisionsOf } = activities;
  // Kept in a variable because the same request, with the same request_id, is sent again below.
  const creation = requestOf(gifts(await newProduct(100), await newProduct(200)));
  const { body: made } = await create(creation);
  // Has a request_id of its own, so it counts as a new request and not as a repetition of the
  // creation.
  const later = {
    ...creation,
    name: `${made.name}，更便宜`,
    request_id: 'later',
    expected_revisions: await revisionsOf(made),
  };
  expect((await change(made.id, later)).body).toMatchObject({ id: made.id, revision: 2 });

  // The activity has another name and revision by now, yet the repeated creation gets its first
  // answer word for word.
  expect((await create(creation)).body).toEqual(made);
  // The revisions in this request are out of date since its first run. Carried out anew it would
  // be a conflict; answered from the record it still reports revision 2.
  expect((await change(made.id, later)).body).toMatchObject({ id: made.id, revision: 2 });
  // Two products make two rules. Four would mean that the creation had been stored twice.
  expect((await rules()).filter(({ group_key }) => group_key === made.group_key)).toHaveLength(2);
});

test('what was changed elsewhere meanwhile is neither overwritten nor deleted', async () => {
  const { newProduct, requestOf, create, change, remove, rules, revisionsOf } = activities;
  const [first, second] = [await newProduct(100), await newProduct(200)];
  const { body: made } = await create(requestOf(gifts(first, second)));
  // Stands for an editor that was opened before the other change and knows nothing of it.
  const seen = await revisionsOf(made);
  // Elsewhere the first product was taken out.
  const { body: present } = await change(made.id, requestOf(gifts(second), { expected_revisions: seen }));

  const stale = requestOf(gifts(first, second), { expected_revisions: seen });
  // Tries each way in: through the rule that is gone, through the one that remains, with the old
  // revisions of both, and with revision 1 of the remaining rule alone. Knowing the right id must
  // not be enough.
  const refusals = [
    await change(made.id, stale),
    await change(present.id, stale),
    await change(present.id, { ...stale, expected_revisions: { [present.id]: 1 } }),
    await remove(made.id, seen),
    await remove(present.id, seen),
  ];
  expect(refusals.map(({ status }) => status)).toEqual([409, 409, 409, 409, 409]);
  // Comparing the whole rule shows that none of the five left a trace, not even a higher revision.
  expect((await rules()).filter(({ group_key }) => group_key === made.group_key)).toEqual([present]);
});

test('a product takes part in one activity, as whatever it does', async () => {
  const { newProduct, requestOf, create } = activities;
  // One product for each part that it can play: main product, companion, and one of several that
  // are priced together.
  const [main, companion, pooled] = [await newProduct(100), await newProduct(200), await newProduct(300)];
  const bound = requestOf(pair(main, companion));
  const mix = requestOf(
    { type: 'mixed_quantity_price', products: [pooled], tiers: [{ quantity: 2, total_price: 500 }] },
    { starts_on: today, ends_on: today },
  );
  expect([(await create(bound)).status, (await create(mix)).status]).toEqual([200, 200]);

  for (const [code, { type, name }] of [
    [main, bound],
    [companion, bound],
    [pooled, mix],
  ] as const) {
    // The product free is in no activity, so the conflict can only come from code. As each request
    // is refused, free stays available for the next round.
    const { status, body } = await create(requestOf(gifts(free, code)));
    // Names are numbered by a running counter, so only their beginning is checked. The conflict
    // must name the activity that holds the product, not the one being made.
    expect([status, body.conflict]).toEqual([409, { type, name, code, product: expect.stringMatching(/^ARTÍCULO/) }]);
  }
});

test('hours from another program stay until the days change', async () => {
  const { requestOf, newProduct, withStore, rules, change, revisionsOf } = activities;
  const barcode = await newProduct(100);
  // Two hours on a Friday evening, narrower than the whole days that an activity gets here.
  const schedule = [{ weekday: 5, starts_at: '19:00:00', ends_at: '21:00:00' }];
  // Longer than an activity that is made here may last
  const friday = { starts_on: today, ends_on: addDays(today, 500), weekdays: [5] };
  const terms = { type: 'buy_get', name: '晚市', ...friday, schedule, buy_quantity: 1, gift_quantity: 1 } as const;
  // Written straight into the store, past the routes, since they would not accept 500 days for a
  // new activity.
  const id = withStore((db) => addPromotionRule(db, barcode, terms));
  const schedules: PromotionRule['schedule'][] = [];
  // The first round keeps the weekdays and must keep the hours; the second adds Saturday, after
  // which both days run from 00:00:00 to 23:59:59.
  for (const general of [friday, { ...friday, weekdays: [5, 6] }]) {
    const [rule] = (await rules()).filter((candidate) => candidate.id === id);
    if (!rule) throw new Error('The activity has gone.');
    // Asks for 2 plus 1 where the stored rule has 1 plus 1, so the hours survive a real change and
    // not just an empty save.
    const request = requestOf(gifts(barcode), { ...general, expected_revisions: await revisionsOf(rule) });
    schedules.push((await change(id, request)).body.schedule);
  }
  expect(schedules).toEqual([
    schedule,
    [5, 6].map((weekday) => ({ weekday, starts_at: '00:00:00', ends_at: '23:59:59' })),
  ]);
});

test('prices for one piece from another program stay until they are changed', async () => {
  const { requestOf, newProduct, withStore, rules, change, revisionsOf } = activities;
  const barcode = await newProduct(100);
  const always = { starts_on: null, ends_on: null, weekdays: [0, 1, 2, 3, 4, 5, 6] };
  // Stored without a price_mode, which means that 88.1 is the price of one piece and not of all
  // ten.
  const id = withStore((db) =>
    addPromotionRule(db, barcode, {
      ...{ type: 'quantity_price', name: '批发', ...always },
      tiers: [{ quantity: 10, unit_price: 88.1 }],
    }),
  );
  const stored: [PromotionRule['price_mode'], number | undefined][] = [];
  // Ten pieces at 88.1 make 881, so the first round changes no price and the stored form stays.
  // With 880 the tier is new, and is stored as a total with the mode 'tier_total'.
  for (const unit_price of [881, 880]) {
    const rule = (await rules()).find((candidate) => candidate.id === id);
    const tiers = [{ quantity: 10, unit_price }];
    const content = { type: 'quantity_price', barcode, tiers, product_tiers: { [barcode]: tiers } } as const;
    // Read anew in each round, because the first change has already raised the revision.
    const seen = rule && (await revisionsOf(rule));
    const { body } = await change(id, requestOf(content, { ends_on: addDays(today, 9), expected_revisions: seen }));
    stored.push([body.price_mode, body.tiers?.[0]?.unit_price]);
  }
  expect(stored).toEqual([
    [undefined, 88.1],
    ['tier_total', 880],
  ]);
});

test('what another program alone understands can’t be changed here', async () => {
  const { withStore, requestOf, change, remove } = activities;
  // Steps are a form of order_total that the requests built here don't use. Changing or removing
  // such a rule is answered with 409.
  const steps = [{ threshold: 100, value: 10, active: true }];
  const always = { starts_on: null, ends_on: null, weekdays: [1] };
  const id = withStore((db) => addPromotionRule(db, null, { type: 'order_total', name: '满额送券', ...always, steps }));
  const request = requestOf(orders({ amount_off: 1 }), { expected_revision: 1 });
  expect([(await change(id, request)).status, (await remove(id, { [id]: 1 })).status]).toEqual([409, 409]);
});

test('only who may change products may make activities, and only in the shop whose activities he read', async () => {
  const { shop, create, requestOf } = activities;
  const request = requestOf(gifts(free));
  // Signed in as someone without the right to write, so the request fails before its content
  // matters.
  const employee = await create(request, await shop.signedIn('CARLOS'));
  expect([employee.status, employee.body.code]).toEqual([403, 'PROMOTION_PERMISSION_REQUIRED']);
  // Same request, now from the owner, but with the fingerprint of another database than the one
  // the shop has.
  expect((await create({ ...request, database_fingerprint: 'another' })).status).toBe(409);
});

// Each row holds a fault, a function that builds the request and a pattern for the message. It is
// a function because free and cheap don't exist yet when the table is read. Several rows miss the
// limit narrowly: two pieces at 1000 may cost 2000, not 2000.01, and after two for 1500 a third
// may bring the total to 2250, not 2250.01. From five days ago to 361 days ahead is 366 days, one
// over the limit.
test.each<[string, () => [PromotionContent, General?], RegExp]>([
  ['a name that another has in other letters', () => [gifts(free), { name: ' ＴＯＭＡＤＯ ' }], /同名/],
  ['a day that the calendar lacks', () => [gifts(free), { ends_on: '2027-02-30' }], /正确的日期/],
  ['an end before the beginning', () => [gifts(free), { starts_on: addDays(today, 3), ends_on: today }], /早于开始/],
  ['an end that is past', () => [gifts(free), { ends_on: addDays(today, -1) }], /最早可选/],
  ['more than a year', () => [gifts(free), { starts_on: addDays(today, -5), ends_on: addDays(today, 361) }], /365天/],
  ['no weekday', () => [gifts(free), { weekdays: [] }], /至少选择一天/],
  ['a product that the shop doesn’t have', () => [gifts(free, '999')], /没有条码 999/],
  ['a product that goes with itself', () => [pair(free, free)], /不能和主商品相同/],
  ['a companion that costs more than alone', () => [pair(free, cheap)], /搭配价不能高于原价/],
  ['no percentage', () => [discounts([2, 0])], /减免比例须大于零/],
  ['more than all', () => [discounts([2, 100.5])], /最多100/],
  ['tiers that don’t rise', () => [discounts([5, 5], [3, 10])], /比上一档多/],
  ['nine tiers', () => [discounts(...[1, 2, 3, 4, 5, 6, 7, 8, 9].map((count) => [count, 5] as const))], /1至8档/],
  ['half a piece', () => [totals([1.5, 900])], /整数/],
  ['a tenth of a centavo', () => [totals([2, 900.001])], /两位小数/],
  ['a price above the regular one', () => [totals([2, 2000.01])], /不能高于原价/],
  ['pieces that cost more when there are more', () => [totals([2, 1500], [3, 2250.01])], /满3件的单价/],
  ['both an amount and a percentage', () => [orders({ amount_off: 1, discount_percent: 5 })], /金额或减免比例/],
  ['neither', () => [orders({})], /金额或减免比例/],
])('an activity is refused with %s', async (_fault, fill, reason) => {
  const { create, requestOf, rules } = activities;
  const before = await rules();
  // The first row needs a stored activity named Tomado to clash with. It is made once, on whole
  // purchases, so that it takes no product away from the other rows.
  if (!before.some(({ name }) => name === 'Tomado'))
    before.unshift((await create(requestOf(orders({ amount_off: 5 }), { name: 'Tomado' }))).body);
  expect((await create(requestOf(...fill()))).body.detail).toMatch(reason);
  // A refusal must leave the stored rules exactly as they were.
  expect(await rules()).toEqual(before);
});
