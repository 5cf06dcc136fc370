/*
 * Takes a till online until it can do without a network, opens it without one, and then tries what
 * a bad line or a lost right does to its sales. The first test compares what was paid with what
 * the shop booked. The second changes who may sell while the till is cut off, and counts the sales
 * that it keeps.
 */
import type { Browser, Page } from '@playwright/test';
import { csrfCookie, headers } from '../contract/core';
import { type DatabaseAccessData, databasePaths } from '../contract/database';
import { enterTill } from './cashier-sign-in';
import { seedOfRun } from './faults';
import { keptSales } from './faults-inside-till';
import { hearOfIt, openWithoutLine, seller, sellOnBadLine, tryToPay } from './faults-line';
import { desktop, expect, openSignedIn, signIn, test } from './shop';
import type { ShopProcess } from './shop-process';
import { ringUp, sales, sell } from './till';

// With service workers blocked, the wait for `serviceWorker.ready` below would never end.
test.use({ viewport: desktop, serviceWorkers: 'allow' });

/** `LINE_BREAKS=100` takes some minutes. */
const breaks = Number(process.env.LINE_BREAKS) || 8;

/**
 * Everything here needs the line, so it has to be finished before `openWithoutLine`.
 */
async function openYesterday(page: Page, shop: ShopProcess, user?: string): Promise<void> {
  await openSignedIn(page, shop, '/app', user);
  await page.evaluate(() => navigator.serviceWorker.ready.then(() => true));
  await enterTill(page, '陈美玲');
  await expect(page.locator('#outageSettingsDataStatus:is(.live, .backup)')).toBeAttached();
}

test('a till that was opened without a network sells on, whenever the line comes back for a moment', async ({
  page,
  context,
  ownShop,
}) => {
  // Five minutes, and ten seconds for each break: 380 seconds with the usual 8.
  test.setTimeout(300_000 + breaks * 10_000);
  await openYesterday(page, ownShop);
  await openWithoutLine(page);
  const paid = await sellOnBadLine(page, seedOfRun(), breaks);
  await context.setOffline(false);
  // Both sides are sorted, so the order of booking does not matter, but a missing or doubled sale
  // does: 1000 pesos paid must appear once, as `100000 posted`.
  await expect
    .poll(async () => (await sales(page)).map((sale) => `${sale.total_cents} ${sale.posting_status}`).sort())
    .toEqual(paid.map((pesos) => `${pesos * 100} posted`).sort());
});

/** As the owner would on his own device. */
async function withdrawRights(browser: Browser, shop: ShopProcess, username: string): Promise<void> {
  // A context of its own keeps the owner's cookies apart from those of the till.
  const owner = await browser.newContext();
  const page = await owner.newPage();
  await signIn(page, shop, 'demo', 'Oficina', 'office');
  const { grants }: DatabaseAccessData = await (await page.request.get(shop.url + databasePaths.access)).json();
  const grant = grants.find((one) => one.username === username);
  const csrf = (await owner.cookies()).find(({ name }) => name === csrfCookie)?.value ?? '';
  const reply = await page.request.delete(`${shop.url}${databasePaths.grants}/${grant?.id}`, {
    headers: { [headers.csrf]: decodeURIComponent(csrf) },
  });
  expect(reply.ok(), await reply.text()).toBe(true);
  await owner.close();
}

for (const [event, happens] of [
  ['the owner has withdrawn the right to it', (_, browser, shop) => withdrawRights(browser, shop, 'LINMEI')],
  ['somebody else has signed in on the device', (page, _, shop) => signIn(page, shop, 'HONGYUN')],
] satisfies [string, (page: Page, browser: Browser, shop: ShopProcess) => Promise<void>][]) {
  test(`nothing is sold at a till any more once ${event}`, async ({ page, browser, ownShop }) => {
    await openYesterday(page, ownShop, 'LINMEI');
    await openWithoutLine(page);
    await sell(page, 1000);
    // Rung up but not paid: the attempts below need an open order.
    await ringUp(page, 2000);
    // Read before the change, as somebody else may be signed in afterwards.
    const former = await seller(page);
    await happens(page, browser, ownShop);
    await hearOfIt(page, former);
    for (let look = 0; look < 3; look += 1) {
      await tryToPay(page);
      // The one kept sale is that of 1000; the 2000 must not join it, however often payment is
      // tried.
      expect(await keptSales(page)).toHaveLength(1);
      await hearOfIt(page, former);
    }
  });
}
