/*
 * Scrolls the product list far down, cuts the line and restores it, then checks that the same
 * product is still in view. The first test turns the backup down and keeps the list it had; the
 * second goes over to the phone's copy, so that copy has to be finished before the line is cut.
 * Both learn from productInView which product to watch, and find it again by its barcode.
 */
import type { Page } from '@playwright/test';
import { expectCopy } from './phone-copy';
import { expect, openSignedIn, phone, test } from './shop';

test.use({ viewport: phone, hasTouch: true });

/** Wherever the search keys and the bar above the list leave off. */
const productInView = (page: Page): Promise<string> =>
  page.evaluate(() => {
    // Looks at the middle of the width, 60 pixels above the lower edge, and climbs from whatever
    // is drawn there to its row. Between rows, or before any are drawn, the result is an empty
    // string, which the tests wait out.
    const card = document.elementFromPoint(innerWidth / 2, innerHeight - 60)?.closest<HTMLElement>('[data-market-row]');
    return card?.dataset.barcode ?? '';
  });

test('while the line flickers the list stays where it is', async ({ page, phoneShop }) => {
  await openSignedIn(page, phoneShop);
  const products = page.locator('[data-market-row][data-barcode]');
  await expect(products.first()).toBeVisible();
  // The browser stops at the end when the list is shorter than this.
  await page.evaluate(() => scrollTo(0, 20_000));
  await expect.poll(() => productInView(page)).not.toBe('');
  const card = page.locator(`[data-barcode="${await productInView(page)}"]`);

  await page.context().setOffline(true);
  await page.locator('.lumatra-backup-choice [data-answer="close"]').first().tap();
  await expect(page.locator('#androidOfflineDraftShortcut')).toContainText('商品数据库没有连接');
  await expect(card).toBeInViewport();
  await page.context().setOffline(false);
  await expect(page.locator('#androidOfflineDraftShortcut')).toBeHidden();
  await expect(card).toBeInViewport();
});

test('in the cold store the phone lists its copy, and back in the shop the list is where it was', async ({
  page,
  phoneShop,
}) => {
  const products = page.locator('[data-market-row][data-barcode]');
  const bar = page.locator('#androidOfflineDraftShortcut');
  await openSignedIn(page, phoneShop);
  await page.getByRole('button', { name: '设置', exact: true }).tap();
  await page.getByRole('button', { name: '数据库', exact: true }).tap();
  // Without a finished copy there would be nothing to list once the line is cut.
  await expectCopy(page);
  await page.getByRole('button', { name: '商品', exact: true }).tap();
  await expect(products.first()).toBeVisible();

  await page.context().setOffline(true);
  await page.getByRole('button', { name: '使用备份' }).tap();
  await expect(bar).toContainText('正在用手机备份');
  await expect(products.first()).toBeVisible();
  await page.evaluate(() => scrollTo(0, 20_000));
  await expect.poll(() => productInView(page)).not.toBe('');
  const barcode = await productInView(page);
  const card = page.locator(`[data-barcode="${barcode}"]`);
  const before = await card.boundingBox();

  // The wait starts before the line is back, since the page may ask at once and the reply could
  // otherwise slip by unseen.
  const reply = page.waitForResponse(/catalog\/products\/list/);
  await page.context().setOffline(false);
  await reply;
  await expect(bar).toBeHidden();
  await expect(card).toBeInViewport();
  // A precision of -1 allows a difference of less than 5 pixels: a card that stood at 300 may
  // return at 304, not at 306. If it had no box before, NaN takes its place, and no position is
  // close to that.
  await expect.poll(async () => (await card.boundingBox())?.y).toBeCloseTo(before?.y ?? Number.NaN, -1);
});
