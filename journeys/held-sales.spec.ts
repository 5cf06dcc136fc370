/*
 * Checks what people are told about sales that a device still holds and the shop hasn't booked
 * under their account. In the first test the shop's data is put back to a copy older than the
 * sales; in the second a clerk sells offline after the owner has changed her role. Both read the
 * notice with its count and sum, let the right person sign in, and wait until the sales are
 * booked.
 */
import { cardOf, enterCode, makeCode, wire } from './authorising';
import { askForTill, enterTill, openDevice } from './cashier-sign-in';
import { copyData } from './last-nights-copy';
import { desktop, expect, openSignedIn, test } from './shop';
import { booked, openTill, proveWho, sales, sell, till } from './till';

test.use({ viewport: desktop });

test.describe('on the phone', () => {
  test.use({ host: 'android' });

  test('what another account has sold since last night’s copy is told until he signs in at this till', async ({
    page,
    ownShop,
  }) => {
    await openSignedIn(page, ownShop);
    // The copy is taken before anything is sold, so putting it back removes both sales from the
    // shop while the phone still knows them.
    const putBack = await copyData(ownShop);
    await page.reload();
    await enterTill(page, '陈美玲');
    for (const pesos of [1000, 2000]) await sell(page, pesos);
    // Both sales must have reached the shop first, or they would merely be waiting to be sent.
    await expect.poll(async () => (await sales(page)).map((sale) => sale.posting_status)).toEqual(['posted', 'posted']);

    await putBack();
    await openSignedIn(page, ownShop, '/app', 'LINMEI');
    await askForTill(page);
    // Two sales, 1000 and 2000, make the 3.000,00. `\s` also matches a no-break space after the
    // currency sign.
    const text = /陈永兴 2 笔，共 \$\s3\.000,00，请陈永兴在这里登录一次。/;
    await expect(page.getByRole('dialog', { name: '收银员登录' }).getByText(text)).toBeVisible();
    await proveWho(page);
    await expect(till(page).getByText(text)).toBeVisible();

    await openSignedIn(page, ownShop);
    await expect.poll(() => booked(page)).toEqual([1000, 2000]);
  });
});

test('a clerk who sold on without a network after her right was taken back reads what to do, and so does the owner', async ({
  page,
  browser,
  ownShop,
}) => {
  await openSignedIn(page, ownShop);
  const code = await makeCode(page, 'NUEVA', '店员 · 可以收银');
  // A context of its own gives the clerk separate storage and a separate network switch, so she
  // can go offline while the owner stays connected.
  const context = await browser.newContext({ viewport: desktop, serviceWorkers: 'allow' });
  const clerk = await context.newPage();
  await openDevice(clerk, ownShop, 'Caja 2', 'NUEVA');
  // The reload without a network further down needs the service worker, so it has to be ready
  // before the line is cut.
  await clerk.evaluate(() => navigator.serviceWorker.ready.then(() => true));
  await enterCode(clerk, code);
  await expect(wire(clerk)).toContainText('已连接');
  await openTill(clerk);
  // Cut before the owner changes the role, so the sale of 1500 is made on a till that hasn't heard
  // of it.
  await context.setOffline(true);

  const card = cardOf(page, '周晓岚');
  await page.locator('#storeStaffAccessCard > summary').click();
  await card.locator('summary').click();
  await card.getByLabel('在本店的身份').selectOption('外部账号');
  await card.getByRole('button', { name: '保存权限' }).click();
  await expect(card).toContainText('外部账号');
  await sell(clerk, 1500);

  await context.setOffline(false);
  const text = /周晓岚 1 笔，共 \$\s1\.500,00，请把单据交给店主核对。/;
  const note = clerk.locator('#main').getByText(text);
  await expect(note).toBeVisible();
  // Offline again, the reloaded page can't ask the shop, so the notice must come from what the
  // device kept.
  await context.setOffline(true);
  await clerk.reload();
  await expect(note).toBeVisible();

  await context.setOffline(false);
  await openDevice(clerk, ownShop, 'Caja 2');
  await askForTill(clerk);
  const atTill = clerk.getByRole('dialog', { name: '收银员登录' });
  await expect(atTill.getByText(text)).toBeVisible();

  await card.locator('summary').click();
  await card.getByLabel('在本店的身份').selectOption('店员 · 可以收银');
  await card.getByRole('button', { name: '保存权限' }).click();
  // With the right given back, the same sale asks for her sign-in and no longer for the owner.
  await expect(atTill.getByText(/周晓岚 1 笔，共 \$\s1\.500,00，请周晓岚在这里登录一次。/)).toBeVisible();
  await openDevice(clerk, ownShop, 'Caja 2', 'NUEVA');
  await expect.poll(() => booked(page)).toEqual([1500]);
  await context.close();
});
