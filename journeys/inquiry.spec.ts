/*
 * Tries the product inquiry as a user would: by barcode, by words, by category, through order and
 * columns, and by linked prices. `openInquiry` signs in and waits until the connection is up and
 * the first row stands, so the helpers after it read a filled list. Where a whole set or order
 * matters, the expected products come from the shop's own list request and are compared with the
 * rows on screen.
 */
import type { Locator, Page } from '@playwright/test';
import { desktop, expect, openSignedIn, phone, test } from './shop';
import type { ShopProcess } from './shop-process';

const rows = (page: Page): Locator => page.locator('#marketSearchBody [data-market-row]');
const editor = (page: Page): Locator => page.locator('#posProductEditor');
const box = (page: Page): Locator => page.getByRole('combobox', { name: '查询商品' });
const listLine = (page: Page): Locator => page.locator('#marketRecentStatus');

async function openInquiry(page: Page, shop: ShopProcess, viewport = desktop): Promise<void> {
  await page.setViewportSize(viewport);
  await openSignedIn(page, shop);
  await expect(page.locator('#clientSurfaceBadgeConnection')).toHaveText(/已连接/);
  await page.locator('[data-tab="priceSearch"]').first().click();
  await expect(rows(page).first()).toBeVisible();
}

/** The barcodes on screen, in their order. */
const barcodes = (page: Page): Promise<string[]> =>
  rows(page).evaluateAll((all) => all.map((row) => row.getAttribute('data-barcode') ?? ''));

test('a barcode opens its product, and the box is ready for the next one', async ({ page, shop }) => {
  await openInquiry(page, shop);
  const [first = '', second = ''] = await barcodes(page);
  await page.keyboard.press('F1');
  // The second code is typed without touching the box again, so the round also fails when closing
  // the editor loses the focus.
  for (const code of [first, second]) {
    await page.keyboard.type(code);
    await page.keyboard.press('Enter');
    await expect(editor(page)).toBeVisible();
    await expect(editor(page)).toContainText(code);
    await page.keyboard.press('Escape');
    await expect(editor(page)).toBeHidden();
    await expect(box(page)).toHaveValue('');
    await expect(box(page)).toBeFocused();
  }
});

test('words lead to a product without the mouse', async ({ page, shop }) => {
  await openInquiry(page, shop);
  await page.keyboard.press('F2');
  await page.keyboard.type('leche entera');
  await page.keyboard.press('Enter');
  await expect(page.locator('.inquiry-match-count')).toContainText('件');
  await expect(rows(page).first()).toContainText(/LECHE/);
  // The first press of the arrow reaches the first row and the second press the second, whose
  // barcode is kept here for the check.
  const [, second = ''] = await barcodes(page);
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await expect(editor(page)).toContainText(second);
  await page.keyboard.press('Escape');
  // Words stay in the box after the editor closes, whereas a scanned barcode is cleared for the
  // next one.
  await expect(box(page)).toHaveValue('leche entera');
  await expect(rows(page).first()).toContainText(/LECHE/);
});

for (const [size, viewport] of Object.entries({ phone, desktop })) {
  test(`a category can be looked through to its last product on a ${size}`, async ({ page, shop }) => {
    await openInquiry(page, shop, viewport);
    await page.getByRole('button', { name: '分类' }).click();
    await page.getByRole('option', { name: '饮料', exact: true }).click();
    await page.getByRole('option', { name: '全部饮料' }).click();
    await expect(page.locator('#productCategoryFilterLabel')).toHaveText('饮料');
    // Scrolling to the last row makes the list load more, so both steps are repeated until the end
    // is reported. The short timeout lets the next scroll come soon instead of waiting out a full
    // check.
    await expect(async () => {
      await rows(page).last().scrollIntoViewIfNeeded();
      await expect(listLine(page)).toHaveText('已显示全部商品', { timeout: 500 });
    }).toPass();
    const listed = await barcodes(page);
    const all = await page.request.get(`${shop.url}/api/catalog/products/list?category=饮料&limit=5000`);
    const wanted: { barcode: string }[] = await all.json();
    // A set drops duplicates, so equal sizes mean that no product was listed twice while the pages
    // were joined. The next check ignores order and finds missing or foreign products.
    expect(new Set(listed).size).toBe(listed.length);
    expect(listed.toSorted()).toEqual(wanted.map(({ barcode }) => barcode).toSorted());
  });
}

test('the list follows the user: order, columns and what was sold', async ({ page, shop }) => {
  await openInquiry(page, shop);
  // It alone is longer than the screen.
  await expect.poll(() => page.evaluate(() => document.documentElement.scrollHeight)).toBe(desktop.height);
  await page.getByRole('button', { name: '界面设置' }).click();
  await page.locator('[name="column_visible_stock"]').check();
  await page.getByRole('button', { name: '保存', exact: true }).click();
  await expect(page.locator('th[data-column-key="stock"]')).toBeVisible();

  const prices = async (): Promise<number[]> => {
    const texts = await rows(page).locator('[data-column-key="retail_price"]').allInnerTexts();
    // Points and the currency sign go and the comma becomes a decimal point: `$ 2.500,00` turns
    // into `2500,00` and then into 2500.
    return texts.map((text) => Number(text.replace(/[^\d,]/g, '').replace(',', '.')));
  };
  const list = await page.request.get(`${shop.url}/api/catalog/products/list?limit=5000`);
  const products: { retail_price: number }[] = await list.json();
  // Without the comparison, numbers would be sorted as text, with 1000 before 900.
  const all = products.map(({ retail_price }) => retail_price).sort((one, other) => one - other);
  // The first click on the heading sorts upwards and the second downwards. `toReversed` returns a
  // new array, so `all` keeps its order.
  for (const wanted of [all, all.toReversed()]) {
    await page.locator('th[data-column-key="retail_price"]').click();
    // Both lists must be equally long, so the table has to show exactly the first fifty prices, or
    // all when there are fewer.
    await expect.poll(prices).toEqual(wanted.slice(0, 50));
  }

  await page.getByRole('button', { name: '销量' }).click();
  await box(page).fill('yerba mate');
  await box(page).press('Enter');
  const read = page.getByRole('button', { name: '读取销量' });
  const done = page.locator('#globalSearchStatus', { hasText: '已读取' });
  // Sales are either read already or offered behind a key. `isVisible` doesn't wait, so one of the
  // two has to be there before it's asked.
  await expect(read.or(done)).toBeVisible();
  if (await read.isVisible()) await read.click();
  await expect(done).toBeVisible();
  await expect(rows(page).first()).toContainText('售出');
});

test('products whose prices are linked are found by their code', async ({ page, shop }) => {
  await openInquiry(page, shop);
  const all = await page.request.get(`${shop.url}/api/catalog/products/list?limit=5000`);
  const products: { barcode: string; similar_code?: string }[] = await all.json();
  const code = products.find(({ similar_code }) => similar_code)?.similar_code ?? '';
  const linked = products.filter(({ similar_code }) => similar_code === code).map(({ barcode }) => barcode);
  // A group of one would show nothing about linked prices, so the data must hold at least two.
  expect(linked.length).toBeGreaterThan(1);
  await page.getByRole('button', { name: '价格联动' }).click();
  await box(page).fill(code);
  await box(page).press('Enter');
  // The count is waited for first, because `barcodes` would otherwise read the list from before
  // the search.
  await expect(rows(page)).toHaveCount(linked.length);
  expect((await barcodes(page)).toSorted()).toEqual(linked.toSorted());
});
