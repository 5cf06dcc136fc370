/*
 * Brings a signed-in page to the purchase results, after starting a crawler run through the API
 * function that the page itself has. The run's result is awaited on the server before the clicks
 * that lead to the list.
 */
import type { Page } from '@playwright/test';
import { purchasePaths, type ResultRun } from '../contract/purchase';
import { expect, openSignedIn } from './shop';
import type { ShopProcess } from './shop-process';

/** A wholesaler's prices have been read, and the buyer looks at them. */
export async function openAnalysis(page: Page, shop: ShopProcess): Promise<void> {
  await openSignedIn(page, shop);
  await page.evaluate(
    ([path, body]) =>
      (window as unknown as { lumatraApi(path: string, options: object): unknown }).lumatraApi(path, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body,
      }),
    [purchasePaths.crawlerRuns, JSON.stringify({ supplier: 'luvik', branch: 'AMBA' })] as const,
  );
  // page.request shares the page's cookies, so it asks as the signed-in user. Exactly one run must
  // turn up, so the shop may have none beforehand.
  await expect
    .poll(async (): Promise<ResultRun[]> => (await page.request.get(`${shop.url}${purchasePaths.resultRuns}`)).json())
    .toHaveLength(1);
  await page.locator('.sidebar [data-tab="tools"]').click();
  await page.locator('#toolsSubnav').getByRole('button', { name: '采购' }).click();
  await expect(page.locator('#purchaseResultsCount')).toHaveText(/^共 .+ 件商品$/);
  await expect(page.getByText('不是 Luvik 的真实报价')).toBeVisible();
}
