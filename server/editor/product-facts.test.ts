/*
 * Starts a shop with 400 products and checks over HTTP that what the editor shows agrees with
 * itself: offers with their products, lists of sales with their sums, stages with the whole time.
 * The tests share one shop, one signed-in owner and the directory of offers read at the start.
 * They only read, so none depends on another having run.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import {
  editorPaths,
  type InventoryChanges,
  type PosProductEditorContext,
  type ProductSales,
  productParts,
  type RecentSales,
} from '../../contract/editor';
import { type PromotionDirectory, promotionPaths } from '../../contract/promotions';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';
import { addDays } from '../store/store-time';

let shop: TestShop;
let owner: Visitor;
let offers: PromotionDirectory;
/** Those that are offered. */
let barcodes: string[];

beforeAll(async () => {
  shop = await startTestShop({ demoProducts: 400 });
  owner = await shop.signedIn();
  offers = (await owner.get<PromotionDirectory>(promotionPaths.directory)).body;
  // An offer without a barcode adds an empty list and so drops out.
  barcodes = offers.items.flatMap(({ barcode }) => barcode ?? []);
});
afterAll(() => shop.close());

test('an offer carries the name and the price of its product', async () => {
  const offer = offers.items.find(({ type }) => type === 'quantity_discount');
  const { body: product } = await owner.get(`${editorPaths.product}${offer?.barcode}`);
  expect(product).toMatchObject({ name: offer?.product_name, retail_price: offer?.retail_price });
});

test('what the editor reads says where the time went', async () => {
  const path = `${editorPaths.product}${barcodes[0]}${productParts.editorContext}`;
  const { server_timing: timing } = (await owner.get<PosProductEditorContext>(path)).body;
  // Without a whole time NaN takes its place, and as no comparison with NaN is true, the test
  // fails instead of passing unnoticed.
  const { node_handler_ms: whole = Number.NaN, editor_stages: stages = {}, host_load: load } = timing ?? {};
  const sum = Object.values(stages).reduce((total, ms) => total + ms, 0);
  // Exactly four stages are expected, and together they may exceed the whole by half a millisecond
  // at most, which leaves room for rounding.
  expect([Object.keys(stages).length, sum <= whole + 0.5]).toEqual([4, true]);
  expect(load).toMatchObject({ available_mb: expect.any(Number), memory_percent: expect.any(Number) });
});

test('only who may change products may change offers', async () => {
  const reader = await shop.signedIn('CARLOS');
  const { body } = await reader.get<PromotionDirectory>(promotionPaths.directory);
  // The reader sees the very same offers as the owner and differs only in what he may do with
  // them.
  expect([offers.can_manage, body.can_manage, body.items]).toEqual([true, false, offers.items]);
});

test('the sales of a product come to the same in its figures and in its list', async () => {
  const read = async (barcode: string) => {
    const part = async <Body>(name: string) => (await owner.get<Body>(`${editorPaths.product}${barcode}${name}`)).body;
    return {
      list: await part<RecentSales>(productParts.recentSales),
      sums: await part<ProductSales>(productParts.sales),
    };
  };
  const products = await Promise.all(barcodes.map(read));
  // A list as long as its limit may have been cut off, so only a shorter one is sure to hold every
  // sale that the sums count.
  const complete = products.filter(({ list }) => list.items.length > 0 && list.items.length < list.limit);
  // Without this the loop below could pass with nothing to compare.
  expect(complete.length).toBeGreaterThan(0);
  for (const { list, sums } of complete) {
    // Dates written as year, month and day can be compared as text. With 30 June as the end, 30
    // days earlier is 31 May, which is left out, so 1 to 30 June remain: 30 days.
    const sold = list.items.filter(({ sold_at }) => sold_at.slice(0, 10) > addDays(list.end_date, -30));
    expect(sums.last_30_days.quantity).toBe(sold.reduce((sum, { quantity }) => sum + quantity, 0));
  }
});

test('a change of the stock is told in the time of the store', async () => {
  const replies = await Promise.all(
    barcodes.map((barcode) =>
      owner.get<InventoryChanges>(`${editorPaths.product}${barcode}${productParts.inventoryChanges}`),
    ),
  );
  const times = replies.flatMap(({ body }) => body.items.map(({ changed_at }) => changed_at));
  // At least one change is needed, as an empty list would satisfy the next line without proving
  // anything.
  expect(times.length).toBeGreaterThan(0);
  // Comparing the times that do not fit with an empty list makes a failure show them.
  expect(times.filter((time) => !/T\d\d:\d\d:\d\d-03:00$/.test(time))).toEqual([]);
});
