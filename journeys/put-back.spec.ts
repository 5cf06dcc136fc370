/*
 * Takes sales at a till, puts an earlier copy of the shop's data back, and checks that the till
 * delivers again what the shop no longer has. The next sale brings up the cashier's sign-in, and
 * after that all three sales must be posted.
 */
import { enterTill } from './cashier-sign-in';
import { copyData } from './last-nights-copy';
import { desktop, expect, openSignedIn, test } from './shop';
import { money, proveWho, sales, sell } from './till';

test.use({ viewport: desktop });

for (const host of [undefined, 'android'] as const) {
  test.describe(host ? 'on the phone' : 'in a browser', () => {
    test.use({ host });

    test('a till gives back what the shop has lost with an old copy, and its cashier signs in anew', async ({
      page,
      ownShop,
    }) => {
      await openSignedIn(page, ownShop);
      // The copy is made before the cashier enters and before the two sales, so putting it back
      // takes both sales from the shop.
      const putBack = await copyData(ownShop);
      await page.reload();
      await enterTill(page, '陈美玲');
      for (const pesos of [1000, 2000]) await sell(page, pesos);
      // Both must have reached the shop first. Otherwise they would merely be late, not lost and
      // given back.
      await expect
        .poll(async () => (await sales(page)).map((sale) => sale.posting_status))
        .toEqual(['posted', 'posted']);

      await putBack();
      await sell(page, 4000);
      const signIn = page.getByRole('dialog', { name: '收银员登录' });
      await expect(signIn).toBeVisible({ timeout: 60_000 });
      await proveWho(page);
      await expect(signIn).toBeHidden();
      // Sorting makes the order of arrival irrelevant. Totals are in cents: 1000 pesos read as
      // 100000.
      await expect
        .poll(async () => (await sales(page)).map((sale) => `${sale.total_cents} ${sale.posting_status}`).sort(), {
          timeout: 60_000,
        })
        .toEqual(['100000 posted', '200000 posted', '400000 posted']);
      await page.locator('#openOutageSettings').click();
      await page.getByText('班次与交班', { exact: true }).click();
      // 1000 + 2000 + 4000: a sale delivered twice would raise the sum.
      await expect(page.locator('#outageShiftCashSales')).toHaveText(money(7000));
    });
  });
}
