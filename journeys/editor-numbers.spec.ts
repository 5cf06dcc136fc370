/*
 * Types long numbers into the product form on narrow touch screens and checks that none of them is
 * cut off. The test runs for three combinations of place, width and letter size. The letter size
 * must be stored before the page loads, and the focus must leave the last number before anything
 * is measured.
 */
import { expect, openNewestProduct, openSignedIn, test } from './shop';

const numbers = {
  cost_price: '12345,67',
  total_fee_percent: '21,5',
  profit_percent: '33,5',
  retail_price: '999999',
};

for (const { place, width, letters } of [
  { place: 'the phone app', width: 390, letters: 100 },
  { place: 'the phone app', width: 360, letters: 145 },
  { place: 'a browser', width: 360, letters: 100 },
]) {
  test.describe(`${width} px wide, in ${place}`, () => {
    test.use({ viewport: { width, height: 780 }, isMobile: true, hasTouch: true });

    test(`a product's everyday numbers can be read whole with letters at ${letters} %`, async ({
      page,
      shop,
      phoneShop,
    }) => {
      const where = place === 'a browser' ? shop : phoneShop;
      // An init script runs before the page's own scripts, so the first drawing already has this
      // letter size.
      await page.addInitScript((zoom) => localStorage.setItem('stand-in:text-zoom', String(zoom)), letters);
      await openSignedIn(page, where);
      await expect(page.locator('#posSyncButton')).toContainText('已连接');
      await page.locator('[data-tab="priceSearch"]').first().click();
      await openNewestProduct(page, where);
      const form = page.locator('#posProductEditForm');
      for (const [name, text] of Object.entries(numbers)) {
        await form.locator(`[name=${name}]`).click();
        // Marks the old number, so that the typing replaces it.
        await page.keyboard.press('Control+A');
        await page.keyboard.type(text);
      }
      // Takes the focus off the last number, which is then shown in its finished form.
      await form.locator('[name=specification]').click();
      await expect(form.locator('[name=cost_price]')).toHaveValue('12.345,67');
      await expect(form.locator('[name=profit_percent]')).toHaveValue(place === 'a browser' ? '33.5' : '33,50');
      // Names the fields whose content is wider than their box: 130 px of digits in a field of 120
      // px is reported. An empty list means that all can be read whole.
      const cut = () =>
        form
          .locator('.pos-money-input, .pos-numeric-input, .pos-money-output')
          .evaluateAll((fields) =>
            fields.filter((field) => field.scrollWidth > field.clientWidth).map((field) => field.getAttribute('name')),
          );
      await expect.poll(cut).toEqual([]);
      await expect(form.locator('[data-numeric-input-overflow=true]')).toHaveCount(0);
      await expect(page.locator('#numericInputFullDialog')).toBeHidden();
      // Nothing else has made the page wider than the screen.
      expect(await form.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)).toBe(0);
    });
  });
}
