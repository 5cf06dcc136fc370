/*
 * Sorts a month of receipts by amount, opens one from the second page and checks that the way back
 * ends at the same row. The expected order comes from the server, asked for the days in the page's
 * own fields. A last test cuts the connection to the sales data and checks that the old figures
 * stay, marked as such, until a new query succeeds.
 */
import type { Page } from '@playwright/test';
import type { SalesDocuments } from '../contract/sales.ts';
import { desktop, expect, openSignedIn, phone, test } from './shop';
import type { ShopProcess } from './shop-process.ts';

const receipts = (page: Page) => page.locator('.sales-document-row');
const figures = (page: Page) => page.locator('#salesDocumentsStats');

async function openReceipts(page: Page, shop: ShopProcess): Promise<void> {
  await openSignedIn(page, shop);
  await page.locator('[data-tab="sales"]').filter({ visible: true }).click();
  await page.getByRole('region', { name: '销售单据' }).getByRole('button', { name: '最近30天' }).click();
  // No single day has a thousand: today's figures stand there first.
  await expect(figures(page)).toContainText(/\d\.\d{3} 张/);
}

async function dearestReceipts(page: Page, shop: ShopProcess): Promise<string[]> {
  const field = (id: string): Promise<string> => page.locator(`#salesDocuments${id}`).inputValue();
  const query = new URLSearchParams({ start_date: await field('Start'), end_date: await field('End') });
  // Forty receipts in one answer cover the first two pages of the list.
  for (const [name, value] of Object.entries({ sort_key: 'sale_amount', sort_direction: 'desc', page_size: '40' })) {
    query.set(name, value);
  }
  const reply: SalesDocuments = await (await page.request.get(`${shop.url}/api/pos-sales/documents?${query}`)).json();
  return reply.items.map(({ receipt_no }) => receipt_no);
}

for (const [place, size, host] of [
  ['the browser', desktop, 'shop'],
  ['the phone app', phone, 'phoneShop'],
] as const) {
  test.describe(place, () => {
    test.use({ viewport: size });

    test('finds the dearest receipts of a month, and leads from each back to where it stood', async ({
      page,
      shop,
      phoneShop,
    }) => {
      const own = { shop, phoneShop }[host];
      await openReceipts(page, own);
      const dearest = await dearestReceipts(page, own);
      await page.getByRole('button', { name: '总金额排序' }).click();
      // The button's name changes with its state: after the first click it is called ascending,
      // and the second click turns the order round, so the dearest comes first.
      await page.getByRole('button', { name: '总金额升序' }).click();
      await expect(receipts(page).first()).toContainText(dearest[0] ?? '');
      await page.getByRole('button', { name: '下一页' }).filter({ visible: true }).click();
      // A page holds twenty rows, indexes 0 to 19, so the second begins with index 20.
      await expect(receipts(page).first()).toContainText(dearest[20] ?? '');

      // Counting from zero, this is the sixteenth row of the second page. The way back must
      // restore both the page and the scroll position.
      const wanted = receipts(page).nth(15);
      await wanted.scrollIntoViewIfNeeded();
      // Read before the click, while the list is still the view that is shown.
      const receipt = (await wanted.getAttribute('data-receipt-no')) ?? '';
      await wanted.click();
      await expect(page.locator('#salesSelectedDocumentTitle')).toContainText(receipt);
      await expect(page.locator('#salesDetailsStats')).toContainText('$');
      await page.getByRole('button', { name: '返回销售单据' }).click();
      // It is not enough that the row exists in the document; it must be on the screen.
      await expect(page.locator(`[data-receipt-no="${receipt}"]`)).toBeInViewport();
    });
  });
}

test('without a line the former figures stay, and say so', async ({ page, shop }) => {
  await openReceipts(page, shop);
  const before = await figures(page).innerText();
  // Requests for sales data break off from here on, while the rest of the page keeps its
  // connection.
  await page.route(/\/api\/pos-sales\//, (route) => route.abort());
  await page.getByRole('region', { name: '销售单据' }).getByRole('button', { name: '昨天' }).click();
  await expect(page.locator('#salesRetainedStatus')).toHaveText('部分数据未更新，保留上次结果');
  // Compared once the notice is there, so the failed request has already had its chance to clear
  // the figures.
  expect(await figures(page).innerText()).toBe(before);
  await page.unroute(/\/api\/pos-sales\//);
  await page.getByRole('button', { name: '查询', exact: true }).click();
  await expect(page.locator('#salesRetainedStatus')).toBeHidden();
  // The days are now yesterday's, so figures that differ from the month's show that a new answer
  // was taken in.
  await expect.poll(() => figures(page).innerText()).not.toBe(before);
});
