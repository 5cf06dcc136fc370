// Photographs the demonstration shop for the public site, client/assets/site/, after a change of what they show:
//   node --import tsx scripts/picture-site.ts
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createCanvas, loadImage } from '@napi-rs/canvas';
import { chromium, type Locator, type Page } from 'playwright';
import { purchasePaths } from '../contract/purchase.ts';
import { launchShop, password, type ShopProcess } from '../journeys/shop-process.ts';
import { untilNamed } from '../journeys/till.ts';
import { buildClient } from './build.ts';
import { chromiumArguments, chromiumPath } from './chromium.ts';

/** As wide as a phone, and as high as the site shows of it. */
const size = { width: 390, height: 520 };
const root = dirname(dirname(fileURLToPath(import.meta.url)));
const folder = join(root, 'client/assets/site');
/**
 * The client is built here and not in the project; the folder is removed at the end.
 */
const client = mkdtempSync(join(tmpdir(), 'pictured-client-'));

/** How to reach what each picture shows, and what stands at its top. */
const pictures: Record<string, (page: Page, shop: ShopProcess) => Promise<Locator>> = {
  products: async (page) => {
    await openArea(page, 'priceSearch');
    return page.getByRole('button', { name: '批量修改', exact: true }).filter({ visible: true });
  },
  purchase: async (page, shop) => {
    // The function runs in the browser, where nothing of this script is in reach, so the path and
    // the body go in as an argument.
    await page.evaluate(
      ([path, body]) =>
        (globalThis as unknown as { lumatraApi(path: string, options: object): unknown }).lumatraApi(path, {
          method: 'POST',
          headers: { 'Content-Type': 'application/json' },
          body,
        }),
      [purchasePaths.crawlerRuns, JSON.stringify({ supplier: 'luvik', branch: 'AMBA' })] as const,
    );
    let read: unknown[] = [];
    // The run goes on after the request above, so the list is asked for until it has an entry.
    // Only then is the tab opened.
    while (read.length === 0) read = await (await page.request.get(shop.url + purchasePaths.resultRuns)).json();
    await openArea(page, 'tools');
    await page.locator('#toolsSubnav [data-tab="results"]').click();
    // The fifth row, so that the table has something to show below its head.
    await page.locator('#resultsBody > tr').nth(4).waitFor();
    return page.locator('table:has(#resultsBody) thead');
  },
  reports: async (page) => {
    await openArea(page, 'sales');
    await page.getByText('近7天').filter({ visible: true }).click();
    return page.getByText('付款明细').filter({ visible: true }).first();
  },
  scale: async (page) => {
    await openTool(page, 'scaleTracking');
    return page.getByRole('heading', { name: '电子秤标签' });
  },
  tools: async (page) => {
    await openArea(page, 'tools');
    return page.getByRole('heading', { name: '美元计算器' });
  },
  checkout: async (page, shop) => {
    const reply = await page.request.get(`${shop.url}/api/catalog/products/recent?limit=100&offset=0`);
    const rows: { barcode: string; retail_price: number }[] = await reply.json();
    // At most ten products, and fewer if the latest hundred don't have as many that fit.
    const bought = rows.filter((row) => row.barcode.length === 13 && row.retail_price < 9000).slice(0, 10);
    // Once open the till keeps its height.
    await page.setViewportSize({ width: size.width, height: 844 });
    await openArea(page, 'outage');
    const signIn = page.getByRole('dialog', { name: '收银员登录' });
    await untilNamed(signIn);
    await signIn.getByLabel('密码', { exact: true }).fill(password);
    await signIn.getByRole('button', { name: /^验证并/ }).click();
    await page.locator('#outageCheckoutDialog').waitFor();
    // The next barcode is typed once this one has its row: the first waits for row 0, the second
    // for row 1. This counts on each product getting a row of its own.
    for (const [place, { barcode }] of bought.entries()) {
      await page.keyboard.type(barcode);
      await page.keyboard.press('Enter');
      await page.locator('[data-outage-item]').nth(place).waitFor();
    }
    return page.locator('#openOutagePayment');
  },
};

/**
 * The same tab can be in the page more than once, so hidden ones are left out and the first of the
 * rest is clicked.
 */
const openArea = (page: Page, name: string): Promise<void> =>
  page.locator(`.tab[data-tab="${name}"]`).filter({ visible: true }).first().click();

/**
 * The buttons of the tools are looked for after their area is opened, as only a visible one is
 * clicked.
 */
async function openTool(page: Page, name: string): Promise<void> {
  await openArea(page, 'tools');
  await page.locator(`[data-tools-tab="${name}"]`).filter({ visible: true }).click();
}

/** From a little above the element, or as far down as the page reaches. */
async function photograph(page: Page, top: Locator): Promise<Buffer> {
  // In a window 1200 high the lowest start is 680. An element at 300 gives 288; one at 900 would
  // give 888 and is held at 680, so that the 520 below still fit. The till's window of 844 allows
  // 324 at most.
  const box = await top.boundingBox();
  const lowest = (page.viewportSize()?.height ?? 0) - size.height;
  const y = Math.min(lowest, Math.round((box?.y ?? 0) - 12));
  return page.screenshot({ animations: 'disabled', clip: { x: 0, y, ...size } });
}

mkdirSync(folder, { recursive: true });
// The shop is started with this folder, so the build has to be finished first.
await buildClient({ outDir: client });
const shop = await launchShop({ client, env: { DEMO_PRODUCTS: '5000' } });
const executablePath = chromiumPath();
/**
 * Without a path of its own the option is left out, and Playwright takes the browser it has
 * installed.
 */
const browser = await chromium.launch({ args: chromiumArguments, ...(executablePath ? { executablePath } : {}) });
try {
  for (const [name, open] of Object.entries(pictures)) {
    // A new context for each picture keeps cookies and stored settings of one from reaching the
    // next. The shop is the same for all, so what a picture changes there remains for those after
    // it.
    const context = await browser.newContext({
      viewport: { width: size.width, height: 1200 },
      deviceScaleFactor: 1.5,
      locale: 'zh-CN',
      timezoneId: 'America/Argentina/Buenos_Aires',
      reducedMotion: 'reduce',
    });
    const page = await context.newPage();
    // `page.request` shares its cookies with the page, so this sign-in has to come before the app
    // is opened.
    await page.request.post(`${shop.url}/api/auth/login`, {
      data: {
        username: 'demo',
        password,
        device_key: 'site-pictures',
        device_name: '手机',
        device_info: 'Phone',
        client_platform: 'WEB',
        client_version: '1.0.0',
      },
    });
    await page.goto(`${shop.url}/app`);
    await page.locator('#clientSurfaceBadgeConnection', { hasText: '已连接' }).waitFor();
    const top = await open(page, shop);
    // `open` may return an element that isn't there yet. Its position counts only once it is
    // visible and the network has come to rest.
    await top.waitFor();
    await page.waitForLoadState('networkidle');
    // Playwright gives a PNG here, which is drawn on a canvas to be written as WebP. At a scale of
    // 1.5 the picture has 585 by 780 pixels.
    const shot = await loadImage(await photograph(page, top));
    const canvas = createCanvas(shot.width, shot.height);
    canvas.getContext('2d').drawImage(shot, 0, 0);
    writeFileSync(join(folder, `${name}.webp`), await canvas.encode('webp', 72));
    await context.close();
  }
} finally {
  // The browser goes before the shop it talks to, and the client folder last, when the shop that
  // was started with it has stopped. This also happens when a picture fails.
  await browser.close();
  await shop.stop();
  rmSync(client, { recursive: true });
}
