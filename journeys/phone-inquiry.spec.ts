/*
 * Follows one member of staff through the phone's inquiry: they put the category key on show,
 * search for a word within a category, and leave each layer with the phone's back key. The steps
 * build on one another: the key has to survive a reload before a category can be chosen with it,
 * and the last part counts which layers are still open.
 */
import { expect, openSignedIn, phone, test } from './shop';

test.use({ viewport: phone, hasTouch: true });

test('staff arrange the phone’s search keys, and look for words in a category', async ({ page, phoneShop }) => {
  // True means that the app has used the press to close something, false that nothing was left to
  // close. Without the bridge the result is undefined, which fails the checks.
  const back = () => page.evaluate(() => window.VarnoNativeBack?.consume());
  const key = (name: string) => page.locator('#androidInquiryActions').getByRole('button', { name });
  const products = page.locator('[data-market-row]');

  await openSignedIn(page, phoneShop);
  await page.getByRole('button', { name: '商品', exact: true }).tap();
  await expect(products.first()).toBeVisible();
  await expect(key('分类')).toBeHidden();
  const settings = page.locator('#inquiryTableSettingsDialog');
  await page.getByRole('button', { name: '界面设置' }).tap();
  // With force, Playwright ticks the box without first checking that it is visible and uncovered.
  await settings.getByRole('checkbox', { name: '显示分类' }).check({ force: true });
  await settings.getByRole('button', { name: '保存' }).tap();
  await page.reload();

  await key('全部分类').tap();
  await page.getByRole('button', { name: '饮料的二级分类' }).tap();
  await page.getByRole('button', { name: '全部饮料' }).tap();
  await expect(key('饮料')).toBeVisible();
  await page.getByRole('combobox', { name: '查询商品' }).fill('naranja');
  await page.getByRole('button', { name: '在所选分类里搜索' }).tap();
  // An empty list would pass this as well, so the next line asks for a product that does match.
  await expect(products.filter({ hasNotText: /naranja/i })).toHaveCount(0);
  await expect(products.first()).toContainText(/naranja/i);

  await page.getByRole('button', { name: '点击询价查看使用说明' }).tap();
  const help = page.getByRole('dialog', { name: '怎样查商品' });
  await expect(help).toContainText('手机扫码查询');
  expect(await back()).toBe(true);
  await expect(help).toBeHidden();
  await page.getByRole('button', { name: '设置', exact: true }).tap();
  // The calls run one after the other, from left to right, each closing one layer until the third
  // finds none.
  expect([await back(), await back(), await back()], 'the settings, the search, the app').toEqual([true, true, false]);
  await expect(page.locator('#priceSearch')).toBeVisible();
});
