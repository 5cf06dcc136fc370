/*
 * Follows one till through a normal shift, a reload without a network and a power cut. A first
 * cashier sells online and hands over; a second signs in offline and makes three sales before the
 * page is closed. A new page, online again, must post those sales in the order in which they were
 * made, and only then is the drawer counted. Both pages belong to one browser context, since what
 * the first page stored there has to outlive it.
 */
import type { Locator, Page } from '@playwright/test';
import { checkoutPaths } from '../contract/checkout';
import { askForTill, chooseCashier, enterTill } from './cashier-sign-in';
import { desktop, expect, openSignedIn, password, test } from './shop';
import { sales, sell, till } from './till';

// Without a network the reload below can only be answered by the service worker, so workers must
// be allowed here.
test.use({ viewport: desktop, serviceWorkers: 'allow' });

/** What the till proposes to have counted is what should be in the drawer. */
async function closeShift(page: Page): Promise<Locator> {
  await page.locator('#openOutageSettings').click();
  const settings = page.getByRole('dialog', { name: '收银设置' });
  await settings.getByText('班次与交班').click();
  await settings.getByRole('button', { name: '确认交班并记录差额' }).click();
  return settings.locator('#outageShiftMessage');
}

test('the shop opens without a network, and what was sold until noon arrives behind its shift', async ({
  page,
  context,
  ownShop,
}) => {
  await openSignedIn(page, ownShop);
  // The worker has to be active before the network goes. The registration itself can't be handed
  // out of the page, hence the plain true.
  await page.evaluate(() => navigator.serviceWorker.ready.then(() => true));
  await enterTill(page, '陈美玲');
  await sell(page, 400);
  await expect.poll(() => sales(page)).toMatchObject([{ posting_status: 'posted' }]);
  await expect(await closeShift(page)).toContainText('已交班，现金相符');
  // The till hears that anybody may open it tomorrow.
  const present = () => {
    const scope = window.currentScopedIdentity?.();
    return scope && window.VarnoCashierOffline?.current(scope);
  };
  // While one of the two window functions is missing, present gives undefined, which toBeNull
  // refuses, so a script that hasn't loaded yet doesn't pass for an answer.
  await expect.poll(() => page.evaluate(present)).toBeNull();

  await context.setOffline(true);
  await page.reload();
  await askForTill(page);
  await chooseCashier(page, '林志强');
  const signIn = page.getByRole('dialog', { name: '收银员登录' });
  await expect(signIn.getByRole('button', { name: /^验证并/ })).toBeEnabled();
  // The wrong password comes first: the refusal has to work offline too, and must leave the dialog
  // ready for the right one.
  for (const secret of ['not-this-one', password]) {
    await signIn.getByLabel('密码', { exact: true }).fill(secret);
    await signIn.getByLabel('密码', { exact: true }).press('Enter');
    if (secret !== password) await expect(signIn).toContainText('密码不正确');
  }
  await expect(till(page)).toBeVisible();
  const prices = [1000, 2000, 3000];
  for (const pesos of prices) await sell(page, pesos);

  const sent: string[] = [];
  // The listener sits on the context, not on the page, because the page that made the sales is
  // closed and its successor sends them.
  context.on('response', (reply) => {
    const { pathname } = new URL(reply.url());
    const isNews = [checkoutPaths.offlineEntry, checkoutPaths.receipts].some((path) => path === pathname);
    if (isNews && reply.request().method() === 'POST' && reply.ok()) sent.push(reply.request().postData() ?? '');
  });
  // The power goes, too. When all is back nobody has signed in yet, and the owner may count that drawer first.
  await page.close();
  await context.setOffline(false);
  const afterwards = await context.newPage();
  await afterwards.goto(`${ownShop.url}/app`);
  // The list has the newest sale first, so 1000, 2000 and 3000 pesos must read 300000, 200000 and
  // 100000 cents, each of them posted.
  await expect
    .poll(
      async () =>
        (await sales(afterwards)).map(({ total_cents, posting_status }) => `${total_cents} ${posting_status}`),
      { timeout: 60_000 },
    )
    .toEqual(prices.map((pesos) => `${pesos * 100} posted`).reverse());
  // The shop has them a moment before the page has its answer.
  await expect
    .poll(() => sent.slice(-3).map((sale) => JSON.parse(sale).paid_amount))
    .toEqual(['1000.00', '2000.00', '3000.00']);
  expect(sent[0]).toContain('client_proof');
  await askForTill(afterwards);
  await afterwards.locator('#cashierEntryPassword').fill(password);
  await afterwards.getByRole('button', { name: '验证并继续本班' }).click();
  await expect(await closeShift(afterwards)).toContainText('已交班，现金相符');
});
