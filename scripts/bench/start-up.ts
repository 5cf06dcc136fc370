import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright';
import { phone, signIn } from '../../journeys/shop.ts';
import { launchShop, type ShopProcess } from '../../journeys/shop-process.ts';
import { type Figure, median } from './figures.ts';
import { buildLargerClient } from './larger-program.ts';

const rounds = 15;
/** As on a cheap handheld. */
const slowedDown = 6;

/** The phone app on a slow device: how long its start takes, and how much longer when there are many more areas. */
export async function measureStartUp(browser: Browser): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-larger-'));
  const client = join(folder, 'built');
  await buildLargerClient(join(folder, 'project'), client);
  const shops = [await launchShop({ host: 'android' }), await launchShop({ host: 'android', client })];
  const sides: { shop: ShopProcess; page: Page; times: number[] }[] = [];
  try {
    for (const shop of shops) {
      const page = await slowPage(browser, shop);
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
    rmSync(folder, { recursive: true, force: true });
  }
}

async function slowPage(browser: Browser, shop: ShopProcess): Promise<Page> {
  const context = await browser.newContext({ viewport: phone, serviceWorkers: 'block' });
  await context.addInitScript('globalThis.__name = (value) => value');
  const page = await context.newPage();
  await signIn(page, shop);
  const devTools = await context.newCDPSession(page);
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: slowedDown });
  return page;
}

async function reloadUntilUsable(page: Page, shop: ShopProcess): Promise<number> {
  // What the page before still has to load is none of this one's business.
  await page.goto(`${shop.url}/no-such-page`);
  await page.goto(`${shop.url}/app`, { waitUntil: 'commit' });
  return page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const look = (): void => {
          const wire = document.querySelector('#clientSurfaceBadge');
          if (wire && !wire.matches('.connection-pending, .connection-failed')) resolve(performance.now());
          else requestAnimationFrame(look);
        };
        look();
      }),
  );
}
