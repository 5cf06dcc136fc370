/*
 * Changes prices on a phone without a network and follows them until they reach the shop. Two
 * products get the same new price offline, and one of them is changed elsewhere meanwhile. Back
 * online, the undisputed price is sent by itself, while the other waits until the user has seen
 * the rival price and saves again.
 */
import { expectCopy } from './phone-copy';
import {
  changeElsewhere,
  editor,
  openInquiry,
  openProduct,
  price,
  readProduct,
  rowOf,
  someProducts,
} from './product-editor';
import { expect, phone, test } from './shop';

// Playwright's `tap` throws in a context without touch.
test.use({ host: 'android', viewport: phone, hasTouch: true });

test('prices changed without a network leave by themselves, but never over what somebody else has changed', async ({
  page,
  context,
  ownShop,
}) => {
  await openInquiry(page, ownShop);
  const products = await someProducts(page, ownShop, 2);
  const [free, taken] = products;
  if (!free || !taken) throw new Error('The shop has too few products.');
  const stored = async ({ barcode }: typeof free): Promise<number> =>
    (await readProduct(page, ownShop, barcode)).retail_price;
  await page.getByRole('button', { name: '设置', exact: true }).tap();
  await page.getByRole('button', { name: '数据库', exact: true }).tap();
  // The copy has to be complete before the network goes, as the phone works from it afterwards.
  await expectCopy(page, '核对一致');
  await page.getByRole('button', { name: '商品', exact: true }).tap();

  await context.setOffline(true);
  await page.getByRole('button', { name: '使用备份' }).tap();
  const saveAt = async (product: typeof free, amount: string): Promise<void> => {
    await openProduct(page, product);
    await price(page).fill(amount);
    await page.getByRole('button', { name: /不打印/ }).tap();
    await expect(editor(page)).toBeHidden();
  };
  // This product is saved twice, at 654300 and then at 65430, yet the button below counts 2
  // waiting and not 3: a later save replaces the earlier one of the same product.
  await saveAt(free, '654300');
  // That was a zero too many.
  for (const product of products) await saveAt(product, '65430');
  await expect(page.getByRole('button', { name: '待同步 2 件' })).toBeVisible();
  // Whoever is asked for the price reads the list.
  for (const { barcode } of products) await expect(rowOf(page, barcode)).toContainText('待同步$ 65.430');
  await changeElsewhere(page, ownShop, taken, { retail_price: 54320 });

  await context.setOffline(false);
  await expect.poll(() => stored(free)).toBe(65430);
  await expect(page.getByRole('button', { name: '待处理 1 件' })).toBeVisible();
  await expect(rowOf(page, free.barcode)).toContainText('$ 65.430');
  await expect(rowOf(page, taken.barcode)).toContainText('$ 54.320');
  await expect(page.locator('#marketSearchBody')).not.toContainText('待同步');
  await page.getByRole('button', { name: '待处理 1 件' }).tap();
  await page.getByRole('button', { name: '修改原输入' }).tap();
  await expect(price(page)).toHaveValue('65.430');
  await expect(page.locator('#posEditorStatus')).toContainText('别人也改了零售价（现在 $ 54.320）');
  // Opening the disputed input has written nothing: the shop still holds 54320. The save below,
  // made with that price in view, is what puts 65430 there.
  expect(await stored(taken)).toBe(54320);
  await page.getByRole('button', { name: /不打印/ }).tap();
  await expect.poll(() => stored(taken)).toBe(65430);
  await expect(page.getByRole('button', { name: /待处理|待同步/ })).toBeHidden();
});
