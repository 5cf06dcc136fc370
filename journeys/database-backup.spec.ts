/*
 * Runs a Windows-hosted shop through a database outage, from the first page load to the
 * reconnection. The test controls of the launched shop switch the database off and on, while the
 * page is used as a shopkeeper would use it. A price search has to work from the local backup, and
 * its result has to be there after the return to the live database.
 */
import type { Page } from '@playwright/test';
import { type DatabaseAccessData, databasePaths } from '../contract/database';
import { desktop, expect, openSignedIn, signIn, test } from './shop';
import { launchShop, type ShopProcess } from './shop-process';

test.use({ viewport: desktop });

/** The shop as the store's own computer shows it, which has an address and a sign-in of its own. */
async function openAtStoreComputer(page: Page, shop: ShopProcess): Promise<void> {
  await signIn(page, shop);
  // page.request shares the cookies of the page's context, so the sign-in has to come first.
  const access: DatabaseAccessData = await (await page.request.get(shop.url + databasePaths.access)).json();
  await openSignedIn(page, { ...shop, url: access.resources[0]?.lan_url ?? '' });
}

test('the shop goes on finding its prices while its database is down', async ({ page }) => {
  const shop = await launchShop({ host: 'windows', env: { TEST_CONTROLS: '1' } });
  const turnDatabase = async (on: boolean): Promise<void> => {
    await page.request.post(`${shop.url}/__test/host`, { data: { database: on } });
  };
  const wire = page.locator('#posSyncButton');
  const question = page.locator('.lumatra-backup-choice');
  const firstProduct = page.locator('[data-market-row]').first();
  // The database goes down before the page opens, so the page starts without it and has to offer
  // the backup.
  await turnDatabase(false);
  await openAtStoreComputer(page, shop);
  await question.getByRole('button', { name: '使用备份' }).click();
  await expect(wire).toContainText('本机备份');
  await page.locator('[data-tab="priceSearch"]').first().click();
  await page.keyboard.press('F2');
  await page.locator('#windowsInquiryInput').fill('yerba');
  await page.keyboard.press('Enter');
  await expect(firstProduct).toContainText('YERBA');

  await turnDatabase(true);
  // The same button now brings up the question with its other answer, to reconnect.
  await wire.click();
  await question.getByRole('button', { name: '重新连接' }).click();
  await expect(wire).toContainText('商品数据库已连接');
  await expect(firstProduct).toContainText('YERBA');
  await shop.stop();
});
