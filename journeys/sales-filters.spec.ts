/*
 * Compares the figures of the sales report with what the server answers for the same days and
 * filters, first unfiltered and then for two registers and cash in pesos. After that it opens the
 * payment breakdown and searches for a receipt by an amount taken from the list. The same test
 * runs at desktop size and at phone size, each against its own shop.
 */
import type { Page } from '@playwright/test';
import type { SalesDocuments } from '../contract/sales.ts';
import { desktop, expect, openSignedIn, phone, test } from './shop';
import type { ShopProcess } from './shop-process.ts';

/** What the server counts for the days that the list shows. */
async function taken(page: Page, shop: ShopProcess, filters: Record<string, string>): Promise<string> {
  // The dates come from the report's own fields, so both sides cover the same days whatever today
  // is.
  const day = (side: string): Promise<string> => page.locator(`#salesDocuments${side}`).inputValue();
  const query = new URLSearchParams({ start_date: await day('Start'), end_date: await day('End'), ...filters });
  const reply = await page.request.get(`${shop.url}/api/pos-sales/documents?${query}`);
  const { summary }: SalesDocuments = await reply.json();
  // The text has to match the page's: 12345.5 becomes 12.345,50.
  return summary.sale_amount.toLocaleString('es-AR', { minimumFractionDigits: 2 });
}

for (const [place, size, host] of [
  ['the browser', desktop, 'shop'],
  ['the phone app', phone, 'phoneShop'],
] as const) {
  test.describe(place, () => {
    test.use({ viewport: size });

    test('tells what two registers took in cash, how it was paid, and finds a receipt by its amount', async ({
      page,
      shop,
      phoneShop,
    }) => {
      const own = { shop, phoneShop }[host];
      await openSignedIn(page, own);
      // The report is opened once the page says that it is connected.
      await expect(page.locator('#posSyncButton')).toContainText('已连接');
      await page.locator('[data-tab="sales"]').click();
      const report = page.locator('#salesDocuments');
      await report.getByRole('button', { name: '近7天' }).click();
      const figures = page.locator('#salesDocumentsStats');
      // The server is asked once, before the expectation begins to wait; after that the page's
      // text alone is looked at again until it agrees.
      await expect(figures).toContainText(await taken(page, own, {}));

      // Opens a filter by the label it shows now, ticks the named options and applies them with
      // the confirm button.
      const choose = async (key: string, ...names: string[]): Promise<void> => {
        await report.getByRole('button', { name: key }).click();
        for (const name of names) await page.getByRole('option', { name }).click();
        await page.getByRole('button', { name: '确定', exact: true }).click();
      };
      // Register 2 is picked before 1, while the query names them as 1 and 2: the order of
      // choosing must not change the sum.
      await choose('全部收银台', '收银台 2', '收银台 1');
      await choose('全部收款类', '比索现金');
      await expect(figures).toContainText(await taken(page, own, { register: '["1","2"]', payment_method: 'pesos' }));

      await figures.getByRole('button', { name: '查看付款明细' }).click();
      const breakdown = page.getByRole('dialog', { name: '付款明细' });
      await expect(breakdown).toContainText('比索现金');
      await breakdown.getByRole('button', { name: '关闭' }).click();

      const amounts = page.locator('[data-sales-document-key="sale_amount"] .sales-document-value');
      const amount = await amounts.first().innerText();
      await page.getByRole('searchbox', { name: '单号或销售金额' }).fill(amount);
      await report.getByRole('button', { name: '销售金额搜索' }).click();
      // Several receipts may share the amount, so repeated values are folded into one. A single
      // receipt with another amount, or an empty list, keeps the poll waiting.
      await expect.poll(async () => [...new Set(await amounts.allInnerTexts())]).toEqual([amount]);
    });
  });
}
