/*
 * Drives the product search on a phone-sized touch screen with the Android host. The first test is
 * one chain: it finds a product by words, changes its price, waits for the phone's copy, then goes
 * offline and searches that copy by words and by code. The second makes the lookup of a code fail
 * and checks that the row already listed outlives the failure.
 */
import { expectCopy } from './phone-copy';
import { changePrice, editor, lookUp, openInquiry, orderFault, someProduct } from './product-editor';
import { expect, openSignedIn, phone, test } from './shop';

test.use({ viewport: phone, hasTouch: true, host: 'android' });

test('the phone finds products by their words, also where no signal reaches', async ({ page, ownShop }) => {
  const box = page.getByRole('combobox', { name: '查询商品' });
  const products = page.locator('#marketSearchBody [data-market-row]');
  // The text filter matches the editor only while it shows data from the phone's copy, so a live
  // product can't satisfy the later checks.
  const copy = editor(page).filter({ hasText: '手机备份里的资料' });
  const close = (): Promise<void> => copy.getByRole('button', { name: '取消' }).click();
  const look = async (text: string): Promise<void> => {
    await box.fill(text);
    await box.press('Enter');
  };
  await openSignedIn(page, ownShop);
  await page.getByRole('button', { name: '关键词' }).click();
  await look('yerba mate');
  await expect(products.first()).toContainText('YERBA MATE');
  const barcode = (await products.first().getAttribute('data-barcode')) ?? '';

  // The words come back in the other order below, and 7770 must read `$ 7.770` in the row found by
  // its code.
  await changePrice(page, ownShop, barcode, 7770);
  await look('mate yerba');
  await expect(products.filter({ hasText: barcode })).toContainText('$ 7.770');

  await expectCopy(page);
  // Only after the copy is there: offline, the searches below have nothing else to answer them.
  await page.context().setOffline(true);
  await page.getByRole('button', { name: '使用备份' }).click();
  await look('yerba');
  await products.nth(1).tap();
  await expect(copy).toContainText('零售价');
  await close();

  await page.getByRole('button', { name: '条码', exact: true }).click();
  // A zero in front of the code must still lead to the same product.
  await look(`0${barcode}`);
  await expect(copy).toContainText(barcode);
  await close();
  await look('7790000000001');
  await expect(page.locator('#globalSearchStatus')).toContainText('手机备份里没有条码 7790000000001');
});

test('a product that the phone lists stays, although the shop can’t answer for its code', async ({ page, ownShop }) => {
  await openInquiry(page, ownShop);
  const { barcode } = await someProduct(page, ownShop);
  const listed = page.locator('#marketSearchBody [data-market-row]').filter({ hasText: barcode });
  await expect(listed).toBeVisible();
  await orderFault(page, ownShop, { path: '/pos-barcode-resolution/', kind: 'status', status: 500 });
  await lookUp(page, barcode);
  await page.getByRole('dialog', { name: '商品数据库没有响应' }).getByRole('button', { name: '关闭' }).click();
  await expect(page.locator('#globalSearchStatus')).toContainText('查询失败');
  await expect(listed).toBeVisible();
});
