/*
 * Checks that the phone's copy counts only once it is whole, and that it is good enough to sell
 * from. The first test breaks the feed off, finds no usable backup, then reloads and expects the
 * copy to go on from the piece that failed. The second lets the copy finish, takes the shop away
 * and sells at the till with an offer applied.
 */
import type { Page } from '@playwright/test';
import { backupPaths } from '../contract/backup';
import { type CheckoutCatalog, checkoutPaths } from '../contract/checkout';
import { expectCopy } from './phone-copy';
import { expect, openSignedIn, phone, test } from './shop';
import { due, lines, money, openTill, scan } from './till';

test.use({ viewport: phone });

const openDatabasePage = async (page: Page): Promise<void> => {
  await page.getByRole('button', { name: '设置', exact: true }).click();
  await page.getByRole('button', { name: '数据库', exact: true }).click();
};

test('the phone fetches its copy of the products, and half of one never counts', async ({ page, phoneShop }) => {
  // Holds the cursor of each piece the phone asks for, in order. The handler reads isCut anew on
  // each request, so the test can mend the line without changing the route.
  const cursors: string[] = [];
  let isCut = true;
  await page.route(`**${backupPaths.feed}?check=false*`, async (route) => {
    cursors.push(new URL(route.request().url()).searchParams.get('cursor') ?? '');
    // Three pieces get through and the fourth is cut. Its cursor has been noted by then, so the
    // last entry names a piece that never arrived.
    if (isCut && cursors.length > 3) await route.abort('connectionreset');
    else await route.continue();
  });
  const bar = page.locator('#androidOfflineDraftShortcut');
  const question = page.locator('.lumatra-backup-choice');

  await openSignedIn(page, phoneShop);
  await openDatabasePage(page);
  await expectCopy(page, '这次没有备份完');
  const stoppedAt = cursors.at(-1);
  await page.context().setOffline(true);
  await question.getByRole('button', { name: '关闭' }).click();
  await page.getByRole('button', { name: '商品', exact: true }).click();
  await expect(bar).toContainText('没有能用的备份');

  // The app was closed, and finds its way back to the shop.
  await page.context().setOffline(false);
  isCut = false;
  // Emptied so that the first entry is the first piece asked for after the reload. If it equals
  // stoppedAt, the phone has gone on instead of starting over.
  cursors.length = 0;
  await page.reload();
  await openDatabasePage(page);
  await expectCopy(page, /\d 种商品\s*核对一致/);
  expect(cursors[0]).toBe(stoppedAt);

  await page.context().setOffline(true);
  await expect(question).toContainText('使用备份');
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: '商品', exact: true }).click();
  await expect(bar).toContainText(/备份时间 \d{4}-\d\d-\d\d\s+\d\d:\d\d/);
});

test.describe('at the till', () => {
  test.use({ host: 'android' });

  test('a phone whose line drops right after its cashier’s first sign-in has all products, and their offers', async ({
    page,
    ownShop,
  }) => {
    await openSignedIn(page, ownShop);
    await openDatabasePage(page);
    await expectCopy(page, /\d 种商品\s*核对一致/);
    const reply = await page.request.get(ownShop.url + checkoutPaths.catalog);
    const { products }: CheckoutCatalog = await reply.json();
    // Looks at the first rule of each product only.
    const offered = products.find(({ promotion_rules: [rule] }) => rule?.name === '饼干买多更省');

    // Cut before the till opens, so the till can't fetch the catalogue and has to find products
    // and offers on the phone.
    await page.route(`**${checkoutPaths.catalog}`, (route) => route.abort('connectionreset'));
    await openTill(page);
    await ownShop.kill();
    for (let piece = 0; piece < 3; piece += 1) await scan(page, offered?.barcode ?? '');
    // Three pieces with a tenth off: at a price of 1000 the till has to show 1000 × 3 × 0.9 =
    // 2700.
    await expect(due(page)).toHaveText(money((offered?.retail_price ?? 0) * 3 * 0.9));
    await page.getByRole('button', { name: '结账' }).click();
    await page.getByRole('dialog', { name: '确认结账' }).getByRole('button', { name: '确认收款' }).click();
    // The empty list shows that the sale was closed although the shop is no longer running.
    await expect(lines(page)).toHaveCount(0);
  });
});
