import type { Locator, Page } from '@playwright/test';
import type { PosProduct } from '../contract/editor';
import { desktop, expect, openSignedIn, test } from './shop';
import { launchShop, type ShopProcess } from './shop-process';

test.use({ viewport: desktop });

interface Fault {
  path: string;
  method?: string;
  kind: 'abort' | 'delay' | 'silent' | 'status';
  times?: number;
  ms?: number;
  status?: number;
}

async function orderFault(page: Page, shop: ShopProcess, data: Fault): Promise<void> {
  expect((await page.request.post(`${shop.url}/__test/faults`, { data })).ok()).toBe(true);
}

async function readProduct(page: Page, shop: ShopProcess, barcode: string): Promise<PosProduct> {
  const reply = await page.request.get(`${shop.url}/api/pos-products/${barcode}`);
  expect(reply.ok(), await reply.text()).toBe(true);
  return reply.json();
}

async function someProduct(page: Page, shop: ShopProcess): Promise<PosProduct> {
  const reply = await page.request.get(`${shop.url}/api/catalog/products/recent?limit=20&offset=0`);
  const rows: { barcode: string }[] = await reply.json();
  const barcode = rows.find((row) => row.barcode.length === 13)?.barcode ?? '';
  return readProduct(page, shop, barcode);
}

const editor = (page: Page): Locator => page.locator('#posProductEditor');
const price = (page: Page): Locator => page.locator('#posProductEditForm [name=retail_price]');
const saveKey = (page: Page): Locator => page.locator('#savePosProductDesktop');
const status = (page: Page): Locator => page.locator('#posEditorStatus');
/** The page's one toast; what it says of a save's outcome stands in a second text. */
const toast = (page: Page): Locator => page.locator('#noticeMessage');
const restoreKey = (page: Page): Locator => page.locator('#restoreUnsavedProduct');

/** The wire says that the page has found its way: before that it may still choose another tab by itself. */
async function showInquiry(page: Page): Promise<void> {
  await expect(page.locator('#posSyncButton')).toContainText('已连接');
  await page.locator('[data-tab="priceSearch"]').first().click();
}

async function openInquiry(page: Page, shop: ShopProcess): Promise<void> {
  await openSignedIn(page, shop);
  await showInquiry(page);
}

async function lookUp(page: Page, code: string): Promise<void> {
  const box = page.locator('#globalSearchInput:visible, #windowsInquiryInput:visible');
  await box.fill(code);
  await box.press('Enter');
}

async function openProduct(page: Page, { barcode }: Pick<PosProduct, 'barcode'>): Promise<void> {
  await lookUp(page, barcode);
  await expect(editor(page)).toBeVisible();
}

const rowOf = (page: Page, barcode: string): Locator => page.locator('#marketSearchBody tr', { hasText: barcode });

for (const host of [undefined, 'windows'] as const) {
  test.describe(host ?? 'browser', () => {
    test.use({ host });
    test('a new price is saved, stands in the list and is still there after a reload', async ({ page, ownShop }) => {
      await openInquiry(page, ownShop);
      const product = await someProduct(page, ownShop);
      await openProduct(page, product);
      await price(page).fill('5430');
      await saveKey(page).click();
      await expect(editor(page)).toBeHidden();
      await expect(rowOf(page, product.barcode)).toContainText('5.430');

      await page.reload();
      await showInquiry(page);
      await openProduct(page, product);
      await expect(price(page)).toHaveValue('5.430');
    });
  });
}

test('a change made on another screen meanwhile is noticed and stays', async ({ page, context, ownShop }) => {
  await openInquiry(page, ownShop);
  const product = await someProduct(page, ownShop);
  await openProduct(page, product);
  const other = await context.newPage();
  await other.goto(`${ownShop.url}/app`);
  await showInquiry(other);
  await openProduct(other, product);
  await price(other).fill('7770');
  await saveKey(other).click();
  await expect(rowOf(other, product.barcode)).toContainText('7.770');

  await expect(status(page)).toContainText('已在其他设备更新');
  await price(page).fill('9990');
  await saveKey(page).click();
  await expect(restoreKey(page)).toBeEnabled();
  expect((await readProduct(page, ownShop, product.barcode)).retail_price).toBe(7770);
  await restoreKey(page).click();
  await expect(price(page)).toHaveValue('9.990');
  await expect(status(page)).toContainText('已在其他设备更新');
});

