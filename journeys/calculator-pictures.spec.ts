/*
 * Turns calculator rows into pictures and follows them to where they are kept: the gallery on the
 * phone, downloads in the browser. calculate() fills the rows, the export key opens the preview,
 * and each test saves from there. On the phone the gallery's answers are laid down in localStorage
 * before the first page loads, so a test decides beforehand which save is cancelled or stays
 * unanswered. Two of the tests also open the pictures to check their width.
 */
import { readFile } from 'node:fs/promises';
import { loadImage } from '@napi-rs/canvas';
import type { Page } from '@playwright/test';
import { desktop, expect, openSignedIn, phone, test } from './shop';
import type { ShopProcess } from './shop-process';

const preview = (page: Page) => page.getByRole('dialog', { name: '计算表格图片预览' });
const message = (page: Page) => preview(page).locator('[data-export-message]');
const exportKey = (page: Page) => page.getByRole('button', { name: '导出' });

/**
 * One number a row, 100, 200 and so on, with Enter leading to the next field.
 */
async function calculate(page: Page, shop: ShopProcess, rowCount: number): Promise<void> {
  await openSignedIn(page, shop);
  await page.getByRole('button', { name: '工具' }).click();
  await page.getByRole('button', { name: '计算器' }).click();
  await page.locator('#boxCalculatorRows input').filter({ visible: true }).first().click();
  for (let row = 1; row <= rowCount; row += 1) {
    await page.keyboard.type(String(row * 100));
    await page.keyboard.press('Enter');
  }
}

test.describe('on the phone', () => {
  test.use({ viewport: phone });

  test('a long list goes into the gallery page by page, also after somebody said no half-way', async ({
    page,
    phoneShop,
  }) => {
    await page.addInitScript(() => localStorage.setItem('stand-in:gallery-answers', '["saved","cancelled"]'));
    await calculate(page, phoneShop, 55);
    await exportKey(page).click();
    await expect(preview(page).getByText('1 / 3')).toBeVisible();
    const saveAll = preview(page).getByRole('button', { name: '全部保存' });
    // The first page is saved, the second cancelled, and the run stops there.
    await saveAll.click();
    await expect(message(page)).toHaveText('已取消本页保存，可以重新保存');
    // The answers laid down are used up now, and the second run goes on with page two.
    await saveAll.click();
    await expect(message(page)).toHaveText('全部 3 页已保存到相册');

    const kept = await page.evaluate(() => window.standIn?.gallery ?? []);
    // Three pictures and not four: page one was not stored again.
    expect(kept.map(({ fileName }) => fileName.slice(-11))).toEqual(['-01-03.jpeg', '-02-03.jpeg', '-03-03.jpeg']);
    // The times run backwards by 1000 a page, so page one is the newest.
    expect(kept.map(({ time }) => (kept[0]?.time ?? 0) - time)).toEqual([0, 1000, 2000]);
    const pictures = await Promise.all(kept.map(({ picture }) => loadImage(Buffer.from(picture, 'base64'))));
    expect(pictures.map(({ width }) => width)).toEqual([1200, 1200, 1200]);
  });

  test('a phone that never answers can be left, and the next list is saved', async ({ page, phoneShop }) => {
    await page.addInitScript(() => localStorage.setItem('stand-in:gallery-answers', '["silent"]'));
    await calculate(page, phoneShop, 2);
    await exportKey(page).click();
    await preview(page).getByRole('button', { name: '保存' }).click();
    await expect(message(page)).toContainText('正在保存');
    await preview(page).getByRole('button', { name: '关闭' }).click();
    // Closing the preview gave up the wait. The single silent answer is spent, so the next save is
    // answered.
    await exportKey(page).click();
    await preview(page).getByRole('button', { name: '保存' }).click();
    await expect(message(page)).toHaveText('第 1 / 1 页已保存到相册');
  });
});

test.describe('in a browser', () => {
  test.use({ viewport: desktop });

  test('each page is a file that other programs open', async ({ page, shop }) => {
    await calculate(page, shop, 30);
    await exportKey(page).click();
    await expect(preview(page).getByRole('button', { name: '全部保存' })).toBeHidden();
    for (const number of ['01', '02']) {
      // Waited for from before the click, or a quick download could be missed.
      const downloading = page.waitForEvent('download');
      await preview(page).getByRole('button', { name: '保存' }).click();
      const file = await downloading;
      expect(file.suggestedFilename()).toMatch(new RegExp(`-${number}-02\\.jpeg$`));
      const { width } = await loadImage(await readFile(await file.path()));
      expect(width).toBe(1200);
      if (number === '01') await preview(page).getByRole('button', { name: '下一页' }).click();
      // Holds in both rounds: in the first because of the step forward, in the second because
      // saving does not leave the page.
      await expect(preview(page).getByText('2 / 2')).toBeVisible();
    }
    await page.keyboard.press('Escape');
    await expect(exportKey(page)).toBeEnabled();
  });
});
