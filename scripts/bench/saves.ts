/*
 * Runs 1000 saves with faults among them through saveUnderFaults and turns its record into counts
 * by what the user was told. Whatever it finds wrong goes to the error output and into the last
 * count.
 */
import type { Browser } from 'playwright';
import { faultNames, seedOfRun } from '../../journeys/faults.ts';
import { saveUnderFaults } from '../../journeys/faults-in-saves.ts';
import type { Figure } from './figures.ts';

const pages = ['browser', 'windows', 'android', 'android', 'handheld', 'handheld', 'browser', 'cellar'] as const;

/** People save products at eight pages of one shop while its lines break and its power is cut, again and again. */
export async function measureSaves(browser: Browser): Promise<Figure[]> {
  const order = { seed: seedOfRun(), saves: 1000, pages, faults: faultNames };
  const { saves, powerCuts, wrong } = await saveUnderFaults(browser, order);
  for (const fault of wrong) console.error(fault);
  // Set rather than thrown, so that the counts are still returned and printed.
  if (wrong.length) process.exitCode = 1;
  // Called without an outcome it counts the saves whose told is undefined, those that ended
  // without an answer.
  const told = (outcome?: string): number => saves.filter((save) => save.told === outcome).length;
  const count = (name: string, value: number, aim?: string): Figure => ({ name, value, unit: '', aim });
  return [
    count('saves', saves.length),
    count('with a fault', saves.filter(({ faults }) => faults.some((name) => name !== 'nothing')).length),
    count('power cuts', powerCuts),
    count('saved, and its user knows', told('saved')),
    count('refused because somebody else was first', told('refused')),
    count('page reloaded before its user knew', told()),
    count('lost, doubled, half stored or told wrongly', wrong.length, '0'),
  ];
}
