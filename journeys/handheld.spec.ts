import type { Page } from '@playwright/test';
import type {} from '../hosts/scanner';
import { expectCopy } from './phone-copy';
import { editor, price, readProduct, someProducts } from './product-editor';
import { expect, openSignedIn, test } from './shop';
import type { ShopProcess } from './shop-process';

test.use({ host: 'android', viewport: { width: 360, height: 640 } });

const open = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const list = (page: Page) => page.locator('#marketSearchBody');

/** Pulls the terminal's trigger before a code. */
const scan = (page: Page, code: string): Promise<boolean> =>
  page.evaluate((value) => window.standIn?.scan(value) ?? false, code);

/**
 * The barcode is compared first, so an editor that still shows the product before can't pass. Text
 * is also found in hidden elements, which is why visibility is asked for separately.
 */
const isOpen = async (page: Page, { barcode }: { barcode: string }): Promise<void> => {
  await expect(page.locator('#posEditorBarcode')).toHaveText(barcode);
  await expect(editor(page)).toBeVisible();
};

/** How far the price stands above the editor's keys, which cover what lies under them. */
async function roomBelowPrice(page: Page): Promise<number> {
  const [priceBox, keys] = await Promise.all([
    price(page).boundingBox(),
    editor(page).locator('.pos-editor-actions').boundingBox(),
  ]);
  // With the price at 300, 40 high, and the keys at 400, the room is 60; a negative result means
  // that they overlap. A missing box gives NaN, which isn't greater than 0, so the poll goes on.
  return priceBox && keys ? keys.y - priceBox.y - priceBox.height : Number.NaN;
}

/** A terminal whose user has switched on that it works as one. */
async function openTerminal(page: Page, shop: ShopProcess): Promise<void> {
  await page.addInitScript(() => localStorage.setItem('stand-in:device', '"sunmi"'));
  await openSignedIn(page, shop);
  await open(page, '设置');
  await page.getByRole('heading', { name: '手持机' }).click();
  await page.locator('label').filter({ hasText: '手持机模式' }).click();
  await open(page, '商品');
  // The prompt shows that the product page is ready for a scan.
  await expect(list(page)).toContainText('扫条码，或输入名称查询');
}

test('shelf after shelf is scanned, and nothing that was typed gets lost', async ({ page, ownShop }) => {
  await openTerminal(page, ownShop);
  const products = await someProducts(page, ownShop, 20);
  for (const product of products) {
    expect(await scan(page, product.barcode)).toBe(true);
    await isOpen(page, product);
  }
  await expect.poll(() => roomBelowPrice(page)).toBeGreaterThan(0);
  const restoreKey = editor(page).getByRole('button', { name: '恢复未保存商品' });
  // Twenty scans without a typed letter must leave nothing to restore.
  await expect(restoreKey).toBeHidden();

  // The next shelf needn't wait for the save.
  const [first, second, third] = products;
  if (!first || !second || !third) throw new Error('The shop has too few products.');
  await scan(page, first.barcode);
  await isOpen(page, first);
  await price(page).fill('65430');
  await editor(page).getByRole('button', { name: '不打印并保存' }).click();
  await scan(page, second.barcode);
  await isOpen(page, second);
  // The save goes on behind the second product, so the shop is asked until it has the first one's
  // price.
  await expect.poll(async () => (await readProduct(page, ownShop, first.barcode)).retail_price).toBe(65430);

  // This price is never saved. The third scan takes its place in the editor, and the restore key
  // has to bring back both the second product and the 8880, shown with a thousands point.
  await price(page).fill('8880');
  await scan(page, third.barcode);
  await isOpen(page, third);
  await restoreKey.click();
  await isOpen(page, second);
  await expect(price(page)).toHaveValue('8.880');
});

test('who scans before the page stands gets his product all the same', async ({ page, ownShop }) => {
  await openTerminal(page, ownShop);
  const [product] = await someProducts(page, ownShop, 1);
  if (!product) throw new Error('The shop has no product.');
  // `commit` returns as soon as the answer begins to arrive, so the scan below can come before the
  // page has loaded.
  await page.reload({ waitUntil: 'commit' });
  await page.waitForFunction(() => window.VarnoSunmiHandheld);
  expect(await scan(page, product.barcode)).toBe(true);
  await isOpen(page, product);
});

test('where no signal reaches the terminal answers from its copy, and from the database again afterwards', async ({
  page,
  ownShop,
}) => {
  await openTerminal(page, ownShop);
  const [first, second] = await someProducts(page, ownShop, 2);
  if (!first || !second) throw new Error('The shop has too few products.');
  await open(page, '设置');
  await open(page, '数据库');
  await page.locator('#androidProductBackupNow').click();
  // The copy has to be complete and checked while there is still a network, as the scans below are
  // answered from it.
  await expectCopy(page, '核对一致');
  await open(page, '商品');

  await page.context().setOffline(true);
  await open(page, '使用备份');
  for (const product of [first, second]) {
    expect(await scan(page, product.barcode)).toBe(true);
    await isOpen(page, product);
    await expect(editor(page)).toContainText('手机备份里的资料');
  }
  // A code that the copy lacks must close the editor and be named in the list, not leave the last
  // product standing.
  await scan(page, '7790000000001');
  await expect(editor(page)).toBeHidden();
  await expect(list(page)).toContainText('手机备份里没有条码 7790000000001');

  await page.context().setOffline(false);
  // The shortcut goes when the offline state ends, so the next scan waits for that.
  await expect(page.locator('#androidOfflineDraftShortcut')).toBeHidden();
  await scan(page, first.barcode);
  await isOpen(page, first);
});
