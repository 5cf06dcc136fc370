import type { Page } from '@playwright/test';
import { pages } from '../server/pages';
import { signIn, test } from './shop';
import type { ShopProcess } from './shop-process';

/** Every journey fails when a page reports something that its protection kept from it. */
async function visitAll(page: Page, shop: ShopProcess): Promise<void> {
  const visit = async () => {
    for (const address of Object.keys(pages)) {
      // A window of its own: one that leads to the login by itself would stop the next page from opening.
      const visited = await page.context().newPage();
      await visited.goto(shop.url + address);
      // One that is just leaving for the login may close only with its browser.
      void visited.close().catch(() => {});
    }
  };
  await visit();
  await signIn(page, shop);
  await visit();
}

test('every page runs under its protection in a browser', ({ page, shop }) => visitAll(page, shop));
test('every page runs under its protection in the phone app', ({ page, phoneShop }) => visitAll(page, phoneShop));
test('every page runs under its protection in the desktop shell', ({ page, desktopShop }) =>
  visitAll(page, desktopShop));
