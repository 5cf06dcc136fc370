/*
 * Opens products from the phone's copy while the shop's own answer is held back, and lets another
 * till change the price in between. Three products go through three cases: the user typed in
 * another field, the user typed in the same field, and the shop's answer is older than the change.
 * Each case has its own product, so no change leaks into the next. The copy has to be complete
 * first, because the editor has nothing else to open from.
 */
import type { Page } from '@playwright/test';
import { databaseChangeEvent } from '../client/core/host/change-stream';
import { expectCopy } from './phone-copy';
import {
  changePrice,
  editor,
  field,
  lookUp,
  orderFault,
  price,
  readProduct,
  someProducts,
  status,
} from './product-editor';
import { expect, openSignedIn, phone, test } from './shop';

test.use({ viewport: phone, hasTouch: true, host: 'android' });

const save = (page: Page): Promise<void> => page.getByRole('button', { name: '不打印并保存' }).tap();

test('a product opens from the phone at once, and what another till changes meanwhile is not lost', async ({
  page,
  ownShop,
}) => {
  await openSignedIn(page, ownShop);
  await expectCopy(page);
  const [first, second, third] = await someProducts(page, ownShop, 3);
  if (!first || !second || !third) throw new Error('The shop has too few products.');
  // A cost of 12300 gives 13000 + 6540 = 19540. The result ends in 540, so it can't be mistaken
  // for the other till's 9880.
  const newPrice = Math.ceil(Number(second.cost_price) / 1000) * 1000 + 6540;
  // The shop's answer comes once the other till has changed the product.
  const hold = (): Promise<void> =>
    orderFault(page, ownShop, { path: 'editor-context$', kind: 'delay', ms: 120_000, times: 1 });
  // The order matters: if the faults were cleared first, the answer could arrive with the old
  // price and the case would not be tested.
  const changeMeanwhile = async (barcode: string, pesos: number): Promise<void> => {
    await changePrice(page, ownShop, barcode, pesos);
    await page.request.delete(`${ownShop.url}/__test/faults`);
  };

  await hold();
  await lookUp(page, first.barcode);
  await expect(field(page, 'cost_price')).toBeFocused();
  await page.keyboard.type('77');
  await changeMeanwhile(first.barcode, 9870);
  await expect(price(page)).toHaveValue('9.870');
  // The first two sevens were typed before the new price came in, this one after it. A cost of 777
  // therefore shows that the update neither moved the cursor nor wiped what was typed.
  await page.keyboard.type('7');
  await save(page);
  await expect(editor(page)).toBeHidden();
  await expect
    .poll(() => readProduct(page, ownShop, first.barcode))
    .toMatchObject({ cost_price: 777, retail_price: 9870 });

  // Both change the same price: neither undoes the other's unasked.
  await hold();
  await lookUp(page, second.barcode);
  await field(page, 'name').fill('OTRO NOMBRE');
  await price(page).fill(String(newPrice));
  await changeMeanwhile(second.barcode, 9880);
  // The two edits fare differently: the name has to be typed again, while the price is kept and
  // leads to the question on saving.
  await expect(status(page)).toContainText('您改的商品名称要重新输入');
  await save(page);
  const question = page.getByRole('dialog', { name: '这件商品刚在别处改过' });
  await expect(question).toContainText('现在是 9.880');
  await question.getByRole('button', { name: '先不保存' }).tap();
  // Declining leaves the shop with its old name and the other till's price, and the next save asks
  // again.
  expect(await readProduct(page, ownShop, second.barcode)).toMatchObject({ name: second.name, retail_price: 9880 });
  await save(page);
  await question.getByRole('button', { name: '保存我输入的' }).tap();
  await expect.poll(async () => (await readProduct(page, ownShop, second.barcode)).retail_price).toBe(newPrice);
  await expect(editor(page)).toBeHidden();

  // The shop has answered before the change, and the answer arrives after the news of it.
  const asked = page.waitForRequest(/editor-context/);
  await orderFault(page, ownShop, {
    path: 'editor-context$',
    kind: 'delay',
    ms: 120_000,
    times: 1,
    hits: 'answer',
  });
  await lookUp(page, third.barcode);
  await asked;
  // Not awaited here: the event comes from the change below, so waiting at this point would never
  // end. The listener has to be in place before that change is made.
  const told = page.evaluate(
    (event) => new Promise((tell) => document.addEventListener(event, () => tell(true), { once: true })),
    databaseChangeEvent,
  );
  await changePrice(page, ownShop, third.barcode, 9890);
  await told;
  await page.request.delete(`${ownShop.url}/__test/faults`);
  await expect(price(page)).toHaveValue('9.890');
  await expect(page.locator('#supplierGroupItemCode0')).toBeEnabled();
});
