/*
 * Runs one filming session with four devices under all the named tray faults and reports its size
 * along with the labels that were lost or doubled. The other counts have no aim: they show how
 * much the run put to the test.
 */
import type { Browser } from 'playwright';
import { seedOfRun, trayFaultNames } from '../../journeys/faults.ts';
import { filmUnderFaults, labelsOn } from '../../journeys/faults-in-trays.ts';
import type { Figure } from './figures.ts';

/**
 * The browser stands here twice, since each entry is one butcher's device.
 */
const devices = ['browser', 'android', 'windows', 'browser'] as const;

/** Four butchers film a thousand labels while lines break, the power is cut, windows close and devices are full. */
export async function measureLabels(browser: Browser): Promise<Figure[]> {
  const order = { seed: seedOfRun(), labels: 1000, devices, faults: trayFaultNames };
  const { trays, powerCuts, wrong } = await filmUnderFaults(browser, order);
  // Each wrong label is printed, without a limit, and a single one is enough for a failing exit
  // code.
  for (const fault of wrong) console.error(fault);
  if (wrong.length) process.exitCode = 1;
  const count = (name: string, value: number, aim?: string): Figure => ({ name, value, unit: '', aim });
  return [
    count('labels', labelsOn(trays)),
    count('trays', trays.length),
    count('trays with a fault', trays.filter(({ fault }) => fault !== 'nothing').length),
    count('power cuts', powerCuts),
    count('labels lost or doubled', wrong.length, '0'),
  ];
}
