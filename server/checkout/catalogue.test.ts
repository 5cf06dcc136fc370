/*
 * Tests what a till reads before it can sell, the catalogue and the ways of paying, over requests
 * to one running shop. That shop and its signed-in employee are shared by all tests here, and so
 * is what they save: products, offers and the payment setting stay for the tests after them.
 * Expectations are therefore compared with a first answer or with values made in the same test,
 * not with fixed totals.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { cashierPaths } from '../../contract/cashier';
import {
  type CheckoutCatalog,
  checkoutPaths,
  type PaymentPolicy,
  paymentMethods,
  usualPaymentOrder,
} from '../../contract/checkout';
import { headers } from '../../contract/core';
import { demoResource } from '../demo';
import { type ActivityShop, startActivityShop } from '../promotions/shop-under-test';
import type { Visitor } from '../shop-under-test';

let activities: ActivityShop;
let employee: Visitor;
beforeAll(async () => {
  activities = await startActivityShop();
  employee = await activities.shop.signedIn('CARLOS');
});
afterAll(() => activities.shop.close());

/**
 * No argument leaves the parameter out and asks for everything, while `catalogue('')` sends an
 * empty `barcodes=`. Several barcodes are joined by commas when the array is put into the string.
 */
const catalogue = async (...barcodes: string[]): Promise<CheckoutCatalog> =>
  (await employee.get<CheckoutCatalog>(`${checkoutPaths.catalog}${barcodes.length ? `?barcodes=${barcodes}` : ''}`))
    .body;

test('a till gets every product with its own offers, those on purchases once, and no costs', async () => {
  const { newProduct, requestOf, create } = activities;
  // The product has a cost price, so that the search for "cost" further down has something to find
  // if the answer ever carried it.
  const barcode = await newProduct(1000.5, { cost_price: 600, promotion_start_quantity: 3, promotion_price: 900 });
  const gift = { buy_quantity: 2, gift_quantity: 1 };
  await create(requestOf({ type: 'buy_get', barcode, ...gift, product_quantities: { [barcode]: gift } }));
  // The odd 2001 is there to recognise this offer by among those the shop may already have.
  await create(requestOf({ type: 'order_total', amount_threshold: 30_000, amount_off: 2001 }));

  const whole = await catalogue();
  expect(whole.products).toHaveLength(whole.product_count);
  expect(whole.products.find((product) => product.barcode === barcode)).toMatchObject({
    retail_price: 1000.5,
    promotion_rules: [{ type: 'buy_get' }, { type: 'quantity_price' }],
  });
  // An offer on whole purchases stands once beside the products, not once more under each of them.
  expect(whole.purchase_rules.filter(({ amount_off }) => amount_off === 2001)).toHaveLength(1);
  expect(JSON.stringify(whole)).not.toMatch(/cost/);

  // The second barcode is expected to match nothing: it's left out of the answer without an error.
  // The count and the purchase offers still describe the whole shop, though only one product was
  // asked for.
  const changed = await catalogue(barcode, '7790000000000');
  expect(changed.products.map((product) => product.barcode)).toEqual([barcode]);
  expect(changed).toMatchObject({ product_count: whole.product_count, purchase_rules: whole.purchase_rules });
  // An empty list means no products. Were it treated like a missing one, the till would get the
  // whole catalogue.
  expect((await catalogue('')).products).toEqual([]);
});

test('the way of paying is issued for one authorization, and changed by the manager on each platform apart', async () => {
  // The slash is encoded to keep it within one path segment; the scope must give it back decoded,
  // as "lease/1".
  const policyFor = async (visitor: Visitor) =>
    (await visitor.get<PaymentPolicy>(`${checkoutPaths.paymentPolicy}lease%2F1`)).body;
  const first = await policyFor(employee);
  expect(first).toMatchObject({ resource_id: demoResource, scope: { lease_id: 'lease/1' }, can_edit: false });
  // Compared as sets, since only completeness matters here and not the order.
  expect(new Set(first.methods.map(({ code }) => code))).toEqual(new Set(paymentMethods));

  const change = {
    platform: 'android',
    enabled: ['qr', 'pesos'],
    expected_version: first.platform_versions.android,
    operation_id: randomUUID(),
  };
  const manager = await activities.shop.signedIn('LINMEI');
  expect((await employee.send('PUT', cashierPaths.paymentPolicy, change)).status).toBe(403);
  expect((await manager.send('PUT', cashierPaths.paymentPolicy, change)).status).toBe(200);
  // A new operation, but still with the version read at the start. The first save changed the
  // android choice and with it the hash that is its version, so this one gets 409.
  const second = { ...change, operation_id: randomUUID() };
  expect((await manager.send('PUT', cashierPaths.paymentPolicy, second)).status).toBe(409);
  const changed = await policyFor(employee);
  // Only android was named in the change: windows keeps its choice, and as no order was sent, both
  // orders stay too.
  expect(changed.platform_enabled).toEqual({ android: ['qr', 'pesos'], windows: first.platform_enabled.windows });
  expect(changed.platform_orders).toEqual(first.platform_orders);
});

