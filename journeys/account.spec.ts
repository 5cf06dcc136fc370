/*
 * Signs one account in on two devices, changes its name and password on the first, and watches the
 * second. The name must appear there without a new sign-in, while the password change must end
 * that session. The terminal count shows both devices before and one after.
 */
import { desktop, expect, openSignedIn, password, phone, signIn, test } from './shop.ts';

test('a new name and a new password reach the devices where the account is in use', async ({ browser, ownShop }) => {
  const own = await browser.newPage({ viewport: phone, serviceWorkers: 'block' });
  const other = await browser.newPage({ viewport: desktop, serviceWorkers: 'block' });
  await signIn(other, ownShop, 'LINMEI', 'Caja', 'other-device');
  await other.goto(`${ownShop.url}/app`);
  await openSignedIn(own, ownShop, '/app', 'LINMEI');
  await own.locator('#headerAccountButton').click();
  await expect(own.locator('#terminalCountBadge')).toHaveText('2 / 10');

  await own.getByText('用户名', { exact: true }).click();
  await own.getByRole('textbox', { name: '新的用户名' }).fill('林梅梅');
  await own.getByRole('button', { name: '保存用户名' }).click();
  await own.getByRole('button', { name: '确认修改' }).click();
  await expect(own.locator('#accountUsername')).toHaveText('林梅梅');
  // It is the same person still.
  await other.locator('#headerAccountButton').click();
  await expect(other.locator('#accountUsername')).toHaveText('林梅梅');

  await own.getByText('登录密码', { exact: true }).click();
  await own.getByLabel('现在的密码').fill('wrong');
  await own.getByLabel('新的密码').fill('otra-clave-2026');
  await own.getByLabel('再输入一次').fill('otra-clave-2026');
  await own.getByRole('button', { name: '确认修改密码' }).click();
  await expect(own.getByText('现在的密码不正确。')).toBeVisible();
  // Only the current password is typed again, so the refusal must have left both entries of the
  // new one in the form.
  await own.getByLabel('现在的密码').fill(password);
  await own.getByRole('button', { name: '确认修改密码' }).click();
  // The device that made the change keeps its own session and is the one still counted.
  await expect(own.locator('#terminalCountBadge')).toHaveText('1 / 10');
  // It may be on its way there by itself.
  await other.reload().catch(() => {});
  await expect(other).toHaveURL(/\/login/);
});
