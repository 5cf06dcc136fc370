/*
 * Types numbers with Chinese punctuation into the product editor and the payment dialog, in a
 * browser and in two app hosts. typeInChinese sends digits as key presses and the Chinese marks as
 * input method text, since these reach a field by different events. The fields have to read such a
 * mark as the decimal comma, not drop it.
 */
import type { Page } from '@playwright/test';
import { editor, field, openInquiry, openProduct, someProduct } from './product-editor';
import { desktop, expect, phone, test } from './shop';
import { money, openTill, ringUp, till } from './till';

/** With a Chinese input method, whose comma is a word of its own. */
async function typeInChinese(page: Page, number: string): Promise<void> {
  const keyboard = await page.context().newCDPSession(page);
  // The brackets in the pattern keep the marks in the result: 1460，5 becomes 1460, ， and 5.
  for (const part of number.split(/([，。])/)) {
    if (/[，。]/.test(part)) {
      await keyboard.send('Input.imeSetComposition', { text: part, selectionStart: 1, selectionEnd: 1 });
      await keyboard.send('Input.insertText', { text: part });
    } else await page.keyboard.type(part);
  }
  await keyboard.detach();
}

for (const { place, host, screen, fee } of [
  { place: 'a browser', host: undefined, screen: desktop, fee: '10.5' },
  { place: 'the desktop shell', host: 'windows', screen: desktop, fee: '10,50' },
  { place: 'the phone app', host: 'android', screen: phone, fee: '10,50' },
] as const) {
  test.describe(`in ${place}`, () => {
    test.use({ host, viewport: screen, isMobile: host === 'android', hasTouch: host === 'android' });

    test('a Chinese comma makes neither a price nor a payment a hundred times as large', async ({ page, ownShop }) => {
      await openInquiry(page, ownShop);
      await openProduct(page, await someProduct(page, ownShop));
      for (const [name, number] of [
        ['cost_price', '1460，5'],
        ['total_fee_percent', '10。5'],
      ] as const) {
        await field(page, name).click();
        // Selects the old value, so that the typed number replaces it instead of being added to
        // it.
        await page.keyboard.press('Control+A');
        await typeInChinese(page, number);
      }
      // Leaving the field for another one comes before the checks, which expect the finished
      // spelling.
      await field(page, 'specification').click();
      await expect(field(page, 'cost_price')).toHaveValue(/^1\.460,50?$/);
      await expect(field(page, 'total_fee_percent')).toHaveValue(fee);
      // 1460.5 plus 10.5 percent is 1613.85, which may be shown as it is or rounded to 1614.
      await expect(field(page, 'after_tax_price')).toHaveValue(/^1\.61[34]/);
      await page.reload();
      await expect(editor(page)).toBeHidden();

      await openTill(page);
      await ringUp(page, 3000);
      await till(page).getByRole('button', { name: '结账' }).click();
      const payment = page.getByRole('dialog', { name: '确认结账' });
      const cash = payment.getByRole('textbox', { name: /比索现金/ });
      await cash.click();
      await page.keyboard.press('Control+A');
      await typeInChinese(page, '3000，50');
      await expect(cash).toHaveValue('3.000,50');
      // 3000.50 given for 3000 leaves 0.50; without its comma it would be 300050.
      await expect(payment.locator('#outageChangeAmount')).toHaveText(money(0.5));
    });
  });
}
