/*
 * Takes a shop from an empty data directory to its first booked sale, once with no host given and
 * once with the `windows` host. Each run launches its own shop, creates the first account, the
 * product database, one product and a cashier, and then sells that product. The steps feed each
 * other: the barcode saved with the product is the one scanned at the till, and the cashier's
 * password opens the till. The sale is read back from the cashier list and from the sales page.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from '@playwright/test';
import { field, saveKey } from './product-editor';
import { desktop, expect } from './shop';
import { freePort, launchShop, password } from './shop-process';
import { due, money, scan, till, untilNamed } from './till';

const barcode = '7791234567898';

/** Nobody types an address but the first one: the keys lead on. */
for (const host of [undefined, 'windows'] as const) {
  test(`a new owner opens his shop and sells on the first day, ${host ? 'in the desktop shell' : 'in a browser'}`, async ({
    page,
  }) => {
    // Environment values are text, so the port number is turned into a string.
    const env = { DEMO_SHOP: '0', HOST_PORT: String(await freePort()) };
    const shop = await launchShop({ host, dataDir: mkdtempSync(join(tmpdir(), 'first-day-')), env });
    // Hidden keys of the same name are left out, since a click fails when its locator matches more
    // than one element.
    const press = (name: string | RegExp): Promise<void> =>
      page.getByRole('button', { name, exact: true }).filter({ visible: true }).click();
    // From here on a failed step still stops the shop, so no process outlives its run.
    try {
      await page.setViewportSize(desktop);
      await page.goto(shop.url);
      await expect(page.getByText('第一个账号就是店主')).toBeVisible();
      await page.getByRole('textbox', { name: /用户名/ }).fill('ana');
      await page.locator('#password').fill(password);
      await page.locator('#confirm_password').fill(password);
      await press('创建账号并登录');

      await press('建立或连接商品数据库');
      await press(/^新开店/);
      await press('新建柏砚商品数据库');
      await expect(page.locator('#overviewDatabaseState')).toHaveText('在线');

      await press('商品管理');
      await scan(page, barcode);
      // The desktop shell begins with the product at once.
      if (!host) await press('新建商品');
      await field(page, 'name').fill('YERBA');
      await field(page, 'specification').fill('1');
      await field(page, 'unit_code').fill('kg');
      // The index counts from zero, so this takes the second entry.
      await field(page, 'category_code').selectOption({ index: 1 });
      await field(page, 'retail_price').fill('2500');
      await saveKey(page).click();
      await expect(page.locator('#marketSearchBody')).toContainText('YERBA');
      await press('概览');
      // One product, and no more, shows that the new database began empty.
      await expect(page.locator('#overviewProductCount')).toHaveText('1');
      await press('系统设置');
      await press('数据库');
      await expect(page.locator('#databaseHealthDetail')).toContainText('1 件商品');

      await press('收银');
      await press('添加收银员');
      await page.getByRole('textbox', { name: '姓名' }).fill('Ana');
      await page.getByLabel(/^密码/).filter({ visible: true }).fill('caja-1');
      await press('保存');
      await expect(page.locator('#cashierList')).toContainText('没有收款');

      await press('收银');
      await untilNamed(page.getByRole('dialog', { name: '收银员登录' }));
      // Typing goes to whatever holds the focus, so the dialog has to stand before the first
      // letter.
      await page.keyboard.type('caja-1');
      await page.keyboard.press('Enter');
      await expect(till(page)).toBeVisible();
      await scan(page, barcode);
      await expect(due(page)).toHaveText(money(2500));
      await press('结账');
      await press('确认收款');
      await expect(page.locator('#outageCheckoutMessage')).toContainText('已入账');
      await press('返回上一层');
      // The list said that nothing was taken before, so this one sale of 2500 is the one just
      // made.
      await expect(page.locator('#cashierList')).toContainText(`1 笔，共 ${money(2500)}`);

      await press('销售管理');
      await expect(page.locator('#salesDocuments')).toContainText(money(2500));
    } finally {
      await shop.stop();
    }
  });
}
