/*
 * Works the catalogue settings as a shop's staff would: sorting, making, renaming and deleting
 * categories, and the upkeep of units. openSettings brings a page to the category list, and the
 * locators below look it up afresh at each use, so they still hold after a reload. Where an answer
 * is to get lost or a save to stop halfway, the journey first sets a fault on its shop's server
 * and then expects the page to finish the work without doing it twice. The last journey looks at
 * the same place with an account that only sells.
 */
import type { Locator, Page } from '@playwright/test';
import { dragByFinger } from './finger.ts';
import { desktop, expect, openSignedIn, phone, test } from './shop.ts';
import type { ShopProcess } from './shop-process.ts';

/**
 * The child combinator takes only lines that stand directly in a block. The sorting journeys
 * compare the order of these names.
 */
const firsts = (page: Page): Locator => page.locator('.category-block > .category-line b');
/**
 * The name must match as a whole, so a category that merely contains it in a longer name isn't
 * found.
 */
const category = (page: Page, name: string): Locator =>
  page.locator('.category-line', { has: page.getByText(name, { exact: true }) });
const status = (page: Page): Locator => page.locator('#catalogCategorySettingsStatus');

/**
 * Waits for the connection, a known category and an empty status line. A message that appears
 * there later therefore comes from what the journey did itself.
 */
async function openSettings(page: Page, shop: ShopProcess, username?: string): Promise<void> {
  await openSignedIn(page, shop, '/app', username);
  await expect(page.locator('#posSyncButton')).toContainText('已连接');
  await page.locator('[data-tab="management"]').filter({ visible: true }).first().click();
  await page.locator('[data-management-tab="catalog"]').click();
  await expect(category(page, '饮料')).toBeVisible();
  await expect(status(page)).toBeEmpty();
}

/**
 * Checking the reply matters: if the server didn't accept the fault, the journey would go on
 * undisturbed and prove nothing.
 */
async function fail(page: Page, { url }: ShopProcess, fault: object): Promise<void> {
  expect((await page.request.post(`${url}/__test/faults`, { data: fault })).ok()).toBe(true);
}
/**
 * It strikes once, so the first attempt gets a 503 and the next one gets through.
 */
const lostAnswer = { kind: 'status', status: 503, hits: 'answer', times: 1 };

// Registers the same journey twice. Each run has a describe block of its own, which keeps its
// test.use settings from the rest of the journeys here.
for (const [device, use] of [
  ['mouse', { viewport: desktop }],
  ['finger', { viewport: phone, hasTouch: true, isMobile: true }],
] as const) {
  test.describe(`with a ${device}`, () => {
    test.use(use);

    test('categories get a new order, and their products and subcategories go with them', async ({ page, ownShop }) => {
      await openSettings(page, ownShop);
      // Asks the server and not the page, so the comparison at the end tells whether sorting the
      // categories disturbed the products in one of them.
      const products = async (): Promise<unknown[]> =>
        (await page.request.get(`${ownShop.url}/api/catalog/products/list?category=休闲零食&limit=20&offset=0`)).json();
      // The rows are of unknown type; Object() and Reflect.get read the field without a cast, and
      // give undefined where it is missing.
      const barcodes = (await products()).map((row) => Reflect.get(Object(row), 'barcode'));
      // A full page of 20 makes sure that the comparison at the end isn't between two empty lists.
      expect(barcodes).toHaveLength(20);
      // The empty defaults only satisfy the type checker; the next line would fail if there were
      // fewer than three categories.
      const [first = '', second = '', third = '', ...others] = await firsts(page).allTextContents();
      expect(third).toBe('休闲零食');

      const grip = category(page, third).getByRole('button', { name: '拖动排序' });
      // Both ways drop the third category on the line of the first. The mouse lets go 4 pixels
      // below that line's upper edge, so that it lands before the first and not after it.
      if (device === 'finger') await dragByFinger(page, grip, category(page, first));
      else await grip.dragTo(category(page, first), { targetPosition: { x: 40, y: 4 } });
      await expect(firsts(page)).toHaveText([third, first, second, ...others]);
      // From third, first, second this makes third, second, first; ArrowUp on the grip turns it
      // back to third, first, second; moving the second up gives third, second, first again. So
      // the buttons and the keyboard are each seen to work.
      await category(page, first).getByRole('button', { name: '下移' }).click();
      await category(page, first).getByRole('button', { name: '拖动排序' }).press('ArrowUp');
      await category(page, second).getByRole('button', { name: '上移' }).click();
      const order = [third, second, first, ...others];
      await expect(firsts(page)).toHaveText(order);

      await page.getByRole('button', { name: '保存分类排序' }).click();
      await expect(status(page)).toHaveText('分类排序已保存');
      // After a reload the order can't come from what the page still had in memory.
      await page.reload();
      await page.locator('[data-tab="management"]').filter({ visible: true }).first().click();
      await page.locator('[data-management-tab="catalog"]').click();
      await expect(firsts(page)).toHaveText(order);
      await expect(category(page, third)).toContainText('5 个二级');
      expect((await products()).map((row) => Reflect.get(Object(row), 'barcode'))).toEqual(barcodes);
    });
  });
}

