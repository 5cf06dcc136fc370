import { expect, openNewestProduct, openSignedIn, phone, test } from './shop';

test("a product's everyday numbers can be read whole on the phone", async ({ page, phoneShop }) => {
  await page.setViewportSize(phone);
  await openSignedIn(page, phoneShop);
  await expect(page.locator('#posSyncButton')).toContainText('已连接');
  await page.locator('[data-tab="priceSearch"]').first().click();
  await openNewestProduct(page, phoneShop);
  const form = page.locator('#posProductEditForm');
  const numbers = {
    cost_price: '123456,78',
    total_fee_percent: '21,5',
    profit_percent: '33,5',
    retail_price: '999999',
  };
  for (const [name, text] of Object.entries(numbers)) {
    await form.locator(`[name=${name}]`).click();
    await page.keyboard.type(text);
  }
  await form.locator('[name=cost_price]').click();
  await expect(form.locator('[name=cost_price]')).toHaveValue('123.456,78');
  await expect(form.locator('[name=profit_percent]')).toHaveValue('33,50');
  await expect(form.locator('[data-numeric-input-overflow=true]')).toHaveCount(0);
  await expect(page.getByRole('dialog', { name: '利润（%）' })).toBeHidden();
});
