import type { Browser } from 'playwright';
import { seedOfRun, tillFaultNames } from '../../journeys/faults.ts';
import { sellUnderFaults } from '../../journeys/faults-in-sales.ts';
import type { Figure } from './figures.ts';

const tills = ['browser', 'android', 'windows', 'browser'] as const;

/** Four cashiers sell while lines break, the power is cut, old copies of the data are put back, and devices are full. */
export async function measureTillFaults(browser: Browser): Promise<Figure[]> {
  const order = { seed: seedOfRun(), sales: 1000, tills, faults: tillFaultNames, hasNights: true };
  const { sales, powerCuts, restored, wrong } = await sellUnderFaults(browser, order);
  for (const fault of wrong) console.error(fault);
  if (wrong.length) process.exitCode = 1;
  const count = (name: string, value: number, aim?: string): Figure => ({ name, value, unit: '', aim });
  return [
    count('sales', sales.length),
    count('with a fault', sales.filter(({ faults }) => faults.some((name) => name !== 'nothing')).length),
    count('power cuts', powerCuts),
    count('copies put back', restored),
    count('paid only after the till had said why not', sales.filter(({ reasons }) => reasons.length > 0).length),
    count('lost, doubled, miscounted or told wrongly', wrong.length, '0'),
  ];
}
