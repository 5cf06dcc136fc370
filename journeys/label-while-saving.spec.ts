import type { Page } from '@playwright/test';
import { editorPaths, type PosProduct, productParts } from '../contract/editor';
import { labelsOnPaper, printBars, scanForLabel } from './label-paper';
import {
  changeElsewhere,
  editor,
  field,
  orderFault,
  price,
  readProduct,
  showInquiry,
  someProducts,
} from './product-editor';
import { expect, openSignedIn, phone, test } from './shop';
import type { ShopProcess } from './shop-process';

test.use({ host: 'android', viewport: phone });

/** A handheld with a label of its own; the first product is the one in the editor. */
async function openOnHandheld(page: Page, shop: ShopProcess, count = 1): Promise<PosProduct[]> {
  // Must be registered before the page is opened, since it runs ahead of the page's own scripts.
  // The value is JSON, hence the inner quotes.
  await page.addInitScript(() => localStorage.setItem('stand-in:device', '"sunmi"'));
  await openSignedIn(page, shop);
  await showInquiry(page);
  // The template is stored under the account's key, so this comes after signing in and before the
  // first label.
  await printBars(page);
  const products = await someProducts(page, shop, count);
  await scanForLabel(page, products[0]?.barcode ?? '');
  return products;
}

const printKey = (page: Page) => editor(page).getByRole('button', { name: '保存并用蓝牙打印' });

test('a price is typed, one key is pressed, and the label is out before the shop has the price', async ({
  page,
  ownShop,
}) => {
  const [first, second] = await openOnHandheld(page, ownShop, 2);
  if (!first || !second) throw new Error('The shop has too few products.');
  // Anchored at both ends and with the barcode inside: only the first product's save is held up,
  // the second one's isn't.
  const save = { path: `^${editorPaths.product}${first.barcode}${productParts.editorSave}$`, method: 'POST' };
  await orderFault(page, ownShop, { ...save, kind: 'delay', ms: 120_000 });
  await price(page).fill('65430');
  await printKey(page).click();
  await expect.poll(() => labelsOnPaper(page)).toEqual([{ barcode: first.barcode, price: 65430 }]);
  // The label is out, yet the server still has the old price: printing didn't wait for the save.
  expect((await readProduct(page, ownShop, first.barcode)).retail_price).toBe(first.retail_price);

  // The next shelf needn't wait either.
  await scanForLabel(page, second.barcode);
  await price(page).fill('8880');
  await printKey(page).click();
  await expect.poll(() => labelsOnPaper(page)).toHaveLength(2);
  expect((await labelsOnPaper(page))[1]).toEqual({ barcode: second.barcode, price: 8880 });
  // The first save is held for up to two minutes; its price is expected only once the fault is
  // gone.
  await page.request.delete(`${ownShop.url}/__test/faults`);
  for (const [{ barcode }, stored] of [[first, 65430] as const, [second, 8880] as const])
    await expect.poll(async () => (await readProduct(page, ownShop, barcode)).retail_price).toBe(stored);
  // Still 2: a save that arrives late must not print its label again.
  expect(await labelsOnPaper(page)).toHaveLength(2);
});

test('new products get their labels while their user is at the next one', async ({ page, ownShop }) => {
  const [next] = await openOnHandheld(page, ownShop);
  // Opening the handheld left a product in the editor; it has to go before new ones are scanned.
  await editor(page).getByRole('button', { name: '取消' }).click();
  await orderFault(page, ownShop, { path: `^${editorPaths.products}$`, method: 'POST', kind: 'delay', ms: 2000 });
  const labels = ['7790000555558', '7790000555565'].map((barcode, index) => ({ barcode, price: 4000 + 10 * index }));
  for (const label of labels) {
    // Not `scanForLabel`: that waits for the product in the editor, and this barcode has none yet.
    await page.evaluate((code) => window.standIn?.scan(code), label.barcode);
    await page.getByRole('button', { name: '新建商品' }).click();
    await field(page, 'category_code').selectOption({ index: 1 }, { force: true });
    await field(page, 'name').fill('MERMELADA');
    await field(page, 'specification').fill('500');
    await field(page, 'unit_code').fill('g');
    await price(page).fill(String(label.price));
    await printKey(page).click();
    await expect(editor(page)).toBeHidden();
  }
  await scanForLabel(page, next?.barcode ?? '');
  // Exactly the two new labels, in the order of their creation, at 4000 and 4010; the product now
  // open adds none.
  await expect.poll(() => labelsOnPaper(page)).toEqual(labels);
});

test('when the shop refuses a save whose label is out, its user hears which label is wrong', async ({
  page,
  ownShop,
}) => {
  const [product] = await openOnHandheld(page, ownShop);
  if (!product) throw new Error('The shop has no product.');
  // Changed after the editor took the product in, so the save that follows starts from an outdated
  // state.
  await changeElsewhere(page, ownShop, product, { retail_price: 7770 });
  await price(page).fill('65430');
  await printKey(page).click();
  await expect(page.getByText(/刚打印的价签先不要贴/).first()).toContainText(product.name);
  expect(await labelsOnPaper(page)).toEqual([{ barcode: product.barcode, price: 65430 }]);
  expect((await readProduct(page, ownShop, product.barcode)).retail_price).toBe(7770);
});
