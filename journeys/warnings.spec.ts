/*
 * Signs in two accounts on the same shop server: one submits a warning about a product, the other
 * looks up its barcode and must get the product's name but no hint of who reported it. The lookup
 * depends on the first half, so the warning has to be shown as published before the second account
 * starts.
 */
import { scan } from './scanner.ts';
import { desktop, expect, openSignedIn, phone, test } from './shop.ts';

const barcode = '77900135';

for (const size of [phone, desktop]) {
  test(`a shop warns of a product, and another finds it without learning who did, at ${size.width} px`, async ({
    browser,
    ownShop,
  }) => {
    // A new browser context per call keeps the two sign-ins apart, since contexts share no cookies
    // or storage.
    const openRegister = async (username: string) => {
      const page = await (await browser.newContext({ viewport: size })).newPage();
      await openSignedIn(page, ownShop, '/app', username);
      await page.locator('[data-tab="tools"]').filter({ visible: true }).first().click();
      await page.getByRole('button', { name: '避雷', exact: true }).click();
      return page;
    };
    const author = await openRegister('demo');
    await author.getByRole('button', { name: '提交备案' }).first().click();
    const form = author.locator('#productRiskForm');
    // A scanner's Enter leads on to the name.
    await form.getByLabel('号码').click();
    await scan(author, barcode);
    await author.keyboard.type('Leche larga vida');
    await form.getByLabel('颜色').selectOption('蓝色');
    await form.getByText('漏气').click();
    await form.getByRole('button', { name: '提交备案' }).click();
    await author.getByText('我已阅读并同意').click();
    await author.getByRole('button', { name: '同意并提交备案' }).click();
    await expect(author.locator('#myProductRiskList')).toContainText('已发布');

    const finder = await openRegister('HONGYUN');
    const number = finder.getByLabel('商品包装上的8位条码');
    await number.fill(barcode);
    await number.press('Enter');
    const found = finder.getByRole('dialog', { name: '备案查询结果' });
    await expect(found.getByRole('article')).toContainText('Leche larga vida');
    // Neither the author's username nor a clock time such as 10:32 may appear in the result.
    await expect(found).not.toContainText(/永兴|demo|:\d\d/);
  });
}
