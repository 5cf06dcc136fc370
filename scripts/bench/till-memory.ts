import { setTimeout as wait } from 'node:timers/promises';
import type { Browser, CDPSession, Page } from 'playwright';
import { sellQuickly } from '../../journeys/quick-sales.ts';
import { signIn } from '../../journeys/shop.ts';
import { launchShop } from '../../journeys/shop-process.ts';
import { openTill, plainProducts } from '../../journeys/till.ts';
import { desktopContext, type Figure } from './figures.ts';

/** By then the list of the last receipts is as long as it gets, and the browser has compiled what a sale needs. */
const salesBefore = 300;
const sales = 200;
const linesOfOrder = 4;

/** What the page still has of orders that are paid and gone. */
export async function measureTillMemory(browser: Browser): Promise<Figure[]> {
  const shop = await launchShop();
  const context = await desktopContext(browser);
  try {
    const page = await context.newPage();
    await signIn(page, shop);
    await page.goto(`${shop.url}/app`);
    await openTill(page);
    const products = await plainProducts(page, shop, linesOfOrder);
    const order = products.map(({ barcode }) => barcode);
    const devTools = await context.newCDPSession(page);
    await devTools.send('Performance.enable');
    await sell(page, order, salesBefore);
    const before = await memory(devTools);
    await sell(page, order, sales);
    const after = await memory(devTools);
    return [
      {
        name: `after ${sales} sales of ${linesOfOrder} lines: nodes that each has left`,
        value: (after.nodes - before.nodes) / sales,
        unit: '',
        aim: '0',
      },
      {
        name: 'memory that each has left',
        value: (after.bytes - before.bytes) / 1024 / sales,
        unit: 'KB',
        aim: 'at most 2',
      },
    ];
  } finally {
    await context.close();
    await shop.stop();
  }
}

/** Without keys: of what is typed, the browser keeps the last thousand steps to be undone. */
const sell = (page: Page, order: readonly string[], times: number): Promise<void> =>
  sellQuickly(
    page,
    Array.from({ length: times }, () => order),
    '#outageBarcodeForm [type="submit"]',
  );

async function memory(devTools: CDPSession): Promise<{ nodes: number; bytes: number }> {
  // The last sales are still on their way to the shop.
  await wait(1000);
  // What the first round sets free holds more.
  for (let round = 0; round < 3; round += 1) await devTools.send('HeapProfiler.collectGarbage');
  const { metrics } = await devTools.send('Performance.getMetrics');
  const metric = (wanted: string): number => metrics.find(({ name }) => name === wanted)?.value ?? Number.NaN;
  return { nodes: metric('Nodes'), bytes: metric('JSHeapUsedSize') };
}
