/*
 * Fills one batch in three ways: by ticking a waiting product, by searching for a name and by
 * entering a barcode. The codes picked on each way are gathered in a set, whose size must equal
 * the number that the page shows for the batch.
 */
import type { Locator } from '@playwright/test';
import { expect, newestBarcodes, openSignedIn, test } from './shop';

/**
 * Reads the boxes that are there at this moment, without waiting; none gives an empty list.
 * Callers first make sure that the list has loaded.
 */
const codesOf = (ticks: Locator): Promise<(string | undefined)[]> =>
  ticks.evaluateAll((boxes: HTMLElement[]) => boxes.map(({ dataset }) => dataset.labelCode));

test('what waits for a label, what is looked for and what is scanned make one batch', async ({ page, shop }) => {
  await openSignedIn(page, shop);
  const [barcode = ''] = await newestBarcodes(page, shop);
  await page.locator('[data-tab="labels"]').click();
  const list = page.locator('#lpRows');
  await expect(list.getByText('待打印', { exact: true }).nth(1)).toBeVisible();
  const [waiting] = await codesOf(list.getByRole('checkbox').last());
  await list.locator(`[data-label-code="${waiting}"]`).check();

  const box = page.getByRole('textbox', { name: '查找要打印的商品' });
  await box.press('F2');
  await box.fill('yerba mate');
  await box.press('Enter');
  const found = page.getByRole('dialog', { name: '选择要打印的商品' });
  await found.getByRole('button', { name: '全选' }).click();
  // What waits may be found, too: which products these are depends on the hour.
  const chosen = new Set([waiting, barcode, ...(await codesOf(found.getByRole('checkbox')))]);
  // The codes are read before this press, while the dialog is still open. If A waits, B is scanned
  // and the search finds A and C, the batch is 3, not 4.
  await found.getByRole('button', { name: '加入列表' }).click();

  await box.press('F1');
  await page.keyboard.insertText(barcode);
  await box.press('Enter');
  await expect(page.getByText(`本批已选 ${chosen.size} 件`)).toBeVisible();
});
