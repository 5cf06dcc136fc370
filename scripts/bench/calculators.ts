/*
 * Puts the calculators through three random checks, each with the same seed and the same number of
 * cases, and reports how many came out wrong. A check returns its wrong cases as a list, so an
 * empty one meets the aim.
 */
import { wronglyReckoned, wronglySpoken } from '../../client/tools/box-numbers/random-lists-under-test.ts';
import { wronglyCalculated } from '../../client/tools/custom-numbers/random-tables-under-test.ts';
import { seedOfRun } from '../../journeys/faults.ts';
import type { Figure } from './figures.ts';

const count = 100_000;
const checks = {
  'tables of the custom calculator, not what exact fractions say': wronglyCalculated,
  'rows of boxes, more than a cent from exact fractions': wronglyReckoned,
  'totals in Chinese words, read back as another number': wronglySpoken,
};

/** Whether the calculators can be trusted with a delivery. */
export async function measureCalculators(): Promise<Figure[]> {
  const seed = seedOfRun();
  return Object.entries(checks).map(([name, check]) => {
    const wrong = check(seed, count);
    for (const one of wrong.slice(0, 10)) console.error(one);
    // Sets the exit code without exiting, so the remaining checks still run and report.
    if (wrong.length) process.exitCode = 1;
    return { name: `of ${count} ${name}`, value: wrong.length, unit: '', aim: '0' };
  });
}
