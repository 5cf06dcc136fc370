/*
 * Checks what the team pages show when the shop can't be reached. The first test has the host
 * report its computer as absent, reads staff and cashiers from the backup without being able to
 * change them, then reconnects and can edit again. The second cuts the browser's whole connection,
 * so the page itself must come from a cache too. Both fill the copies first and lose the shop
 * afterwards.
 */
import { expectCopy } from './phone-copy';
import { expect, openSignedIn, phone, test } from './shop';

test.use({ host: 'android', viewport: phone });

test('without the shop’s computer the owner reads who works there and at the tills', async ({ page, ownShop }) => {
  // Sets the host's three reports together, so the computer is wholly there or wholly gone. The
  // page's own line stays up, which is why a plain reload still works in this test.
  const turnComputer = async (isOn: boolean): Promise<void> => {
    const data = { lan: isOn ? 'ready' : 'absent', online: isOn, database: isOn };
    expect((await page.request.post(`${ownShop.url}/__test/host`, { data })).ok()).toBe(true);
  };
  const cashiers = page.locator('#cashierList li.card');
  const note = page.locator('#cashierCopyNote');
  await openSignedIn(page, ownShop);
  await page.getByRole('button', { name: '设置', exact: true }).click();
  await page.getByRole('button', { name: '数据库', exact: true }).click();
  await page.getByRole('button', { name: '立即备份' }).click();
  await expectCopy(page);
  // Before the summaries are cached the expression gives undefined, which `expect.anything()`
  // doesn't match, so the poll goes on until there is something to read back.
  await expect
    .poll(() => page.evaluate(() => window.VarnoTeamBackup?.cached('summaries')?.items), { timeout: 60_000 })
    .toMatchObject(expect.anything());

  await turnComputer(false);
  await page.reload();
  await page.getByRole('button', { name: '使用备份' }).click();
  await page.locator('[data-tab="team"]').click();
  await expect(page.locator('#storeStaffList')).toContainText('陈小军');
  await page.getByRole('button', { name: '收银员', exact: true }).click();
  await expect(note).toHaveText(/^连不上门店。这是 \d+月\d+日 \d\d:\d\d 的备份，只能查看。$/);
  await expect(cashiers.first()).toContainText(/陈美玲.*（备份）/s);
  // No buttons at all on the cards: a copy can be read but not edited.
  await expect(cashiers.getByRole('button')).toHaveCount(0);
  await page.getByRole('heading', { name: '付款方式' }).click();
  await expect(page.locator('#paymentChoice input').first()).toBeDisabled();

  await turnComputer(true);
  // The page looks for the shop too: when it has found it first, the key is gone.
  await page.locator('#reconnectCashiers').evaluate((key: HTMLElement) => key.hidden || key.click());
  await expect(cashiers.first().getByRole('button', { name: '修改 陈美玲' })).toBeVisible();
  await expect(page.locator('#paymentChoice input').first()).toBeEnabled();
});

test.describe('with the whole line dead', () => {
  // Without a service worker the reload below, made offline, would have no page to show.
  test.use({ serviceWorkers: 'allow' });

  test('a manager who goes straight to the team finds the people whom she saw last', async ({ page, ownShop }) => {
    await openSignedIn(page, ownShop, '/app', 'LINMEI');
    // The empty `then` drops the registration, which can't be handed back from the page as a plain
    // value.
    await page.evaluate(() => navigator.serviceWorker.ready.then(() => {}));
    const team = page.locator('[data-tab="team"]');
    const people = page.locator('#storeStaffList');
    await team.click();
    await expect(people).toContainText('陈小军');
    // Her right to read the copy is being verified meanwhile.
    await expect.poll(() => page.evaluate(() => Boolean(window.lumatraOfflineAuthorizationLease))).toBe(true);
    await expect
      .poll(() => page.evaluate(() => window.VarnoTeamBackup?.cached('people')?.items.length))
      .toBeGreaterThan(0);
    // The stand-in for the phone's app comes with the page; a phone has its app without a line.
    await expect.poll(() => page.evaluate(async () => Boolean(await caches.match('/app')))).toBe(true);

    await page.context().setOffline(true);
    await page.reload();
    await team.click();
    await expect(people).toContainText('本机备份');
    await expect(people).toContainText('陈小军');
  });
});
