/*
 * Saves three wage adjustments in a row while the published index comes closer, fails once and
 * recovers. The history must form a chain in which the new wage of one record is the old wage of
 * the next, and it must still be there after a reload.
 */
import type { Page } from '@playwright/test';
import { expect, openSignedIn, phone, test } from './shop.ts';
import type { ShopProcess } from './shop-process.ts';

test.use({ viewport: phone });

/** How late RIPTE is, or that its publisher doesn't answer. */
async function publish(page: Page, { url }: ShopProcess, behaviour: object): Promise<void> {
  // The behaviour is spread in after the series, so a call with an empty object sends the series
  // alone.
  const reply = await page.request.post(`${url}/__test/salary-indices`, { data: { series: 'ripte', ...behaviour } });
  expect(reply.ok()).toBe(true);
}

async function openAdjustments(page: Page): Promise<void> {
  await page.getByRole('button', { name: '团队' }).filter({ visible: true }).click();
  await page.getByRole('button', { name: '工资调整' }).click();
}

test('three times in a row a wage goes on from where the last adjustment ended', async ({ page, ownShop }) => {
  await publish(page, ownShop, { lag_months: 4 });
  await openSignedIn(page, ownShop, '/app', 'NUEVA');
  await openAdjustments(page);
  const calculate = page.getByRole('button', { name: '读取官方数据并计算' });
  const save = page.getByRole('button', { name: '正式保存工资调整' });
  const wage = page.getByRole('textbox', { name: /基础工资/ });
  const records = page.locator('#salaryHistoryList').getByRole('button');

  await wage.fill('');
  // Typed key by key, so the field's own grouping of thousands has to keep up with the typing.
  await wage.pressSequentially('1500000');
  await expect(wage).toHaveValue('1,500,000');
  await calculate.click();
  await page.getByRole('combobox', { name: '上次官方参考期' }).selectOption({ index: 3 });
  await expect(page.locator('#salarySelectedFormula')).toContainText('上涨');
  await save.click();
  // The record must be there before the next calculation, which has to start from the wage it led
  // to.
  await expect(records).toHaveCount(1);

  // With two months of delay instead of four, newer figures are out, and a second adjustment has
  // something to add.
  await publish(page, ownShop, { lag_months: 2 });
  await calculate.click();
  await save.click();
  await expect(records).toHaveCount(2);

  await publish(page, ownShop, { fails: true });
  await calculate.click();
  await expect(page.locator('#salaryMixedChange')).toContainText('读取失败');
  // A calculation that failed must leave nothing to save, or a record without an index could
  // arise.
  await expect(save).toBeDisabled();
  await publish(page, ownShop, {});
  await calculate.click();
  await save.click();
  await expect(records).toHaveCount(3);

  // Each begins with the wage to which the one before it has led.
  const wages = (await records.locator('.wages').allTextContents()).map((text) => text.split(' → '));
  // The newest record comes first: record 0 starts where record 1 ended, record 1 where record 2
  // ended, and record 2 from the 1500000 that was typed.
  expect(wages.map(([from]) => from)).toEqual([
    wages[1]?.[1],
    wages[2]?.[1],
    expect.stringMatching(/^\$\s1\.500\.000$/),
  ]);
  await page.reload();
  await openAdjustments(page);
  await expect(records).toHaveCount(3);
});
