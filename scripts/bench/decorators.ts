import type { Browser } from 'playwright';
import { openSignedIn } from '../../journeys/shop.ts';
import { launchShop } from '../../journeys/shop-process.ts';
import { desktopContext, type Figure, median } from './figures.ts';

const rowCount = 5000;

/** What the modules that watch the page cost when five thousand rows appear in it and one of them changes. */
export async function measureDecorators(browser: Browser): Promise<Figure[]> {
  const shop = await launchShop();
  const context = await desktopContext(browser);
  try {
    const watched = await context.newPage();
    await openSignedIn(watched, shop);
    await watched.waitForSelector('#overviewDatabaseBadge.online');
    const bare = await context.newPage();
    await bare.route('**/bare-page', (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }));
    await bare.goto(`${shop.url}/bare-page`);
    const figures: Figure[] = [];
    for (const [name, change] of [
      [`${rowCount} rows appear`, 'appear'],
      ['one row of them changes', 'change'],
    ] as const) {
      const cost = (await frameWork(watched, change)) - (await frameWork(bare, change));
      figures.push({ name: `${name}: work of the decorators`, value: Math.max(0, cost), unit: 'ms' });
    }
    return figures;
  } finally {
    await context.close();
    await shop.stop();
  }
}

/** Script time from a change until the next frame's callbacks have run, without layout. */
async function frameWork(page: import('playwright').Page, change: 'appear' | 'change'): Promise<number> {
  const times = await page.evaluate(
    async ({ count, kind }) => {
      const frame = (): Promise<number> => new Promise((resolve) => requestAnimationFrame(resolve));
      const list = document.createElement('ul');
      list.hidden = true;
      document.body.append(list);
      const row = '<li><button type="button">1</button><span>7790000000000</span><b>$ 1.234,50</b></li>';
      const measured: number[] = [];
      list.innerHTML = kind === 'change' ? row.repeat(count) : '';
      await frame();
      await frame();
      for (let round = 0; round < 9; round += 1) {
        const started = performance.now();
        if (kind === 'appear') list.innerHTML = row.repeat(count);
        else list.children[round]?.append(document.createElement('i'));
        await Promise.resolve();
        await new Promise<void>((resolve) => {
          requestAnimationFrame(() => queueMicrotask(resolve));
        });
        measured.push(performance.now() - started);
        if (kind === 'appear') list.innerHTML = '';
        await frame();
        await frame();
      }
      list.remove();
      return measured;
    },
    { count: rowCount, kind: change },
  );
  return median(times);
}
