/*
 * Changes products as somebody does who holds the phone in one hand. The emulated browser brings
 * up no keyboard, so two of the tests shrink the viewport to the part a keyboard would leave. They
 * then follow the focus and ask isCursorCovered whether it is still in sight. The first test also
 * saves and expects the camera to open for the next product.
 */
import { editor, field, isCursorCovered, lookUp, price, readProduct, someProducts, stepOn } from './product-editor';
import { expect, openSignedIn, phone, test } from './shop';

test.use({
  host: 'android',
  viewport: phone,
  hasTouch: true,
  // Adds to the arguments that were already set instead of replacing them. The two flags give
  // Chromium a made-up camera and grant access to it, so no permission prompt stops the scanner.
  launchOptions: async ({ launchOptions }, use) =>
    use({
      ...launchOptions,
      args: [...(launchOptions.args ?? []), '--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
    }),
});

test('a price is changed with one thumb, and the camera looks for the next product', async ({ page, ownShop }) => {
  await openSignedIn(page, ownShop);
  const [first] = await someProducts(page, ownShop, 1);
  if (!first) throw new Error('The shop has no product.');
  // Neither below its cost nor odd: nobody has to be asked.
  const newPrice = Math.ceil(Number(first.cost_price) / 1000) * 1000 + 6540;
  const open = async (): Promise<void> => {
    const box = page.getByRole('combobox', { name: '查询商品' }).filter({ visible: true });
    await box.fill(first.barcode);
    await box.press('Enter');
    await expect(editor(page)).toBeVisible();
  };

  // Chosen and saved before the product is opened, because the editor is then expected to start in
  // the retail price instead of the cost.
  await page.getByRole('button', { name: /光标：成本价/ }).tap();
  await page.locator('#androidFocusPicker').getByText('零售价', { exact: true }).tap();
  await page.getByRole('button', { name: '保存光标位置' }).tap();
  await open();
  await page.getByRole('switch', { name: '连续扫描' }).tap();
  await expect(price(page)).toBeFocused();

  // The keyboard leaves half of the screen.
  await page.setViewportSize({ width: 360, height: 340 });
  // A ratio of 1 asks for the whole field; by default a sliver of it would do.
  await expect(price(page)).toBeInViewport({ ratio: 1 });
  await page.keyboard.type(String(newPrice));
  await page.getByRole('button', { name: '不打印并保存' }).tap();
  await expect(editor(page)).toBeHidden();
  await expect(page.locator('#barcodeScannerDialog')).toBeVisible();
  // The editor may close before the shop has stored the price, so the shop is asked until it has.
  await expect.poll(() => readProduct(page, ownShop, first.barcode)).toMatchObject({ retail_price: newPrice });
});

test('no field lies under the keyboard or the save keys while Enter walks through them', async ({ page, ownShop }) => {
  await openSignedIn(page, ownShop);
  const [product] = await someProducts(page, ownShop, 1);
  const box = page.getByRole('combobox', { name: '查询商品' }).filter({ visible: true });
  await box.fill(product?.barcode ?? '');
  await box.press('Enter');
  await expect(field(page, 'cost_price')).toBeFocused();
  // The stock comes after the price, once it is known.
  await expect(page.locator('#posInventoryDelta')).toBeEnabled();
  await page.setViewportSize({ width: 360, height: 360 });
  const walked: string[] = [];
  // Goes on as long as the focus is in an input or a text area, and ends when Enter leads to a
  // button or out of the fields.
  while (await page.evaluate(() => document.activeElement?.matches('input, textarea'))) {
    await expect.poll(() => isCursorCovered(page)).toBe(false);
    // Fields without a name are noted by their id, so the list mixes both: retail_price is a name,
    // posInventoryDelta an id.
    walked.push(
      await page.evaluate(() => document.activeElement?.getAttribute('name') || document.activeElement?.id || ''),
    );
    await stepOn(page);
  }
  // Neither the order nor further fields matter here; the walk only has to have passed through
  // these.
  expect(walked).toEqual(expect.arrayContaining(['retail_price', 'posInventoryDelta', 'posProductStatusTrigger']));
  expect(walked).toContain('androidCategorySecondaryKeyboard');
});

test('a price that is asked about stays in sight', async ({ page, ownShop }) => {
  await page.setViewportSize({ width: 360, height: 640 });
  await openSignedIn(page, ownShop);
  const [product] = await someProducts(page, ownShop, 1);
  await lookUp(page, product?.barcode ?? '');
  await expect(field(page, 'cost_price')).toBeFocused();
  await price(page).tap();
  await expect(price(page)).toBeFocused();
  await page.keyboard.type('1');
  // A tap of Playwright's own would scroll the editor first.
  const key = await page.getByRole('button', { name: '不打印并保存' }).boundingBox();
  await page.touchscreen.tap((key?.x ?? 0) + 30, (key?.y ?? 0) + 30);
  await expect(editor(page).locator('#posEditorStatus')).toContainText('请确认金额');
  // Tapping the save key must not take the cursor out of the price, which is the field to be
  // corrected.
  await expect(price(page)).toBeFocused();
  // Asked repeatedly, since the editor may still be scrolling when the question appears.
  await expect.poll(() => isCursorCovered(page)).toBe(false);
});
