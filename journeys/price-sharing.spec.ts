/*
 * Two signed-in shops share their prices, and one of them ends it again. The buyer's page finds
 * the friend by the number his own page shows, puts him on the list and allows both directions.
 * The friend's price must then stand in the product editor, and must be gone once he has removed
 * the other shop and saved.
 */
import type { Page } from '@playwright/test';
import { openProduct, readProduct, showInquiry } from './product-editor';
import { desktop, expect, newestBarcodes, openSignedIn, phone, test } from './shop';
import type { ShopProcess } from './shop-process';

const market = (page: Page) => page.locator('#posEditorReferenceField');

async function openSharing(page: Page): Promise<void> {
  await expect(page.locator('#posSyncButton')).toContainText('已连接');
  await page.locator('[data-tab="management"]').click();
  await page.getByRole('button', { name: '价格共享' }).click();
  await expect(page.getByRole('heading', { name: '私密价享' })).toBeVisible();
}

async function save(page: Page): Promise<void> {
  await page.getByRole('button', { name: '保存设置' }).click();
  await expect(page.getByText('价格共享设置已保存').filter({ visible: true })).toBeVisible();
}

/**
 * Sharing shows only where both sell the same product, so this takes the first of my newest
 * barcodes that is also among his, and throws if there is none.
 */
async function soldByBoth(page: Page, friend: Page, shop: ShopProcess): Promise<string> {
  const [mine, his] = await Promise.all([newestBarcodes(page, shop), newestBarcodes(friend, shop)]);
  const barcode = mine.find((code) => his.includes(code));
  if (!barcode) throw new Error('The two shops have no product in common.');
  return barcode;
}

test.use({ viewport: desktop });

test('a friend’s price stands in the editor under his shop’s name, until he changes his mind', async ({
  page,
  ownShop,
  browser,
}) => {
  // A browser context of its own keeps the friend's sign-in apart from the one on `page`.
  const device = await browser.newContext({ viewport: phone, serviceWorkers: 'block', locale: 'zh-CN' });
  const friend = await device.newPage();
  await openSignedIn(friend, ownShop, '/app', 'HONGYUN');
  await openSharing(friend);
  const hisNumber = /\d{6}/.exec((await friend.getByText(/您自己的编号是 \d/).textContent()) ?? '')?.[0] ?? '';

  await openSignedIn(page, ownShop);
  await openSharing(page);
  await page.getByRole('textbox', { name: '用户编号' }).fill(hisNumber);
  await page.getByRole('textbox', { name: '用户编号' }).press('Enter');
  const found = page.locator('#referenceSearchResult').getByRole('article');
  await found.getByRole('button', { name: '加入名单' }).click();
  await found.getByText('查看对方的价格').click();
  await found.getByText('允许对方查看我的价格').click();
  await save(page);
  await expect(page.getByRole('article', { name: /鸿运杂货/ })).toContainText('互相可以查看');

  const barcode = await soldByBoth(page, friend, ownShop);
  // Read through the friend's session, so the expected price is his and not the one of `page`.
  const { retail_price } = await readProduct(friend, ownShop, barcode);
  await showInquiry(page);
  await openProduct(page, { barcode });
  const toggle = page.getByRole('button', { name: '市场参考', exact: true });
  await toggle.click();
  const hisPrice = market(page).getByRole('listitem').filter({ hasText: '鸿运杂货' });
  await expect(hisPrice).toContainText(`$ ${retail_price.toLocaleString('es-AR', { minimumFractionDigits: 2 })}`);

  await friend.getByRole('button', { name: '移出名单' }).click();
  await save(friend);
  // Closes the market prices and opens them again, so that they are shown anew after the friend's
  // change.
  await toggle.click();
  await toggle.click();
  // Waits for a finished answer first: while the prices are loading, his would be missing anyway
  // and the count of 0 would prove nothing.
  await expect(market(page)).toContainText(/\d 个价格|共享的价格太少/);
  await expect(hisPrice).toHaveCount(0);
  await device.close();
});
