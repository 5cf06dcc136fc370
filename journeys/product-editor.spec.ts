/*
 * Takes the product editor through its journeys in a browser and checks both what the page shows
 * and what the shop's server holds. A test opens the inquiry tab, picks a product the shop already
 * has and edits it through the locators and steps of product-editor.ts. Prices are typed as bare
 * digits and come back with a dot for the thousands, so 5430 is looked for as 5.430, while the
 * server's own reply carries the plain number. Faults and second pages are set up before the step
 * they are meant to disturb.
 */
import {
  editor,
  lookUp,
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
  status,
} from './product-editor';
import { desktop, expect, test } from './shop';

test.use({ viewport: desktop });

for (const host of [undefined, 'windows'] as const) {
  test.describe(host ?? 'browser', () => {
    test.use({ host });
    test('a new price is saved, stands in the list and is still there after a reload', async ({ page, ownShop }) => {
      await openInquiry(page, ownShop);
      const product = await someProduct(page, ownShop);
      await openProduct(page, product);
      await price(page).fill('5430');
      await saveKey(page).click();
      await expect(editor(page)).toBeHidden();
      await expect(rowOf(page, product.barcode)).toContainText('5.430');

      // The reload drops what the page held in memory, so the price found afterwards must have
      // been stored. The session outlives it, which is why showInquiry is enough here.
      await page.reload();
      await showInquiry(page);
      await openProduct(page, product);
      await expect(price(page)).toHaveValue('5.430');
    });
  });
}

test('a product opens before its sales, which follow while somebody types', async ({ page, ownShop }) => {
  await openInquiry(page, ownShop);
  const product = await someProduct(page, ownShop);
  // Must be ordered before the product opens, or the sales would already be on their way. Two
  // minutes is far longer than the next steps take, so the busy mark cannot vanish by itself.
  await orderFault(page, ownShop, { path: '/(recent-)?sales$', kind: 'delay', ms: 120_000 });
  await openProduct(page, product);
  const sold = page.locator('#posSalesToday');
  await expect(sold).toHaveAttribute('aria-busy', 'true');
  // Half of the price is typed before the sales arrive and half after: 54 and then 30 must make
  // 5430. If the late sales redrew the field or took the focus, one half would be lost.
  await price(page).fill('54');
  await page.request.delete(`${ownShop.url}/__test/faults`);
  await expect(sold).toHaveText(/\d/);
  await page.keyboard.type('30');
  await expect(price(page)).toHaveValue(/^5\.?430$/);
});

test('a change made on another screen meanwhile is noticed and stays', async ({ page, context, ownShop }) => {
  await openInquiry(page, ownShop);
  const product = await someProduct(page, ownShop);
  await openProduct(page, product);
  // A second page of the same context shares the cookies, so it needs no sign-in of its own.
  const other = await context.newPage();
  await other.goto(`${ownShop.url}/app`);
  await showInquiry(other);
  await openProduct(other, product);
  await price(other).fill('7770');
  await saveKey(other).click();
  await expect(rowOf(other, product.barcode)).toContainText('7.770');

  // The first page has neither saved nor reloaded since, so the notice has to reach it unasked.
  await expect(status(page)).toContainText('已在其他设备更新');
  await price(page).fill('9990');
  await saveKey(page).click();
  await expect(restoreKey(page)).toBeEnabled();
  // The late save must not win: the server keeps 7770, and 9990 survives only as input that can be
  // restored.
  expect((await readProduct(page, ownShop, product.barcode)).retail_price).toBe(7770);
  await restoreKey(page).click();
  await expect(price(page)).toHaveValue('9.990');
  await expect(status(page)).toContainText('已在其他设备更新');
});

test('a save that is pressed again and again is one change', async ({ page, ownShop }) => {
  await openInquiry(page, ownShop);
  const product = await someProduct(page, ownShop);
  const saves: string[] = [];
  // Reads are left out, because opening the product asks the same address with GET.
  page.on('request', (request) => {
    if (request.method() !== 'GET' && request.url().includes('/api/pos-products')) saves.push(request.url());
  });
  await openProduct(page, product);
  await price(page).fill('6660');
  // The four clicks run in one go inside the page, so no reply can arrive between them. Separate
  // Playwright clicks would give the page time to lock the key.
  await saveKey(page).evaluate((key: HTMLButtonElement) => {
    for (let press = 0; press < 4; press += 1) key.click();
  });
  await expect(rowOf(page, product.barcode)).toContainText('6.660');
  expect(saves).toHaveLength(1);
});

test('an unknown code becomes a product with its price, by keyboard alone', async ({ page, ownShop }) => {
  const barcode = '7790000000012';
  await openInquiry(page, ownShop);
  await lookUp(page, barcode);
  const create = page.getByRole('button', { name: '新建商品' });
  await expect(create).toBeFocused();
  // Who scans on instead of answering looks for the next code.
  await page.keyboard.type(barcode);
  // With a code typed, Enter searches again and the button gets the focus back; the next Enter,
  // with nothing typed, presses it.
  await page.keyboard.press('Enter');
  await expect(create).toBeFocused();
  await page.keyboard.press('Enter');
  const form = editor(page);
  await expect(form.locator('[name=name]')).toBeFocused();
  await expect(form.locator('[name=category_code] option')).not.toHaveCount(1);
  for (const [key, text] of [
    ['F1', 'galletitas surtidas'],
    ['F3', '400'],
    ['F4', 'g'],
    ['F7', '1000'],
  ] as const) {
    await page.keyboard.press(key);
    await page.keyboard.type(text);
  }
  await page.keyboard.press('F6');
  await page.keyboard.press('ArrowDown');
  await form.locator('#posInventoryDelta').focus();
  await page.keyboard.type('24');
  await page.keyboard.press('F9');
  await page.keyboard.type('1890');
  await page.keyboard.press('Enter');
  await expect(form).toBeHidden();
  await expect(rowOf(page, barcode)).toContainText('1.890');
  // The name is stored in capitals. The short name is its first 14 characters, GALLETITAS SUR,
  // followed by * and the size with its unit, 400G.
  expect(await readProduct(page, ownShop, barcode)).toMatchObject({
    name: 'GALLETITAS SURTIDAS',
    short_name: 'GALLETITAS SUR*400G',
    retail_price: 1890,
    stock: 24,
    unit_code: 'g',
  });
  await expect(page.locator('#globalSearchInput')).toBeFocused();
  await openProduct(page, { barcode });
  await expect(price(page)).toHaveValue('1.890');
});
