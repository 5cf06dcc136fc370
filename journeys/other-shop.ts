/*
 * Gives the demonstration's user a second shop to work in, and switches a page between the two.
 * `joinSecondShop` does its part by requests alone, `chooseShop` by the keys in the settings; the
 * first has to come before another shop can be chosen.
 */
import type { Page } from '@playwright/test';
import { type DatabaseAccessData, databasePaths } from '../contract/database';
import { demoResource } from '../server/demo';
import { Visitor } from '../server/shop-under-test';
import { expect } from './shop';
import { password, type ShopProcess } from './shop-process';

/** Its key in the list of shops. */
const ownKey = `[data-database-leave="${demoResource}"]`;

/** Its owner lets the demonstration's people work there too. */
export async function joinSecondShop({ url }: ShopProcess): Promise<void> {
  // Two visitors, as each needs a session of its own.
  const [owner, guest] = [new Visitor(url), new Visitor(url)];
  await owner.signIn('HONGYUN', 'owner', password);
  await guest.signIn('demo', 'journey-device', password);
  const { body } = await owner.get<DatabaseAccessData>(databasePaths.access);
  const rights = { lan_read: true, lan_write: true, remote_read: true, remote_write: true };
  // The code is made out for `demo` and lasts ten minutes; the guest claims it at once.
  const request = { expected_user_number: 'demo', expires_minutes: 10, ...rights };
  const path = `${databasePaths.pairingCodes}?resource_id=${body.resources[0]?.id}`;
  const { pairing_code } = (await owner.post(path, request)).body;
  expect((await guest.post(databasePaths.claimPairingCode, { pairing_code })).status).toBe(200);
}

/** In the settings, however long the line is down. */
export async function chooseShop(page: Page, which: 'own' | 'another', longestMs = 120_000): Promise<void> {
  // The other shop is whichever row does not carry the demonstration's key.
  const key = which === 'own' ? ownKey : `[data-database-leave]:not(${ownKey})`;
  const row = page.locator('.database-access-item', { has: page.locator(key) });
  const choose = row.getByRole('button', { name: '使用此数据库' });
  // On the phone the list is closed.
  const folded = page.locator('[aria-controls="databaseAccessBody"][aria-expanded="false"]');
  await page.locator('[data-tab="management"]').filter({ visible: true }).first().click();
  await page.getByRole('button', { name: '数据库', exact: true }).click();
  // Tried again as a whole until the row says that it is in use. Each step looks first whether it
  // is needed, and the short limits keep one stuck click from using up all the time.
  await expect(async () => {
    if (await folded.isVisible()) await folded.click({ timeout: 1000 });
    if (await choose.isVisible()) await choose.click({ timeout: 1000 });
    await expect(row).toContainText('当前使用', { timeout: 3000 });
  }).toPass({ timeout: longestMs });
}
