/*
 * Follows a newly hired butcher from the day she is taken on to her dismissal, once on a phone and
 * once in the desktop shell. The owner acts through the shop's HTTP interface in a separate
 * browser context, while she works in the page under test. Both journeys activate her account with
 * a one-time code, find products in three ways, print one label and end with the dismissal, which
 * still needs the owner's session. The camera is fed from a video file whose path is fixed as the
 * module loads.
 */
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from '@playwright/test';
import { csrfCookie, headers } from '../contract/core';
import { type DatabaseAccessData, databasePaths } from '../contract/database';
import { type OneTimeCode, type PersonCreation, peoplePaths, profileActions } from '../contract/people';
import type {} from '../hosts/scanner';
import { chromiumArguments, chromiumPath } from '../scripts/chromium.ts';
import { cameraArguments, writeCameraVideo } from './camera-video';
import { scan } from './scanner';
import { desktop, expect, phone, signIn, test } from './shop';
import type { ShopProcess } from './shop-process';

/**
 * Made while the module loads, because the launch arguments below need the path before a hook
 * could supply it.
 */
const folder = mkdtempSync(join(tmpdir(), 'staff-camera-'));
const video = join(folder, 'counter.y4m');
/**
 * The camera sees the first barcode and the scanner reads the second, so the product shown after
 * the scan can't be a leftover of the camera's.
 */
const [onTheCounter, onTheShelf] = ['7793017017545', '7793017020132'];
test.use({
  permissions: ['camera'],
  launchOptions: { executablePath: chromiumPath(), args: [...chromiumArguments, ...cameraArguments(video)] },
});
// The launch arguments merely name the file; its pictures have to be there before a page opens the
// camera.
test.beforeAll(() => writeCameraVideo(video, [onTheCounter]));
test.afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** The owner takes on a butcher, who may look at products and print their labels. Answers her code, and how to dismiss her. */
async function takeOnButcher(browser: Browser, shop: ShopProcess) {
  // A context of its own keeps the owner's cookies apart from hers, so both stay signed in at
  // once.
  const owner = await (await browser.newContext()).newPage();
  await signIn(owner, shop);
  const csrf = (await owner.context().cookies()).find(({ name }) => name === csrfCookie)?.value ?? '';
  // Posts with the owner's session and the CSRF token, which the cookie holds percent-encoded and
  // the header takes decoded. A refusal fails the test here, with the server's answer as the
  // message.
  const ask = async (path: string, data: object): Promise<string> => {
    const signed = { headers: { [headers.csrf]: decodeURIComponent(csrf) }, data };
    const reply = await owner.request.post(shop.url + path, signed);
    expect(reply.ok(), await reply.text()).toBe(true);
    return reply.text();
  };
  const access: DatabaseAccessData = await (await owner.request.get(shop.url + databasePaths.access)).json();
  const { store_id } = JSON.parse(await ask(peoplePaths.createStore, { resource_id: access.resources[0]?.id }));
  const person: PersonCreation = {
    store_id,
    display_name: '王丽',
    device_name: '肉柜新手机',
    job_key: 'carnicero',
    feature_permissions: ['product_lan_view', 'product_internet_view', 'print_labels'],
    fields: {},
    request_id: 'journey-1',
  };
  const { id } = JSON.parse(await ask(peoplePaths.profiles, person));
  const address = `${peoplePaths.profiles}/${id}`;
  const code: OneTimeCode = JSON.parse(await ask(address + profileActions.activationCode, { request_id: 'journey-2' }));
  // The dismissal runs later and still posts through the owner's page, so that context has to stay
  // open until then.
  return { code, dismiss: () => ask(address + profileActions.status, { status: 'disabled' }) };
}

/**
 * Exact names keep '添加' from matching '添加打印机' too, and the filter passes over hidden buttons of
 * the same name. A regular expression ignores `exact`.
 */
const press = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true }).click();

/**
 * A code such as 'ABCD1234' is typed as 'abcd 1234', so the page or the server has to cope with
 * the space and the small letters.
 */
