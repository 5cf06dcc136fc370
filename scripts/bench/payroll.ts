/*
 * Settles random pay slips, for half and for whole days, and reports how many amounts are wrong.
 */
import { wronglySettled } from '../../client/payroll/settlement/random-periods-under-test.ts';
import { seedOfRun } from '../../journeys/faults.ts';
import type { Figure } from './figures.ts';

const periods = 10_000;

/** Whether people are paid what exact fractions say. */
export async function measurePayroll(): Promise<Figure[]> {
  const seed = seedOfRun();
  return (['half', 'whole'] as const).map((days) => {
    const wrong = wronglySettled(seed, periods, days);
    for (const amount of wrong.slice(0, 10)) console.error(amount);
    // Marks the run as failed without ending it, so the other figures still appear.
    if (wrong.length) process.exitCode = 1;
    const name = `amounts on ${periods} slips of ${days} days, more than a cent off`;
    return { name, value: wrong.length, unit: '', aim: '0' };
  });
}
