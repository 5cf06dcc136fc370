/*
 * Opens products in the editor, breaks or delays their saves with faults ordered from the shop's
 * server, and holds what the page says and offers to restore against what readProduct finds
 * stored. Stock is entered as a difference, so a save that counts twice shows up as a wrong sum. A
 * fault is ordered before the save that it is meant for, and the faults are cleared before a
 * failed save is repeated by hand.
 */
import type { Page } from '@playwright/test';
import { type PromotionDirectory, promotionPaths } from '../contract/promotions';
import {
  editor,
  field,
  openInquiry,
  openProduct,
  orderFault,
  price,
  readProduct,
  restoreKey,
  rowOf,
  saveKey,
  showInquiry,
  someProduct,
  someProducts,
  status,
} from './product-editor';
import { desktop, expect, phone, test } from './shop';

test.use({ viewport: desktop });

const runningSaves = (page: Page) => page.locator('#productSavesRunning');
/** Notices of different weight may stand side by side. */
const notices = (page: Page) => page.locator('.result-toast:visible');
const question = (page: Page) => page.locator('#varnoActionDialog');
/**
 * Bound to one request: in the test of the slow save the first save is held while the second
 * product's goes through.
 */
const isSave = { path: '/editor-save$', method: 'POST', times: 1 } as const;

test('what the shop has only half stored is completed from the editor, and the next save leaves it alone', async ({
  page,
  ownShop,
}) => {
  // Leaving the page with something unsaved can raise the browser's own question, which has to be
  // accepted for the goto below to go on.
  page.on('dialog', (dialog) => dialog.accept());
  await openInquiry(page, ownShop);
  const product = await someProduct(page, ownShop);
  const stored = () => readProduct(page, ownShop, product.barcode);
  await openProduct(page, product);
  await field(page, 'chinese_name').fill('新名字');
  await price(page).fill('5430');
  // Only the path is taken from isSave, not its limit of one request, so the browser's own repeat
  // can meet the fault as well.
  await orderFault(page, ownShop, { path: isSave.path, kind: 'half-saved' });
  await saveKey(page).click();
  // A browser sends the save again by itself before it says that the line broke.
  await expect(restoreKey(page)).toBeEnabled();
  // Half stored means here that the new price is in while the name is still the old one.
  expect(await stored()).toMatchObject({ retail_price: 5430, chinese_name: product.chinese_name });

  // Left open, the page would complete it by itself as soon as the shop is well again.
  await page.goto('about:blank');
  await page.request.delete(`${ownShop.url}/__test/faults`);
  await page.goto(`${ownShop.url}/app`);
  await showInquiry(page);
  await openProduct(page, product);
  await page.getByRole('button', { name: /^完成上次保存/ }).click();
  await expect(field(page, 'chinese_name')).toHaveValue('新名字');
  await price(page).fill('6540');
  await saveKey(page).click();
  // The second save changes the price alone; the name that was completed just before must survive
  // it.
  await expect.poll(stored).toMatchObject({ retail_price: 6540, chinese_name: '新名字' });
});

