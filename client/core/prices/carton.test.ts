/*
 * Checks that linkedPrice derives one price from the other, or gives null.
 */
import { expect, test } from 'vitest';
import { linkedPrice } from './carton';

test('carton price and cost follow from the one changed last', () => {
  const prices = { cost: 3, carton: 120, quantity: 12 };
  // 120 / 12 gives 10 a piece; the other way, 3 × 12 gives 36 a carton.
  expect(linkedPrice('carton_price', prices)).toEqual({ name: 'cost_price', price: 10 });
  expect(linkedPrice('cost_price', prices)).toEqual({ name: 'carton_price', price: 36 });
  expect(linkedPrice('cost_price', { ...prices, cost: null })).toBeNull();
  expect(linkedPrice(undefined, prices)).toBeNull();
  for (const quantity of [0, Number.NaN]) expect(linkedPrice('carton_price', { ...prices, quantity })).toBeNull();
});
