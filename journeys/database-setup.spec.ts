/*
 * Brings computers from nothing to a working shop by the ways the set-up page offers: a new shop,
 * a database shared with another program, a full copy, and a backup from a stick. The computer
 * fixture keeps one data directory and fixed ports, so that a test can kill the shop and start it
 * again where it stopped. The last test takes a shop that is already running, releases its account
 * and binds it again.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { csrfCookie, headers } from '../contract/core';
import { databasePaths } from '../contract/database';
import { test as base, desktop, expect, openNewestProduct, openSetup, openSignedIn, phone, signIn } from './shop';
import { freePort, launchShop, type ShopProcess } from './shop-process';
import { copyToStick } from './stick';

interface EmptyComputer {
  /**
   * restorePower puts a new process here, so read it from the computer again after a power cut.
   */
  shop: ShopProcess;
  /** Its own address, where its pages need no server. */
  ownUrl: string;
  /** The power goes, and comes back. */
  cutPower(): Promise<void>;
  restorePower(): Promise<void>;
}

/** A computer on which nothing has been set up. Its address stays the same when it is started again. */
const test = base.extend<{ computer: EmptyComputer }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the fixtures' names from this pattern
  computer: async ({}, use) => {
    // Both launches use this directory, so a restart finds what the set-up had written before the
    // cut.
    const dataDir = mkdtempSync(join(tmpdir(), 'empty-'));
    // Picked once, because ownUrl and each launch have to agree on it.
    const hostPort = String(await freePort());
    const env = { DEMO_SHOP: '0', TEST_CONTROLS: '1', HOST_PORT: hostPort };
    const computer: EmptyComputer = {
      shop: await launchShop({ dataDir, env }),
      ownUrl: `http://localhost:${hostPort}`,
      // Looks up the shop when called, so it ends the process that is current then.
      cutPower: () => computer.shop.kill(),
      restorePower: async () => {
        // The old port is passed on, so a page opened before the cut can still reach its server.
        computer.shop = await launchShop({ dataDir, env, port: computer.shop.port });
      },
    };
    await use(computer);
    // After a restart this stops the second process, as the first was killed.
    await computer.shop.stop();
  },
});

/** A whole shop is copied row by row; on a busy machine that takes its time. */
const expectShop = (page: Page) => expect(page).toHaveURL(/\/app$/, { timeout: 120_000 });

