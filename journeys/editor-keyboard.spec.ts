/*
 * Drives the product editor in a real page, mostly by key presses. A barcode typed into the search
 * box opens the editor, Enter leads through its price fields, and the last Enter saves and gives
 * the focus back to the search box. One test changes a price and restores it, one stores a
 * shortcut and a hidden cell and looks for them after a reload, and one walks through the form on
 * a small screen, in a browser and in the phone app. The helpers need a signed-in page that has
 * reported its connection.
 */
import type { Locator, Page } from '@playwright/test';
import { inquiryPaths } from '../contract/inquiry';
import { stepOn } from './product-editor';
import { desktop, expect, newestBarcodes, openSignedIn, test } from './shop';

const editor = (page: Page): Locator => page.locator('#posProductEditor');
const field = (page: Page, name: string): Locator => editor(page).locator(`[name="${name}"]`);
/**
 * Hidden boxes of the same name are left out, because focusing a locator that matches several
 * elements throws.
 */
const searchBox = (page: Page): Locator => page.getByRole('combobox', { name: '查询商品' }).filter({ visible: true });
const rows = (page: Page): Locator => page.locator('#marketSearchBody [data-barcode]');

const connected = (page: Page): Promise<void> =>
  page.locator('#clientSurfaceBadgeConnection').filter({ hasText: '已连接' }).waitFor();

async function openInquiry(page: Page): Promise<void> {
  await connected(page);
  await page.getByRole('navigation', { name: '页面区域' }).getByRole('button', { name: /商品/ }).press('Enter');
  // Callers may take a barcode from the list as soon as this settles.
  await rows(page).first().waitFor();
}

/** As a scanner types it. */
async function scan(page: Page, barcode: string): Promise<void> {
  // The keyboard types into whatever has the focus, so the box must have it before the first
  // character.
  await searchBox(page).focus();
  await page.keyboard.type(barcode);
  await page.keyboard.press('Enter');
}

/**
 * What is marked in the focused input, or an empty string if something else has the focus. Input
 * types without a text selection report null for both ends, and slice(0, 0) makes that empty too.
 */
const selectedText = (page: Page): Promise<string> =>
  page.evaluate(() => {
    const target = document.activeElement;
    return target instanceof HTMLInputElement
      ? target.value.slice(target.selectionStart ?? 0, target.selectionEnd ?? 0)
      : '';
  });

test('a price is changed by keyboard alone, from the search box back to the search box', async ({ page, shop }) => {
  await page.setViewportSize(desktop);
  await openSignedIn(page, shop);
  await openInquiry(page);
  const barcode = (await newestBarcodes(page, shop))[4] ?? '';

  await scan(page, barcode);
  await expect(field(page, 'cost_price')).toBeFocused();
  await expect.poll(() => selectedText(page)).not.toBe('');
  // Enter moves on without saving up to the retail price. The focus is checked after each press,
  // so that no press overtakes the page.
  for (const next of ['total_fee_percent', 'profit_percent', 'retail_price']) {
    await page.keyboard.press('Enter');
    await expect(field(page, next)).toBeFocused();
  }
  // Read before it is typed over, because the second half of the test puts it back.
  const price = await field(page, 'retail_price').inputValue();
  // Nothing is cleared first. The later check for exactly 99990 holds only if the typing replaced
  // the old price.
  await page.keyboard.type('99990');
  await page.keyboard.press('Enter');
  await expect(editor(page)).toBeHidden();
  await expect(searchBox(page)).toBeFocused();

  // From now on products open at their retail price, and the next Enter saves.
  await page.getByLabel('定位售价').press('Space');
  await scan(page, barcode);
  await expect(field(page, 'retail_price')).toBeFocused();
  await expect(field(page, 'retail_price')).toHaveValue('99990');
  // The whole price has to be marked before typing, or the old digits would stay beside the new
  // ones.
  await expect.poll(() => selectedText(page)).toBe('99990');
  await page.keyboard.type(price);
  await page.keyboard.press('Enter');
  await expect(searchBox(page)).toBeFocused();
  // Opened a third time to see that the old price was really saved.
  await scan(page, barcode);
  await expect(field(page, 'retail_price')).toHaveValue(price);
});

test("the user's own keys and cells hold after a reload", async ({ page, shop }) => {
  await page.setViewportSize(desktop);
  await openSignedIn(page, shop);
  await openInquiry(page);
  const barcode = (await rows(page).first().getAttribute('data-barcode')) ?? '';
  await scan(page, barcode);
  await expect(field(page, 'cost_price')).toBeFocused();
  await editor(page).getByRole('button', { name: '界面设置' }).press('Enter');
  const settings = page.getByRole('dialog', { name: '界面设置' });
  // The focus lies on the field for the closing shortcut, so Alt+x pressed on the page is recorded
  // there.
  await expect(settings.getByLabel('关闭的快捷键')).toBeFocused();
  await page.keyboard.press('Alt+x');
  await settings.getByLabel('整箱价的快捷键').press('F11');
  await settings.getByLabel('安全库存').press('Space');
  await settings.getByRole('button', { name: '保存到这台电脑' }).press('Enter');
  await expect(settings).toBeHidden();

  await page.reload();
  await openInquiry(page);
  await scan(page, barcode);
  await expect(field(page, 'cost_price')).toBeFocused();
  await expect(field(page, 'safe_stock')).toBeHidden();
  await page.keyboard.press('F11');
  await expect(field(page, 'carton_price')).toBeFocused();
  // Escape, even twice, must leave the editor open now; the recorded Alt+x closes it.
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  await expect(editor(page)).toBeVisible();
  await page.keyboard.press('Alt+x');
  await expect(editor(page)).toBeHidden();
});

for (const host of ['browser', 'phone app'] as const) {
  test(`each step shows its field between heading and keys [${host}]`, async ({ page, shop, phoneShop }) => {
    // The phone's keyboard takes the lower half of the screen.
    await page.setViewportSize({ width: 390, height: 460 });
    const place = host === 'browser' ? shop : phoneShop;
    await openSignedIn(page, place);
    const [product] = await (await page.request.get(`${place.url}${inquiryPaths.list}?limit=1`)).json();
    await connected(page);
    await scan(page, product.barcode);
    // The phone is busy copying the shop's products meanwhile.
    await expect(field(page, 'cost_price')).toBeFocused();
    // The scan leaves the focus on the cost price, but the walk begins at the name.
    await field(page, 'name').focus();
    const bars = [editor(page).locator('.pos-editor-head'), editor(page).locator('.pos-editor-actions')] as const;
    let steps = 0;
    while (await editor(page).locator('form :focus').count()) {
      steps += 1;
      // Tried again until it holds, with all three boxes measured anew, since the page may still
      // be scrolling. With a heading that ends at 100 and keys that begin at 300, a field 40 high
      // fits at any y from 100 to 260.
      await expect(async () => {
        const cursor = await editor(page).locator('form :focus').boundingBox();
        const [heading, keys] = await Promise.all(bars.map((bar) => bar.boundingBox()));
        if (!cursor || !heading || !keys) throw new Error('Something is not on the screen.');
        expect(cursor.y).toBeGreaterThanOrEqual(heading.y + heading.height);
        expect(cursor.y + cursor.height).toBeLessThanOrEqual(keys.y);
      }).toPass();
      await stepOn(page);
    }
    // A walk that left the form early would pass every check above, so at least 13 steps are asked
    // for.
    expect(steps).toBeGreaterThan(12);
  });
}
