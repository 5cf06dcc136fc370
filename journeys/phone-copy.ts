import { expect, type Page, test } from '@playwright/test';

/**
 * The phone copies the shop's products by itself, once its user leaves it the time. What fails begins anew half a minute
 * later: on a busy machine that takes a while.
 */
export async function expectCopy(page: Page, says: string | RegExp = '种商品'): Promise<void> {
  test.slow();
  await expect(page.locator('#androidProductBackupCard')).toContainText(says, { timeout: 180_000 });
}
