/*
 * Measures typing and scrolling in a product list of 50,000 entries in the desktop shell, and then
 * the memory in use. Two functions run inside the page and return their times, one for the search
 * field and one for the list. They run one after the other on the same page, so scrolling meets
 * the list as the last, empty query left it.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright';
import { signIn } from '../../journeys/shop.ts';
import { launchShop } from '../../journeys/shop-process.ts';
import { desktopContext, type Figure, median } from './figures.ts';

const productCount = 50_000;
/**
 * Queries grow as if typed, change to another word, or are emptied, which brings back the full
 * list. Twelve of them in 5 rounds give 60 times.
 */
const queries = ['l', 'le', 'leche', 'leche entera', '', 'a', 'arroz', 'yerba mate', '', 'vino', '1 kg', ''];
const rounds = 5;

/** The desktop shell with a very large shop: its whole catalogue is in memory, and follows the typing. */
export async function measureInquiry(browser: Browser): Promise<Figure[]> {
  const shop = await launchShop({
    host: 'windows',
    dataDir: mkdtempSync(join(tmpdir(), 'bench-shop-')),
    env: { DEMO_PRODUCTS: String(productCount) },
  });
  const context = await desktopContext(browser);
  try {
    const page = await context.newPage();
    await signIn(page, shop);
    await page.goto(`${shop.url}/app`);
    await page.getByRole('button', { name: '商品管理', exact: true }).click();
    // Rows that aren't drawn: the catalogue is there.
    await page.locator('.market-virtual-spacer').first().waitFor({ timeout: 60_000 });
    await page
      .getByRole('button', { name: /^关键词/ })
      .first()
      .click();
    // Gives the page time to settle, so that work left over from opening isn't counted with the
    // first query.
    await page.waitForTimeout(3000);

    const frames = await page.evaluate(typeQueries, { queries, rounds });
    const scrolled = await page.evaluate(scrollThrough);
    return [
      {
        name: `a query over ${productCount} products, found, sorted and drawn`,
        value: median(frames),
        unit: 'ms',
        aim: 'one frame, 16',
      },
      { name: 'the slowest of them', value: Math.max(...frames), unit: 'ms', aim: 'at most 50' },
      {
        name: 'the slowest frame from the top of the list to its end',
        value: Math.max(...scrolled),
        unit: 'ms',
        aim: 'at most 50',
      },
      { name: 'memory in use', value: await memoryInUse(page), unit: 'MB', aim: 'less than 150' },
    ];
  } finally {
    await context.close();
    await shop.stop();
  }
}

async function memoryInUse(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  // Garbage is collected first, so the figure covers what is still referenced and not what happens
  // to await collection.
  await session.send('HeapProfiler.collectGarbage');
  return (await session.send('Runtime.getHeapUsage')).usedSize / 1_000_000;
}

/** For each query the work of the frame that shows what it finds, its layout included. */
async function typeQueries(typed: { queries: string[]; rounds: number }): Promise<number[]> {
  const input = document.querySelector<HTMLInputElement>('#windowsInquiryInput');
  const nextFrame = (): Promise<number> => new Promise((resolve) => requestAnimationFrame(resolve));
  const times: number[] = [];
  for (let round = 0; round < typed.rounds; round += 1) {
    for (const query of typed.queries) {
      // Two idle frames let the previous query's drawing finish before the next one starts.
      await nextFrame();
      await nextFrame();
      if (!input) return [];
      input.value = query;
      let began = 0;
      // Frame callbacks run in the order they were requested. This one is requested before the
      // input event and so starts the clock ahead of any that the page's handler requests, while
      // nextFrame below comes after them. What the handler does at once, during the dispatch,
      // isn't in the time.
      requestAnimationFrame(() => {
        began = performance.now();
      });
      input.dispatchEvent(new InputEvent('input', { bubbles: true }));
      await nextFrame();
      // Asking for a box forces the pending layout now, so that it falls within the measured time.
      document.body.getBoundingClientRect();
      times.push(performance.now() - began);
    }
  }
  return times;
}

/** How long each frame lasts while the list runs past, three windows at a time. */
async function scrollThrough(): Promise<number[]> {
  const list = document.querySelector('.market-table-wrap');
  const times: number[] = [];
  if (!list) return times;
  const nextFrame = (): Promise<number> => new Promise((resolve) => requestAnimationFrame(resolve));
  // Jumps of three heights leave no row from the previous position in view: a list 600 px high
  // moves 1800 px a frame, so its visible rows must be drawn anew each time.
  const step = list.clientHeight * 3;
  list.scrollTop = 0;
  let before = await nextFrame();
  for (let top = step; top < list.scrollHeight; top += step) {
    list.scrollTop = top;
    const now = await nextFrame();
    times.push(now - before);
    before = now;
  }
  return times;
}
