/*
 * Opens three windows of one browser and changes the shop in one of them while a price is being
 * edited in another. The label list and the connection sign have to follow the choice, but the
 * open editor must not save its product into the wrong shop.
 */
import { chooseShop, joinSecondShop } from './other-shop';
import { editor, openInquiry, openProduct, price, readProduct, saveKey, someProduct, status } from './product-editor';
import { desktop, expect, test } from './shop';

test.use({ viewport: desktop });

test('whoever works in one window keeps his shop apart from the one that is chosen in another', async ({
  page,
  ownShop,
}) => {
  await joinSecondShop(ownShop);
  await openInquiry(page, ownShop);
  await chooseShop(page, 'own');
  const beside = await page.context().newPage();
  await beside.goto(`${ownShop.url}/app`);
  const labels = await page.context().newPage();
  await labels.goto(`${ownShop.url}/app`);
  await labels.locator('[data-tab="labels"]').click();
  const product = await someProduct(page, ownShop);
  const listed = labels.locator(`[data-label-code="${product.barcode}"]`);
  await expect(listed).toBeVisible();

  await page.locator('[data-tab="priceSearch"]').first().click();
  await openProduct(page, product);
  await price(page).fill('8190');
  await beside.bringToFront();
  await chooseShop(beside, 'another');
  await expect(listed).toHaveCount(0);
  await expect(page.locator('#posSyncButton')).toContainText('远程已连接');
  await page.bringToFront();
  // The product was opened in the own shop and the other one is chosen now, so the save has to be
  // refused with a message.
  await saveKey(page).click();
  await expect(status(page)).toContainText('这件商品属于“永兴超市');

  await beside.bringToFront();
  await chooseShop(beside, 'own');
  await expect(listed).toBeVisible();
  await expect(page.locator('#posSyncButton')).toContainText('局域网已连接');
  await page.bringToFront();
  // The typed price has outlived the refusal and both changes of shop, with or without a thousands
  // point, and can be saved without typing it again.
  await expect(price(page)).toHaveValue(/8\.?190/);
  await saveKey(page).click();
  await expect(editor(page)).toBeHidden();
  await expect.poll(async () => (await readProduct(page, ownShop, product.barcode)).retail_price).toBe(8190);
});
