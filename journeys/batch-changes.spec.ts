/*
 * Changes many products at once and checks in the shop's data what the screen claims. The desktop
 * journey, run in a browser and as the windows host, gathers fifty products by search word, scan
 * and category, then counts the save requests. The phone journey loses the answer to a save,
 * presses again and leaves by the back key. Both go through openInquiry first and raiseRetail
 * later, which stops at the preview so that the test itself presses save. The saves change the
 * shop, hence a product is read before them and its new price worked out from that.
 */
import type { Locator, Page } from '@playwright/test';
import { catalogPaths } from '../contract/catalog';
import { orderFault, readProduct, someProducts } from './product-editor';
import { scan } from './scanner';
import { desktop, expect, openSignedIn, phone, test } from './shop';
import type { ShopProcess } from './shop-process';

const workspace = (page: Page): Locator => page.getByRole('region', { name: '批量修改商品' });
const key = (page: Page, name: string): Locator => workspace(page).getByRole('button', { name, exact: true });
const opener = (page: Page): Locator => page.getByRole('button', { name: '批量修改', exact: true });
const listed = (page: Page): Locator => workspace(page).locator('tbody').getByRole('row');
/**
 * Looked up anew at each use: once a row is ticked it drops out, so first() then means the next
 * one still free.
 */
const unticked = (page: Page): Locator => workspace(page).locator('tbody [aria-selected="false"]');
const count = (page: Page): Locator => workspace(page).getByRole('status').filter({ hasText: '已勾选' });
const editing = (page: Page): Locator => page.getByRole('dialog', { name: '批量修改商品' });
const preview = (page: Page): Locator => page.getByRole('dialog', { name: '预览修改' });
/**
 * The visible field is meant, whichever that is at the moment: the workspace's while it is open,
 * the inquiry's once it has closed.
 */
const searchBox = (page: Page): Locator => page.getByRole('combobox', { name: '查询商品' }).filter({ visible: true });

async function openInquiry(page: Page, shop: ShopProcess): Promise<void> {
  await openSignedIn(page, shop);
  await expect(page.locator('#clientSurfaceBadgeConnection')).toHaveText(/已连接/);
  await page.locator('[data-tab="priceSearch"]').filter({ visible: true }).first().click();
  await expect(page.locator('#marketSearchBody [data-market-row]').first()).toBeVisible();
}

/**
 * Leaves the preview open and saves nothing. The rounding chosen here, to tens, has to stay in
 * step with raised(), which also takes ten percent for granted.
 */
async function raiseRetail(page: Page, percent: string): Promise<void> {
  await key(page, '填写修改内容').click();
  await editing(page).getByRole('button', { name: '按百分比调整' }).click();
  await editing(page).getByLabel('零售价调整').fill(percent);
  await editing(page).getByLabel('零售价取整').selectOption('十位');
  await editing(page).getByRole('button', { name: '预览修改' }).click();
}

/**
 * Ten percent on top, then to the nearest ten: 1234 becomes 1357.4, then 135.74, then 136, and
 * 1360 in the end.
 */
const raised = (price: number): number => Math.round((price * 1.1) / 10) * 10;

