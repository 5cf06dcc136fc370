/*
 * Follows products bought in dollars and sold in pesos, through the editor on the desktop and on
 * the phone. The tests set a dollar rate, enter a cost and save, then read two records from the
 * shop: the purchase, with its dollar cost and rate, and the product, with its peso prices. They
 * check that the two agree and that neither a new rate nor a change in pesos silently alters what
 * was bought.
 */
import type { Page } from '@playwright/test';
import { type Purchase, purchasePaths } from '../contract/purchase';
import {
  editor,
  field,
  openInquiry,
  openProduct,
  price,
  readProduct,
  saveKey,
  showInquiry,
  someProduct,
  status,
} from './product-editor';
import { desktop, expect, phone, test } from './shop';
import type { ShopProcess } from './shop-process';

/**
 * Gives null when the shop has no dollar purchase for the barcode. Callers poll it after a save.
 */
async function purchaseOf(page: Page, shop: ShopProcess, barcode: string): Promise<Purchase | null> {
  const reply = await page.request.get(`${shop.url}${purchasePaths.productPurchase}?barcode=${barcode}`);
  return (await reply.json()).purchase;
}

/**
 * This rate belongs to the inquiry page; productRate below is the one in the editor of a single
 * product.
 */
const rate = (page: Page) => page.locator('#posUsdPurchaseRate');
const productRate = (page: Page) => page.locator('#posEditorUsdRate');

test.describe('in the desktop shell', () => {
  test.use({ host: 'windows', viewport: desktop });

  test('what is bought in dollars is priced in dollars, and a new rate is looked at before it counts', async ({
    page,
    ownShop,
  }) => {
    await openInquiry(page, ownShop);
    const product = await someProduct(page, ownShop);
    await page.getByText('美元进价').click();
    await rate(page).fill('1000');
    await rate(page).press('Enter');
    await openProduct(page, product);
    // The comma is the decimal sign: 0,755 dollars at a rate of 1000 make 755 pesos.
    await field(page, 'cost_price').fill('0,755');
    await expect(field(page, 'peso_cost_price')).toHaveValue('755');
    await price(page).fill('99000');
    await saveKey(page).click();
    await expect(editor(page)).toBeHidden();
    // The purchase may be stored a little after the editor closes, hence the polling. The record
    // writes its decimals with a point.
    await expect
      .poll(() => purchaseOf(page, ownShop, product.barcode))
      .toMatchObject({ cost_usd: '0.755', rate: '1000' });
    expect(await readProduct(page, ownShop, product.barcode)).toMatchObject({ cost_price: 755, retail_price: 99_000 });

    // The rate changes after the product was saved at 1000, and the reload makes the page read
    // both anew.
    await rate(page).fill('1200');
    await rate(page).press('Enter');
    await page.reload();
    await showInquiry(page);
    await openProduct(page, product);
    await expect(field(page, 'cost_price')).toHaveValue('0,755');
    // The first save is held back: the product was priced at the old rate, so the editor asks for
    // the rate again.
    await saveKey(page).click();
    await expect(status(page)).toContainText('请重新填写“美元汇率”');
    await expect(productRate(page)).toBeFocused();
    // Goes into the field that has just received the focus. 0.755 dollars at 1200 make 906 pesos.
    await page.keyboard.type('1200');
    await expect(field(page, 'peso_cost_price')).toHaveValue('906');
    await saveKey(page).click();
    await expect(editor(page)).toBeHidden();
    await expect.poll(async () => (await readProduct(page, ownShop, product.barcode)).cost_price).toBe(906);
  });

  test('with other pieces in a carton, the cost on the screen is the one that is saved', async ({ page, ownShop }) => {
    await openInquiry(page, ownShop);
    const product = await someProduct(page, ownShop);
    await page.getByText('美元进价').click();
    await rate(page).fill('1000');
    await rate(page).press('Enter');
    // The carton's price stays 12 dollars in both saves; only the cost of a piece differs.
    const save = async (cost_usd: string): Promise<void> => {
      await saveKey(page).click();
      await expect(editor(page)).toBeHidden();
      await expect.poll(() => purchaseOf(page, ownShop, product.barcode)).toMatchObject({ cost_usd, carton_usd: '12' });
    };
    await openProduct(page, product);
    // Five pieces for 12 dollars cost 2.4 each.
    await field(page, 'carton_quantity').fill('5');
    await field(page, 'carton_price').fill('12');
    await price(page).fill('99000');
    await save('2.4');

    await openProduct(page, product);
    await expect(field(page, 'cost_price')).toHaveValue('2,4');
    // Ten pieces for the same 12 dollars cost 1.2 each, which at 1000 is 1200 pesos. The cost has
    // to follow the new quantity, not keep the saved 2.4.
    await field(page, 'carton_quantity').fill('10');
    await expect(field(page, 'cost_price')).toHaveValue('1,2');
    await expect(field(page, 'peso_cost_price')).toHaveValue('1.200');
    await save('1.2');
    expect((await readProduct(page, ownShop, product.barcode)).cost_price).toBe(1200);
  });
});

test.describe('on the phone', () => {
  test.use({ host: 'android', viewport: phone, hasTouch: true });

  test('a product bought in dollars stays so when its price is changed in pesos', async ({ page, ownShop }) => {
    await openInquiry(page, ownShop);
    const product = await someProduct(page, ownShop);
    const save = async (): Promise<void> => {
      await page.getByRole('button', { name: '不打印并保存' }).tap();
      await expect(editor(page)).toBeHidden();
    };
    await page.locator('#openAndroidUsdPurchase').tap();
    await rate(page).fill('1450');
    await page.locator('#posUsdPurchaseApply').tap();
    await openProduct(page, product);
    await field(page, 'cost_price').fill('0,345');
    await price(page).fill('98000');
    await save();
    const dollars = { currency: 'USD', cost_usd: '0.345', rate: '1450' };
    await expect.poll(() => purchaseOf(page, ownShop, product.barcode)).toMatchObject(dollars);

    // Outside the dollar mode the editor shows the cost in pesos: 0.345 dollars at 1450 are
    // 500.25.
    await page.locator('#exitAndroidUsdPurchase').tap();
    await openProduct(page, product);
    await expect(field(page, 'cost_price')).toHaveValue('500,25');
    await price(page).fill('97000');
    await save();
    // Once the new price can be read the save has arrived, so the purchase below is read after it
    // and must still hold the same dollars and rate.
    await expect.poll(async () => (await readProduct(page, ownShop, product.barcode)).retail_price).toBe(97_000);
    expect(await purchaseOf(page, ownShop, product.barcode)).toMatchObject(dollars);
  });
});
