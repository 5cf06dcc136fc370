/*
 * Checks through the HTTP routes of a started test shop when a product's purchase in dollars
 * outlives an edit. One product is created and then patched step by step, so each expectation
 * builds on the state the former one left.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { PosProduct } from '../../contract/editor';
import { purchasePaths } from '../../contract/purchase';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';

let shop: TestShop;
let owner: Visitor;
beforeAll(async () => {
  shop = await startTestShop();
  owner = await shop.signedIn();
});
afterAll(() => shop.close());

const barcode = '7791000000017';
/**
 * 0.333333333333 at 1450.5 comes to about 483.5 pesos, which the first two peso costs below match
 * but for rounding.
 */
const dollars = {
  currency: 'USD',
  cost_usd: '0.333333333333',
  carton_usd: null,
  rate: '1450.5',
  use_shared: false,
  rate_version: '',
  cost_source: 'unit',
};

test('a product stays bought in dollars until it gets other prices in pesos alone', async () => {
  const created = { barcode, name: 'TE VERDE', retail_price: 900, cost_price: 483.4996, print_label: false };
  await owner.post('/api/pos-products', { ...created, purchase: dollars, request_id: 'new' });
  const purchase = async (): Promise<unknown> =>
    (await owner.get<{ purchase: unknown }>(`${purchasePaths.productPurchase}?barcode=${barcode}`)).body.purchase;
  const save = async (changes: object): Promise<unknown> => {
    // Read anew before each change, as every save sends the product's latest time along as the
    // expected one.
    const { updated_at } = (await owner.get<PosProduct>(`/api/pos-products/${barcode}`)).body;
    const body = { ...changes, expected_updated_at: updated_at, request_id: JSON.stringify(changes) };
    expect((await owner.send('PATCH', `/api/pos-products/${barcode}`, body)).status).toBe(200);
    return purchase();
  };
  expect(await purchase()).toEqual(dollars);
  expect(await save({ name: 'TE ROJO', cost_price: 483.5, carton_price: null })).toEqual(dollars);
  const dearer = { ...dollars, rate: '1500' };
  expect(await save({ cost_price: 500, purchase: dearer })).toEqual(dearer);
  // A different peso cost without a purchase beside it drops the dollars.
  expect(await save({ cost_price: 510 })).toBeNull();
});