for (const host of [undefined, 'windows'] as const) {
  test.describe(host ?? 'browser', () => {
    test.use({ host });

    test('a slow save holds up no other product, and its own opens as it was saved', async ({ page, ownShop }) => {
      await openInquiry(page, ownShop);
      const [slow, quick] = await someProducts(page, ownShop, 2);
      if (!slow || !quick) throw new Error('The shop has too few products.');
      await openProduct(page, slow);
      await editor(page).locator('#posInventoryDelta').fill('3');
      await price(page).fill('5430');
      // Two minutes outlast all that is done with the other product; the delay is cleared further
      // down rather than waited out.
      await orderFault(page, ownShop, { ...isSave, kind: 'delay', ms: 120_000 });
      await saveKey(page).click();
      // A save that changes the stock asks for confirmation first. Saves in this file that change
      // prices or names alone go without it.
      await page.locator('#varnoActionConfirm').click();
      await expect(editor(page)).toBeHidden();

      await openProduct(page, quick);
      await editor(page).locator('#posInventoryDelta').fill('2');
      await price(page).fill('6540');
      await saveKey(page).click();
      await page.locator('#varnoActionConfirm').click();
      await expect.poll(async () => (await readProduct(page, ownShop, quick.barcode)).retail_price).toBe(6540);
      // One is counted, not two: the quick product is done while the slow one is still under way.
      await expect(runningSaves(page)).toHaveText('正在保存 1 件商品…');
      await page.request.delete(`${ownShop.url}/__test/faults`);

      await openProduct(page, slow);
      // The editor must show the price from the slow save, not the one that the product had before
      // it.
      await expect(price(page)).toHaveValue('5.430');
      await price(page).fill('5490');
      // F12 saves just as the save key does.
      await page.keyboard.press('F12');
      await expect.poll(async () => (await readProduct(page, ownShop, slow.barcode)).retail_price).toBe(5490);
    });

    test('a save that nobody answers is given up, and counts once when it is repeated', async ({ page, ownShop }) => {
      await openInquiry(page, ownShop);
      const [product, next] = await someProducts(page, ownShop, 2);
      if (!product || !next) throw new Error('The shop has too few products.');
      const stockChange = editor(page).locator('#posInventoryDelta');
      await openProduct(page, product);
      await stockChange.fill('1234');
      // The shop takes the change but does not answer, as the stock read below shows.
      await orderFault(page, ownShop, { ...isSave, kind: 'silent' });
      // The page's clock is replaced before the save starts, so its time limit runs on a clock
      // that the test can move forward.
      await page.clock.install();
      await saveKey(page).click();
      await page.locator('#varnoActionConfirm').click();
      // The shop must have stored the change before time is moved on. Otherwise the repeat might
      // be the first save to arrive, and counting twice would go unnoticed.
      await expect
        .poll(async () => (await readProduct(page, ownShop, product.barcode)).stock)
        .toBe(product.stock + 1234);
      const { barcode } = product;
      // Reading this product breaks off too, so the page cannot learn that way that its save went
      // in, and has to call it unconfirmed.
      await orderFault(page, ownShop, { path: `^/api/pos-products/${barcode}$`, method: 'GET', kind: 'abort' });
      // One second more than the half minute after which a save is given up.
      await page.clock.fastForward(31_000);
      await expect(runningSaves(page)).toBeEmpty();
      await expect(notices(page)).toContainText('商品还没确认保存成功');

      // Another product is typed into the same fields meanwhile.
      await openProduct(page, next);
      await stockChange.fill('5');
      await page.keyboard.press('Escape');
      // This drops what was typed for the other product, so the fields are free for the restored
      // one.
      await page.locator('#varnoActionConfirm').click();
      await restoreKey(page).click();
      await expect(stockChange).toHaveValue(/^1\.?234$/);
      await expect(status(page)).toContainText('连接请求超时');
      await page.request.delete(`${ownShop.url}/__test/faults`);
      await saveKey(page).click();
      await page.locator('#varnoActionConfirm').click();
      await expect(editor(page)).toBeHidden();
      await expect(restoreKey(page)).toBeDisabled();
      // From a stock of 10 the result must be 1244; 2478 would mean that the repeat was counted as
      // a second change.
      expect((await readProduct(page, ownShop, product.barcode)).stock).toBe(product.stock + 1234);
    });

    test('who leaves with a product half changed is asked first', async ({ page, ownShop }) => {
      await openInquiry(page, ownShop);
      const product = await someProduct(page, ownShop);
      await openProduct(page, product);
      await price(page).fill('7770');
      for (const leave of [
        () => page.keyboard.press('Escape'),
        () => page.locator('#cancelPosProductEditorDesktop').click(),
      ]) {
        await leave();
        await expect(question(page)).toContainText('放弃这次修改？');
        // A scanner ends with Enter.
        await page.keyboard.press('Enter');
        // Enter must therefore mean staying: the question goes away and the typed price is still
        // there.
        await expect(question(page)).toBeHidden();
        await expect(price(page)).toHaveValue(/^7\.?770$/);
      }
      // The wait is set up before the reload is started, or the dialog could appear with nobody
      // listening.
      const asked = page.waitForEvent('dialog');
      // The timer lets evaluate return first; a reload inside the call itself would pull the page
      // away from under it.
      await page.evaluate(() => setTimeout(() => location.reload()));
      const dialog = await asked;
      expect(dialog.type()).toBe('beforeunload');
      await dialog.dismiss();
      await expect(price(page)).toHaveValue(/^7\.?770$/);

      await page.keyboard.press('Escape');
      await page.locator('#varnoActionConfirm').click();
      await expect(editor(page)).toBeHidden();
      // After the change is dropped the whole product is compared, so nothing of it may have
      // reached the shop.
      expect(await readProduct(page, ownShop, product.barcode)).toEqual(product);
      // Who has only looked isn't asked.
      await openProduct(page, product);
      await field(page, 'name').click();
      await price(page).click();
      await page.keyboard.press('Escape');
      await expect(editor(page)).toBeHidden();
    });

    test('a number that is taken away does not come back', async ({ page, ownShop }) => {
      await openInquiry(page, ownShop);
      const product = await someProduct(page, ownShop);
      await openProduct(page, product);
      const emptied = ['cost_price', 'carton_price', 'carton_quantity', 'total_fee_percent', 'profit_percent'];
      for (const name of emptied) await field(page, name).fill('');
      await saveKey(page).click();
      await expect(editor(page)).toBeHidden();
      // An emptied cost has to be stored as null, not as 0 and not as the former value.
      await expect.poll(async () => (await readProduct(page, ownShop, product.barcode)).cost_price).toBeNull();
      await openProduct(page, product);
      for (const name of emptied) await expect(field(page, name)).toHaveValue('');
      // The selling price was not emptied and must not vanish with the others.
      await expect(price(page)).toHaveValue(/\d/);
    });
  });
}

