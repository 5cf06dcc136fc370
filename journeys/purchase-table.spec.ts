/*
 * Changes the layout of the purchase analysis table the way a user does, by dragging a column edge
 * and using the settings dialog on the desktop, and by dragging a grip with a finger on the phone.
 * The expected order is checked once right after saving and once after comeBack has reloaded the
 * page, so an arrangement that lives in the page's memory alone would fail.
 */
import type { Page } from '@playwright/test';
import { dragByFinger } from './finger';
import { desktop, expect, phone, test } from './shop';
import { openAnalysis } from './wholesaler-prices';

/**
 * Hidden headers are left out, so a column that was switched off shortens the list instead of
 * leaving its name in it.
 */
const heads = (page: Page) => page.locator('#results th:visible .pa-header-text');
const head = (page: Page, name: string) => page.getByRole('columnheader', { name });
const settings = (page: Page) => page.getByRole('dialog', { name: '采购分析表格设置' });

async function widthOf(page: Page, name: string): Promise<number | undefined> {
  return (await head(page, name).boundingBox())?.width;
}

/** The page as it is on the next day. */
async function comeBack(page: Page): Promise<void> {
  await page.reload();
  await page.locator('.sidebar [data-tab="tools"]').click();
  await page.locator('#toolsSubnav').getByRole('button', { name: '采购' }).click();
  // The count appears with the results. Without this wait the headers could be read from a table
  // that is not filled yet.
  await expect(page.locator('#purchaseResultsCount')).toHaveText(/^共 .+ 件商品$/);
}

test.describe('in the desktop shell', () => {
  test.use({ host: 'windows', viewport: desktop });

  test('columns are widened, moved, hidden and added; the table stays so', async ({ page, ownShop }) => {
    await openAnalysis(page, ownShop);
    const edge = await page.locator('[data-pa-resize="unit_price"]').boundingBox();
    if (!edge) throw new Error('The column has no edge.');
    const [x, y] = [edge.x + edge.width / 2, edge.y + edge.height / 2];
    await page.mouse.move(x, y);
    await page.mouse.down();
    await page.mouse.move(x + 40, y);
    await page.mouse.up();
    await expect.poll(() => widthOf(page, '供货单价')).toBe(160);

    await page.getByRole('button', { name: '表格设置' }).click();
    await settings(page).getByRole('checkbox', { name: '显示规格' }).uncheck();
    await settings(page).getByRole('checkbox', { name: '显示本店库存' }).check();
    await settings(page).getByRole('textbox', { name: '单位显示名称' }).fill('包装');
    await settings(page).getByRole('button', { name: '供货单价上移' }).focus();
    await page.keyboard.press('Enter');
    await settings(page).getByRole('button', { name: '保存' }).click();
    const arranged = ['本店商品名', '包装', '供货单价', '参考进价', '进价差异', '本店售价', '利润'];
    // The first look does nothing and takes the table as saving left it; the second reloads before
    // the same checks.
    for (const look of [async () => {}, () => comeBack(page)]) {
      await look();
      // The specification column is gone, the unit column bears its new name, and the supply price
      // stands ahead of the reference cost. The added stock column is not among these seven, so
      // its cells are checked below.
      await expect.poll(async () => (await heads(page).allTextContents()).slice(0, 7)).toEqual(arranged);
      await expect(page.locator('#resultsBody [data-purchase-column="store_stock"]').first()).toHaveText(/\d/);
      expect(await widthOf(page, '供货单价')).toBe(160);
    }
  });
});

test.describe('in the phone app', () => {
  test.use({ host: 'android', viewport: phone, hasTouch: true });

  test('a thumb puts the selling price first, and it stays there', async ({ page, ownShop }) => {
    await openAnalysis(page, ownShop);
    await page.getByRole('button', { name: '表格设置' }).tap();
    const grip = (name: string) => settings(page).getByRole('button', { name: `调整“${name}”的顺序` });
    // Dropping on the reference cost must put the selling price in front of it, right after the
    // name.
    await dragByFinger(page, grip('本店售价'), settings(page).locator('[data-pa-key="reference_cost"]'));
    await settings(page).getByRole('button', { name: '保存' }).tap();
    for (const look of [async () => {}, () => comeBack(page)]) {
      await look();
      await expect
        .poll(async () => (await heads(page).allTextContents()).slice(0, 3))
        .toEqual(['本店商品名', '本店售价', '参考进价']);
    }
  });
});
