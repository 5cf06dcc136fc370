import { expect, type Page } from '@playwright/test';

/** How an owner lets another account into his shop, and what its device then shows. */

export const toast = (page: Page) => page.locator('#saveResultNoticeMessage');
export const wire = (page: Page) => page.locator('#posSyncButton');
export const openDevices = (page: Page) => page.locator('[data-tab="team"]').click();

export async function openDatabases(page: Page): Promise<void> {
  await page.locator('[data-tab="management"]').click();
  await page.getByRole('button', { name: '数据库', exact: true }).click();
}

/** As the owner: a code for somebody, who may do nothing but see products unless she works in the shop. */
export async function makeCode(page: Page, account: string, role?: string): Promise<string> {
  await openDevices(page);
  await page.getByRole('group').filter({ hasText: '授权新的账号' }).locator('summary').first().click();
  await page.getByLabel('对方的用户编号或用户名').fill(account);
  const form = page.locator('#databaseAccessPairingForm');
  // Nobody grants rights that he hasn't seen.
  await expect(form.getByRole('checkbox').first()).toBeAttached();
  if (role) await form.getByLabel('在本店的身份').selectOption(role);
  await page.getByRole('button', { name: '生成授权码' }).click();
  const code = await page.locator('.pairing-code').textContent();
  expect(code).toMatch(/^\d{8}$/);
  return code ?? '';
}

/** Whoever has no database is led to where he gets one: on a computer to the set-up, which leads on to the owner's code. */
export async function followToCode(page: Page): Promise<void> {
  const field = page.getByLabel('8位数授权码');
  const way = page.getByRole('link', { name: /填写授权码/ });
  await expect(field.or(way)).toBeVisible();
  if (await way.isVisible()) await way.click();
  await expect(field).toBeVisible();
}

export async function enterCode(page: Page, code: string): Promise<void> {
  await openDatabases(page);
  // Folded for whoever has a database already, as soon as the page knows it.
  await expect(page.locator('#databaseAccessResourceList li').first()).toBeVisible();
  const field = page.getByLabel('8位数授权码');
  if (await field.isHidden()) await page.getByText('输入授权码', { exact: true }).click();
  await field.fill(code);
  await page.getByRole('button', { name: '连接', exact: true }).click();
}

export const cardOf = (page: Page, name: string) => page.locator('[data-device-grant-edit]').filter({ hasText: name });

export async function confirm(page: Page, answer: string): Promise<void> {
  await page.getByRole('dialog').getByRole('button', { name: answer, exact: true }).click();
}
