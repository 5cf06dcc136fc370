/*
 * Gives several products one new retail price through the inquiry's batch mode: rows are picked,
 * filled in through an editor, looked over in a preview and saved together. openInquiry brings up
 * the list, barcodes notes which products its first rows are, typePrices fills in the editor, and
 * read asks the shop what is really stored. Beside the plain journey stand the harder ones: a
 * script that does not load at first, a product changed elsewhere in the meantime, and the windows
 * host worked by keyboard alone.
 */
import type { Locator, Page } from '@playwright/test';
import type { PosProduct } from '../contract/editor';
import { inquiryPaths } from '../contract/inquiry';
import { desktop, expect, openSignedIn, phone, test } from './shop';
import type { ShopProcess } from './shop-process';

const rows = (page: Page): Locator => page.locator('#marketSearchBody [data-market-row]');
const modeSwitch = (page: Page): Locator => page.locator('label', { hasText: '批量改价' });
const bar = (page: Page): Locator => page.getByRole('group', { name: '批量改价' });
const editor = (page: Page): Locator => page.getByRole('dialog', { name: '批量改价' });
const preview = (page: Page): Locator => page.getByRole('dialog', { name: '核对新售价' });
const price = (page: Page): Locator => editor(page).getByLabel('新零售价');

/**
 * The size is set before the first page loads. The wait for a row is needed by barcodes(), which
 * does not wait itself.
 */
async function openInquiry(page: Page, shop: ShopProcess, viewport = desktop): Promise<void> {
  await page.setViewportSize(viewport);
  await openSignedIn(page, shop);
  await expect(page.locator('#clientSurfaceBadgeConnection')).toHaveText(/已连接/);
  await page.locator('[data-tab="priceSearch"]').first().click();
  await expect(rows(page).first()).toBeVisible();
}

async function read(page: Page, shop: ShopProcess, barcode: string): Promise<PosProduct> {
  const reply = await page.request.get(`${shop.url}/api/pos-products/${barcode}`);
  expect(reply.ok(), await reply.text()).toBe(true);
  return reply.json();
}

/**
 * Takes the rows as they stand, in screen order, so the n-th barcode belongs to rows(page).nth(n).
 * With fewer rows than asked for, the list is simply shorter.
 */
const barcodes = async (page: Page, count: number): Promise<string[]> => {
  const all = await rows(page).evaluateAll((shown) => shown.map((row) => row.getAttribute('data-barcode') ?? ''));
  return all.slice(0, count);
};

/**
 * Types from field to field: Enter moves on from cost, fee and profit, and the retail price comes
 * last. That one is left unconfirmed, since the callers go on in different ways. The focus must be
 * on the cost price first, or the values would land in the wrong fields.
 */
async function typePrices(page: Page, retail: string): Promise<void> {
  await expect(editor(page).getByRole('button', { name: '确认修改并预览' })).toBeEnabled();
  await expect(editor(page).getByLabel('成本价')).toBeFocused();
  for (const value of ['1250,50', '10,5', '30']) {
    await page.keyboard.type(value);
    await page.keyboard.press('Enter');
  }
  await page.keyboard.type(retail);
}

test('twenty products get their new price in one go', async ({ page, ownShop }) => {
  await openInquiry(page, ownShop);
  const saves: string[] = [];
  page.on('request', (request) => {
    if (request.url().endsWith(inquiryPaths.batchRetail)) saves.push(request.method());
  });
  await modeSwitch(page).click();
  await expect(bar(page)).toBeVisible();
  const chosen = await barcodes(page, 20);
  for (const [index] of chosen.entries()) await rows(page).nth(index).click();
  await expect(bar(page)).toContainText('已选 20 件');
  await bar(page).getByRole('button', { name: '编辑所选售价' }).click();
  await typePrices(page, '4990');
  // 1250,50 and 10,5 % are 1382 in whole pesos; with 30 % on top that makes 1800.
  await expect(editor(page).getByLabel('建议售价')).toHaveValue('1.800');
  await page.keyboard.press('Enter');
  // The typed price counts, not the suggested 1.800.
  await expect(preview(page).getByRole('row', { name: /4\.990/ })).toHaveCount(20);
  await preview(page).getByRole('button', { name: '确认保存全部修改' }).click();

  await expect(bar(page)).toBeHidden();
  for (const barcode of chosen) {
    await expect(page.locator(`[data-market-row][data-barcode="${barcode}"]`)).toContainText('4.990,00');
  }
  expect(saves).toEqual(['PUT']);
  // One of the twenty is read back; the values typed with a comma arrive as the numbers 1250.5 and
  // 10.5.
  expect(await read(page, ownShop, chosen[7] ?? '')).toMatchObject({
    retail_price: 4990,
    cost_price: 1250.5,
    total_fee_percent: 10.5,
    profit_percent: 30,
  });
});

