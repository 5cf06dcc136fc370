import { rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { enterTill } from './cashier-sign-in';
import { desktop, expect, password, test } from './shop';
import { booked, due, money, openTill, pay, ringUp, sell } from './till';

test.use({ viewport: desktop, serviceWorkers: 'allow' });

async function signIn(page: Page): Promise<void> {
  await page.locator('#username').fill('demo');
  await page.locator('#password').fill(password);
  await page.locator('#submitButton').click();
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
      await expect.poll(() => booked(page)).toEqual([1000]);
      await page.evaluate(() => navigator.serviceWorker.ready.then(() => true));
      await context.setOffline(true);
      await sell(page, 2000);
      await ringUp(page, 4000);
      await ownShop.kill();
      for (const suffix of ['', '-wal', '-shm']) rmSync(join(ownShop.dataDir, `accounts.db${suffix}`), { force: true });
      await ownShop.startAgain();

      await context.setOffline(false);
      await expect(page).toHaveURL(/\/login/);
      await signIn(page);
      await openTill(page);
      await expect(due(page)).toHaveText(money(4000));
      await pay(page);
      await expect.poll(() => booked(page)).toEqual([1000, 2000, 4000]);
    });
  });
}
