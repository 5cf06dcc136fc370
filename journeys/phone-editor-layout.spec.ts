/*
 * Arranges the phone's product editor in its settings and then opens a product to see the result.
 * Each test goes from the inquiry to the settings, saves, and only then opens the editor. The
 * first builds a layout by hand and takes it back; the other two choose the preset 精简 to get
 * hidden or moved fields, then check that the editor still leads the user to the field that
 * matters.
 */
import type { Page } from '@playwright/test';
import { editor, field, isCursorCovered, lookUp, openProduct, someProduct } from './product-editor';
import { expect, openSignedIn, phone, test } from './shop';
import type { ShopProcess } from './shop-process';

test.use({ viewport: phone, hasTouch: true });

const settings = (page: Page) => page.locator('#androidEditorLayoutDialog');
/**
 * Names match by substring unless exact is set, so a short one such as 保存 could hit a longer one
 * too.
 */
const press = (page: Page, name: string) => settings(page).getByRole('button', { name, exact: true }).tap();
const card = (page: Page, name: string) => settings(page).getByTitle(`${name}，点击设置`);
const more = (page: Page) => editor(page).locator('#androidEditorLayoutMore');
/**
 * Gives the distance from the top of the viewport to the element's upper edge, in pixels, and 0
 * for an element that isn't drawn.
 */
const shownHeight = async (page: Page, selector: string) => (await page.locator(selector).boundingBox())?.y ?? 0;

async function openSettings(page: Page): Promise<void> {
  await page.getByRole('button', { name: '界面设置' }).tap();
  await page.getByRole('button', { name: '商品编辑界面' }).tap();
}

/**
 * Two layers are open by now: the layout dialog has to be gone before the table settings beneath
 * it can be closed.
 */
async function saveSettings(page: Page): Promise<void> {
  await press(page, '保存');
  await expect(settings(page)).toBeHidden();
  await page.locator('#closeInquiryTableSettings').tap();
}

/**
 * Waits for the first row, so the tests begin with a list that has loaded.
 */
async function openInquiry(page: Page, shop: ShopProcess): Promise<void> {
  await openSignedIn(page, shop);
  await page.getByRole('button', { name: '商品', exact: true }).tap();
  await expect(page.locator('[data-market-row]').first()).toBeVisible();
}

test('a user arranges the phone’s editor, and finds it so', async ({ page, phoneShop }) => {
  await openInquiry(page, phoneShop);
  const product = await someProduct(page, phoneShop);
  await openSettings(page);
  // Taps near the card's upper left corner, where Playwright would otherwise take the middle.
  await card(page, '促销起量与优惠单价').tap({ position: { x: 20, y: 12 } });
  await press(page, '隐藏');
  await card(page, '商品分类').tap({ position: { x: 20, y: 12 } });
  // The steps act on the card tapped last, the category. The divider added afterwards is expected
  // between the category and the sale row.
  for (let step = 0; step < 6; step += 1) await press(page, '上移');
  await press(page, '加分隔线');
  await settings(page).getByLabel('分隔线文字').fill('每天要改的');
  await settings(page).getByLabel('背景色').tap();
  const palette = page.locator('.inquiry-color-palette');
  await palette.getByRole('button', { name: /^深蓝/ }).tap();
  await palette.getByRole('button', { name: '确定' }).tap();
  await saveSettings(page);

  await openProduct(page, product);
  const bar = editor(page).getByText('每天要改的');
  await expect(bar).toHaveCSS('background-color', 'rgb(0, 68, 204)');
  const places = await Promise.all(
    ['#posEditorCategoryRow', '.ael-divider', '#posEditorSaleRow'].map((selector) =>
      shownHeight(page, `#posProductEditor ${selector}`),
    ),
  );
  // Sorting works in place, so a copy is sorted and compared: tops of 120, 180 and 240 pass, while
  // 180, 120 and 240 don't.
  expect(places).toEqual([...places].sort((one, other) => one - other));
  await expect(field(page, 'promotion_price')).toBeHidden();
  await more(page).tap();
  await expect(field(page, 'promotion_price')).toBeVisible();
  await page.locator('#closePosProductEditor').tap();

  await openSettings(page);
  await press(page, '精简');
  // Trying out a preset must not cost users their own arrangement: the divider and its text have
  // to come back.
  await press(page, '我的布局');
  await expect(card(page, '分隔线')).toContainText('每天要改的');
  await press(page, '恢复原样');
  await saveSettings(page);
  await openProduct(page, product);
  await expect(bar).toHaveCount(0);
  // Visible without opening the extra fields first, unlike under the layout saved before.
  await expect(field(page, 'promotion_price')).toBeVisible();
});

test('what can’t be saved is shown, though the user has hidden it', async ({ page, phoneShop }) => {
  await openInquiry(page, phoneShop);
  await openSettings(page);
  await press(page, '精简');
  await saveSettings(page);
  await openProduct(page, await someProduct(page, phoneShop));
  await more(page).tap();
  await field(page, 'safe_stock').fill('-5');
  // Folds the extra fields away again, so the refused value is out of sight when the user saves.
  await more(page).tap();
  await expect(field(page, 'safe_stock')).toBeHidden();
  await editor(page).locator('[data-pos-save]:visible').first().tap();
  // A hidden element can't take the focus, so this also proves that the editor has brought the
  // field back.
  await expect(field(page, 'safe_stock')).toBeFocused();
});

test('a new product begins with its category, wherever that stands', async ({ page, phoneShop }) => {
  // A lower screen leaves less room between the upper edge and the save keys, which makes a
  // covered cursor more likely to show.
  await page.setViewportSize({ width: 360, height: 640 });
  await openInquiry(page, phoneShop);
  await openSettings(page);
  await press(page, '精简');
  await saveSettings(page);
  // The shop has to have no product with this code, or the key for a new one would not be offered.
  await lookUp(page, '7790001112223');
  await page.getByRole('button', { name: '新建商品' }).tap();
  await expect(page.getByRole('combobox', { name: '选择一级分类' })).toBeFocused();
  await expect.poll(() => isCursorCovered(page)).toBe(false);
});