for (const host of [undefined, 'windows'] as const) {
  test.describe(host ?? 'browser', () => {
    test.use({ host, viewport: desktop });

    test('fifty products found by word, scan and category get new prices in one save', async ({ page, ownShop }) => {
      await openInquiry(page, ownShop);
      const [scanned] = await someProducts(page, ownShop, 1);
      if (!scanned) throw new Error('The shop has no products.');
      const saves: string[] = [];
      // Listening starts before anything is pressed, so a save sent twice or split into parts
      // would show up in the count.
      page.on('request', (request) => {
        if (request.url().endsWith(catalogPaths.batchSave)) saves.push(request.url());
      });

      await opener(page).click();
      await expect(searchBox(page)).toBeFocused();
      await page.keyboard.press('F2');
      await page.keyboard.type('vinagre');
      await page.keyboard.press('Enter');
      await expect(listed(page).first()).toContainText(/VINAGRE/);
      await page.keyboard.press('ArrowDown');
      await page.keyboard.press('Space');
      await expect(count(page)).toHaveText('已勾选 1 件');

      await scan(page, scanned.barcode);
      const found = listed(page).filter({ hasText: scanned.barcode });
      await found.getByRole('checkbox').press('Space');
      await expect(count(page)).toHaveText('已勾选 2 件');

      await searchBox(page).fill('');
      await page.getByRole('button', { name: '分类', exact: true }).click();
      await page.getByRole('option').nth(2).click();
      await page.getByRole('option', { name: /^全部/ }).last().click();
      // The scanned one may be among the category's fifty.
      await expect.poll(() => listed(page).count()).toBeGreaterThan(50);
      // Two are ticked already, so 48 clicks make fifty. More than fifty rows had to be listed for
      // this: of 51, up to two may be ticked, which leaves 49, enough for these clicks and the
      // refused one after them.
      for (let chosen = 2; chosen < 50; chosen += 1) await unticked(page).first().click();
      // The fifty-first is turned down with a message, and the count stays where it was.
      await unticked(page).first().click();
      await expect(workspace(page)).toContainText('一次最多修改 50 件商品');
      await expect(count(page)).toHaveText('已勾选 50 件');

      await raiseRetail(page, '10');
      await expect(preview(page)).toContainText('会修改 50 件');
      await preview(page).getByRole('button', { name: '保存不打印' }).click();
      await expect(workspace(page)).toContainText('已保存 50 件商品');
      expect(saves).toHaveLength(1);
      const now = await readProduct(page, ownShop, scanned.barcode);
      expect(now.retail_price).toBe(raised(scanned.retail_price));

      await searchBox(page).press('Escape');
      await expect(workspace(page)).toBeHidden();
      await expect(page.locator('#marketSearchBody [data-barcode]').first()).toBeVisible();
    });
  });
}

test.describe('phone', () => {
  test.use({ host: 'android', viewport: phone, hasTouch: true });

  test('a thumb does it all, a lost answer changes nothing, and the back key leads back to the inquiry', async ({
    page,
    ownShop,
  }) => {
    await openInquiry(page, ownShop);
    const own = page.locator('#marketSearchBody [data-barcode]').first();
    const first = (await own.getAttribute('data-barcode')) ?? '';
    await opener(page).tap();
    await expect(workspace(page)).toBeVisible();
    await page.getByRole('button', { name: '关键词', exact: true }).filter({ visible: true }).tap();
    await searchBox(page).fill('vinagre');
    await searchBox(page).press('Enter');
    await expect(listed(page).first()).toContainText(/VINAGRE/);
    for (let chosen = 0; chosen < 3; chosen += 1) await unticked(page).first().tap();
    const barcode =
      (await workspace(page).getByRole('checkbox', { checked: true }).first().getAttribute('data-batch-select')) ?? '';
    const before = await readProduct(page, ownShop, barcode);

    await raiseRetail(page, '10');
    await expect(preview(page)).toContainText('会修改 3 件');
    // The prices are raised, but nobody hears of it: the second press must not raise them again.
    await orderFault(page, ownShop, {
      path: `${catalogPaths.batchSave}$`,
      method: 'POST',
      hits: 'answer',
      kind: 'status',
      status: 504,
      times: 1,
    });
    // Beside where the key before it was: a second tap there would be taken for a slip.
    const save = preview(page).getByRole('button', { name: '保存不打印' });
    await save.tap({ position: { x: 20, y: 20 } });
    await expect(preview(page)).toContainText('没能确认保存成功');
    // The fault was good for one request, so this press gets the shop's real answer.
    await save.tap();
    await expect(workspace(page)).toContainText('已保存 3 件商品');
    // Raised once, 1000 is 1100; a second raise would have made it 1210.
    expect((await readProduct(page, ownShop, barcode)).retail_price).toBe(raised(before.retail_price));

    // Does what the phone's back key does; true means the page has dealt with it itself, here by
    // closing the workspace.
    expect(await page.evaluate(() => window.VarnoNativeBack?.consume())).toBe(true);
    await expect(workspace(page)).toBeHidden();
    await expect(page.locator(`#marketSearchBody [data-barcode="${first}"]`)).toBeVisible();
    // The word typed in the workspace must not be left behind as a search in the inquiry.
    await expect(searchBox(page)).toHaveValue('');
  });
});
