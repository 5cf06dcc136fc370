/*
 * Follows the way from a wholesaler's offer into the product editor and back, by keyboard in the
 * desktop shell and by touch in the phone app. Both tests open the analysis, pick a product,
 * change its price with raisePrice, save, and expect the table to show the new price at the place
 * they left.
 */
import type { Page } from '@playwright/test';
import { editor, price, saveKey } from './product-editor';
import { desktop, expect, phone, test } from './shop';
import { openAnalysis } from './wholesaler-prices';

const names = (page: Page) => page.locator('#resultsBody .purchase-product-editable:has(.pa-tier-product-name)');

/** Changes the price of the product in the editor, so that nobody has to be asked; answers how the table writes it. */
async function raisePrice(page: Page): Promise<string> {
  await expect(editor(page)).toBeVisible();
  // Turns the Argentine notation into a number: 1.234,50 becomes 1234.50.
  const now = Number((await price(page).inputValue()).replaceAll('.', '').replace(',', '.'));
  // Rounds up to a full thousand and adds 540, so the price always rises, by at least 540: 1234.5
  // gives 2540, and 1000 gives 1540.
  const next = Math.ceil(now / 1000) * 1000 + 540;
  await price(page).fill(String(next));
  return `$\u00a0${next.toLocaleString('es-AR', { useGrouping: true })}`;
}

test.describe('in the desktop shell', () => {
  test.use({ host: 'windows', viewport: desktop });

  test('the keyboard leads from an offer into its product, and back to the same row with the new price', async ({
    page,
    ownShop,
  }) => {
    await openAnalysis(page, ownShop);
    await names(page).first().focus();
    // Forty steps lead far down the table, so the focused row has to be scrolled into view.
    for (let step = 0; step < 40; step++) await page.keyboard.press('ArrowDown');
    const row = page.locator('#resultsBody > tr:has(:focus)');
    await expect(row.locator(':focus')).toBeInViewport({ ratio: 1 });
    const id = await row.getAttribute('data-purchase-row-id');
    // The part of the id before the colon names the product's own row, which carries the store
    // price.
    const product = page.locator(`#resultsBody > [data-purchase-row-id="${id?.split(':')[0]}"]`);
    await page.keyboard.press('Enter');
    const shown = await raisePrice(page);
    await saveKey(page).press('Enter');
    await expect(editor(page)).toBeHidden();
    await expect(product.locator('.price-cell-store')).toContainText(shown);
    await expect(page.locator(`[data-purchase-row-id="${id}"] [role="button"]`)).toBeFocused();
  });
});

test.describe('in the phone app', () => {
  test.use({ host: 'android', viewport: phone, hasTouch: true });

  test('a thumb leads from an offer into its product and back', async ({ page, ownShop }) => {
    await openAnalysis(page, ownShop);
    await page.getByLabel('在结果里查找').fill('yerba');
    await page.getByRole('button', { name: '查询', exact: true }).tap();
    const name = names(page).filter({ hasText: 'YERBA' }).nth(3);
    await name.tap();
    const shown = await raisePrice(page);
    await page.getByRole('button', { name: '不打印并保存' }).tap();
    await expect(editor(page)).toBeHidden();
    await expect(page.locator('#resultsBody > .pa-last-opened .price-cell-store')).toContainText(shown);
    await expect(page.locator('#resultsBody > .pa-last-opened')).toBeInViewport();
  });
});
