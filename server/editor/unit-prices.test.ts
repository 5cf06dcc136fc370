import { expect, test } from 'vitest';
import { unitPrices } from './reference-prices';

test('without a region no rule for unit prices is chosen', () => {
  expect(unitPrices(null, 1500, 750, 'mL')).toEqual({ status: 'missing_region', items: [] });
});

test('the city names small packs by the hundred, the country by the whole unit', () => {
  const { items } = unitPrices('CABA', 1500, 750, 'mL');
  expect(items.map(({ unit_price, denominator }) => [unit_price.replace(/\s/g, ' '), denominator])).toEqual([
    ['$ 200,00', '100 mL'],
    ['$ 2.000,00', '1 L'],
  ]);
  expect(unitPrices('CABA', 1500, 0, 'mL').status).toBe('invalid_net_quantity');
});
