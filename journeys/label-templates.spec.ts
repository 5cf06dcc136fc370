/*
 * Checks what a label template keeps and what the shop's region changes on labels. The first test
 * compares pictures by their share of dark pixels: it designs a template, measures it, reloads and
 * measures again. The second works out the same price comparison before and after the region is
 * switched, and expects another unit of reference.
 */
import type { Locator, Page } from '@playwright/test';
import { desktop, expect, openNewestProduct, openSignedIn, test } from './shop.ts';
import type { ShopProcess } from './shop-process.ts';

test.use({ viewport: desktop });

async function openTemplates(page: Page): Promise<void> {
  await page.locator('[data-tab="labels"]').filter({ visible: true }).first().click();
  await page.getByRole('tab', { name: '价签模板' }).click();
}

/** The share of the picture that is black. */
const ink = (picture: Locator): Promise<number> =>
  picture.evaluate((canvas: HTMLCanvasElement) => {
    // Pixels come as four values, of which only the first, red, is looked at. Of 100 pixels there
    // are 400 values; 25 reds below 128 give 0.25. Without a drawing context the result is NaN,
    // which fulfils no comparison, so a poll goes on.
    const { data = [] } = canvas.getContext('2d')?.getImageData(0, 0, canvas.width, canvas.height) ?? {};
    return data.filter((value, at) => at % 4 === 0 && value < 128).length / (data.length / 4);
  });

test('a new template is a whole label; what is drawn on it is there the next day', async ({ page, shop }) => {
  await openSignedIn(page, shop);
  await openTemplates(page);
  await page.getByRole('button', { name: '新建模板' }).click();
  await page.getByRole('button', { name: '60 × 40 mm' }).click();
  const label = page.locator('.template-sheet canvas');
  await expect(page.getByRole('button', { name: '正在使用' })).toBeDisabled();
  await expect.poll(() => ink(label)).toBeGreaterThan(0.1);
  // Until their font is there, labels are drawn in another one.
  const hasFont = () => page.evaluate(() => [...document.fonts].some(({ family }) => family.includes('varno_label')));
  await expect.poll(hasFont).toBe(true);

  await page.getByRole('button', { name: '编辑' }).click();
  const price = page.getByRole('button', { name: '售价' });
  const before = await price.boundingBox();
  await price.hover();
  await page.mouse.down();
  // Moving in steps sends several mouse events between press and release, as a real drag does.
  await page.mouse.move(640, 300, { steps: 5 });
  await page.mouse.up();
  await expect.poll(async () => (await price.boundingBox())?.y).not.toBe(before?.y);
  await page.getByRole('button', { name: '文字', exact: true }).click();
  await page.getByLabel('文字', { exact: true }).first().fill('OFERTA');
  await page.getByText('颜色和边框').click();
  await page.getByLabel('底色').selectOption('黑');
  await page.getByRole('button', { name: '保存模板' }).click();
  await expect(page.locator('#labelDesigner')).toBeHidden();
  // Taken only after the designer has closed, so that it is the saved label that is measured.
  const drawn = await ink(label);

  await page.reload();
  await openTemplates(page);
  // Five decimals allow a difference below 0.000005: on a canvas of up to 200,000 pixels not a
  // single one may change.
  await expect.poll(() => ink(label)).toBeCloseTo(drawn, 5);
  await page.getByRole('button', { name: '编辑' }).click();
  // The ink shows only that the picture is the same; this shows that the text can still be edited
  // as an object.
  await expect(page.getByRole('button', { name: '文字“OFERTA”' })).toBeVisible();
});

/**
 * Loads the app afresh each time, so the comparison doesn't rest on what the page knew before the
 * region changed.
 */
async function comparePrices(page: Page, shop: ShopProcess): Promise<Locator> {
  await page.goto(`${shop.url}/app`);
  await page.locator('[data-tab="priceSearch"]').first().click();
  await openNewestProduct(page, shop);
  const section = page.locator('#posNetComparison');
  // A click on the summary of an open section would close it, so it is clicked only when the
  // attribute is missing.
  if ((await section.getAttribute('open')) === null) await section.locator('summary').click();
  await page.locator('#posNetQuantity').fill('500');
  await page.locator('#posNetUnit').selectOption('g');
  await page.locator('#previewPosNetComparison').click();
  return page.locator('#posNetComparisonResult');
}

test('the region of the shop decides how labels compare prices', async ({ page, ownShop }) => {
  await openSignedIn(page, ownShop);
  await expect(await comparePrices(page, ownShop)).toContainText(/全国：\$ [\d.,]+ \/ 1 kg/);
  await page.goto(`${ownShop.url}/app`);
  await page.locator('[data-tab="management"]').filter({ visible: true }).first().click();
  await page.locator('[data-management-tab="catalog"]').click();
  await page.getByRole('button', { name: '单位' }).click();
  const region = page.getByRole('button', { name: '布宜诺斯艾利斯市' });
  await region.click();
  // The choice must have taken hold before the next line leaves the page.
  await expect(region).toHaveAttribute('aria-pressed', 'true');
  await expect(await comparePrices(page, ownShop)).toContainText(/CABA：\$ [\d.,]+ \/ 100 g/);
});
