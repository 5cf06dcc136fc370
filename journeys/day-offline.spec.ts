/*
 * Sells without a network and checks that the receipts reach the shop afterwards and the drawer
 * adds up. The first test sells a long shift in the browser, with a service worker, and has one
 * receipt refused on the way. Closing the shift is tried offline, with the refused receipt open,
 * and once that is settled. The second test does a short version in the Windows host, without a
 * service worker.
 */
import type { Page } from '@playwright/test';
import { checkoutPaths } from '../contract/checkout';
import { enterTill } from './cashier-sign-in';
import { sellQuickly } from './quick-sales';
import { desktop, expect, openSignedIn, test } from './shop';
import { money, sales } from './till';

test.use({ viewport: desktop, serviceWorkers: 'allow' });

/** More than the till and the shop read of a shift in one piece. */
const prices = Array.from({ length: 210 }, (_, index) => 1001 + index);
/**
 * 210 amounts averaging 1105.5 make 232155 pesos.
 */
const total = prices.reduce((sum, pesos) => sum + pesos, 0);
/** The shop doesn't take it as it is. */
const refused = 1150;

/**
 * Each amount becomes a sale with a single item: 1000 and 2000 turn into [['1000'], ['2000']].
 */
const sell = (page: Page, amounts: readonly number[]): Promise<void> =>
  sellQuickly(
    page,
    amounts.map((pesos) => [String(pesos)]),
    '#openOutageManualItem',
  );

test('a whole day is sold without a network; all of it arrives in order, and the cash is counted only then', async ({
  page,
  context,
  ownShop,
}) => {
  test.slow();
  await openSignedIn(page, ownShop);
  // The worker has to be active before the network goes. The result is turned into true, as a
  // registration is no plain value to hand back from the page.
  await page.evaluate(() => navigator.serviceWorker.ready.then(() => true));
  await enterTill(page, '陈美玲');
  // The till needs its data, live or from a backup, before it is cut off.
  await expect(page.locator('#outageSettingsDataStatus:is(.live, .backup)')).toBeAttached();
  await context.setOffline(true);
  await sell(page, prices);

  const settings = page.getByRole('dialog', { name: '收银设置' });
  const message = settings.locator('#outageShiftMessage');
  const close = settings.getByRole('button', { name: '确认交班并记录差额' });
  const counted = settings.getByRole('textbox', { name: '交班实点现金' });
  await page.locator('#openOutageSettings').click();
  await settings.getByText('班次与交班').click();
  await expect(settings.locator('#outageShiftCashSales')).toHaveText(money(total));
  await close.click();
  await expect(page.getByText('没有网络，还不能交班').filter({ visible: true }).first()).toBeVisible();

  // A set keeps the order of first arrival and ignores a repeated upload, which the comparison
  // with prices relies on.
  const arrived = new Set<number>();
  // Set before the network returns, or the first receipts would slip by uncounted.
  await page.route(`**${checkoutPaths.receipts}`, (route) => {
    const pesos = route.request().method() === 'POST' ? Number(route.request().postDataJSON().paid_amount) : 0;
    // Answered here without reaching the shop, and before the amount could count as arrived.
    if (pesos === refused) return route.fulfill({ status: 422, json: { detail: '金额对不上' } });
    if (pesos) arrived.add(pesos);
    return route.continue();
  });
  await context.setOffline(false);
  // One after another: on a slow line that takes minutes, but never long until the next.
  while (arrived.size < prices.length - 1) {
    // Each round has a waiting time of its own, so a stall fails the test but a long queue
    // doesn't.
    const before = arrived.size;
    await expect.poll(() => arrived.size).toBeGreaterThan(before);
  }
  expect([...arrived]).toEqual(prices.filter((pesos) => pesos !== refused));
  await expect(page.locator('#openOutageSettings')).toHaveAttribute('data-unsettled', '1');

  // The expected cash includes the refused sale, since its money is in the drawer. The field shows
  // the amount without the currency sign.
  await expect(counted).toHaveValue(money(total).replace(/^\$\s/, ''));
  await close.click();
  const question = page.getByRole('dialog', { name: '还有单据没有上传' });
  await expect(question).toContainText('本班还有 1 笔单据');
  await question.getByRole('button', { name: '先不交班' }).click();
  // With the route gone, the retry below reaches the shop itself.
  await page.unroute(`**${checkoutPaths.receipts}`);
  await settings.locator('#outageReceiptList button', { hasText: '店里没有接受' }).click();
  await page.getByRole('button', { name: '重试入账' }).click();
  await page.getByRole('button', { name: '确认入账' }).click();
  await expect(page.locator('#openOutageSettings')).not.toHaveAttribute('data-unsettled');
  await close.click();
  await expect(message).toContainText('已交班，现金相符');
});

test.describe('in the apps, which check no password of their own', () => {
  test.use({ host: 'windows', serviceWorkers: 'block' });

  test('whoever is signed in goes on selling, and the drawer agrees afterwards', async ({ page, context, ownShop }) => {
    await openSignedIn(page, ownShop);
    await enterTill(page, '陈美玲');
    await expect(page.locator('#outageSettingsDataStatus:is(.live, .backup)')).toBeAttached();
    await context.setOffline(true);
    await sell(page, [1000, 2000, 3000]);
    await context.setOffline(false);
    // The latest sale comes first, and amounts are in cents: 3000 pesos are 300000.
    await expect
      .poll(async () => (await sales(page)).map((sale) => `${sale.total_cents} ${sale.posting_status}`))
      .toEqual(['300000 posted', '200000 posted', '100000 posted']);
    await page.locator('#openOutageSettings').click();
    const settings = page.getByRole('dialog', { name: '收银设置' });
    await settings.getByText('班次与交班').click();
    await expect(settings.getByRole('textbox', { name: '交班实点现金' })).toHaveValue('6.000,00');
  });
});