test('a shop that another release arranged takes money, and no save removes a way to pay that the page doesn’t know', async () => {
  const { shop } = activities;
  const manager = await shop.signedIn('LINMEI');
  // The default only satisfies the type, in case the list were empty. "qr" is left out to play the
  // method that the arranging release didn't have.
  const [first = 'pesos', ...others] = usualPaymentOrder.filter((code) => code !== 'qr');
  const db = new BetterSqlite3(join(shop.dataDir, 'stores', `${demoResource}.db`));
  const arranged = { order: [first, 'of-later', ...others], enabled: ['of-later', 'fiado', 'pesos'] };
  // Written straight into the shop's database, because a request with "of-later" in it couldn't
  // get through: the code isn't among the known methods.
  db.prepare(`INSERT OR REPLACE INTO till_settings (name, value) VALUES ('payment_policy', ?)`).run(
    JSON.stringify({ android: arranged, windows: arranged }),
  );
  // The page sees only methods known here: "of-later" is gone from both lists, and "qr", missing
  // in the stored order, is added at the end but not switched on.
  const { body: shown } = await manager.get<PaymentPolicy>(cashierPaths.paymentPolicy);
  expect([shown.platform_orders.windows, shown.platform_enabled.windows, shown.methods.length]).toEqual([
    [first, ...others, 'qr'],
    ['fiado', 'pesos'],
    paymentMethods.length,
  ]);

  // This page in turn doesn't know "fiado", so its order lacks it; reversing makes sure that the
  // save really changes something.
  const order = shown.platform_orders.windows.filter((code) => code !== 'fiado').reverse();
  const ofEarlierPage = { platform: 'windows', order, enabled: ['qr'], operation_id: randomUUID() };
  const change = { ...ofEarlierPage, expected_version: shown.platform_versions.windows };
  const { body: saved } = await manager.send<PaymentPolicy>('PUT', cashierPaths.paymentPolicy, change);
  // "pesos" was named in the order but not ticked, so it goes off. "fiado" wasn't named at all and
  // stays on.
  expect(saved.platform_enabled).toEqual({ android: ['fiado', 'pesos'], windows: ['qr', 'fiado'] });
  const kept = db.prepare<[], string>(`SELECT value FROM till_settings WHERE name = 'payment_policy'`).pluck().get();
  db.close();
  const { windows } = JSON.parse(kept ?? '');
  // In the database "of-later" is back at index 1, where it stood, and still on. The order
  // therefore has one entry more than there are known methods.
  expect([windows.order[1], windows.order.length, windows.enabled]).toEqual([
    'of-later',
    paymentMethods.length + 1,
    ['qr', 'of-later', 'fiado'],
  ]);
});

// Each path is asked for by three visitors who name the same shop: its employee gets 200, somebody
// signed in without a right here 403, and somebody not signed in 401.
test.each([
  checkoutPaths.catalog,
  checkoutPaths.receipts,
  checkoutPaths.register,
  checkoutPaths.roster,
  checkoutPaths.shiftStatus + demoResource,
  `${checkoutPaths.paymentPolicy}lease-1`,
  cashierPaths.openingCash,
])('%s is for the people of this shop', async (path) => {
  const { shop } = activities;
  const inThisShop = { [headers.databaseResource]: demoResource };
  expect((await employee.get(path, inThisShop)).status).toBe(200);
  expect((await (await shop.signedIn('HONGYUN')).get(path, inThisShop)).status).toBe(403);
  expect((await shop.stranger().get(path, inThisShop)).status).toBe(401);
});