test('of two people who sort at once the second is told, and the first order stands', async ({
  page,
  ownShop,
  browser,
}) => {
  const other = await (await browser.newContext({ locale: 'zh-CN' })).newPage();
  await openSettings(page, ownShop);
  await openSettings(other, ownShop, 'LINMEI');
  const [first = '', second = '', ...others] = await firsts(page).allTextContents();
  // The first person's order becomes second, first, third. The other moves the first category down
  // twice and gets second, third, first, so the two orders differ and saving the later one would
  // overwrite the earlier.
  await category(page, second).getByRole('button', { name: '上移' }).click();
  await category(other, first).getByRole('button', { name: '下移' }).click();
  await category(other, first).getByRole('button', { name: '下移' }).click();
  await page.getByRole('button', { name: '保存分类排序' }).click();
  await expect(status(page)).toHaveText('分类排序已保存');
  await other.getByRole('button', { name: '保存分类排序' }).click();
  await expect(status(other)).toContainText('刚刚在其他设备改过');
  // Loading anew drops the refused order and shows the one that was saved first.
  await other.getByRole('button', { name: '刷新商品基础资料' }).click();
  await expect(firsts(other)).toHaveText([second, first, ...others]);
  await other.context().close();
});

test('an order that the shop took down and didn’t make is made after the page was loaded anew', async ({
  page,
  ownShop,
}) => {
  await openSettings(page, ownShop);
  const [first = '', second = '', ...others] = await firsts(page).allTextContents();
  await category(page, first).getByRole('button', { name: '下移' }).click();
  // The fault is set without a count and is lifted by the delete below, so that the page loads
  // again from a shop that works normally.
  await fail(page, ownShop, { path: '/api/pos-categories/order', method: 'PUT', kind: 'half-saved' });
  await page.getByRole('button', { name: '保存分类排序' }).click();
  const restore = page.getByRole('button', { name: '核对并恢复分类排序' });
  await expect(restore).toBeEnabled();
  await page.request.delete(`${ownShop.url}/__test/faults`);
  // The dialog comes up during the reload, so its handler has to be there beforehand; the reload
  // goes on once it is accepted.
  page.once('dialog', (dialog) => dialog.accept());
  await page.reload();
  await page.locator('[data-tab="management"]').first().click();
  await page.locator('[data-management-tab="catalog"]').click();
  await expect(status(page)).toHaveText('上次排序保存待核对，请恢复原操作');
  // Until the restore is pressed the list keeps the old order. The locators are resolved again on
  // the reloaded page, so restore can still be used.
  await expect(firsts(page)).toHaveText([first, second, ...others]);
  await restore.click();
  await expect(status(page)).toHaveText('分类排序已保存');
  await expect(firsts(page)).toHaveText([second, first, ...others]);
});

test('a category is made, renamed and deleted; one in use stays, with the reason', async ({ page, ownShop }) => {
  await openSettings(page, ownShop);
  await page.getByRole('button', { name: '新建分类' }).click();
  const creation = page.locator('#catalogCategoryForm');
  await creation.getByRole('textbox', { name: '分类名称' }).fill('节日用品');
  // The answer gets lost: the second press must not make a second category.
  await fail(page, ownShop, { path: '/catalog/categories$', method: 'POST', ...lostAnswer });
  await creation.getByRole('button', { name: '新增分类' }).click();
  await expect(page.getByText('不会重复新增').filter({ visible: true }).first()).toBeVisible();
  await creation.getByRole('button', { name: '新增分类' }).click();
  // A count of exactly 1 fails both when the category is missing and when the second press made
  // another.
  await expect(category(page, '节日用品')).toHaveCount(1);

  await category(page, '节日用品').getByRole('button', { name: '修改' }).click();
  const form = page.locator('#catalogCategoryEditForm');
  await form.getByRole('textbox', { name: '分类名称' }).fill('节庆');
  await form.getByRole('button', { name: '税率' }).click();
  // The dot in the pattern stands for any character, so it fits 10.5% as well as 10,5%.
  await form.getByRole('option', { name: /^10.5%/ }).click();
  await form.getByRole('button', { name: '保存' }).click();
  await expect(status(page)).toHaveText('分类名称、税率和利润已保存');
  await expect(category(page, '节庆')).toContainText('税率 10,5%');

  // Stops after the second confirmation without looking at the outcome, because one caller expects
  // a refusal and the other a deletion.
  const remove = async (name: string): Promise<void> => {
    await category(page, name).getByRole('button', { name: '修改' }).click();
    await form.getByRole('button', { name: '删除分类' }).click();
    await page.getByRole('button', { name: '继续删除' }).click();
    await page.getByRole('button', { name: '确认删除' }).click();
  };
  // This category still has products and subcategories. The refusal must give their numbers, and
  // the form stays open with it, which is why it is cancelled before the next category is opened.
  await remove('饮料');
  await expect(form.getByRole('status')).toContainText(/未删除：.*\d+ 件商品、\d+ 个二级分类/);
  await form.getByRole('button', { name: '取消' }).click();
  await remove('节庆');
  await expect(status(page)).toHaveText('分类“节庆”已删除');
  await expect(category(page, '节庆')).toHaveCount(0);
});

