/*
 * Drives the staff tab: an owner adds a person although the answer is lost, a manager is shut out
 * while she looks at the list, and a shop turns its staff list on. The tests sign in, open the tab
 * with openTeam and find people with cardOf, by the text in their cards. loseNextAnswer sets a
 * one-time fault on the shop process, so it has to come after the page has settled and right
 * before the save it is meant for.
 */
import type { Locator, Page } from '@playwright/test';
import { desktop, expect, openSignedIn, phone, test } from './shop';
import type { ShopProcess } from './shop-process';

test.describe.configure({ mode: 'default' });

const openTeam = (page: Page) => page.locator('[data-tab="team"]').click();
const cardOf = (page: Page, name: string): Locator =>
  page.locator('#storeStaffList .team-person-card').filter({ hasText: name });
const addCard = (page: Page): Locator => page.locator('#storeDeviceAddCard');

/** The next thing that is sent about the team is done, and nobody hears of it. */
async function loseNextAnswer(page: Page, { url }: ShopProcess): Promise<void> {
  // The fault hits the answer: the shop does the work and only the reply turns into a 504. As
  // times is 1, the second save gets its real answer.
  const data = {
    path: '^/api/(team/relay|identity/profiles)$',
    method: 'POST',
    hits: 'answer',
    kind: 'status',
    status: 504,
    times: 1,
  };
  expect((await page.request.post(`${url}/__test/faults`, { data })).ok()).toBe(true);
}

for (const host of [undefined, 'android', 'windows'] as const) {
  test.describe(`in ${host ? `the ${host} app` : 'a browser'}`, () => {
    test.use({ host, viewport: host === 'android' ? phone : desktop });

    test('an owner takes on a butcher, and has her once although the answer was lost', async ({ page, ownShop }) => {
      await openSignedIn(page, ownShop);
      // With another way to the shop the phone reads the team again, and that answer would be the lost one.
      await expect(page.locator('#posSyncButton')).toContainText('已连接');
      await openTeam(page);
      await expect(cardOf(page, '陈小军')).toBeVisible();
      await addCard(page).locator('summary').first().click();
      await addCard(page).locator('.team-people-create [data-device-role="carnicero"]').click();
      await addCard(page).getByLabel('设备名称').fill('肉柜手机 2');
      await addCard(page).getByLabel('持有人姓名').fill('Rosa Giménez');
      await loseNextAnswer(page, ownShop);
      const save = addCard(page).getByRole('button', { name: '保存', exact: true });
      await save.click();
      // Waits for the failed save to end; the count of 0 below would also hold while it is still
      // running.
      await expect(save).toBeEnabled();
      await expect(cardOf(page, 'Rosa Giménez')).toHaveCount(0);

      // The form is still filled in, so the same person is sent again. The shop has had her since
      // the first press, and two cards would mean she was taken on twice.
      await save.click();
      await page.getByRole('button', { name: '查看员工' }).click();
      await expect(cardOf(page, 'Rosa Giménez')).toHaveCount(1);
      await page.reload();
      await openTeam(page);
      await expect(cardOf(page, 'Rosa Giménez')).toHaveCount(1);
      await expect(cardOf(page, 'Rosa Giménez')).toContainText('6002');
    });
  });
}

test('a manager sees the people and not the accounts, and neither once she is shut out', async ({
  page,
  ownShop,
  browser,
}) => {
  await openSignedIn(page, ownShop, '/app', 'LINMEI');
  await openTeam(page);
  await expect(cardOf(page, '陈小军')).toBeVisible();
  await expect(page.getByText('已授权账号设置')).toBeHidden();

  // A separate context has its own cookies, so the owner's sign-in leaves the manager's session in
  // the other page alone.
  const context = await browser.newContext({ serviceWorkers: 'block', viewport: desktop });
  const owner = await context.newPage();
  await openSignedIn(owner, ownShop);
  await openTeam(owner);
  const grant = owner.locator('[data-device-grant-edit]').filter({ hasText: '林梅' });
  await grant.locator('summary').first().click();
  await grant.getByRole('button', { name: '停用此设备' }).click();
  await owner.getByRole('dialog').getByRole('button', { name: '停用', exact: true }).click();
  await expect(grant).toContainText('已停用');

  // Nothing reloads the manager's page here; it has to drop the cards by itself.
  await expect(cardOf(page, '陈小军')).toHaveCount(0);
  await context.close();
});

test('a shop without a team gets one, and its owner goes on with the first person', async ({ page, ownShop }) => {
  await openSignedIn(page, ownShop, '/app', 'HONGYUN');
  await openTeam(page);
  await page.getByRole('button', { name: '启用店内人员' }).click();
  await expect(addCard(page).locator('[data-device-role="carnicero"]')).toBeVisible();
  await expect(page.getByRole('button', { name: '启用店内人员' })).toHaveCount(0);
});
