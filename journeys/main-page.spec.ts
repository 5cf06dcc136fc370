/*
 * Walks through the main page as a signed-in user: its tabs, its overview, a failed reading of the
 * account, and signing out. The first test runs on both screen sizes, the others on the one that
 * they set. They use the common `shop` and leave its data as it was.
 */
import type { Page } from '@playwright/test';
import { corePaths } from '../contract/core';
import { desktop, expect, openSignedIn, phone, test } from './shop';

/** Each tab, and what stands on its page. On a phone the overview has no tab. */
const areas = [
  ['商品', 'priceSearch'],
  ['促销', 'promotions'],
  ['销售管理|报表', 'salesDocuments'],
  ['工具', 'dolarHoy'],
  ['团队', 'settings'],
  ['设置', 'settings'],
  ['打印', 'labels'],
] as const;

/**
 * By its name, so that buttons elsewhere on the page with the same words are not hit.
 */
const tabs = (page: Page) => page.getByRole('navigation', { name: '页面区域' });

// The keys `phone` and `desktop` serve as part of the test's name and decide which panel is
// expected first.
for (const [size, viewport] of Object.entries({ phone, desktop })) {
  test(`every area opens from its tab on a ${size}`, async ({ page, shop }) => {
    const failures: string[] = [];
    // Listens before the page opens, or errors from its start would be missed.
    page.on('pageerror', (error) => failures.push(error.message));
    await page.setViewportSize(viewport);
    await openSignedIn(page, shop);
    await expect(page.locator('#clientSurfaceBadgeConnection')).toHaveText(/已连接/);
    await expect(page.locator('.tab-panel:visible')).toHaveId(size === 'phone' ? 'priceSearch' : 'overview');

    for (const [name, panel] of areas) {
      // A pattern, because `销售管理|报表` stands for either of two names.
      const tab = tabs(page).getByRole('button', { name: new RegExp(name) });
      // By keyboard, so a tab that answers only to the pointer fails here.
      await tab.press('Enter');
      await expect(page.locator('.tab-panel:visible')).toHaveId(panel);
      await expect(tab).toHaveAttribute('aria-current', 'page');
    }
    await expect(page.getByRole('alert')).toBeHidden();
    expect(failures).toEqual([]);
  });
}

test('the overview shows how the shop stands', async ({ page, shop }) => {
  await page.setViewportSize(desktop);
  await openSignedIn(page, shop);
  await expect(page.locator('#overviewDatabaseState')).toHaveText('在线');
  // Five thousand, with a dot between the thousands.
  await expect(page.locator('#overviewProductCount')).toHaveText('5.000');
  await expect(page.locator('#overviewConnectionMethod')).toHaveText('局域网直连');
});

test('a page that can not learn who is signed in says so and keeps its tabs working', async ({ page, shop }) => {
  await page.setViewportSize(desktop);
  // Must be in place before the sign-in, as the page asks for the account when it opens.
  await page.route(`**${corePaths.me}`, (route) => route.fulfill({ status: 422, json: { detail: '账号资料不完整' } }));
  await openSignedIn(page, shop);
  await expect(page.getByText('账号资料不完整').first()).toBeVisible();
  await expect(page.locator('#headerPosSyncCard')).toHaveClass(/connection-failed/);
  await expect(page.getByRole('heading', { name: '资料没有读取成功' })).toBeVisible();
  // The failed reading must not block the way to another area.
  await tabs(page).getByRole('button', { name: '打印' }).click();
  await expect(page.locator('.tab-panel:visible')).toHaveId('labels');
});

test('signing out asks first, and the back key does not lead back in', async ({ page, shop }) => {
  await page.setViewportSize(phone);
  await openSignedIn(page, shop);
  await tabs(page).getByRole('button', { name: '设置' }).click();
  await page.getByRole('button', { name: '退出登录' }).click();
  // Escape is the way to say no: the page stays signed in, and the button can be pressed again.
  await page.keyboard.press('Escape');
  await expect(page.getByRole('dialog')).toBeHidden();
  await page.getByRole('button', { name: '退出登录' }).click();
  // Without `exact`, `退出登录` would match as well.
  await page.getByRole('button', { name: '退出', exact: true }).click();
  await expect(page).toHaveURL(/\/login/);
  // Signing out has to end the session in the shop too, and not just change the page.
  expect((await page.request.get(`${shop.url}${corePaths.me}`)).status()).toBe(401);
  await page.goBack();
  await expect(page).not.toHaveURL(/\/app/);
});
