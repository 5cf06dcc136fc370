import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser } from 'playwright';
import { phone, signIn } from '../../journeys/shop.ts';
import { launchShop } from '../../journeys/shop-process.ts';
import { type Figure, median } from './figures.ts';

const productCount = 50_000;
const queries = ['leche', 'yerba mate', 'a', 'agua', '牛奶', 'aceite', 'vino', '1 kg'];
const rounds = 5;

/** The phone app with a very large shop: it answers from its own list, before the database has said anything. */
export async function measurePhoneSearch(browser: Browser): Promise<Figure[]> {
  const shop = await launchShop({
    host: 'android',
    dataDir: mkdtempSync(join(tmpdir(), 'bench-shop-')),
    env: { DEMO_PRODUCTS: String(productCount) },
  });
  const context = await browser.newContext({ viewport: phone, serviceWorkers: 'block' });
  try {
    await context.addInitScript('globalThis.__name = (value) => value');
    const page = await context.newPage();
    await signIn(page, shop);
    await page.goto(`${shop.url}/app`);
    await page.locator('[data-market-row]').first().waitFor({ timeout: 60_000 });
    await page.getByRole('button', { name: '关键词' }).click();
    await page.waitForTimeout(3000);
    const times = await page.evaluate(searchProducts, { queries, rounds });
    return [
      {
        name: `a search among ${productCount} products, drawn`,
        value: median(times),
        unit: 'ms',
        aim: 'one frame, 16',
      },
      { name: 'the slowest of them', value: Math.max(...times), unit: 'ms', aim: 'at most 50' },
    ];
  } finally {
    await context.close();
    await shop.stop();
  }
}

/** For each search the work from the press on Enter to the list on screen, its layout included. */
async function searchProducts(asked: { queries: string[]; rounds: number }): Promise<number[]> {
  const input = document.querySelector<HTMLInputElement>('#globalSearchInput');
  const pause = (milliseconds: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, milliseconds));
  const times: number[] = [];
  for (let round = 0; round < asked.rounds; round += 1) {
    for (const query of asked.queries) {
      if (!input) return [];
      input.value = query;
      await pause(400);
      const before = document.querySelector('[data-market-row]');
      const began = performance.now();
      input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
      // The answer needs no timer and no network: it is there before the page could do anything else.
      while (document.querySelector('[data-market-row]') === before && performance.now() - began < 1000) await null;
      document.body.getBoundingClientRect();
      times.push(performance.now() - began);
    }
  }
  return times;
}
