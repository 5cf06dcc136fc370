/*
 * Checks unitPrices against a table of regions, prices and net quantities, both the amounts shown
 * and the refusals.
 */
import { expect, test } from 'vitest';
import type { LabelRegion } from '../../contract/label-print';
import { unitPrices } from './reference-prices';

const bad = 'invalid_net_quantity';

// In CABA the quantity decides the denominator: 1500 pesos for 750 mL are 200 per 100 mL, but 3000
// for 1500 mL are 2000 per litre.
test.each<[LabelRegion | null, string, string, string, string]>([
  [null, '1500', '750', 'mL', '$ 2.000,00 / 1 L'],
  ['CABA', '1500', '750', 'mL', '$ 200,00 / 100 mL'],
  ['CABA', '3000', '1500', 'mL', '$ 2.000,00 / 1 L'],
  ['CABA', '900', '1.5', 'kg', '$ 600,00 / 1 kg'],
  ['NACIONAL', '1500', '750', 'mL', '$ 2.000,00 / 1 L'],
  ['CABA', '1500', '0', 'mL', bad],
  ['CABA', '1500', '', 'mL', bad],
  ['CABA', '1500', '750', '', bad],
  ['CABA', '1,5', '750', 'mL', bad],
])('by the rule of %s, %s pesos for %s %s are %s', (region, price, quantity, unit, shown) => {
  const { status, items } = unitPrices(region, price, quantity, unit);
  // A refusal has no items, so its status is compared instead.
  expect(items.map(({ unit_price, denominator }) => `${unit_price} / ${denominator}`)[0] ?? status).toBe(shown);
  expect(items.map(({ rule_version }) => rule_version)).toEqual(status === 'success' ? [region ?? 'NACIONAL'] : []);
});
