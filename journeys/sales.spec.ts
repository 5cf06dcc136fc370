/*
 * Opens the sales by category in a browser, a desktop shell and a phone app, and compares the
 * shown amount with the server's for the same days. It does so for yesterday and for the last
 * seven days, then goes to another report and back to see that the choice of days has held.
 */
import type { Page } from '@playwright/test';
import type { CategorySales } from '../contract/sales.ts';
import { desktop, expect, openSignedIn, phone, test } from './shop';
import type { ShopProcess } from './shop-process.ts';

/** The days that a report's fields hold. */
const chosenDays = (page: Page): Promise<string[]> =>
  page
    .locator('#salesCategoriesStart, #salesCategoriesEnd')
    .evaluateAll((fields) => fields.map((field) => (field as HTMLInputElement).value));

/**
 * The pair comes from chosenDays, which lists the fields in document order, so the start field has
 * to stand before the end field on the page.
 */
async function takenByCategory(page: Page, shop: ShopProcess, [start = '', end = '']: string[]): Promise<string> {
  const reply = await page.request.get(`${shop.url}/api/pos-sales/categories?start_date=${start}&end_date=${end}`);
  const { summary }: CategorySales = await reply.json();
  // Rounded to whole pesos like the figure it is compared with: 12345.6 becomes 12.346.
  return Math.round(summary.amount).toLocaleString('es-AR');
}

for (const [place, size, host] of [
  ['the browser', desktop, 'shop'],
  ['the desktop shell', desktop, 'desktopShop'],
  ['the phone app', phone, 'phoneShop'],
] as const) {
  test.describe(place, () => {
    test.use({ viewport: size });

    test('shows what each category took, for the days that were chosen last', async ({
      page,
      shop,
      desktopShop,
      phoneShop,
    }) => {
      const own = { shop, desktopShop, phoneShop }[host];
      await openSignedIn(page, own);
      // An exact name keeps out regions whose longer name merely contains these words.
      const report = page.getByRole('region', { name: '分类销售', exact: true });
      const open = async (name: string): Promise<void> =>
        page.getByRole('navigation', { name: '销售管理' }).getByRole('button', { name }).click();
      await page.locator('[data-tab="sales"]').click();
      await open('分类');
      await report.getByRole('button', { name: '昨天' }).click();
      const yesterday = await chosenDays(page);
      // Yesterday is a single day, so both ends of the range must be equal.
      expect(yesterday[0]).toBe(yesterday[1]);
      await expect(page.locator('#salesCategoriesStats')).toContainText(await takenByCategory(page, own, yesterday));

      await report.getByRole('button', { name: '近7天' }).click();
      await expect(page.locator('#salesCategoriesStats')).toContainText(
        await takenByCategory(page, own, await chosenDays(page)),
      );
      // Going to another report and back would lose a choice that belongs to the open view alone.
      await open('税票');
      await open('分类');
      await expect(report.getByRole('button', { name: '近7天' })).toHaveAttribute('aria-pressed', 'true');
    });
  });
}
