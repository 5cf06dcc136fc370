import type { Browser } from 'playwright';
import { seedOfRun, tillFaultNames } from '../../journeys/faults.ts';
import { sellUnderFaults } from '../../journeys/faults-in-sales.ts';
import type { Figure } from './figures.ts';

const tills = ['browser', 'android', 'windows', 'browser'] as const;

/**
 * Four cashiers sell while lines break, the power is cut, and devices are full. First their drawers are counted; then old
 * copies of the shop's data are put back meanwhile, and which shift has a sale's cash is no longer certain.
 */
export async function measureTillFaults(browser: Browser): Promise<Figure[]> {
  const order = { seed: seedOfRun(), sales: 500, tills, faults: tillFaultNames };
  const counted = await sellUnderFaults(browser, order);
  const putBack = await sellUnderFaults(browser, { ...order, hasNights: true });
  const sales = [...counted.sales, ...putBack.sales];
  const wrong = [...counted.wrong, ...putBack.wrong];
  for (const fault of wrong) console.error(fault);
  if (wrong.length) process.exitCode = 1;
  const count = (name: string, value: number, aim?: string): Figure => ({ name, value, unit: '', aim });
  return [
    count('sales', sales.length),
    count('with a fault', sales.filter(({ faults }) => faults.some((name) => name !== 'nothing')).length),
    count('power cuts', counted.powerCuts + putBack.powerCuts),
    count('copies put back', putBack.restored),
    count('paid only after the till had said why not', sales.filter(({ reasons }) => reasons.length > 0).length),
    count('lost, doubled, miscounted or told wrongly', wrong.length, '0'),
  ];
}
