/*
 * Runs the same three visits on five screens: three browser sizes, the phone app and the desktop
 * shell. A table pairs each user with the check that has to hold for them, and meetEverybody walks
 * that table in a single page: sign in, open the price search, run the check, sign out. Because
 * the page is shared, a visit that leaves a session or stored data behind would spoil the next
 * one.
 */
import type { Page } from '@playwright/test';
import { followToCode } from './authorising';
import { desktop, expect, openSignedIn, phone, test } from './shop';
import type { ShopProcess } from './shop-process';

/** Everybody who opens the inquiry and scans a product sees its price, or hears why not and where to go on. */

const barcode = '7793018058141';
const half = { width: 683, height: 768 };

/**
 * Enters the code as a scanner does, ending with Enter. Playwright refuses to act when a locator
 * matches several elements, so the filter keeps just the search box on show.
 */
async function scan(page: Page): Promise<void> {
  const box = page.getByRole('combobox', { name: '查询商品' }).filter({ visible: true });
  await box.fill(barcode);
  await box.press('Enter');
}

/**
 * Checkboxes that belong to changing prices. toBeHidden also passes when an element doesn't exist,
 * so the checks hold whether the page hides them or leaves them out.
 */
const toChange = ['定位售价', '批量改价'];

async function readsThePrice(page: Page): Promise<void> {
  await scan(page);
  const product = page.locator('#posProductEditor');
  await expect(product.locator('.pos-read-price')).toBeVisible();
  // Scanners like to press it twice.
  await page.keyboard.press('Enter');
  // Read after the second Enter, so a repeated scan that closed the panel or emptied the price
  // would fail here. "$ 1.250" fits the pattern; a bare "$" doesn't.
  await expect(product.locator('.pos-read-price')).toHaveText(/^\$\s*[\d.]+$/);
  await expect(product).toContainText('只能查看');
  await expect(product.getByRole('textbox')).toHaveCount(0);
  await expect(product.getByRole('button', { name: /保存/ })).toHaveCount(0);
  await product.getByRole('button', { name: '关闭' }).last().click();
  await expect(product).toBeHidden();
  for (const name of toChange) await expect(page.getByRole('checkbox', { name })).toBeHidden();
}

async function changesThePrice(page: Page): Promise<void> {
  await scan(page);
  const product = page.locator('#posProductEditor');
  await expect(product.locator('[name="retail_price"]')).toBeEditable();
  await expect(product.getByRole('button', { name: /^保存/ }).first()).toBeEnabled();
}

async function isLedToADatabase(page: Page): Promise<void> {
  for (const name of toChange) await expect(page.getByRole('checkbox', { name })).toBeHidden();
  await page.getByRole('button', { name: '建立或连接商品数据库' }).filter({ visible: true }).click();
  await followToCode(page);
}

/**
 * A row added here is run on all five screens, and its first entry names the step in the report.
 */
const people: [who: string, user: string, finds: (page: Page) => Promise<void>][] = [
  ['the owner', 'demo', changesThePrice],
  ['an employee who may only look', 'CARLOS', readsThePrice],
  ['an owner without a database', 'NUEVA', isLedToADatabase],
];

async function meetEverybody(page: Page, shop: ShopProcess): Promise<void> {
  for (const [who, user, finds] of people) {
    await test.step(who, async () => {
      await openSignedIn(page, shop, '/app', user);
      await page.locator('[data-tab="priceSearch"]').click();
      await finds(page);
      // Storage belongs to the shop's origin, so it has to be emptied while the page is still
      // there; about:blank can't reach it.
      await page.evaluate(() => localStorage.clear());
      // An open page that finds itself signed out would lead to the login, whatever is opened next.
      await page.goto('about:blank');
      await page.context().clearCookies();
    });
  }
}

// The keys of this object become part of the test titles, which have to differ within a file.
for (const [screen, viewport] of Object.entries({ desktop, half, phone })) {
  test(`in a browser of ${screen} size everybody gets on`, async ({ page, shop }) => {
    await page.setViewportSize(viewport);
    await meetEverybody(page, shop);
  });
}

test('in the phone app everybody gets on', async ({ page, phoneShop }) => {
  await page.setViewportSize(phone);
  await meetEverybody(page, phoneShop);
});

test('in the desktop shell everybody gets on', async ({ page, desktopShop }) => {
  await page.setViewportSize(half);
  await meetEverybody(page, desktopShop);
});
