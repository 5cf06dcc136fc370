/*
 * Deletes the shop's accounts while a device still holds work that has not been sent, and follows
 * that work into the shop after a new sign-in. At the till this is a sale made offline and an
 * order still unpaid; on the phone it is a changed price. Both parts use `loseAccounts`, which
 * leaves the rest of the shop's data in place.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { enterTill } from './cashier-sign-in';
import { editor, openProduct, orderFault, price, readProduct, showInquiry, someProducts } from './product-editor';
import { desktop, expect, password, phone, test } from './shop';
import type { ShopProcess } from './shop-process';
import { booked, due, money, openTill, pay, ringUp, sell } from './till';

test.use({ viewport: desktop, serviceWorkers: 'allow' });

/**
 * Fills in the login page that is already open; it does not go there itself, since being sent
 * there is part of what is tested.
 */
async function signIn(page: Page): Promise<void> {
  await page.locator('#username').fill('demo');
  await page.locator('#password').fill(password);
  await page.locator('#submitButton').click();
}

async function loseAccounts(shop: ShopProcess): Promise<void> {
  await shop.kill();
  // The database's side files go too, so that nothing of the old accounts is left beside a new
  // file. They may not exist, hence `force`.
  for (const suffix of ['', '-wal', '-shm']) rmSync(join(shop.dataDir, `accounts.db${suffix}`), { force: true });
  await shop.startAgain();
}

for (const host of [undefined, 'windows'] as const) {
  test.describe(host ? 'in the desktop shell' : 'in a browser', () => {
    test.use({ host });

    test('a till goes on with its shift, its order and what it had not sent, after the shop lost its accounts', async ({
      page,
      context,
      ownShop,
    }) => {
      await page.goto(`${ownShop.url}/login`);
      await signIn(page);
      await enterTill(page, '陈美玲');
      await sell(page, 1000);
      // The first sale must be booked before the line goes; the second is then the one that waits.
      await expect.poll(() => booked(page)).toEqual([1000]);
      await page.evaluate(() => navigator.serviceWorker.ready.then(() => true));
      await context.setOffline(true);
      await sell(page, 2000);
      // Left unpaid on purpose: it must still be due after the new sign-in.
      await ringUp(page, 4000);
      await loseAccounts(ownShop);

      await context.setOffline(false);
      await expect(page).toHaveURL(/\/login/);
      await signIn(page);
      await openTill(page);
      await expect(due(page)).toHaveText(money(4000));
      await pay(page);
      // Each amount once: neither lost nor sent twice.
      await expect.poll(() => booked(page)).toEqual([1000, 2000, 4000]);
    });
  });
}

test.describe('on the phone', () => {
  test.use({ host: 'android', viewport: phone, hasTouch: true });

  test('a price that had not left yet reaches the shop after it lost its accounts', async ({ page, ownShop }) => {
    await page.goto(`${ownShop.url}/login`);
    await signIn(page);
    await expect(page).toHaveURL(/\/app/);
    await showInquiry(page);
    const [product] = await someProducts(page, ownShop, 1);
    if (!product) throw new Error('The shop has no product.');
    // The save fails on its way, so the price has to wait on the phone.
    await orderFault(page, ownShop, { path: `${product.barcode}/editor-save$`, kind: 'abort' });
    await openProduct(page, product);
    await price(page).fill('65430');
    await page.getByRole('button', { name: '不打印并保存' }).tap();
    await expect(editor(page)).toBeHidden();
    // One change is waiting; only now may the accounts go.
    await expect(page.getByRole('button', { name: /1 件/ })).toBeVisible();

    await loseAccounts(ownShop);
    await expect(page).toHaveURL(/\/login/);
    await signIn(page);
    await expect(page).toHaveURL(/\/app/);
    // Polled, because the price is sent some time after the sign-in.
    await expect.poll(async () => (await readProduct(page, ownShop, product.barcode)).retail_price).toBe(65430);
  });
});
