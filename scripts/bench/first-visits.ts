/*
 * Simulates many first visits on a line that loses answers, for the browser and then for the
 * desktop shell, and sums up how long people waited. Each visit has a seed of its own, from which
 * its chances are drawn, and several shops work through a common list of seeds. Visits that lost
 * the page itself are counted, but their times and openings are left out of the other figures.
 */
import type { Browser } from 'playwright';
import { Chance } from '../../client/core/chance-under-test.ts';
import { seedOfRun } from '../../journeys/faults.ts';
import { type FirstVisit, visitFirst } from '../../journeys/first-visit.ts';
import { launchShop } from '../../journeys/shop-process.ts';
import type { Figure } from './figures.ts';

/** Two of a hundred answers get lost. */
const oneIn = 50;
const shopsAtOnce = 8;

/** People open the product for the first time on a bad line, in a browser and in the desktop shell. */
export async function measureFirstVisits(browser: Browser): Promise<Figure[]> {
  const seed = seedOfRun();
  // An unset, zero or unreadable VISITS gives 50.
  const count = Number(process.env.VISITS) || 50;
  const inBrowser = await visitAll(browser, undefined, seed, count);
  // The shell's seeds follow the browser's: from seed 100 with 50 visits, the browser takes 100 to
  // 149 and the shell 150 to 199.
  const inShell = await visitAll(browser, 'windows', seed + count, count);
  return [...figuresOf('browser', inBrowser), ...figuresOf('desktop shell', inShell)];
}

async function visitAll(
  browser: Browser,
  host: 'windows' | undefined,
  seed: number,
  count: number,
): Promise<FirstVisit[]> {
  const seeds = Array.from({ length: count }, (_, index) => seed + index);
  const visits: FirstVisit[] = [];
  // Each turn keeps one shop for all its visits and takes the next seed when it is free. No await
  // lies between the check and the shift, so two turns can't take the same seed. Comparing with
  // undefined keeps a seed of 0 from ending the loop.
  const visitInTurn = async (): Promise<void> => {
    const shop = await launchShop({ host, losesAnswers: true });
    try {
      for (let own = seeds.shift(); own !== undefined; own = seeds.shift()) {
        const visit = await visitFirst(browser, shop, new Chance(own), { seed: own, oneIn });
        visits.push(visit);
        tell(`${host ?? 'browser'} ${own}`, visit);
      }
    } finally {
      await shop.stop();
    }
  };
  await Promise.all(Array.from({ length: shopsAtOnce }, visitInTurn));
  return visits;
}

function tell(name: string, { openings, lost }: FirstVisit): void {
  const wrong = openings.filter((opening) => opening.wrong);
  for (const { place, ms, wrong: what } of wrong) console.error(`${name}: ${place} ${what}, ${ms} ms`);
  // The lost answers are printed only for a visit that went wrong, to show what it had to do
  // without.
  if (wrong.length) console.error(lost);
}

function figuresOf(where: string, visits: readonly FirstVisit[]): Figure[] {
  // Without the answer for /app there was no program that could have said anything, so such a
  // visit can't be judged.
  const isWhole = ({ lost }: FirstVisit): boolean => lost.every(({ path }) => path !== '/app');
  const openings = visits.filter(isWhole).flatMap((visit) => visit.openings);
  const wrong = openings.filter((opening) => opening.wrong).length;
  if (wrong) process.exitCode = 1;
  const count = (name: string, value: number, aim?: string): Figure => ({ name, value, unit: '', aim });
  const seconds = (name: string, times: readonly number[], aim?: string): Figure => ({
    name,
    value: Math.max(...times) / 1000,
    unit: 's',
    aim,
  });
  return [
    count(`${where}: first visits`, visits.length),
    count('answers lost', visits.flatMap(({ lost }) => lost).length),
    count('visits that lost the page itself', visits.filter((visit) => !isWhole(visit)).length),
    seconds(
      'longest until the program ran',
      visits.filter(isWhole).map(({ startMs }) => startMs),
    ),
    count('pages opened in the others', openings.length),
    seconds(
      'longest wait for one of them',
      openings.map(({ ms }) => ms),
      'at most 35',
    ),
    count('too late, or nothing said meanwhile', wrong, '0'),
  ];
}
