/*
 * Plays a barcode scanner against the product editor, once in a plain browser and once in the
 * Windows shell. The first test scans product after product and compares the stored records, so
 * that digits landing in a price field would show. The second holds back one lookup while another
 * code is scanned, to settle which answer wins. Both wait for the connected badge before the first
 * scan.
 */
import { inquiryPaths } from '../contract/inquiry';
import { editor, price, readProduct, someProducts } from './product-editor';
import { scan } from './scanner';
import { desktop, expect, openSignedIn, test } from './shop';

test.use({ viewport: desktop });

for (const host of [undefined, 'windows'] as const) {
  test.describe(host ?? 'browser', () => {
    test.use({ host });

    test('one product after another is scanned, and no code becomes a price', async ({ page, ownShop }) => {
      await openSignedIn(page, ownShop);
      await expect(page.locator('#clientSurfaceBadgeConnection')).toHaveText(/已连接/);
      const [first, second, third] = await someProducts(page, ownShop, 3);
      if (!first || !second || !third) throw new Error('The shop has too few products.');
      const isOpen = ({ barcode }: { barcode: string }) =>
        expect(page.locator('#posEditorBarcode')).toHaveText(barcode);

      // Straight after sign-in, and into whatever field the cursor stands in.
      await scan(page, first.barcode);
      await expect(editor(page)).toBeVisible();
      await isOpen(first);
      await scan(page, second.barcode);
      await isOpen(second);
      await expect(editor(page)).toBeVisible();
      // The second code was typed while the first product was open, so an unchanged record proves
      // that none of its digits were saved there.
      expect(await readProduct(page, ownShop, first.barcode)).toEqual(first);

      // Whoever forgot to save what he typed is asked.
      await price(page).fill('65430');
      await scan(page, third.barcode);
      await page.getByRole('button', { name: '保存，再开下一件' }).click();
      await isOpen(third);
      await expect(editor(page)).toBeVisible();
      // Polled, since the third product may be open before the save can be read. The unchanged
      // cost shows that the typed figure went to the retail price alone.
      await expect
        .poll(() => readProduct(page, ownShop, second.barcode))
        .toMatchObject({ retail_price: 65430, cost_price: second.cost_price });
      expect(await readProduct(page, ownShop, third.barcode)).toEqual(third);
    });

    test('the newest of several scans counts, however slow the answers are', async ({ page, ownShop }) => {
      await openSignedIn(page, ownShop);
      await expect(page.locator('#clientSurfaceBadgeConnection')).toHaveText(/已连接/);
      await page.locator('[data-tab="priceSearch"]').first().click();
      const [first, second] = await someProducts(page, ownShop, 2);
      if (!first || !second) throw new Error('The shop has too few products.');
      const path = `**${inquiryPaths.barcodeResolution}${first.barcode}`;
      let answer = (): void => {};
      const isAnswered = new Promise<void>((resolve) => {
        answer = resolve;
      });
      await page.route(path, async (route) => {
        // Holds the first lookup until `answer()` is called, which happens after the second scan.
        await isAnswered;
        await route.continue();
      });
      // Set up before the scan, or a quick request could pass unnoticed.
      const isAsked = page.waitForRequest(path);
      await scan(page, first.barcode);
      await isAsked;
      await scan(page, second.barcode);
      answer();
      await expect(page.locator('#posEditorBarcode')).toHaveText(second.barcode);
      await expect(editor(page)).toBeVisible();
      await page.keyboard.press('Escape');
      await expect(editor(page)).toBeHidden();
      await expect(page.getByRole('combobox', { name: '查询商品' })).toBeFocused();
    });
  });
}
