/*
 * Saves a price that can't reach the shop and checks that it waits on the phone, outlives a reload
 * and is sent without another press. A second product is saved meanwhile, to show that one stuck
 * save doesn't hold up the others. The fault lies with the shop, so it stays in force through the
 * reload until the test lifts it.
 */
import {
  editor,
  openInquiry,
  openProduct,
  orderFault,
  price,
  readProduct,
  showInquiry,
  someProducts,
} from './product-editor';
import { expect, phone, test } from './shop';

test.use({ host: 'android', viewport: phone, hasTouch: true });

test('a price saved while the line is cut leaves by itself, also after the phone was off', async ({
  page,
  ownShop,
}) => {
  await openInquiry(page, ownShop);
  const [product, next] = await someProducts(page, ownShop, 2);
  if (!product || !next) throw new Error('The shop has too few products.');
  const isWaiting = page.getByRole('button', { name: /1 件/ });
  const saveAt = async (amount: string): Promise<void> => {
    await price(page).fill(amount);
    await page.getByRole('button', { name: '不打印并保存' }).tap();
    await expect(editor(page)).toBeHidden();
  };

  // The path holds the barcode, so saves of the other product get through.
  await orderFault(page, ownShop, { path: `${product.barcode}/editor-save$`, kind: 'abort' });
  await openProduct(page, product);
  await saveAt('65430');
  await expect(isWaiting).toBeVisible();
  // The others go on meanwhile.
  await openProduct(page, next);
  await saveAt('76540');
  await expect.poll(async () => (await readProduct(page, ownShop, next.barcode)).retail_price).toBe(76540);

  await page.reload();
  await showInquiry(page);
  await expect(isWaiting).toBeVisible();
  // Still the old price: the change exists only on the phone so far, and the reload has not sent
  // it.
  expect((await readProduct(page, ownShop, product.barcode)).retail_price).toBe(product.retail_price);
  await page.request.delete(`${ownShop.url}/__test/faults`);
  // Nobody presses anything here; the longer limit leaves the phone time to try again by itself.
  await expect
    .poll(async () => (await readProduct(page, ownShop, product.barcode)).retail_price, { timeout: 60_000 })
    .toBe(65430);
  await expect(isWaiting).toBeHidden();
  // The list has to follow too, with a dot between the thousands: 65430 reads 65.430.
  await expect(page.locator('#marketSearchBody [data-market-row]', { hasText: product.barcode })).toContainText(
    '65.430',
  );
});