test('a press that comes before its part of the program is answered once that is there', async ({ page, shop }) => {
  let isReachable = false;
  // The flag is read at each request, so turning it later lets the script through without another
  // route.
  await page.route('**/batch-prices.js?*', (route) => (isReachable ? route.continue() : route.abort()));
  // Set up before the page opens, because the failure may come while it is still opening. Awaited
  // afterwards, it makes sure that the first press really comes without the script.
  const tried = page.waitForEvent('requestfailed', (request) => request.url().includes('batch-prices.js'));
  await openInquiry(page, shop);
  await tried;
  await modeSwitch(page).click();
  await expect(page.getByRole('alert').filter({ hasText: '没有加载成功' })).toBeVisible();
  // The switch has to fall back, or the next click would turn it off instead of on.
  await expect(modeSwitch(page).getByRole('checkbox')).not.toBeChecked();
  isReachable = true;
  await modeSwitch(page).click();
  await expect(bar(page)).toBeVisible();
});

test.describe('with a finger', () => {
  test.use({ hasTouch: true });

  test('a change made elsewhere stops the whole batch, and nothing typed is lost', async ({ page, ownShop }) => {
    await openInquiry(page, ownShop, phone);
    await modeSwitch(page).tap();
    await expect(bar(page)).toBeVisible();
    const [first = '', second = '', third = ''] = await barcodes(page, 3);
    for (const index of [0, 1, 2]) await rows(page).nth(index).tap();
    await bar(page).getByRole('button', { name: '编辑所选售价' }).tap();
    await typePrices(page, '4990');

    const before = await read(page, ownShop, first);
    // Read before the change below, which has to name this updated_at as the state it expects.
    const changed = await read(page, ownShop, second);
    const cookies = await page.context().cookies();
    const token = decodeURIComponent(cookies.find(({ name }) => name === 'tarvel_csrf')?.value ?? '');
    // A change made past the open page, whose editor goes on holding the old state. The request
    // shares the page's cookies and repeats the token from one of them in its header.
    const elsewhere = await page.request.patch(`${ownShop.url}/api/pos-products/${second}`, {
      headers: { 'X-CSRF-Token': token },
      data: { retail_price: 7770, expected_updated_at: changed.updated_at, request_id: 'elsewhere' },
    });
    expect(elsewhere.ok(), await elsewhere.text()).toBe(true);

    await editor(page).getByRole('button', { name: '确认修改并预览' }).tap();
    await preview(page).getByRole('button', { name: '确认保存全部修改' }).tap();
    await expect(preview(page).locator('#batchRetailPreviewStatus')).toContainText(changed.name);
    // The first product had no conflict of its own, yet it must not be saved either.
    expect((await read(page, ownShop, first)).retail_price).toBe(before.retail_price);

    await preview(page).getByRole('button', { name: '返回修改' }).tap();
    await expect(price(page)).toHaveValue('4.990');
    // The editor now shows the price set elsewhere, so the second save starts from the present
    // state and goes through.
    await expect(editor(page).getByRole('row', { name: /7\.770/ })).toBeVisible();
    await editor(page).getByRole('button', { name: '确认修改并预览' }).tap();
    await preview(page).getByRole('button', { name: '确认保存全部修改' }).tap();
    await expect(bar(page)).toBeHidden();
    const saved = await Promise.all([first, second, third].map((barcode) => read(page, ownShop, barcode)));
    expect(saved.map(({ retail_price }) => retail_price)).toEqual([4990, 4990, 4990]);
  });
});

test.describe('in the desktop shell', () => {
  test.use({ host: 'windows' });

  test('the keyboard is enough', async ({ page, ownShop }) => {
    await openInquiry(page, ownShop);
    await page.getByRole('checkbox', { name: '批量改价' }).focus();
    await page.keyboard.press('Space');
    await expect(bar(page)).toBeVisible();
    const chosen = await barcodes(page, 3);
    // The first arrow has to land on the first row, so that the three rows ticked are the three
    // barcodes noted above.
    await page.getByRole('grid', { name: '商品' }).focus();
    for (const _ of chosen) {
      await page.keyboard.press('ArrowDown');
      await page.keyboard.press('Space');
    }
    await expect(bar(page)).toContainText('已选 3 件');
    await page.keyboard.press('Tab');
    await page.keyboard.press('Tab');
    await page.keyboard.press('Enter');
    await typePrices(page, '4990');
    await page.keyboard.press('Enter');
    // Waiting for the focus matters: an Enter sent too early would not reach the save key.
    await expect(preview(page).getByRole('button', { name: '确认保存全部修改' })).toBeFocused();
    await page.keyboard.press('Enter');
    await expect(bar(page)).toBeHidden();
    const saved = await Promise.all(chosen.map((barcode) => read(page, ownShop, barcode)));
    expect(saved.map(({ retail_price }) => retail_price)).toEqual([4990, 4990, 4990]);
  });
});
