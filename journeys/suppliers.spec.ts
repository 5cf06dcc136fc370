/*
 * Tries the supplier directory on a computer and on a phone, and then the way from a supplier's
 * code to a product. The first journey creates, rearranges and deletes suppliers, and reloads the
 * page in between to see that the order was kept. The other two take a real code from the shop's
 * own relations and look it up, in a dialog on the computer and in the inquiry on the phone. The
 * locators are looked up anew at each use, so they follow the list as it changes.
 */
import type { Locator, Page } from '@playwright/test';
import { dragByFinger } from './finger.ts';
import { openInquiry, orderFault } from './product-editor.ts';
import { desktop, expect, openSignedIn, phone, test } from './shop.ts';
import type { ShopProcess } from './shop-process.ts';

const names = (page: Page): Locator => page.locator('#supplierDirectoryList .supplier-name b');
/**
 * The name has to match in full, so that a supplier whose name contains another's isn't taken for
 * it.
 */
const row = (page: Page, name: string): Locator =>
  page.locator('#supplierDirectoryList .supplier-table-row', { has: page.getByText(name, { exact: true }) });
const status = (page: Page): Locator => page.locator('#supplierDirectoryStatus');

async function openSuppliers(page: Page): Promise<void> {
  await page.locator('[data-tab="management"]').filter({ visible: true }).first().click();
  await page.locator('[data-management-tab="catalog"]').click();
  await page.locator('[data-catalog-settings-tab="suppliers"]').click();
  // Waits for the second name because callers read the list with `allTextContents`, which takes
  // what is there without waiting.
  await expect(names(page).nth(1)).toBeVisible();
}

async function confirm(page: Page, button: string): Promise<void> {
  await page.getByRole('dialog').getByRole('button', { name: button }).click();
}

// The same journey is registered once for each device; only the way of dragging differs inside it.
for (const [device, use] of [
  ['computer', { viewport: desktop }],
  ['phone', { viewport: phone, hasTouch: true, isMobile: true, host: 'android' }],
] as const) {
  test.describe(`on the ${device}`, () => {
    test.use(use);

    test('a supplier is written once although the answer was lost, arranged, and deleted after two questions', async ({
      page,
      ownShop,
    }) => {
      await openSignedIn(page, ownShop);
      await expect(page.locator('#posSyncButton')).toContainText('已连接');
      await openSuppliers(page);
      const [first = '', second = ''] = await names(page).allTextContents();
      await expect(page.getByRole('button', { name: '新建供应商' })).toBeEnabled();
      await page.getByRole('button', { name: '新建供应商' }).click();
      await page.getByLabel('名称（必填）').fill('ALFAJORES DEL PUERTO');
      await page.getByLabel('电话', { exact: true }).fill('11 4000-1234');
      // Has to be ordered before the save. The first POST is answered with 503 once, so the page
      // can't tell whether the supplier was written; the second save goes through, and there must
      // still be a single row.
      await orderFault(page, ownShop, {
        ...{ path: '^/api/pos-suppliers$', method: 'POST', kind: 'status', status: 503, hits: 'answer', times: 1 },
      });
      await page.getByRole('button', { name: '保存', exact: true }).click();
      await page.getByRole('button', { name: '核对后再保存' }).click();
      await expect(row(page, 'ALFAJORES DEL PUERTO')).toHaveCount(1);

      // From A, B, C this makes B, A, C, and the arrow key on the next line makes B, C, A. That is
      // why `order` is later checked for the second name at 0 and the first at 2.
      await row(page, second).getByRole('button', { name: '上移' }).click();
      await row(page, first).getByRole('button', { name: '拖动调整' }).press('ArrowDown');
      // The sixth and seventh rows are used for the drag, which leaves the three rows moved above
      // as they are.
      const [above = '', dragged = ''] = (await names(page).allTextContents()).slice(5);
      const grip = row(page, dragged).getByRole('button', { name: '拖动调整' });
      // Near the edge of the screen the list would scroll under the row
      await grip.evaluate((element) => element.scrollIntoView({ block: 'center' }));
      if (device === 'phone') await dragByFinger(page, grip, row(page, above));
      else await grip.dragTo(row(page, above), { targetPosition: { x: 40, y: 4 } });
      await expect(names(page).nth(5)).toHaveText(dragged);
      await expect(names(page).nth(6)).toHaveText(above);
      const order = await names(page).allTextContents();
      expect([order[0], order[2]]).toEqual([second, first]);
      await page.reload();
      await openSuppliers(page);
      // Compares the whole list after the reload, both its length and its order.
      await expect(names(page)).toHaveText(order);

      await row(page, first).getByRole('button', { name: '查看和修改' }).click();
      await page.getByRole('button', { name: '删除', exact: true }).click();
      // The first question tells how many products name this supplier, so the one deleted here
      // must have some. A second question follows before anything is removed.
      await expect(page.getByRole('dialog')).toContainText(/有 \d+ 件商品记着这家供应商/);
      await confirm(page, '继续删除');
      await confirm(page, '是，删除');
      await expect(status(page)).toContainText('供应商已删除');
      await expect(row(page, first)).toHaveCount(0);
    });
  });
}

