/*
 * Moves a shop to another computer by way of a backup file and checks that work done meanwhile on
 * other devices isn't lost. `copyToStick` saves the backup, and `moveToNewComputer` ends the old
 * shop, starts an empty one at the same address and has `bring` import the file. In each test the
 * backup is taken before the sales or the price change, so what is found afterwards must have come
 * from the till or the phone. The last test stays on one computer and swaps its database instead.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { enterTill } from './cashier-sign-in';
import { openProduct, orderFault, price, readProduct, showInquiry, someProduct } from './product-editor';
import { desktop, expect, openSetup, openSignedIn, password, phone, test } from './shop';
import { freePort, launchShop, type ShopProcess } from './shop-process';
import { booked, due, money, openTill, pay, ringUp, sell, till } from './till';

// The till has to go on without a network, which needs its service worker.
test.use({ viewport: desktop, serviceWorkers: 'allow' });

const press = (page: Page, name: string | RegExp): Promise<void> => page.getByRole('button', { name }).click();

/** From the set-up page of the shop's computer. */
async function copyToStick(setup: Page): Promise<string> {
  // A new folder for each copy, so that tests running side by side don't overwrite one another's
  // file.
  const stick = join(mkdtempSync(join(tmpdir(), 'stick-')), 'COPIA.VARNOBACKUP');
  await press(setup, '立即备份');
  await expect(setup.getByText(/^上次备份：/)).toBeVisible();
  // The wait begins together with the click; begun after it, it could miss the download.
  const [file] = await Promise.all([setup.waitForEvent('download'), press(setup, '下载备份文件')]);
  await file.saveAs(stick);
  return stick;
}

async function bring(setup: Page, stick: string): Promise<void> {
  await press(setup, /^U 盘导入/);
  await setup.getByLabel('选择 U 盘中的柏砚备份文件').setInputFiles(stick);
  await press(setup, '导入并进入柏砚');
}

/**
 * Importing a whole shop takes far longer than an ordinary step, hence the two minutes.
 */
const expectShop = (page: Page) => expect(page).toHaveURL(/\/app$/, { timeout: 120_000 });

async function signInAsOwner(page: Page): Promise<void> {
  await page.locator('#username').fill('demo');
  await page.locator('#password').fill(password);
  await page.locator('#submitButton').click();
}

/** It gets the old one's address; its owner makes his account there, and brings the stick. */
async function moveToNewComputer(
  { host, port, stop }: ShopProcess,
  env: Record<string, string>,
  setup: Page,
  stick: string,
): Promise<ShopProcess> {
  // Comes first: it frees the port for the new shop and removes the old data, leaving the stick as
  // their source.
  await stop();
  const dataDir = mkdtempSync(join(tmpdir(), 'new-computer-'));
  // A given folder isn't filled from the demo store, so this shop starts empty. `env` keeps the
  // same `HOST_PORT`, and `DEMO_SHOP` comes after it so that it wins.
  const shop = await launchShop({ host, port, dataDir, env: { ...env, DEMO_SHOP: '0' } });
  // The address is the same, so the browser would go on sending the old shop's cookies.
  await setup.context().clearCookies();
  await openSetup(setup, shop, 'demo');
  await bring(setup, stick);
  await expectShop(setup);
  return shop;
}

