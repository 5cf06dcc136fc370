import { test as base, expect, type Page } from '@playwright/test';
import { freePort, launchShop, password, type ShopProcess } from './shop-process.ts';
import { unhurried } from './taps.ts';

export { expect, password };

export const phone = { width: 390, height: 844 };
export const desktop = { width: 1280, height: 800 };

interface Shops {
  /** A running shop that the journeys of one worker share: don't stop it, and leave its products as they were. */
  shop: ShopProcess;
  /** The same shop, its pages shown as in the phone app. */
  phoneShop: ShopProcess;
  /** The same shop, its pages shown as in the desktop shell. */
  desktopShop: ShopProcess;
}

interface OwnShop {
  /** Where the pages of `ownShop` are shown. */
  host: 'android' | 'windows' | undefined;
  /** A shop for one journey alone, which may change its products and rights, break its lines and cut its power. */
  ownShop: ShopProcess;
}

const shared = (host?: 'android' | 'windows') =>
  [
    // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the fixtures' names from this pattern
    async ({}: object, use: (shop: ShopProcess) => Promise<void>): Promise<void> => {
      const shop = await launchShop({ host });
      await use(shop);
      await shop.stop();
    },
    { scope: 'worker' },
  ] as const;

export const test = base.extend<OwnShop, Shops>({
  /** What the pages' protection keeps from them is missing there, whatever the journey looks at. */
  context: async ({ context }, use) => {
    const refused: string[] = [];
    context.on('console', (message) => {
      if (message.text().includes('Content Security Policy')) refused.push(message.text());
    });
    await use(context);
    expect(refused).toEqual([]);
  },
  page: async ({ page }, use) => {
    unhurried(page);
    await use(page);
  },
  host: [undefined, { option: true }],
  ownShop: async ({ host }, use) => {
    const shop = await launchShop({ host, env: { TEST_CONTROLS: '1', HOST_PORT: String(await freePort()) } });
    await use(shop);
    await shop.stop();
  },
  shop: [...shared()],
  phoneShop: [...shared('android')],
  desktopShop: [...shared('windows')],
});

/** Signs in as the page would, without its login page, and opens the main page. */
export async function openSignedIn(page: Page, shop: ShopProcess, path = '/app', username = 'demo'): Promise<void> {
  await signIn(page, shop, username);
  await page.goto(`${shop.url}${path}`);
}

/** A device has one open shift at its till, whoever signs in: tills beside each other need a key each. */
export async function signIn(
  page: Page,
  shop: ShopProcess,
  username = 'demo',
  device_name = 'Journey',
  device_key = 'journey-device',
): Promise<void> {
  const reply = await page.request.post(`${shop.url}/api/auth/login`, {
    data: {
      username,
      password,
      device_key,
      device_name,
      device_info: 'Journey',
      // Labels come out of a phone only where its app has signed in.
      client_platform: shop.host === 'android' ? 'ANDROID' : 'WEB',
      client_version: '1.0.0',
    },
  });
  expect(reply.ok(), await reply.text()).toBe(true);
}

/**
 * Among the products changed last, those that cost little: which ones these are depends on the hour, and a journey's
 * own price must not lie below the cost, which the editor asks about. Nor are their prices linked with others, which
 * it asks about too.
 */
export async function newestBarcodes(page: Page, shop: ShopProcess): Promise<string[]> {
  const reply = await page.request.get(`${shop.url}/api/catalog/products/recent?limit=100&offset=0`);
  const rows: { barcode: string; cost_price: number; similar_code?: string }[] = await reply.json();
  const plain = rows.filter((row) => row.cost_price < 3000 && row.barcode.length === 13 && !row.similar_code);
  return plain.map(({ barcode }) => barcode);
}

/** From the inquiry. */
export async function openNewestProduct(page: Page, shop: ShopProcess): Promise<void> {
  const [barcode = ''] = await newestBarcodes(page, shop);
  const box = page.getByRole('combobox', { name: '查询商品' }).filter({ visible: true });
  await box.fill(barcode);
  await box.press('Enter');
  await expect(page.locator('#posProductEditor')).toBeVisible();
}

/** On an empty computer the first visitor makes himself the owner, and is led back to the set-up. */
export async function openSetup(page: Page, { url }: ShopProcess, username = 'ana'): Promise<void> {
  await page.goto(`${url}/database-setup`);
  // Before its style is there, even a hidden field can be filled in, and loses it.
  await expect(page.getByRole('heading', { name: /^首次设置/ })).toBeVisible();
  await page.getByRole('textbox', { name: /用户名/ }).fill(username);
  await page.locator('#password').fill(password);
  await page.locator('#confirm_password').fill(password);
  await page.locator('#submitButton').click();
  await expect(page.getByRole('heading', { name: '配置商品数据库' })).toBeVisible();
}
