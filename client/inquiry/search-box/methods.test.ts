/*
 * Feeds searchMethodSettings stored values from missing to malformed and expects a complete order
 * and a usable selection each time.
 */
import { expect, it } from 'vitest';
import { searchMethodSettings } from './methods';

const usual = {
  order: ['keyword', 'barcode', 'scan', 'internal', 'similar', 'category', 'supplier', 'sales'],
  selected: ['keyword', 'barcode', 'scan'],
};

// In the last case known names keep their stored order, repeats and 'price' drop out, and the
// missing ways follow in their usual order.
it.each([
  ['nothing', null, usual],
  ['something else', ['sales'], usual],
  ['lists of another kind', { order: 'sales', selected: {} }, usual],
  ['names that are none', { order: ['price'], selected: ['price', 4] }, usual],
  [
    'an order with gaps and repetitions',
    { order: ['sales', 'barcode', 'sales', 'price'], selected: ['scan', 'scan', 'price'] },
    {
      order: ['sales', 'barcode', 'keyword', 'scan', 'internal', 'similar', 'category', 'supplier'],
      selected: ['scan'],
    },
  ],
])('the ways to search are usable when the device has kept %s', (_name, stored, settings) => {
  expect(searchMethodSettings(stored)).toEqual(settings);
});
