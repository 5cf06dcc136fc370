/*
 * Measures how long the phone app takes from a reload until its inquiry can be used, on a page
 * whose processor is slowed down. One part compares it with an empty page that makes the same
 * requests, the other with a build of a larger program, and both report the ratio of two medians.
 * Every page is signed in and reloaded once untimed before its rounds begin.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright';
import { phone, signIn } from '../../journeys/shop.ts';
import { launchShop, type ShopProcess } from '../../journeys/shop-process.ts';
import { type Figure, median } from './figures.ts';
import { buildLargerClient } from './larger-program.ts';
import { askForTheSame, requestsUntil } from './main-page.ts';

const rounds = 15;
/** As on a cheap handheld. */
const slowedDown = 6;
/** As on a cheap phone. */
const slowedForBare = 4;

/** The phone app on a slow device: its start beside a bare page's, and how much longer it takes with many more areas. */
export const measureStartUp = async (browser: Browser): Promise<Figure[]> => [
  ...(await measureBesideBarePage(browser)),
  ...(await measureLargerProgram(browser)),
];

async function measureBesideBarePage(browser: Browser): Promise<Figure[]> {
  const shop = await launchShop({ host: 'android' });
  const page = await slowPage(browser, shop, slowedForBare);
  const [usable, bare]: [number[], number[]] = [[], []];
  try {
    await reloadUntilUsable(page, shop);
    for (let round = 0; round < rounds; round += 1) {
      const time = await reloadUntilUsable(page, shop);
      usable.push(time);
      // requestsUntil is awaited before askForTheSame is called, so the requests are taken from
      // the app's own load before the bare run begins.
      bare.push(await askForTheSame(page, shop, await requestsUntil(page, time)));
    }
    const device = `phone, slowed ${slowedForBare} times`;
    return [
      { name: `${device}: reload until the inquiry is usable`, value: median(usable), unit: 'ms' },
      { name: 'the same requests from an empty page', value: median(bare), unit: 'ms' },
      { name: 'times as long', value: median(usable) / median(bare), unit: '×', aim: 'at most 3.1' },
    ];
  } finally {
    await page.context().close();
    await shop.stop();
  }
}

async function measureLargerProgram(browser: Browser): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-larger-'));
  const client = join(folder, 'built');
  await buildLargerClient(join(folder, 'project'), client);
  const shops = [await launchShop({ host: 'android' }), await launchShop({ host: 'android', client })];
  // Filled one by one, so that the finally block closes just the pages that were added when a
  // later step fails.
  const sides: { shop: ShopProcess; page: Page; times: number[] }[] = [];
  try {
    for (const shop of shops) {
      const page = await slowPage(browser, shop, slowedDown);
      await reloadUntilUsable(page, shop);
      sides.push({ shop, page, times: [] });
    }
    // In turns, so that whatever else the machine does concerns both.
    for (let round = 0; round < rounds; round += 1) {
      for (const { shop, page, times } of sides) times.push(await reloadUntilUsable(page, shop));
    }
    const [now = Number.NaN, larger = Number.NaN] = sides.map(({ times }) => median(times));
    return [
      { name: `phone, slowed ${slowedDown} times: reload until the inquiry is usable`, value: now, unit: 'ms' },
      { name: 'the same with three times as much code, in later areas', value: larger, unit: 'ms' },
      { name: 'times as long', value: larger / now, unit: '×', aim: 'at most 1.1' },
    ];
  } finally {
    for (const { page } of sides) await page.context().close();
    for (const shop of shops) await shop.stop();
    // Last, because the second shop was launched with the client in this folder.
    rmSync(folder, { recursive: true, force: true });
  }
}

async function slowPage(browser: Browser, shop: ShopProcess, rate: number): Promise<Page> {
  const context = await browser.newContext({ viewport: phone, serviceWorkers: 'block' });
  // Init scripts run at every navigation before the page's own, so each reload has this __name
  // too. It gives back its value unchanged, for functions handed to evaluate that call it.
  await context.addInitScript('globalThis.__name = (value) => value');
  const page = await context.newPage();
  // Before the slowing, so that signing in runs at full speed.
  await signIn(page, shop);
  const devTools = await context.newCDPSession(page);
  await devTools.send('Emulation.setCPUThrottlingRate', { rate });
  return page;
}

async function reloadUntilUsable(page: Page, shop: ShopProcess): Promise<number> {
  // What the page before still has to load is none of this one's business.
  await page.goto(`${shop.url}/no-such-page`);
  // Returns as soon as the new document has begun, so that the look below starts early; waiting
  // for the load event could hide an earlier moment of use.
  await page.goto(`${shop.url}/app`, { waitUntil: 'commit' });
  return page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        // Asks again at each frame. A badge that isn't there yet counts as not ready.
        // performance.now() begins with this navigation, so its value is the whole time since
        // then.
        const look = (): void => {
          const wire = document.querySelector('#clientSurfaceBadge');
          if (wire && !wire.matches('.connection-pending, .connection-failed')) resolve(performance.now());
          else requestAnimationFrame(look);
        };
        look();
      }),
  );
}
