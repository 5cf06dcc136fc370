import { expect, newestBarcodes, openSignedIn, test } from './shop';

test('what waits for a label, what is looked for and what is scanned make one batch', async ({ page, shop }) => {
  await openSignedIn(page, shop);
  const [barcode = ''] = await newestBarcodes(page, shop);
  await page.locator('[data-tab="labels"]').click();
  const list = page.locator('#lpRows');
  await expect(list.getByText('待打印', { exact: true }).nth(1)).toBeVisible();
  await list.getByRole('checkbox').last().check();

  const box = page.getByRole('textbox', { name: '查找要打印的商品' });
  await box.press('F2');
  await box.fill('yerba mate');
  await box.press('Enter');
  const found = page.getByRole('dialog', { name: '选择要打印的商品' });
  await found.getByRole('button', { name: '全选' }).click();
  const count = await found.getByRole('checkbox').count();
  await found.getByRole('button', { name: '加入列表' }).click();

  await box.press('F1');
  await page.keyboard.insertText(barcode);
  await box.press('Enter');
  await expect(page.getByText(`本批已选 ${count + 2} 件`)).toBeVisible();
});
