import { wronglyConverted } from '../../client/purchase/dollars/random-prices-under-test.ts';
import { seedOfRun } from '../../journeys/faults.ts';
import type { Figure } from './figures.ts';

const prices = 100_000;

/** Whether what is bought in dollars costs the pesos that exact fractions say. */
export async function measureDollars(): Promise<Figure[]> {
  const wrong = wronglyConverted(seedOfRun(), prices);
  for (const price of wrong.slice(0, 10)) console.error(price);
  if (wrong.length) process.exitCode = 1;
  return [{ name: `of ${prices} prices in dollars, wrong by a cent or more`, value: wrong.length, unit: '', aim: '0' }];
}
