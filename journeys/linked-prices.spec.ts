/*
 * Changes the price of one product out of three that share a code, and carries it to the second
 * but not to the third. The products are looked up through the shop's own answers, the change is
 * made by hand in the editor, and the result is read from the shop again. It runs once in a
 * desktop browser and once as the phone app, whose save buttons differ.
 */
import { catalogPaths, type SimilarCodes } from '../contract/catalog';
import type { PosProduct } from '../contract/editor';
import { inquiryPaths, type SimilarProducts } from '../contract/inquiry';
import { editor, field, openInquiry, openProduct, price, readProduct } from './product-editor';
import { desktop, expect, phone, test } from './shop';

for (const [host, viewport, save] of [
  [undefined, desktop, '保存 F12'],
  ['android', phone, '不打印并保存'],
] as const) {
  test.describe(host ?? 'browser', () => {
    test.use({ host, viewport });

    test('a new price is carried to a product with the same code, and to no other', async ({ page, ownShop }) => {
      await openInquiry(page, ownShop);
      const read = async <Reply>(path: string): Promise<Reply> => (await page.request.get(ownShop.url + path)).json();
      const codes = await read<SimilarCodes>(catalogPaths.similarCodes);
      // Exactly three, so that one can be edited, one linked and one left alone.
      const code = codes.items.find(({ product_count }) => product_count === 3)?.code ?? '';
      const query = new URLSearchParams({ code });
      const linked = (await read<SimilarProducts>(`${inquiryPaths.similarProducts}?${query}`)).items;
      const [first, second, third] = linked.map(({ barcode }) => barcode);
      if (!first || !second || !third) throw new Error('The shop has no three products with the same code.');
      // Taken before the edit, to compare the whole product at the end and not just its price.
      const before: PosProduct = await readProduct(page, ownShop, third);

      await openProduct(page, { barcode: first });
      await expect(field(page, 'similar_code')).toHaveValue(code);
      await price(page).fill('98760');
      await editor(page).getByRole('button', { name: save }).click();
      const question = page.getByRole('dialog', { name: '是否一起修改价格联动商品？' });
      // The third product stays unticked: that is what keeps it out of the change.
      await question.getByLabel(second).check({ force: true });
      for (const value of ['成本价', '总费用', '利润']) await question.getByLabel(value).uncheck({ force: true });
      await question.getByRole('button', { name: '批量修改' }).click();

      await page.getByRole('button', { name: '预览修改' }).click();
      const preview = page.getByRole('dialog', { name: '预览修改' });
      // One article, for the second product.
      await expect(preview.getByRole('article')).toHaveCount(1);
      await expect(preview.getByRole('article')).toContainText('98.760');
      await preview.getByRole('button', { name: '保存不打印' }).click();
      await expect(preview).toBeHidden();

      const prices = await Promise.all([first, second].map((barcode) => readProduct(page, ownShop, barcode)));
      // `98760` as typed, `98.760` in the preview and 98_760 in the shop are the same price.
      expect(prices.map(({ retail_price }) => retail_price)).toEqual([98_760, 98_760]);
      expect(await readProduct(page, ownShop, third)).toEqual(before);
    });
  });
}
