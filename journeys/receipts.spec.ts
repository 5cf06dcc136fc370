import type { Page } from '@playwright/test';
import type {} from '../hosts/scanner';
import { expect, openSignedIn, test } from './shop';
import { due, lines, money, openTill, plainProducts, sell, till } from './till';

test.use({ host: 'android', viewport: { width: 360, height: 640 } });

const printed = (page: Page): Promise<string[]> =>
  page.evaluate(() => window.standIn?.printed.map(({ text }) => text) ?? []);

test('a terminal prints each sale; what found no paper stands all the same, and prints from its detail', async ({
  page,
  ownShop,
}) => {
  // An init script runs before the page's own scripts, so the device is already set when the app
  // first looks.
  await page.addInitScript(() => localStorage.setItem('stand-in:device', '"sunmi"'));
  await openSignedIn(page, ownShop);
  await openTill(page);
  await sell(page, 150);
  await expect.poll(() => printed(page)).toEqual([expect.stringMatching(/TOTAL +\$ 150,00/)]);

  await page.evaluate(() => localStorage.setItem('stand-in:no-paper', 'true'));
  await sell(page, 275);
  await expect(page.getByText('收款已保存，小票未确认：打印机缺纸').filter({ visible: true })).toBeVisible();
  await page.evaluate(() => localStorage.removeItem('stand-in:no-paper'));
  await page.locator('#openOutageSettings').click();
  await page.locator('#outageReceiptList').getByRole('button', { name: '275' }).click();
  await page.getByRole('button', { name: '补打小票' }).click();
  await page.locator('#varnoActionConfirm').click();
  // Index 1 is the second print, so the attempt without paper must have left no entry of its own.
  // The [\s\S]* reaches across line breaks, which a plain dot would not.
  await expect.poll(async () => (await printed(page))[1]).toMatch(/REIMPRESIÓN[\s\S]*TOTAL +\$ 275,00/);
});

test('thirty codes from the terminal’s own scanner are thirty lines, and what they cost', async ({ page, ownShop }) => {
  await page.addInitScript(() => localStorage.setItem('stand-in:device', '"sunmi"'));
  await openSignedIn(page, ownShop);
  const products = await plainProducts(page, ownShop, 30);
  await openTill(page);
  // A name that was looked for in between stands in nobody's way.
  await till(page).getByRole('textbox', { name: '扫描或输入商品条码/名称' }).fill('yerba');
  await till(page).getByRole('button', { name: '加入/查询' }).click();
  await page.locator('#closeOutageProductSearch').click();
  await page.evaluate(
    async (codes) => {
      // The scans are awaited in turn, so the codes arrive in order and none overtakes another.
      for (const code of codes) await window.standIn?.scan(code);
    },
    products.map(({ barcode }) => barcode),
  );
  await expect(lines(page)).toHaveCount(30);
  const total = products.reduce((sum, { retail_price }) => sum + retail_price, 0);
  // The shop takes 2000 off from 30000 on.
  await expect(due(page)).toHaveText(money(total - (total >= 30_000 ? 2000 : 0)));
});
