/*
 * Launches a shop for each kind of host and measures the script time that three changes to a long
 * list cause in the signed-in page. Each change gets a fresh list and is repeated for a number of
 * rounds, with DevTools' script counter read before and after. The result is the average per
 * round, so the aims are for a single change.
 */
import type { Browser, Page } from 'playwright';
import { openSignedIn } from '../../journeys/shop.ts';
import { launchShop } from '../../journeys/shop-process.ts';
import { desktopContext, type Figure } from './figures.ts';

const rowCount = 5000;
const rounds = 30;

const hosts = { browser: undefined, 'phone app': 'android', 'desktop shell': 'windows' } as const;

interface Change {
  name: string;
  aim: string;
  /** Runs in the page, on a list that has its rows. */
  make(list: HTMLElement, round: number): void;
}

const changes: Change[] = [
  {
    name: `${rowCount} rows appear`,
    aim: 'less than 16',
    make: (list) => {
      // Parsing the markup again replaces every row by a new element, so for an observer the whole
      // list goes and comes back.
      list.innerHTML = String(list.innerHTML);
    },
  },
  {
    name: 'each of them says something else',
    aim: 'less than 16',
    make: (list, round) => {
      for (const text of list.querySelectorAll('span')) text.textContent = String(round);
    },
  },
  {
    name: 'one of them changes',
    aim: 'less than 1',
    // The round picks the row, so rounds 0 to 29 each change a different one.
    make: (list, round) => list.children[round]?.append(document.createElement('i')),
  },
];

/** What the modules that watch the page cost when a long list appears in it, and when it changes. */
export async function measureDecorators(browser: Browser): Promise<Figure[]> {
  const figures: Figure[] = [];
  for (const [hostName, host] of Object.entries(hosts)) {
    const shop = await launchShop({ host });
    const context = await desktopContext(browser);
    try {
      const page = await context.newPage();
      await openSignedIn(page, shop);
      await page.locator('#posSyncButton', { hasText: '已连接' }).waitFor();
      for (const change of changes) {
        figures.push({
          name: `${hostName}: ${change.name}`,
          value: await callbackTime(page, change),
          unit: 'ms',
          aim: change.aim,
        });
      }
    } finally {
      await context.close();
      await shop.stop();
    }
  }
  return figures;
}

/**
 * Processor time that the page's own callbacks take for one change, so that a busy machine hardly counts. The change
 * itself isn't in it, nor the browser's layout.
 */
async function callbackTime(page: Page, { make }: Change): Promise<number> {
  const devTools = await page.context().newCDPSession(page);
  // With thread ticks the counters show processor time of the thread instead of time on the clock,
  // so waiting for other processes isn't counted.
  await devTools.send('Performance.enable', { timeDomain: 'threadTicks' });
  const scriptTime = async (): Promise<number> => {
    const { metrics } = await devTools.send('Performance.getMetrics');
    // The metric comes in seconds. If it is absent the figure becomes NaN rather than a flattering
    // 0.
    return (metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? Number.NaN) * 1000;
  };
  const list = await page.evaluateHandle(async (count) => {
    const rows = document.createElement('ul');
    // Hidden rows get no layout, but observers of the document still see them.
    rows.hidden = true;
    rows.innerHTML = '<li><button type="button">1</button><span>7790000000000</span><b>$ 1.234,50</b></li>'.repeat(
      count,
    );
    document.body.append(rows);
    await new Promise(requestAnimationFrame);
    return rows;
  }, rowCount);
  // Read after the list was added and a frame has passed, so that inserting it doesn't count
  // towards the first round.
  const before = await scriptTime();
  for (let round = 0; round < rounds; round += 1) {
    // The function is sent to the page as text and can't see variables of this module, which is
    // why the round goes along as an argument.
    await list.evaluate(make, round);
    // Frame callbacks run before their frame is painted. Waiting for a second one lets the first
    // frame finish, along with work that was put off until it.
    await page.evaluate(() => new Promise((painted) => requestAnimationFrame(() => requestAnimationFrame(painted))));
  }
  const time = (await scriptTime()) - before;
  await list.evaluate((rows) => rows.remove());
  await devTools.detach();
  return time / rounds;
}
