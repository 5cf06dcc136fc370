/*
 * Checks the carton and pallet arithmetic against one complete input, of which a table row changes
 * at most two fields and names just the totals it is about.
 */
import { expect, test } from 'vitest';
import { calculate, type LogisticsInput, type LogisticsTotals } from './logistics-rules';

/**
 * Numbers and numeric strings are mixed because both are accepted: 40 × 30 × 20 cm is 24000 cm³,
 * hence 0.024 m³ a carton.
 */
const whole = { length: 40, width: '30', height: 20, weight: '0.25', perCarton: 12, perPallet: 40, pallets: 2 };

test.each<[string, LogisticsInput, Partial<LogisticsTotals>]>([
  ['everything', {}, { cartonVolume: 0.024, cartonWeight: 3, palletWeight: 120, totalWeight: 240, totalVolume: 1.92 }],
  ['half a carton a pallet', { perPallet: 2.5 }, { cartonWeight: 3, palletWeight: null, totalVolume: null }],
  ['no pallet', { pallets: 0 }, { palletWeight: 120, totalWeight: null }],
  ['an empty height', { height: ' ' }, { cartonVolume: null, totalVolume: null, totalWeight: 240 }],
  ['more than can be reckoned', { perPallet: 1e9, pallets: 1e9 }, { palletWeight: 3e9, totalWeight: null }],
])('with %s', (_, change, expected) => {
  const results = calculate({ ...whole, ...change });
  for (const [name, amount] of Object.entries(expected)) {
    const found: unknown = Reflect.get(results, name);
    // The name is compared too, so that a failure tells which total was not null.
    if (amount === null) expect([name, found]).toEqual([name, null]);
    else expect(found).toBeCloseTo(amount, 9);
  }
});
