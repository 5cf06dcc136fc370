/*
 * Playwright steps that take a page from signing in at a shop to an open till. openDevice signs
 * the account in and loads the main page; enterTill then goes through askForTill and
 * chooseCashier, types the password and waits for the checkout dialog. The two smaller steps also
 * serve journeys that stop at the cashier's sign-in or expect it to refuse.
 */
import { expect, type Page } from '@playwright/test';
import { signIn } from './shop.ts';
import { password, type ShopProcess } from './shop-process.ts';

/** A device of its own, called `device`, with the main page open. */
export async function openDevice(page: Page, shop: ShopProcess, device: string, username = 'demo'): Promise<void> {
  await signIn(page, shop, username, device, device);
  await page.goto(`${shop.url}/app`);
}

export async function askForTill(page: Page): Promise<void> {
  await page.getByRole('button', { name: '收银', exact: true }).first().click();
  await expect(page.getByRole('heading', { name: '收银员登录' })).toBeVisible();
}

export async function chooseCashier(page: Page, name: string): Promise<void> {
  await page.locator('.cashier-picker-trigger').click();
  await page.locator('.cashier-choice', { hasText: name }).click();
}

/** The cashiers 1 to 4 of the demonstration have its password. */
export async function enterTill(page: Page, cashier: string, secret = password): Promise<void> {
  await askForTill(page);
  await chooseCashier(page, cashier);
  await page.getByRole('dialog', { name: '收银员登录' }).getByLabel('密码', { exact: true }).fill(secret);
  await page.keyboard.press('Enter');
  // Waiting for the checkout dialog means that a caller can sell as soon as this returns.
  await expect(page.locator('#outageCheckoutDialog')).toBeVisible();
}
