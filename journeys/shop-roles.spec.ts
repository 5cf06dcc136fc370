/*
 * Plays the same journey for two ways of ending a clerk's access: the owner changes her role, or
 * deletes her device. The owner works in the test's own page and the clerk in a second browser
 * context, so their sign-ins stay apart and meet at the server alone. One sale gets booked, a
 * second is held back on the till and a third order is still open when `takeBack` runs. The till
 * must then close, and the sale held back must still reach the books once the line has returned.
 */
import type { Page } from '@playwright/test';
import { cardOf, confirm, enterCode, makeCode, toast, wire } from './authorising';
import { openDevice } from './cashier-sign-in';
import { desktop, expect, openSignedIn, test } from './shop';
import { booked, lines, openTill, plainProducts, scan, till } from './till';

test.use({ viewport: desktop });

const endings: [string, (owner: Page) => Promise<void>][] = [
  [
    'her role',
    async (owner) => {
      const card = cardOf(owner, '周晓岚');
      await card.locator('summary').click();
      await card.getByLabel('在本店的身份').selectOption('外部账号');
      await card.getByRole('button', { name: '保存权限' }).click();
    },
  ],
  [
    'her device',
    async (owner) => {
      const card = cardOf(owner, '周晓岚');
      await card.locator('summary').click();
      await card.getByRole('button', { name: '删除此设备' }).click();
      await confirm(owner, '确认删除');
    },
  ],
];
for (const [what, takeBack] of endings) {
  test(`who works in the shop sells on her own sign-in, until the owner takes back ${what}`, async ({
    page,
    browser,
    ownShop,
  }) => {
    await openSignedIn(page, ownShop);
    const [first, second] = await plainProducts(page, ownShop, 2);
    if (!first || !second) throw new Error('The shop is empty.');
    const code = await makeCode(page, 'NUEVA', '店员 · 可以收银');
    // Requests that a service worker handles would pass by `clerk.route`, so workers are blocked
    // here. The fixtures know nothing of this context: the test closes it itself.
    const clerk = await (await browser.newContext({ viewport: desktop, serviceWorkers: 'block' })).newPage();
    await openDevice(clerk, ownShop, 'Caja 2', 'NUEVA');
    await enterCode(clerk, code);
    await expect(wire(clerk)).toContainText('已连接');
    await openTill(clerk);

    // Comes back once the order is empty again, so the next call starts from nothing; a line left
    // over would fail the count of one.
    const sell = async (barcode: string): Promise<void> => {
      await scan(clerk, barcode);
      await expect(lines(clerk)).toHaveCount(1);
      await clerk.keyboard.press('F2');
      await expect(clerk.getByRole('dialog', { name: '确认结账' })).toBeVisible();
      await clerk.keyboard.press('Enter');
      await expect(lines(clerk)).toHaveCount(0);
    };
    await sell(first.barcode);
    await expect.poll(() => booked(page)).toEqual([first.retail_price]);

    // The next sale doesn't leave the till, and a third customer's order is open when the owner decides.
    await clerk.route('**/api/outage-checkout/receipts', (route) => route.abort());
    await sell(second.barcode);
    await scan(clerk, first.barcode);
    await expect(lines(clerk)).toHaveCount(1);

    await page.locator('#storeStaffAccessCard > summary').click();
    await takeBack(page);
    await expect(till(clerk)).toBeHidden();
    await expect(toast(clerk)).toContainText(/收回|撤销|取消/);

    await clerk.unroute('**/api/outage-checkout/receipts');
    await clerk.reload();
    await expect(async () => {
      // The more often it was sent in vain, the longer it waits, unless the line is known to be back.
      await clerk.evaluate(() => window.dispatchEvent(new Event('online')));
      // The whole list is compared, so a sale that is lost, booked twice or added from the open
      // order fails.
      expect(await booked(page)).toEqual([first.retail_price, second.retail_price]);
    }).toPass();
    await clerk.context().close();
  });
}
