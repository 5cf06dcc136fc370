/*
 * Runs two trials one after the other, orders at tills and price saves on phones, and turns their
 * results into four counts. Both get the same seed. Everything found wrong is printed, and it
 * makes the process end with a failure.
 */
import type { Browser } from 'playwright';
import { seedOfRun } from '../../journeys/faults.ts';
import { sellThroughPowerCuts } from '../../journeys/faults-in-power-cuts.ts';
import { saveUnderFaults } from '../../journeys/faults-in-saves.ts';
import type { Figure } from './figures.ts';

/**
 * Each kind stands here twice, which makes six tills.
 */
const tills = ['browser', 'windows', 'android', 'browser', 'windows', 'android'] as const;
const phones = ['android', 'handheld'] as const;

/** The browser of a till or a phone is killed again and again, while orders are rung up and paid, and prices saved. */
export async function measurePowerCuts(browser: Browser): Promise<Figure[]> {
  // A missing, unreadable or zero `CUTS` becomes 200.
  const cuts = Number(process.env.CUTS) || 200;
  const seed = seedOfRun();
  // A quarter as many saves as cuts, rounded up: 200 cuts give 50 saves, 10 give 3.
  const saving = {
    seed,
    saves: Math.ceil(cuts / 4),
    pages: phones,
    faults: ['phone off', 'long without a line'],
  } as const;
  const sold = await sellThroughPowerCuts({ seed, cuts, tills });
  const saved = await saveUnderFaults(browser, saving);
  const wrong = [...sold.wrong, ...saved.wrong];
  for (const fault of wrong) console.error(fault);
  if (wrong.length) process.exitCode = 1;
  const count = (name: string, value: number, aim?: string): Figure => ({ name, value, unit: '', aim });
  return [
    count('power cuts at tills', sold.cuts),
    count('lost, doubled or back after it was paid', sold.wrong.length, '0'),
    count('saves on phones whose power went', saved.saves.length),
    count('lost, doubled, half stored or told wrongly', saved.wrong.length, '0'),
  ];
}