for (const host of [undefined, 'windows'] as const) {
  test(`a till ${host ? 'in the desktop shell' : 'in a browser'} goes on at the shop’s new computer, and sends what is missing there`, async ({
    page,
    context,
    browser,
  }) => {
    const env = { HOST_PORT: String(await freePort()) };
    let shop: ShopProcess = await launchShop({ host, env });
    // A context of its own keeps its sign-in apart from the till's, and leaves it online when the
    // till goes offline.
    const setup = await (await browser.newContext({ viewport: desktop })).newPage();
    try {
      await page.goto(`${shop.url}/login`);
      await signInAsOwner(page);
      await openSignedIn(setup, shop, '/database-setup?choice=backup');
      const stick = await copyToStick(setup);
      await enterTill(page, '陈美玲');
      await sell(page, 1000);
      await expect.poll(() => booked(page)).toEqual([1000]);
      // Without a ready service worker the page could not rely on it once the network is gone.
      await page.evaluate(() => navigator.serviceWorker.ready.then(() => true));
      await context.setOffline(true);
      await sell(page, 2000);
      // Rung up but not paid: the open sale of 4000 must still be due after the move.
      await ringUp(page, 4000);

      // Assigned to the same variable, so that `finally` stops the shop that is running by then.
      shop = await moveToNewComputer(shop, env, setup, stick);
      await context.setOffline(false);
      await expect(page).toHaveURL(/\/login/);
      await signInAsOwner(page);
      await openTill(page);
      await expect(due(page)).toHaveText(money(4000));
      await pay(page);
      // The sales may arrive in any order. `sort()` compares numbers as text, which is right for
      // amounts of equal length; 500 would come after 4000.
      await expect.poll(async () => (await booked(page)).sort(), { timeout: 60_000 }).toEqual([1000, 2000, 4000]);
    } finally {
      await shop.stop();
    }
  });
}

test('a price that a phone had saved without the shop’s old computer arrives at the new one', async ({ browser }) => {
  const env = { HOST_PORT: String(await freePort()), TEST_CONTROLS: '1' };
  let shop = await launchShop({ host: 'android', env });
  const page = await (await browser.newContext({ viewport: phone, hasTouch: true })).newPage();
  const setup = await (await browser.newContext({ viewport: desktop })).newPage();
  try {
    await openSignedIn(setup, shop, '/database-setup?choice=backup');
    const stick = await copyToStick(setup);
    await page.goto(`${shop.url}/login`);
    await signInAsOwner(page);
    await showInquiry(page);
    const product = await someProduct(page, shop);
    // The save for this product is made to fail, so the price stays on the phone.
    await orderFault(page, shop, { path: `${product.barcode}/editor-save$`, kind: 'abort' });
    await openProduct(page, product);
    await price(page).fill('65430');
    await page.getByRole('button', { name: '不打印并保存' }).tap();
    await expect(page.getByRole('button', { name: /1 件/ })).toBeVisible();

    shop = await moveToNewComputer(shop, env, setup, stick);
    // It may have looked before anybody had an account there.
    await page.goto(`${shop.url}/login`);
    await signInAsOwner(page);
    // Read through the set-up page, which is signed in at the new computer, and not from what the
    // phone shows.
    await expect
      .poll(async () => (await readProduct(setup, shop, product.barcode)).retail_price, { timeout: 60_000 })
      .toBe(65430);
  } finally {
    await shop.stop();
  }
});

test('a till whose shop has given way to a new one says so before it takes money, and goes on once it is back', async ({
  page,
  ownShop,
  browser,
}) => {
  await openSignedIn(page, ownShop);
  const setup = await (await browser.newContext({ viewport: desktop })).newPage();
  await openSignedIn(setup, ownShop, '/database-setup?choice=backup');
  const stick = await copyToStick(setup);
  await setup.goto(`${ownShop.url}/database-setup?choice=native`);
  await expect(setup.locator('#flow .present-shop')).toContainText('现在的收银机不能再用它收款');
  await enterTill(page, '陈美玲');
  await sell(page, 1000);
  // Left unpaid when the database changes; it is paid at the end without being rung up again.
  await ringUp(page, 2000);
  await press(setup, '新建柏砚商品数据库');
  await expectShop(setup);

  await expect(page.locator('#saveResultNoticeMessage')).toContainText('现在使用“陈永兴的商店”的商品数据库');
  await expect(till(page)).toBeHidden();

  await setup.goto(`${ownShop.url}/database-setup`);
  await bring(setup, stick);
  await expect(setup.getByText('这台电脑现在用的是“陈永兴的商店”')).toBeVisible({ timeout: 60_000 });
  await press(setup, '继续配置');
  await expectShop(setup);
  await openTill(page);
  await pay(page);
  // The 1000 was paid after the backup was made, so the till has to send it again.
  await expect.poll(async () => (await booked(page)).sort(), { timeout: 60_000 }).toEqual([1000, 2000]);
});