test('a product that comes back stands among its own offers, sales and past prices', async ({ page, ownShop }) => {
  await openInquiry(page, ownShop);
  const offers: PromotionDirectory = await (await page.request.get(ownShop.url + promotionPaths.directory)).json();
  // A product with an offer is needed, because told waits for the promotion summary to be visible.
  const barcode = offers.items.find((offer) => offer.barcode)?.barcode ?? '';
  // Waits for the promotion and the first past price before it reads, so the texts don't come from
  // panels that are still loading.
  const told = async (): Promise<string[]> => {
    await expect(editor(page).locator('#posEditorPromotionSummary')).toBeVisible();
    await expect(editor(page).locator('#posPriceHistoryList p').first()).toContainText('改价时间');
    return editor(page)
      .locator('#posEditorPromotionSummary, #posPriceHistoryList, #posRecentSalesBody')
      .allInnerTexts();
  };
  await openProduct(page, { barcode });
  await editor(page).locator('#togglePosPriceHistory').click();
  const own = await told();
  await price(page).fill('9990');
  await orderFault(page, ownShop, { path: isSave.path, kind: 'abort' });
  await saveKey(page).click();
  await expect(restoreKey(page)).toBeEnabled();

  // A product without an offer goes in between. Its panels replace the first one's, so what is
  // read after the restore cannot simply have been left standing.
  await openProduct(page, await someProduct(page, ownShop));
  await expect(editor(page).locator('#posEditorPromotionSummary')).toBeHidden();
  await editor(page).locator('#restoreUnsavedProductInEditor').click();
  await expect(price(page)).toHaveValue(/^9\.?990$/);
  await expect.poll(told).toEqual(own);
});

test('signing out with something unsaved asks while it can still be saved', async ({ page, ownShop }) => {
  await openInquiry(page, ownShop);
  const product = await someProduct(page, ownShop);
  await openProduct(page, product);
  await price(page).fill('8880');
  await orderFault(page, ownShop, { path: isSave.path, kind: 'abort' });
  await saveKey(page).click();
  await expect(restoreKey(page)).toBeEnabled();

  // Used twice: the first time the question holds it back, the second time it has to lead straight
  // to the login page.
  const signOut = async (): Promise<void> => {
    await page.locator('#headerAccountButton').click();
    await page.getByRole('button', { name: '退出登录' }).click();
    await page.locator('#confirmAccountLogout').click();
  };
  await signOut();
  await expect(question(page)).toContainText('1 件商品填好的内容还没有保存');
  // Cancelling keeps the session, so the unsaved product can still be restored and saved.
  await page.locator('#varnoActionCancel').click();
  await page.request.delete(`${ownShop.url}/__test/faults`);
  await showInquiry(page);
  await restoreKey(page).click();
  await saveKey(page).click();
  await expect.poll(async () => (await readProduct(page, ownShop, product.barcode)).retail_price).toBe(8880);
  // A save that is still running could bring the question up again, so the second sign-out waits
  // for it to end.
  await expect(runningSaves(page)).toBeEmpty();

  // Nothing is left to be lost.
  await signOut();
  await expect(page).toHaveURL(/\/login/);
});

