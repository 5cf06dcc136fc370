/*
 * Checks that product changes kept on an Android phone reach the shop without silently replacing
 * newer work. `keepChange` plants such a change through the phone's bridge, a reload makes the app
 * offer it, and the test then works through the list as a user would. `changeElsewhere` plays the
 * other person and `orderFault` spoils a save on its way. What counts in the end is the product
 * read back from the shop.
 */
import type { Page } from '@playwright/test';
import type { PosProduct } from '../contract/editor';
import { changeElsewhere, openInquiry, orderFault, readProduct, someProduct, someProducts } from './product-editor';
import { expect, phone, test } from './shop';

test.use({ host: 'android', viewport: phone, hasTouch: true });

/** As versions of the app without a queue of saves keep it; the page tells the phone whose change it is. */
async function keepChange(page: Page, { barcode }: PosProduct, changes: object): Promise<void> {
  // Runs inside the page. The bridge wants to know whose change it is, and the page passes that
  // when it lists drafts. So the listing is wrapped for one refresh, its arguments are reused to
  // save the change, and the original is put back. It works only if the refresh lists drafts
  // before it returns; otherwise the answer is false and the caller tries again.
  const keep = ([barcode, changes]: [string, string]): boolean => {
    const phone = window.VarnoAndroid;
    const list = phone?.listProductDrafts;
    if (!phone || !list) return false;
    let isKept = false;
    phone.listProductDrafts = (...owner) => {
      // An answer with `"error"` in it means that the phone refused the change.
      isKept = !phone.saveProductDraft?.(...owner, barcode, changes).includes('"error"');
      return list(...owner);
    };
    window.VarnoProductSaveQueueUI?.refreshPending();
    phone.listProductDrafts = list;
    return isKept;
  };
  // It keeps changes of the products that it has copied.
  await expect(page.locator('#androidProductBackupStatus')).toContainText('种商品', { timeout: 60_000 });
  // Tried again until the phone accepts it, since the copy or the page may not be ready at the
  // first attempt.
  await expect.poll(() => page.evaluate(keep, [barcode, JSON.stringify(changes)] as [string, string])).toBe(true);
}

test('what the phone changed without the database overwrites nobody’s work unasked', async ({ page, ownShop }) => {
  await openInquiry(page, ownShop);
  const [product, other] = await someProducts(page, ownShop, 2);
  if (!product || !other) throw new Error('The shop has too few products.');
  // The price will clash with the 54320 set elsewhere, but nobody else touches the stock of 7.
  // That's why the question later has one group and not two.
  await keepChange(page, product, { retail_price: 65430, safe_stock: 7 });
  await keepChange(page, other, { retail_price: 76540 });
  await changeElsewhere(page, ownShop, product, { retail_price: 54320 });

  await page.reload();
  await page.getByRole('dialog').getByRole('button', { name: '查看修改' }).tap();
  const rowOf = ({ barcode }: PosProduct) => page.getByRole('listitem').filter({ hasText: barcode });
  const syncKey = (of: PosProduct) => rowOf(of).getByRole('button', { name: '同步', exact: true });
  await syncKey(product).tap();
  const question = page.getByRole('dialog', { name: '商品修改冲突' });
  await expect(question.getByRole('group')).toHaveCount(1);
  // Somebody is quicker once more.
  await changeElsewhere(page, ownShop, await readProduct(page, ownShop, product.barcode), { retail_price: 43210 });
  // The phone's 65430 is chosen against 54320, but the shop holds 43210 by now. The answer is out
  // of date, so the change goes back to the list and the question is asked anew.
  await question.getByText('手机改成').tap();
  await question.getByRole('button', { name: '确认选择' }).tap();
  await rowOf(product).getByRole('button', { name: '放回待同步' }).tap();
  await syncKey(product).tap();
  await question.getByText('$ 43.210,00').tap();
  await question.getByRole('button', { name: '确认选择' }).tap();
  await expect(rowOf(product)).toHaveCount(0);
  // The price is the other person's, as chosen in the second round, and the stock still comes from
  // the phone.
  expect(await readProduct(page, ownShop, product.barcode)).toMatchObject({ retail_price: 43210, safe_stock: 7 });

  // It is stored, and the answer is lost.
  await orderFault(page, ownShop, { path: 'editor-save$', method: 'POST', kind: 'abort', hits: 'answer' });
  await syncKey(other).tap();
  // With the answer lost, the phone can't know whether the save arrived, so it offers to check the
  // result. The price below shows that the change did get there.
  await rowOf(other).getByRole('button', { name: '核对结果' }).tap();
  await expect(page.locator('#offlineProductDraftsCard')).toBeHidden();
  expect((await readProduct(page, ownShop, other.barcode)).retail_price).toBe(76540);
});

test('a kept change that the shop has only half stored is completed when its result is checked', async ({
  page,
  ownShop,
}) => {
  await openInquiry(page, ownShop);
  const product = await someProduct(page, ownShop);
  const stored = () => readProduct(page, ownShop, product.barcode);
  await keepChange(page, product, { retail_price: 65430, chinese_name: '葵花籽油' });
  await page.reload();
  await page.getByRole('dialog').getByRole('button', { name: '查看修改' }).tap();
  await orderFault(page, ownShop, { path: 'editor-save$', method: 'POST', kind: 'half-saved' });
  await page.getByRole('button', { name: '同步', exact: true }).tap();
  await expect(page.getByRole('button', { name: '核对结果' })).toBeEnabled();
  // The half that arrived is the price; the name is still the one from before.
  expect(await stored()).toMatchObject({ retail_price: 65430, chinese_name: product.chinese_name });

  // The fault has to go first, or the save that completes the change would meet it as well.
  await page.request.delete(`${ownShop.url}/__test/faults`);
  await page.getByRole('button', { name: '核对结果' }).tap();
  await page.getByRole('button', { name: '继续保存' }).tap();
  await expect(page.locator('#offlineProductDraftsCard')).toBeHidden();
  expect(await stored()).toMatchObject({ retail_price: 65430, chinese_name: '葵花籽油' });
});