/** A product that one supplier alone sells under a code. */
async function someItem(page: Page, { url }: ShopProcess) {
  const reply = await page.request.get(`${url}/api/pos-suppliers?catalog_relations=true`);
  const { relations }: { relations: { barcode: string; supplier_name: string; item_code: string }[] } =
    await reply.json();
  // A relation may have an empty code, which would find nothing to look up. A shop without codes
  // stops the test with a clear message.
  const item = relations.find(({ item_code }) => item_code !== '');
  if (!item) throw new Error('No supplier has a code.');
  return item;
}

test.describe('with a delivery note in hand', () => {
  test.use({ viewport: desktop });
  test('the supplier’s code opens the product on the computer', async ({ page, shop }) => {
    await openInquiry(page, shop);
    const { barcode, item_code, supplier_name } = await someItem(page, shop);
    await page.getByRole('button', { name: '供方货号' }).filter({ visible: true }).click();
    const dialog = page.getByRole('dialog', { name: '供方货号查询' });
    await dialog.getByLabel('查找供应商').fill(supplier_name);
    await dialog.getByRole('button', { name: supplier_name }).click();
    await dialog.getByLabel('供方货号', { exact: true }).fill(item_code);
    await page.keyboard.press('Enter');
    // The answer has to show our own barcode before the product is opened, so a wrong match fails
    // here and not in the editor.
    await expect(dialog.getByText(`我方条码：${barcode}`)).toBeVisible();
    await dialog.getByRole('button', { name: '查看商品' }).first().click();
    await expect(page.locator('#posProductEditor')).toBeVisible();
    await expect(page.locator('#posProductEditor')).toContainText(barcode);
  });
});

test.describe('with a delivery note in hand, on the phone', () => {
  test.use({ viewport: phone, hasTouch: true });
  test('the supplier’s code finds the product in the inquiry', async ({ page, phoneShop }) => {
    // Stored by an init script, so the choice of search methods, with 'supplier' among them, is in
    // place before the page's own scripts run.
    await page.addInitScript(() => {
      const selected = ['keyword', 'barcode', 'supplier', 'scan'];
      localStorage.setItem('lumatraAndroidInquirySearchMethodsV1', JSON.stringify({ selected }));
    });
    await openSignedIn(page, phoneShop);
    const { barcode, item_code, supplier_name } = await someItem(page, phoneShop);
    await page.getByRole('button', { name: '供方货号' }).tap();
    await page.getByRole('dialog').getByRole('button', { name: supplier_name }).tap();
    await page.getByRole('combobox', { name: '查询商品' }).fill(item_code);
    await page.getByRole('button', { name: '查找供方货号' }).tap();
    // Exactly one row may remain, which also waits until the list from before the search has gone.
    await expect(page.locator('#marketSearchBody [data-market-row]')).toHaveCount(1);
    await expect(page.locator('#marketSearchBody')).toContainText(barcode);
  });
});