async function activate(page: Page, shop: ShopProcess, { account, code }: OneTimeCode): Promise<void> {
  await page.goto(`${shop.url}/login`);
  await press(page, '店内人员激活');
  await page.getByLabel('输入账号').fill(account);
  // As she reads it off the owner's screen.
  await page.getByLabel('人员授权码').fill(`${code.slice(0, 4)} ${code.slice(4)}`.toLowerCase());
  await page.getByLabel('设置登录密码').fill('asado-del-domingo');
  await page.getByLabel('再次输入密码').fill('asado-del-domingo');
  await press(page, '激活并登录');
  await expect(page.locator('#staffIdentity')).toHaveText(/· 王丽 · 肉柜员$/);
  // Her three permissions come to two tabs. This comparison doesn't wait, so it has to follow the
  // check of her identity above.
  expect(await page.locator('#staffModules .tab:visible').allTextContents()).toEqual(['商品信息', '价签打印']);
}

/** Held before the camera, looked for by its name, and read by a scanner. */
async function findProducts(page: Page): Promise<void> {
  const product = page.locator('#staffProduct');
  await press(page, '相机查价');
  await expect(product).toContainText(onTheCounter);
  await page.getByLabel('查找商品名称').fill('leche');
  await press(page, '查找少量匹配商品');
  const found = page.locator('#staffFound button').first();
  await found.click();
  // Without the fallback a missing barcode would become an empty text, which any product contains.
  await expect(product).toContainText((await found.getAttribute('data-barcode')) ?? 'nothing');
  await scan(page, onTheShelf);
  await expect(product).toContainText(onTheShelf);
  // Takes '$ 1.234,50': one white-space sign, dots for thousands and two decimals after the comma.
  await expect(page.locator('#staffProductPrice')).toHaveText(/^\$\s[\d.]+,\d\d$/);
}

/**
 * Her open page isn't closed by the dismissal: the next question brings a message and marks the
 * product still on show as outdated. Only the reload leads to the sign-in.
 */
async function isDismissed(page: Page, dismiss: () => Promise<unknown>): Promise<void> {
  await dismiss();
  await press(page, '商品信息');
  await page.getByLabel('商品条码').fill(onTheCounter);
  await press(page, '查询单品');
  await expect(page.locator('#staffMessage')).toHaveText(/./);
  await expect(page.locator('#staffProduct')).toHaveClass(/outdated/);
  await page.reload();
  await expect(page.getByRole('heading', { name: '店内人员登录' })).toBeVisible();
}

test.describe('on the phone', () => {
  test.use({ host: 'android', viewport: phone });

  test('the new butcher finds prices and prints a label until she is dismissed', async ({ page, browser, ownShop }) => {
    // Has to be registered before `activate` opens the first page, since an init script runs on
    // later navigations only.
    await page.addInitScript(() => localStorage.setItem('stand-in:device', '"sunmi"'));
    const { code, dismiss } = await takeOnButcher(browser, ownShop);
    await activate(page, ownShop, code);
    await findProducts(page);
    await press(page, '打印价签');
    await press(page, '预览价签');
    await page.locator('#lpPhonePreviewPrint').click();
    await press(page, '确认 1 件已出纸');
    await press(page, '开始下一批');
    expect(await page.evaluate(() => window.standIn?.labels.length)).toBe(1);
    await isDismissed(page, dismiss);
  });
});

test.describe('in the desktop shell', () => {
  test.use({ host: 'windows', viewport: desktop });

  test('the new butcher prints a label on the store’s computer', async ({ page, browser, ownShop }) => {
    const { code, dismiss } = await takeOnButcher(browser, ownShop);
    await activate(page, ownShop, code);
    await findProducts(page);
    await press(page, '打印价签');
    await press(page, '添加打印机');
    await press(page, '添加');
    await page.getByText('60 × 40 mm').click();
    await press(page, '保存设置');
    await expect(page.locator('.result-toast')).toContainText('打印设置已保存');
    await page.getByRole('tab', { name: '打印价签' }).click();
    await press(page, '预览价签');
    await press(page, '打印 1 件');
    await press(page, '确认 1 件已出纸');
    // One file in the folder stands for the one label printed here, as `labels` does on the phone.
    expect(readdirSync(join(ownShop.dataDir, 'paper'))).toHaveLength(1);
    await isDismissed(page, dismiss);
  });
});
