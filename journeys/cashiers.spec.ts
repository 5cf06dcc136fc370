/*
 * Two devices of one shop meet over one cashier. The first adds her, opens a till in her name and
 * sells; the second, signed in to another account, finds her barred until it has counted her
 * drawer in her place. After that she can sign in on the second device, which shows that the count
 * really released her.
 */
import { askForTill, enterTill, openDevice } from './cashier-sign-in.ts';
import { expect, test } from './shop.ts';
import { sales, sell } from './till.ts';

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
  await form.getByRole('textbox', { name: /^密码/ }).fill('432165');
  await form.getByRole('button', { name: '保存' }).click();
  await expect(page.locator('.cashier-cards')).toContainText('王芳');
  await enterTill(page, '王芳', '432165');
  await sell(page, 500);
  // The sale has to be listed before the other device counts, or the expected cash below would not
  // be 500.
  await expect.poll(async () => (await sales(page)).length).toBe(1);

  // A context of its own has its own cookies and storage, so the shop sees a second device.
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
  // The comma is the decimal sign. With 500 taken and 650,50 counted, 150,50 is too much, and the
  // card below must say so.
  await counting.getByRole('textbox', { name: /实点的现金/ }).fill('650,50');
  await counting.getByRole('button', { name: '代为交班' }).click();
  await expect(
    other
      .getByText(/王芳 已交班，/)
      .filter({ visible: true })
      .first(),
  ).toBeVisible();
  const card = other.locator('.cashier-cards > li', { hasText: '王芳' });
  await expect(card.locator('summary')).toContainText('多了 $ 150,50');
  await card.locator('summary').click();
  await expect(card).toContainText('Caja 1，98 号台，1 笔');
  await enterTill(other, '王芳', '432165');
  await other.context().close();
});
