/*
 * Checks that the sums on the payments page agree with their parts and that the list fits a phone.
 * The test of the month is made twice from a small table, for the browser and for the phone app.
 * `breakdown` reads a card, opens its details and returns both amounts in hundredths, so that
 * whole numbers are compared and no rounding gets in between.
 */
import type { Page } from '@playwright/test';
import { desktop, expect, openSignedIn, phone, test } from './shop';

/** In hundredths, of texts such as "− $ 1.234,50". */
const minor = (text: string): number => Number(text.replace(/\D/g, ''));

/** What the channels of one direction make up, and what its card says. */
async function breakdown(page: Page, direction: '收入' | '支出'): Promise<{ card: number; channels: number }> {
  const card = page.locator('.mp-direction-card', { hasText: direction });
  // Read before the dialog opens, from the card that its channels are to explain.
  const total = await card.locator('.mp-direction-value').innerText();
  await card.getByRole('button', { name: `${direction}详情` }).click();
  const dialog = page.getByRole('dialog', { name: `${direction}详情` });
  const amounts = await dialog.locator('.mp-payment-method-amount').allInnerTexts();
  // Closed again because the next direction's card lies on the page behind it.
  await dialog.getByRole('button', { name: '关闭' }).click();
  // Signs are dropped, so money that went out counts as positive on both sides: 1.000,00 and
  // 234,50 give 100000 + 23450 = 123450.
  return { card: minor(total), channels: amounts.map(minor).reduce((sum, amount) => sum + amount, 0) };
}

for (const [place, size, host] of [
  ['the browser', desktop, 'shop'],
  ['the phone app', phone, 'phoneShop'],
] as const) {
  test.describe(place, () => {
    test.use({ viewport: size });

    test('says what came in and went out in a month, and by which ways', async ({ page, shop, phoneShop }) => {
      // The table holds the fixture's name as text, because a fixture exists only inside a test.
      await openSignedIn(page, { shop, phoneShop }[host]);
      await page.locator('[data-tab="sales"]').click();
      await page.getByRole('button', { name: '播报', exact: true }).click();
      // Kept to notice when the month has replaced today.
      const today = await page.locator('.mp-direction-income .mp-direction-value').innerText();
      await page.getByRole('button', { name: '最近30天' }).click();
      // Until the figure changes, the card still shows today, and the details could belong to
      // another period than the total.
      await expect(page.locator('.mp-direction-income .mp-direction-value')).not.toHaveText(today);
      await expect(page.locator('#mpBanner')).toContainText('最近同步');
      for (const direction of ['收入', '支出'] as const) {
        const { card, channels } = await breakdown(page, direction);
        // Without this, a page with no payments would pass, as 0 equals 0.
        expect(card).toBeGreaterThan(0);
        expect(channels).toBe(card);
      }
    });
  });
}

test.describe('on the phone', () => {
  test.use({ viewport: phone });

  test('movements stand by day, as wide as the screen, and each opens', async ({ page, phoneShop }) => {
    await openSignedIn(page, phoneShop);
    await page.locator('[data-tab="sales"]').click();
    await page.getByRole('button', { name: '播报', exact: true }).click();
    await page.getByRole('button', { name: '最近30天' }).click();
    await page.locator('#mpHistoryToggle').click();
    const row = page.locator('.mp-activity-row').first();
    await expect(page.locator('.mp-activity-date').first()).toBeVisible();
    // Taken before the click, while the row is on screen, to be found again in the details.
    const title = await row.locator('.mp-activity-title').innerText();
    // A single element wider than the screen would make the document scroll sideways and this
    // number larger.
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(phone.width);
    await row.click();
    await expect(page.locator('#mpTransactionPage')).toContainText(title);
  });
});
