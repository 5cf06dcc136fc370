/*
 * Follows a shop from having no printer to its first printed label, on a computer and in a phone's
 * browser, and looks at the page when a small window grows. The first two tests each have their
 * own shop, add a printer and take one product through preview, printing and the confirmation that
 * it is on paper. The last one prints nothing and only watches the layout.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { desktop, expect, openSignedIn, phone, test } from './shop';

test.use({ viewport: desktop });

test('a new shop adds its printer, chooses a label and hangs the first one on the shelf', async ({ page, ownShop }) => {
  // Without `exact`, 添加 would also match 添加打印机, and Playwright refuses a click that fits two
  // buttons.
  const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click();
  await openSignedIn(page, ownShop);
  await page.locator('[data-tab="labels"]').click();

  await press('添加打印机');
  await press('添加');
  await page.getByText('60 × 40 mm').click();
  await press('保存设置');
  await page.getByRole('tab', { name: '价签模板' }).click();
  await press('新建模板');
  await press('60 × 40 mm');
  await page.getByRole('tab', { name: '打印价签' }).click();

  const waiting = page.locator('#labels [data-label-code]');
  // `waiting` is looked up anew at each use, so its first row is another product once this one is
  // printed. The barcode is kept to check that precisely this row has gone.
  const barcode = (await waiting.first().getAttribute('data-label-code')) ?? '';
  await waiting.first().check();
  await press('预览价签');
  await press('打印 1 件');
  await press('确认 1 件已出纸');
  await expect(page.locator(`#labels [data-label-code="${barcode}"]`)).toHaveCount(0);
  expect(readdirSync(join(ownShop.dataDir, 'paper'))).toHaveLength(1);
  await press('开始下一批');

  // The next morning everything is as it was left.
  await page.reload();
  await page.locator('[data-tab="labels"]').click();
  await waiting.first().check();
  await press('预览价签');
  // No printer or template was chosen since the reload: the key is enabled only if both were kept.
  await expect(page.getByRole('button', { name: '打印 1 件' })).toBeEnabled();
});

test('a browser on a phone shows the labels before the shop prints them, and what is to be looked at on paper', async ({
  page,
  ownShop,
}) => {
  await page.setViewportSize(phone);
  await openSignedIn(page, ownShop);
  await page.locator('[data-tab="labels"]').click();
  await page.getByRole('button', { name: '添加打印机' }).click();
  await page.getByRole('button', { name: '添加', exact: true }).click();
  await page.getByText('60 × 40 mm').click();
  await page.getByRole('button', { name: '保存设置' }).click();
  await page.getByRole('tab', { name: '打印价签' }).click();

  await page.getByRole('button', { name: '筛选' }).click();
  // The choice of a period takes effect with the key that loads the list, not by itself.
  await page.getByLabel('商品更新的时间').selectOption('week');
  await page.getByRole('button', { name: '加载' }).click();
  await page.locator('#labels [data-label-code]').first().check();
  await page.getByRole('button', { name: '打印设置' }).click();
  await page.getByLabel('每件张数').fill('2');
  await page.getByRole('button', { name: '完成' }).click();
  await page.getByRole('button', { name: '预览价签' }).click();
  const preview = page.getByRole('dialog', { name: '价签预览' });
  await expect(preview.getByRole('listitem')).toContainText('2 张');
  // One product with two copies: the key names both numbers, 1 件 and 2 张.
  await preview.getByRole('button', { name: '打印 1 件 · 2 张' }).click();
  // A printed product is ticked as being on paper from the start, so the confirmation needs no
  // further tap.
  await expect(page.locator('#lpJob').getByRole('checkbox')).toBeChecked();
  await page.getByRole('button', { name: '确认 1 件已出纸' }).click();
  await expect(page.getByRole('button', { name: '开始下一批' })).toBeVisible();
});

test.describe('a small window on a computer', () => {
  // The window is as small as a phone's, but the screen is that of a computer; the two are set
  // separately.
  test.use({ viewport: phone, screen: { width: 1920, height: 1080 } });
  test('has the printer beside the products once it is made large', async ({ page, shop }) => {
    await openSignedIn(page, shop);
    await page.locator('[data-tab="labels"]').click();
    await expect(page.locator('#labels [data-label-code]').first()).toBeVisible();
    // Resized without a reload, so the page that is already open has to change its layout.
    await page.setViewportSize(desktop);
    await expect(page.locator('#labels').getByRole('table')).toBeVisible();
    await expect(page.locator('#lpProfile')).toBeVisible();
  });
});
