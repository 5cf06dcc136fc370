/*
 * Opens recently used products one after the other in a signed-in page and measures the page's own
 * work: the time between the last answer about a product and the focus arriving in its form. The
 * first product is reported apart from the median of the others.
 */
import type { Browser, Page } from 'playwright';
import { openSignedIn } from '../../journeys/shop.ts';
import { launchShop } from '../../journeys/shop-process.ts';
import { desktopContext, type Figure, median } from './figures.ts';

const rounds = 9;

/** From the last answer about a product until its price can be typed. */
export async function measureProductEditor(browser: Browser): Promise<Figure[]> {
  const shop = await launchShop();
  const context = await desktopContext(browser);
  try {
    const page = await context.newPage();
    await openSignedIn(page, shop);
    await page.locator('#posSyncButton', { hasText: '已连接' }).waitFor();
    await page.locator('[data-tab="priceSearch"]').first().click();
    // One more than the rounds, because the first product doesn't enter the median: ten products
    // leave nine.
    const reply = await page.request.get(`${shop.url}/api/catalog/products/recent?limit=${rounds + 1}&offset=0`);
    const products: { barcode: string }[] = await reply.json();
    const times: number[] = [];
    for (const { barcode } of products) times.push(await openProduct(page, barcode));
    return [
      { name: 'first product, from the answers to the cursor', value: times[0] ?? Number.NaN, unit: 'ms' },
      { name: 'each further product', value: median(times.slice(1)), unit: 'ms', aim: 'less than 100' },
    ];
  } finally {
    await context.close();
    await shop.stop();
  }
}

async function openProduct(page: Page, barcode: string): Promise<number> {
  // Removes the requests of the product before, so that only this one's answers are found below.
  await page.evaluate(() => performance.clearResourceTimings());
  // Not awaited yet: the focus comes only after the search below, but the listener has to be there
  // before it.
  const cursor = page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        document.querySelector('#posProductEditForm')?.addEventListener('focusin', () => resolve(performance.now()), {
          once: true,
        });
      }),
  );
  await page.locator('#globalSearchInput').fill(barcode);
  await page.locator('#globalSearchInput').press('Enter');
  const there = await cursor;
  const answered = await page.evaluate(() => {
    const answers = performance.getEntriesByType('resource').filter(({ name }) => name.includes('/api/pos-product'));
    // The end of the latest answer, on the same clock as the focus: answers ending at 5120 and
    // 5180 and a focus at 5230 make 50 ms.
    return Math.max(...answers.map(({ startTime, duration }) => startTime + duration));
  });
  // Closes the editor, so that the next product starts from the search again.
  await page.locator('#cancelPosProductEditorDesktop').click();
  return there - answered;
}
