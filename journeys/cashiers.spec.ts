import { askForTill, enterTill, openDevice } from './cashier-sign-in.ts';
import { expect, test } from './shop.ts';

test('a new cashier works at one till, until the owner has counted the drawer that was left open', async ({
  page,
  browser,
  ownShop,
}) => {
  await openDevice(page, ownShop, 'Caja 1');
  await page.getByRole('button', { name: '团队' }).first().click();
  await page.getByRole('button', { name: '收银员', exact: true }).click();
  await page.getByRole('button', { name: '添加收银员' }).click();
  const form = page.getByRole('dialog', { name: '添加收银员' });
  await form.getByRole('textbox', { name: '姓名' }).fill('王芳');
  await form.getByRole('textbox', { name: /^密码/ }).fill('4321');
  await form.getByRole('button', { name: '保存' }).click();
  await expect(page.locator('.cashier-rows')).toContainText('王芳');
  await enterTill(page, '王芳', '4321');

  const other = await (await browser.newContext()).newPage();
  await openDevice(other, ownShop, 'Caja 2', 'LINMEI');
  await askForTill(other);
  await other.locator('.cashier-picker-trigger').click();
  await expect(other.locator('.cashier-choice', { hasText: '王芳' })).toBeDisabled();
  await other.getByRole('dialog', { name: '选择收银员' }).getByRole('button', { name: '关闭' }).click();
  await other.keyboard.press('Escape');

  await other.getByRole('button', { name: '团队' }).first().click();
  await other.getByRole('button', { name: '收银员', exact: true }).click();
  await other.getByRole('button', { name: '代为交班' }).click();
  const counting = other.getByRole('dialog', { name: '替 王芳 交班' });
  await counting.getByRole('textbox', { name: /实点的现金/ }).fill('150,50');
  await counting.getByRole('button', { name: '代为交班' }).click();
  await expect(
    other
      .getByText(/王芳 已交班，现金差额/)
      .filter({ visible: true })
      .first(),
  ).toBeVisible();
  await other.getByText('交班与删除记录').click();
  await expect(other.locator('#cashierRecords li', { hasText: '王芳' })).toContainText('多了 $ 150,50');
  await enterTill(other, '王芳', '4321');
  await other.context().close();
});
