import { expect, openSignedIn, test } from './shop';

test('who signs out in the desktop shell stays on the login page', async ({ page, desktopShop }) => {
  await openSignedIn(page, desktopShop);
  await page.locator('#headerAccountButton').click();
  await page.getByRole('button', { name: '退出登录' }).click();
  await page.locator('#confirmAccountLogout').click();
  await expect(page.locator('#authNotice')).toHaveText('您已退出登录。');

  // Another page may have signed in since: this one still waits for its user.
  await openSignedIn(page, desktopShop, '/login?signed_out=1');
  await expect(page.locator('#authNotice')).toHaveText('您已退出登录。');
  await expect(page.locator('#submitButton')).toBeEnabled();
});
