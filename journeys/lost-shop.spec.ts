/*
 * Empties the shop's database under a running till, restores a backup from a second page, and
 * expects the shop to have the sales from before, during and after the loss. The till's page stays
 * open throughout, while the owner's page does the backup and the restoring.
 */
import { readdirSync, truncateSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { type DatabaseAccessData, databasePaths } from '../contract/database';
import { enterTill } from './cashier-sign-in';
import { desktop, expect, openSignedIn, test } from './shop';
import { proveWho, sales, sell } from './till';

test.use({ viewport: desktop });

/**
 * Gives back a poll that still needs its matcher. The sales are sorted as text, so the order of
 * booking does not count.
 */
const posted = (page: Page) =>
  expect.poll(async () => (await sales(page)).map((sale) => `${sale.total_cents} ${sale.posting_status}`).sort(), {
    timeout: 60_000,
  });

for (const host of [undefined, 'android'] as const) {
  test.describe(host ? 'on the phone' : 'in a browser', () => {
    test.use({ host });

    test('a till sells on while the shop’s database is lost, and the restored shop has all of its sales', async ({
      page,
      ownShop,
      browser,
    }) => {
      await openSignedIn(page, ownShop);
      const access: DatabaseAccessData = await (await page.request.get(ownShop.url + databasePaths.access)).json();
      // The same shop under its address in the local network, for the owner's page.
      const computer = { ...ownShop, url: access.resources[0]?.lan_url ?? '' };
      const owner = await browser.newPage({ viewport: desktop });
      await openSignedIn(owner, computer, '/database-setup?choice=backup');
      await owner.getByRole('button', { name: '立即备份' }).click();
      // The backup is finished before the first sale, so it can not hold that sale.
      await expect(owner.getByText(/^上次备份：/)).toBeVisible();
      await enterTill(page, '陈美玲');
      await sell(page, 1000);
      await posted(page).toEqual(['100000 posted']);

      await ownShop.kill();
      const stores = join(ownShop.dataDir, 'stores');
      const [served = ''] = readdirSync(stores).filter((name) => /^yongxing.*\.db$/.test(name));
      // The file stays, with nothing in it. It may only be cut while the shop is stopped.
      truncateSync(join(stores, served), 0);
      await ownShop.startAgain();
      // Sold between the loss and the restoring.
      await sell(page, 2000);

      await owner.goto(`${computer.url}/database-setup`);
      await owner.getByRole('button', { name: '查看并恢复备份' }).click();
      await owner.getByRole('button', { name: '恢复', exact: true }).click();
      await expect(owner.getByRole('alert')).toContainText('已恢复到');
      // Nobody knows the shift of that sale any more.
      const signIn = page.getByRole('dialog', { name: '收银员登录' });
      await expect(signIn).toBeVisible({ timeout: 60_000 });
      await proveWho(page);
      await expect(signIn).toBeHidden();
      await sell(page, 4000);
      // 1000, 2000 and 4000 pesos in cents, each booked once.
      await posted(page).toEqual(['100000 posted', '200000 posted', '400000 posted']);
      await owner.close();
    });
  });
}
