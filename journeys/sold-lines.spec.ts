/*
 * Moves between the list of sold lines, the receipts behind them and the product editor, and
 * checks that the way back leads to where it began. `findMilk` brings the journeys to the same
 * list, with thirty days chosen and a search for one word. `followSales` then records which sales
 * requests go out, so a journey can prove that a step was answered from what the page holds, or
 * that it asked by itself. It has to be called after the search, whose own requests would
 * otherwise count.
 */
import type { Page } from '@playwright/test';
import { desktop, expect, openSignedIn, phone, test } from './shop';

/** What is asked of the shop's sales from now on; who may be chosen is read beside it. */
function followSales(page: Page): string[] {
  // The array is returned at once and goes on filling, so callers read it later. Paths are kept
  // without their query and can be compared whole.
  const asked: string[] = [];
  page.on('request', (request) => {
    const path = new URL(request.url()).pathname;
    if (/pos-sales\/(details|receipt-lines)/.test(path)) asked.push(path);
  });
  return asked;
}

const lines = (page: Page) => page.locator('#salesDetailCards article');
const back = (page: Page) => page.locator('#backToSalesDocuments');

async function findMilk(page: Page): Promise<void> {
  // A page that still looks for its way to the shop asks again once it has found it.
  await expect(page.locator('#posSyncButton')).toContainText('已连接');
  await page.locator('[data-tab="sales"]').click();
  await page.locator('[data-sales-tab="details"]').click();
  // A label alone could match a button elsewhere on the page; `and` keeps the one that also
  // carries the attribute.
  await page.getByRole('button', { name: '最近30天' }).and(page.locator('[data-sales-details-quick]')).click();
  await page.locator('#salesDetailsProductSearch').fill('leche');
  await page.locator('#salesDetailsProductSearch').press('Enter');
  await expect(page.locator('#salesDetailsStats')).toContainText('销售金额');
  await expect(lines(page).first()).toContainText(/leche/i);
  // The newest of all sales may have been milk, too.
  await expect(lines(page).filter({ hasNotText: /leche/i })).toHaveCount(0);
}

test.describe('in the browser', () => {
  test.use({ viewport: desktop });

  test('a sold line leads to its receipt, and back to the same place without asking again', async ({ page, shop }) => {
    await openSignedIn(page, shop);
    await findMilk(page);
    // The 21st line lies down the list, so the page has to scroll to it; near the top the place
    // could be 0, and a page that forgot it would pass.
    const line = lines(page).nth(20);
    const name = await line.getByRole('heading').textContent();
    await line.scrollIntoViewIfNeeded();
    const place = await page.evaluate(() => scrollY);
    const asked = followSales(page);
    await line.getByRole('button', { name: '查看单据' }).click();
    await expect(page.locator('#salesDetailsStats')).toContainText('单据金额');
    await expect(lines(page).filter({ hasText: name ?? '' })).not.toHaveCount(0);
    await back(page).click();
    await expect(line).toContainText(name ?? '');
    await expect.poll(() => page.evaluate(() => scrollY)).toBe(place);
    // One request for two steps: the receipt was fetched, the list on the way back was not.
    expect(asked).toEqual(['/api/pos-sales/receipt-lines']);
  });

  test('weeks and months are searched by themselves, before they are over', async ({ page, shop }) => {
    await openSignedIn(page, shop);
    await findMilk(page);
    const asked = followSales(page);
    // After 本周, with index 0, the count must reach 1, and after 本月 it must reach 2, though no
    // search key is pressed.
    for (const [index, range] of ['本周', '本月'].entries()) {
      await page.getByRole('button', { name: range }).and(page.locator('[data-sales-details-quick]')).click();
      await expect.poll(() => asked.length).toBe(index + 1);
    }
  });

  test('the sales of one cashier stand alone', async ({ page, shop }) => {
    await openSignedIn(page, shop);
    await findMilk(page);
    // The name comes from the list itself, so the test needs no fixed cashier: `收银员：` is cut off
    // and the rest is chosen as an option.
    const cashier = ((await lines(page).first().getByText('收银员：').textContent()) ?? '').replace('收银员：', '');
    await page.getByRole('button', { name: '全部收银员' }).filter({ visible: true }).click();
    await page.getByRole('option', { name: cashier }).click();
    await expect(lines(page).filter({ hasNotText: cashier })).toHaveCount(0);
    // An empty list would pass the count above, so a line must be there.
    await expect(lines(page).first()).toContainText(cashier);
  });

  test('a receipt from the list leads back to the list, whatever was looked for before', async ({ page, shop }) => {
    await openSignedIn(page, shop);
    await findMilk(page);
    await lines(page).first().getByRole('button', { name: '查看单据' }).click();
    await expect(back(page)).toContainText('返回销售明细');
    // The documents are entered after a receipt was opened from another list; the way back must
    // follow the later one.
    await page.locator('[data-sales-tab="documents"]').click();
    await page.locator('[data-sales-range="30"][data-sales-prefix="salesDocuments"]').click();
    // No single day has a thousand: the list is drawn anew with these figures.
    await expect(page.locator('#salesDocumentsStats')).toContainText(/\d\.\d{3} 张/);
    await page.locator('#salesDocumentsBody [data-receipt-no]').first().click();
    await expect(back(page)).toContainText('返回销售单据');
    await back(page).click();
    await expect(page.locator('#salesDocumentsBody [data-receipt-no]').first()).toBeVisible();
  });
});

test.describe('in the phone app', () => {
  test.use({ viewport: phone });

  test('a product’s latest sale leads to its receipt, and back to the product', async ({ page, phoneShop }) => {
    await openSignedIn(page, phoneShop);
    await findMilk(page);
    const barcode = (await lines(page).first().locator('.detail-base-meta span').textContent()) ?? '';
    await page.locator('[data-tab="priceSearch"]').click();
    const box = page.getByRole('combobox', { name: '查询商品' }).filter({ visible: true });
    await box.fill(barcode);
    await box.press('Enter');
    const editor = page.locator('#posProductEditor');
    await editor.locator('#togglePosRecentSales').click();
    await editor.locator('#posRecentSalesBody [data-recent-position]').first().click();
    await editor.getByRole('button', { name: '打开单据' }).click();
    await expect(lines(page).filter({ hasText: barcode })).not.toHaveCount(0);
    // Recording starts with the receipt already open, so the empty list at the end speaks of the
    // way back alone.
    const asked = followSales(page);
    await back(page).click();
    await expect(editor.locator('#posRecentSalesBody tr').first()).toBeVisible();
    expect(asked).toEqual([]);
  });
});