test('a save that the network swallows comes back as it was typed, and counts once', async ({ page, ownShop }) => {
  await openInquiry(page, ownShop);
  const product = await someProduct(page, ownShop);
  await openProduct(page, product);
  await editor(page).locator('[name=name]').fill('nombre nuevo');
  await editor(page).locator('#posInventoryDelta').fill('5');
  await price(page).fill('8880');
  await orderFault(page, ownShop, { path: '/editor-save$', kind: 'abort' });
  await saveKey(page).click();
  await page.locator('#varnoActionConfirm').click();
  await expect(editor(page)).toBeHidden();
  await expect(toast(page)).toContainText('你填的内容还在');
  expect((await readProduct(page, ownShop, product.barcode)).retail_price).toBe(product.retail_price);

  await page.request.delete(`${ownShop.url}/__test/faults`);
  await restoreKey(page).click();
  await expect(price(page)).toHaveValue('8.880');
  await expect(editor(page).locator('[name=name]')).toHaveValue('NOMBRE NUEVO');
  await expect(editor(page).locator('#posInventoryDelta')).toHaveValue('5');
  await saveKey(page).click();
  await page.locator('#varnoActionConfirm').click();
  await expect(rowOf(page, product.barcode)).toContainText('8.880');
  const saved = await readProduct(page, ownShop, product.barcode);
  expect([saved.name, saved.stock]).toEqual(['NOMBRE NUEVO', product.stock + 5]);
  await expect(restoreKey(page)).toBeDisabled();
});

test('a shop that loses its power after it stored the change has it once', async ({ page, ownShop }) => {
  await openInquiry(page, ownShop);
  const product = await someProduct(page, ownShop);
  await openProduct(page, product);
  await editor(page).locator('#posInventoryDelta').fill('3');
  await orderFault(page, ownShop, { path: '/editor-save$', method: 'POST', kind: 'silent' });
  await saveKey(page).click();
  await page.locator('#varnoActionConfirm').click();
  await expect.poll(async () => (await readProduct(page, ownShop, product.barcode)).stock).toBe(product.stock + 3);
  await expect(page.locator('#productSavesRunning')).toContainText('正在保存');

  await ownShop.kill();
  await expect(restoreKey(page)).toBeEnabled();
  const again = await launchShop({ dataDir: ownShop.dataDir, port: ownShop.port });
  await restoreKey(page).click();
  await expect(status(page)).toContainText('上次没有保存成功');
  await saveKey(page).click();
  await page.locator('#varnoActionConfirm').click();
  await expect(editor(page)).toBeHidden();
  await expect(page.locator('#productSavesRunning')).toBeEmpty();
  await expect(restoreKey(page)).toBeDisabled();
  expect((await readProduct(page, ownShop, product.barcode)).stock).toBe(product.stock + 3);
  await again.stop();
});

test('a save that is pressed again and again is one change', async ({ page, ownShop }) => {
  await openInquiry(page, ownShop);
  const product = await someProduct(page, ownShop);
  const saves: string[] = [];
  page.on('request', (request) => {
    if (request.method() !== 'GET' && request.url().includes('/api/pos-products')) saves.push(request.url());
  });
  await openProduct(page, product);
  await price(page).fill('6660');
  await saveKey(page).evaluate((key: HTMLButtonElement) => {
    for (let press = 0; press < 4; press += 1) key.click();
  });
  await expect(rowOf(page, product.barcode)).toContainText('6.660');
  expect(saves).toHaveLength(1);
});

test('an unknown code becomes a product with its price, by keyboard alone', async ({ page, ownShop }) => {
  const barcode = '7790000000012';
  await openInquiry(page, ownShop);
  await lookUp(page, barcode);
  const create = page.getByRole('button', { name: '新建商品' });
  await expect(create).toBeFocused();
  // Who scans on instead of answering looks for the next code.
  await page.keyboard.type(barcode);
  await page.keyboard.press('Enter');
  await expect(create).toBeFocused();
  await page.keyboard.press('Enter');
  const form = editor(page);
  await expect(form.locator('[name=name]')).toBeFocused();
  await expect(form.locator('[name=category_code] option')).not.toHaveCount(1);
  for (const [key, text] of [
    ['F1', 'galletitas surtidas'],
    ['F3', '400'],
    ['F4', 'g'],
    ['F7', '1000'],
  ] as const) {
    await page.keyboard.press(key);
    await page.keyboard.type(text);
  }
  await page.keyboard.press('F6');
  await page.keyboard.press('ArrowDown');
  await form.locator('#posInventoryDelta').focus();
  await page.keyboard.type('24');
  await page.keyboard.press('F9');
  await page.keyboard.type('1890');
  await page.keyboard.press('Enter');
  await expect(form).toBeHidden();
  await expect(rowOf(page, barcode)).toContainText('1.890');
  expect(await readProduct(page, ownShop, barcode)).toMatchObject({
    name: 'GALLETITAS SURTIDAS',
    short_name: 'GALLETITAS SUR*400G',
    retail_price: 1890,
    stock: 24,
    unit_code: 'g',
  });
  await expect(page.locator('#globalSearchInput')).toBeFocused();
  await openProduct(page, { barcode });
  await expect(price(page)).toHaveValue('1.890');
});