test('who leaves with an order that isn’t saved is asked first', async ({ page, ownShop }) => {
  await openSettings(page, ownShop);
  // Kept for the end: leaving without saving must bring back just this order.
  const before = await firsts(page).allTextContents();
  await category(page, '饮料').getByRole('button', { name: '上移' }).click();
  const inquiry = page.locator('[data-tab="priceSearch"]').first();
  await inquiry.click();
  await page.getByRole('button', { name: '先不离开' }).click();
  // The save button is still enabled, so the unsaved order survived the decision to stay.
  await expect(page.getByRole('button', { name: '保存分类排序' })).toBeEnabled();
  await inquiry.click();
  await page.getByRole('button', { name: '仍要离开' }).click();
  await expect(page.locator('#priceSearch')).toBeVisible();
  await page.locator('[data-tab="management"]').first().click();
  await page.locator('[data-management-tab="catalog"]').click();
  await expect(firsts(page)).toHaveText(before);
});

test('units are renamed, moved and restored, and a lost answer changes nothing twice', async ({ page, ownShop }) => {
  await openSettings(page, ownShop);
  await page.locator('[data-catalog-settings-tab="specifications"]').click();
  const told = page.locator('#catalogUnitCreateStatus');
  const rows = page.locator('#catalogSpecificationUnitList [data-unit]');
  await rows.filter({ hasText: 'kilo' }).getByRole('button', { name: '编辑' }).click();
  const form = page.locator('#catalogUnitEditForm');
  await form.getByRole('textbox', { name: '显示名称' }).fill('kilos');
  // Set after the form is filled in and just before saving, so that the one lost answer is the one
  // to this save.
  await fail(page, ownShop, { path: '/pos-units/manage', method: 'PUT', ...lostAnswer });
  await form.getByRole('button', { name: '保存' }).click();
  // Looked up inside the status line, where the unfinished task is offered, and not in the form.
  const retry = told.getByRole('button', { name: '核对并重试原任务' });
  await expect(retry).toBeVisible();
  // It waits there unasked.
  for (const tab of ['categories', 'specifications'])
    await page.locator(`[data-catalog-settings-tab="${tab}"]`).click();
  // Only this press may finish the task; changing tabs in between must neither lose it nor start
  // it.
  await retry.click();
  await expect(told).toHaveText('单位信息和排序已全部保存');
  await rows.filter({ hasText: 'kilos' }).getByRole('button', { name: '上移' }).click();
  await page.getByRole('button', { name: '保存排序' }).click();
  // nth counts from 0: after the move kilos stands second, and after the defaults are restored kg
  // stands third.
  await expect(rows.nth(1)).toContainText('kilos');
  await expect(told).toHaveText('单位信息和排序已全部保存');
  await page.getByRole('button', { name: '恢复默认单位信息和排序' }).click();
  await expect(rows.nth(2)).toContainText('kg');

  await page.getByRole('button', { name: '新建单位' }).click();
  const creation = page.locator('#catalogUnitCreateForm');
  // Typed in capitals on purpose. The unit is found regardless of case, and the message names it
  // as it is already written, kg.
  await creation.getByRole('textbox', { name: /显示单位/ }).fill('KG');
  await creation.getByRole('button', { name: '保存单位' }).click();
  await expect(told).toHaveText('单位“kg”已存在，可在商品编辑页选择。');
});

test('who only sells in the shop finds the settings of her own account, and not those of the shop', async ({
  page,
  shop,
}) => {
  // Nothing is changed here, so the journey takes the fixture `shop` and not `ownShop` like the
  // others.
  await openSignedIn(page, shop, '/app', 'CARLOS');
  await page.locator('[data-tab="management"]').first().click();
  await expect(page.locator('[data-management-tab="profile"]')).toBeVisible();
  // toBeHidden also passes for a button that doesn't exist, or not yet. That is why the profile
  // tab has to be visible first.
  for (const name of ['商品设置', '价格共享']) await expect(page.getByRole('button', { name })).toBeHidden();
});
