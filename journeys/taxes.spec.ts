/*
 * Enters last month's tax figures at the computer, checks the comparison made from them, and reads
 * the saved total in a separate phone context.
 */
import type { Page } from '@playwright/test';
import { desktop, expect, openSignedIn, phone, test } from './shop';

async function openLastMonth(page: Page): Promise<void> {
  await page.locator('[data-tab="sales"]').click();
  await page.getByRole('navigation', { name: '销售管理' }).getByRole('button', { name: '税票' }).click();
  await page.getByRole('button', { name: '上月' }).click();
  await expect(page.getByRole('button', { name: '上月' })).toHaveAttribute('aria-pressed', 'true');
  await expect(page.locator('#taxInvoiceRangeLabel')).toContainText('至');
}

test.use({ viewport: desktop });

test('what the owner enters of a month at the computer is compared there, and stands on the phone', async ({
  page,
  shop,
  browser,
}) => {
  await openSignedIn(page, shop);
  await openLastMonth(page);
  // Just the first field is clicked. Each newline is typed as Enter, which has to lead on to the
  // field for the next amount.
  await page.getByLabel('合计金额（ARS）').click();
  // Slower than a scanner, which types digits and Enter too.
  for (const amount of ['1210000,50', '210000', '300000', '0', '99,50'])
    await page.keyboard.type(`${amount}\n`, { delay: 60 });
  // The last three amounts give 300000 + 0 + 99,50 = 300099,50, shown without decimals as 300.100.
  await expect(page.getByText('$ 300.100')).toBeVisible();
  await page.getByRole('button', { name: '保存本月数据' }).click();
  await expect(page.locator('#taxComparisonTotals')).toContainText('$ 210.000');

  // A new context shares no storage with the computer's page, so the figure has to come from the
  // shop.
  const context = await browser.newContext({ viewport: phone });
  const onPhone = await context.newPage();
  await openSignedIn(onPhone, shop);
  await openLastMonth(onPhone);
  await expect(onPhone.getByLabel('合计金额（ARS）')).toHaveValue('1.210.000,5');
  await context.close();
});
