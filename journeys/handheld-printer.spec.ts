import type { Page } from '@playwright/test';
import type {} from '../hosts/scanner';
import { scanForLabel } from './label-paper';
import { editor, price, readProduct, someProducts } from './product-editor';
import { expect, openSignedIn, test } from './shop';

test.use({ host: 'android', viewport: { width: 360, height: 640 } });

const openTab = (page: Page, name: string) => page.locator(`[data-tab="${name}"]`).filter({ visible: true }).click();

/** On paper, by the printer that it came from. */
const papers = (page: Page): Promise<string[]> =>
  page.evaluate(() => window.standIn?.labels.map(({ printer }) => printer) ?? []);

test('a handheld out of the box prints on its own printer once a label was chosen', async ({ page, ownShop }) => {
  // Init scripts run before the page's own at every load, so the device is known at sign-in and
  // again after the reload. The inner quotes make the value a JSON string.
  await page.addInitScript(() => localStorage.setItem('stand-in:device', '"sunmi"'));
  await openSignedIn(page, ownShop);
  await openTab(page, 'labels');
  await page.getByRole('tab', { name: '价签模板' }).click();
  await page.getByRole('button', { name: '新建模板' }).click();
  await page.getByRole('button', { name: '58 × 32 mm' }).click();

  await openTab(page, 'priceSearch');
  const [product] = await someProducts(page, ownShop, 1);
  if (!product) throw new Error('The shop has no product.');
  await scanForLabel(page, product.barcode);
  await price(page).fill('65430');
  await editor(page).getByRole('button', { name: '保存并用蓝牙打印' }).click();
  // The whole list is compared, so a second label or another printer would fail here.
  await expect.poll(() => papers(page)).toEqual(['builtin']);
  // The label doesn't wait for the shop to have the price.
  await expect.poll(async () => (await readProduct(page, ownShop, product.barcode)).retail_price).toBe(65430);

  // Whoever starts the app again gets no second label.
  await page.reload();
  await expect(page.locator('#marketSearchBody')).toContainText(product.barcode);
  await expect
    .poll(() => page.evaluate(() => window.VarnoLabelPrinting?.editorConnection()))
    .toMatchObject({ connected: true });
  // Checked only once the printer is connected again; before that, an empty list would prove
  // little.
  expect(await papers(page)).toEqual([]);
});