test.describe('phone', () => {
  test.use({ host: 'android', viewport: phone });

  test('the list shows the new price once it is saved', async ({ page, ownShop }) => {
    await openInquiry(page, ownShop);
    const product = await someProduct(page, ownShop);
    await openProduct(page, product);
    await price(page).fill('8900');
    await page.getByRole('button', { name: '不打印并保存' }).click();
    await expect(editor(page)).toBeHidden();
    await expect(page.locator('#marketSearchBody, #marketCards').first()).toContainText('8.900');
  });
});

test('a save that the network swallows comes back as it was typed, and counts once', async ({ page, ownShop }) => {
  await openInquiry(page, ownShop);
  const product = await someProduct(page, ownShop);
  await openProduct(page, product);
  await editor(page).locator('[name=name]').fill('nombre nuevo');
  await editor(page).locator('#posInventoryDelta').fill('5');
  await price(page).fill('8880');
  await orderFault(page, ownShop, { path: '/editor-save$', kind: 'abort' });
  await saveKey(page).click();
  await page.locator('#varnoActionConfirm').click();
  await expect(editor(page)).toBeHidden();
  await expect(notices(page)).toContainText('你填的内容还在');
  // The request broke off before the shop took it, so the old price still stands there.
  expect((await readProduct(page, ownShop, product.barcode)).retail_price).toBe(product.retail_price);

  await page.request.delete(`${ownShop.url}/__test/faults`);
  await restoreKey(page).click();
  await expect(price(page)).toHaveValue('8.880');
  // The name was typed in small letters and comes back in capitals, the form in which it is stored
  // below.
  await expect(editor(page).locator('[name=name]')).toHaveValue('NOMBRE NUEVO');
  await expect(editor(page).locator('#posInventoryDelta')).toHaveValue('5');
  await saveKey(page).click();
  await page.locator('#varnoActionConfirm').click();
  await expect(rowOf(page, product.barcode)).toContainText('8.880');
  const saved = await readProduct(page, ownShop, product.barcode);
  // Name and stock are compared together: the repeated save must bring the name and add 5 just
  // once.
  expect([saved.name, saved.stock]).toEqual(['NOMBRE NUEVO', product.stock + 5]);
  await expect(restoreKey(page)).toBeDisabled();
});

test('a shop that loses its power after it stored the change has it once', async ({ page, ownShop }) => {
  await openInquiry(page, ownShop);
  const product = await someProduct(page, ownShop);
  await openProduct(page, product);
  await editor(page).locator('#posInventoryDelta').fill('3');
  await orderFault(page, ownShop, { path: '/editor-save$', method: 'POST', kind: 'silent' });
  await saveKey(page).click();
  await page.locator('#varnoActionConfirm').click();
  // The power may go only after the change is stored; killed earlier, the shop would have nothing
  // that could be counted twice.
  await expect.poll(async () => (await readProduct(page, ownShop, product.barcode)).stock).toBe(product.stock + 3);
  await expect(page.locator('#productSavesRunning')).toContainText('正在保存');

  await ownShop.kill();
  // With the shop gone the save has no answer to wait for and joins the unsaved ones.
  await expect(restoreKey(page)).toBeEnabled();
  await ownShop.startAgain();
  // It is no longer among the unsaved ones, without anybody's help.
  await expect(restoreKey(page)).toBeDisabled();
  await expect(page.locator('#productSavesRunning')).toBeEmpty();
  await expect(editor(page)).toBeHidden();
  await expect(notices(page).filter({ hasText: '还没确认' })).toHaveCount(0);
  // The page settles the matter with the restarted shop by itself, and that must not add the 3
  // again: 10 becomes 13, not 16.
  expect((await readProduct(page, ownShop, product.barcode)).stock).toBe(product.stock + 3);
});
