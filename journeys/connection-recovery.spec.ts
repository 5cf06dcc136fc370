/*
 * Checks that a page finds its way back to a working connection after its requests fail or come
 * late. The journeys set faults on their own shop's server through its test controls, or put
 * another shop's computer at the local address, and then watch the connection shown in the header
 * button and whether products can be found and opened. A fault is set before the step that is
 * meant to meet it. Two journeys lift it with mend and then press nothing, since the page has to
 * recover by itself.
 */
import type { Page } from '@playwright/test';
import { inquiryPaths } from '../contract/inquiry';
import type { Fault, HostSwitch } from '../server/test-controls';
import { desktop, expect, openSignedIn, phone, signIn, test } from './shop';
import type { ShopProcess } from './shop-process';

test.use({ viewport: desktop });

/**
 * The path of a fault is a pattern matched against requests: '^/api/' takes in everything below
 * it, '/events$' only addresses that end so.
 */
async function breakRequests(page: Page, { url }: ShopProcess, fault: Fault): Promise<void> {
  expect((await page.request.post(`${url}/__test/faults`, { data: fault })).ok()).toBe(true);
}

async function switchHost(page: Page, { url }: ShopProcess, data: HostSwitch): Promise<void> {
  expect((await page.request.post(`${url}/__test/host`, { data })).ok()).toBe(true);
}

const mend = (page: Page, { url }: ShopProcess) => page.request.delete(`${url}/__test/faults`);
const wire = (page: Page) => page.locator('#posSyncButton');
const rows = (page: Page) => page.locator('#marketSearchBody [data-market-row]');
/**
 * The page can hold more than one such box, so only the visible one is used.
 */
const box = (page: Page) => page.getByRole('combobox', { name: '查询商品' }).filter({ visible: true });
const editor = (page: Page) => page.locator('#posProductEditor');

test('a page whose requests all failed connects again by itself and repeats the last search', async ({
  page,
  ownShop,
}) => {
  await openSignedIn(page, ownShop, '/?open=priceSearch');
  await expect(rows(page).first()).toBeVisible();
  await box(page).press('F2');
  await box(page).fill('leche');
  // Its change stream stays open all the time.
  await breakRequests(page, ownShop, { path: '^/api/', kind: 'abort' });
  await box(page).press('Enter');
  await expect(wire(page)).toContainText('连接失败');
  // The rows of the earlier list must be gone. Otherwise they could be taken for the answer to the
  // search below.
  await expect(rows(page)).toHaveCount(0);

  await mend(page, ownShop);
  await expect(wire(page)).toContainText('局域网已连接', { timeout: 60_000 });
  // Enter isn't pressed a second time, so rows with this word can only come from the page
  // repeating the search itself.
  await expect(rows(page).first()).toContainText(/leche/i);
});

test('a device that has kept nothing yet starts as soon as the server answers', async ({ page, ownShop }) => {
  // Signing in is all that happens before the fault, so the main page meets nothing but 502
  // replies when it first asks for its data.
  await signIn(page, ownShop);
  await breakRequests(page, ownShop, { path: '^/api/', kind: 'status', status: 502 });
  await page.goto(`${ownShop.url}/app`);
  await expect(page.getByRole('heading', { name: '资料没有读取成功' })).toBeVisible();
  await mend(page, ownShop);
  // After each failure the page waits longer.
  await expect(wire(page)).toContainText('局域网已连接', { timeout: 60_000 });
});

test("another shop's computer at the address doesn't keep a product from opening", async ({ page, ownShop }) => {
  await openSignedIn(page, ownShop, '/?open=priceSearch');
  await expect(wire(page)).toContainText('局域网已连接');
  await switchHost(page, ownShop, { lan: 'other-shop' });
  // The product has to open although the local address now leads to the wrong shop; the header
  // then shows the remote connection in place of the local one.
  await rows(page).first().dblclick();
  await expect(editor(page)).toBeVisible();
  await expect(wire(page)).toContainText('远程已连接');
  await editor(page).press('Escape');
  await expect(rows(page).first()).toBeVisible();
});

for (const host of [undefined, 'android', 'windows'] as const) {
  test.describe(`in ${host ? `the ${host} app` : 'a browser'}`, () => {
    test.use({ host, viewport: host === 'android' ? phone : desktop });

    test('who searches while the page starts gets his product', async ({ page, ownShop }) => {
      await signIn(page, ownShop);
      // The barcode is fetched before the delay is set, through page.request, which shares the
      // page's cookies.
      const [product] = await (await page.request.get(`${ownShop.url}${inquiryPaths.recent}?limit=1&offset=0`)).json();
      // Holding these two replies back for 1.5 seconds leaves time to type and press Enter while
      // the page is still starting.
      await breakRequests(page, ownShop, { path: '^/api/(auth/me|dashboard)$', kind: 'delay', ms: 1500 });
      await page.goto(`${ownShop.url}/?open=priceSearch`);
      if (!host) await page.locator('[data-tab="priceSearch"]').click();
      await box(page).fill(product.barcode);
      await box(page).press('Enter');
      await expect(editor(page)).toBeVisible();
      await expect(page.locator('#notice, #saveResultNotice').filter({ visible: true })).toHaveCount(0);
    });
  });
}

test('a page hears of changes again after a gateway refused its change stream', async ({ page, ownShop }) => {
  await signIn(page, ownShop);
  await breakRequests(page, ownShop, { path: '/events$', kind: 'status', status: 502, times: 1 });
  const isStream = (address: string) => address.includes('/events?');
  // Both waits begin before the page is opened, since a reply that arrives before anybody listens
  // is missed. The fault strikes once, so the first stream gets the 502 and a later one opens.
  const refused = page.waitForResponse((reply) => isStream(reply.url()) && reply.status() === 502);
  const opened = page.waitForResponse((reply) => isStream(reply.url()) && reply.ok());
  await page.goto(`${ownShop.url}/app`);
  await refused;
  await opened;
});