/**
 * A string matches any part of a button's name; the patterns with ^ pin the start of a name that
 * may go on.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).click();

test('an empty computer becomes a working shop, which leads on to its first product', async ({ page, computer }) => {
  await page.setViewportSize(desktop);
  await openSetup(page, computer.shop);
  await press(page, /^新开店/);
  await press(page, '新建柏砚商品数据库');
  await expectShop(page);
  await expect(page.locator('#overviewStoreName')).toContainText('ana', { timeout: 60_000 });
  await expect(page.locator('#overviewDatabaseState')).toHaveText('在线');

  await page.locator('[data-tab="priceSearch"]').click();
  await expect(page.locator('#marketSearchBody')).toContainText('新建第一件商品');
  // The filter leaves out hidden boxes of the same name, as fill accepts a single match only.
  await page.getByRole('combobox', { name: '查询商品' }).filter({ visible: true }).fill('7791234567898');
  await page.keyboard.press('Enter');
  await press(page, '新建商品');
  await expect(page.locator('#posEditorName')).toBeFocused();
});

test('the computer that shares its database with another program changes products', async ({ page, computer }) => {
  // A copy with another address is enough here, since this test never restarts the computer.
  const shop = { ...computer.shop, url: computer.ownUrl };
  await page.setViewportSize(desktop);
  await openSetup(page, shop);
  await press(page, /^同时使用两个软件/);
  await expectShop(page);
  await page.goto(`${shop.url}/?open=system`);
  await expect(page.locator('.database-access-item.is-current [data-connection-mode]')).toHaveText('本机收银数据库');

  await page.goto(`${shop.url}/?open=priceSearch`);
  await openNewestProduct(page, shop);
  await page.locator('#posProductEditForm [name="retail_price"]').fill('4320');
  await page.locator('#savePosProductDesktop').click();
  await expect(page.locator('#posProductEditor')).toBeHidden();
  // The list sets a point between thousands, so 4320 reads 4.320.
  await expect(page.locator('#marketSearchBody')).toContainText('4.320');
});

test('a set-up survives a broken line, a reload and a power cut', async ({ page, computer }) => {
  await page.setViewportSize(phone);
  await openSetup(page, computer.shop);
  const finish = { path: '/finish$', kind: 'status', status: 503 };
  // The fault has to be in place before the copy starts, so that its finishing request meets it.
  await page.request.post(`${computer.shop.url}/__test/faults`, { data: finish });
  await press(page, /^完全切换到柏砚/);
  await press(page, '复制到柏砚');
  await expect(page.getByRole('button', { name: '继续配置' })).toBeVisible();
  // A set-up that has begun can be continued, but the way back to the choice is shut.
  await expect(page.getByRole('button', { name: '← 返回选择' })).toBeDisabled();

  // The reload drops what the page held in memory, yet it has to come back to the same set-up.
  await page.reload();
  await expect(page.getByRole('heading', { name: '完全切换到柏砚' })).toBeVisible();
  await expect(page.getByRole('button', { name: '放弃此次配置' })).toBeVisible();

  await computer.cutPower();
  // The page is still loaded while its server is gone, so the press ends in an alert and the
  // button stays usable for the next try.
  await press(page, '继续配置');
  await expect(page.getByRole('alert')).toHaveText('正在连接柏砚，请稍后重试。');
  await computer.restorePower();
  await press(page, '继续配置');
  await expectShop(page);
  const access = await page.request.get(`${computer.shop.url}${databasePaths.access}`);
  // The list must hold exactly one entry: a second database left by an interrupted attempt would
  // fail here, and so would a copy with fewer than 600 products.
  expect((await access.json()).resources).toEqual([expect.objectContaining({ product_count: 600, is_owner: true })]);
});

test('a shop moves to another computer on a stick', async ({ page, computer }) => {
  await page.setViewportSize(desktop);
  let stick: string;
  const old = await launchShop({ env: { HOST_PORT: String(await freePort()) } });
  try {
    await openSignedIn(page, old, '/database-setup?choice=backup');
    stick = await copyToStick(page);
  } finally {
    // The old shop stops even if the copying fails, and before the new one is used.
    await old.stop();
  }

  // Cookies aren't kept apart by port, so those of the old shop could otherwise reach the new one
  // on the same host.
  await page.context().clearCookies();
  await openSetup(page, computer.shop);
  await press(page, /^U 盘导入/);
  // The first press comes without a file, to see that the page asks for one.
  await press(page, '导入并进入柏砚');
  await expect(page.getByRole('alert')).toContainText('请选择柏砚备份文件');
  await page.getByLabel('选择 U 盘中的柏砚备份文件').setInputFiles(stick);
  await press(page, '导入并进入柏砚');
  await expectShop(page);
  await expect(page.locator('#overviewProductCount')).toHaveText('5.000');
});

test('the computer’s own page leads its owner to a bound account', async ({ page }) => {
  const shop = await launchShop();
  try {
    await page.setViewportSize(phone);
    await signIn(page, shop);
    // This request doesn't come from the page's own code, so the test has to read the token from
    // the cookie and send it as a header, decoded from its URL form.
    const csrf = (await page.context().cookies()).find(({ name }) => name === csrfCookie)?.value ?? '';
    const released = await page.request.delete(`${shop.url}${databasePaths.hostBinding}`, {
      headers: { [headers.csrf]: decodeURIComponent(csrf) },
    });
    expect(released.ok()).toBe(true);
    await page.goto(`${shop.url}/device-setup`);
    await expect(page.getByText('管理账号连接已准备好')).toBeVisible();
    // Kept because the link leads away from this page, and the test returns to see the account
    // there.
    const host = page.url();
    await page.getByRole('link', { name: '登录并连接管理账号' }).click();
    await expect(page.locator('#saveResultNoticeMessage')).toContainText('已连接到您的账号');
    await page.goto(host);
    await expect(page.getByText('管理账号：陈永兴')).toBeVisible();
  } finally {
    await shop.stop();
  }
});
