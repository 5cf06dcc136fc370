import type { Page } from '@playwright/test';
import { testPaths } from '../server/test-controls.ts';
import { desktop, expect, openSignedIn, phone, test } from './shop.ts';

/** The browser of the tests has no voice: what it is to say is written down. */
async function listenTo(page: Page): Promise<void> {
  await page.addInitScript(() => {
    const said: string[] = [];
    Object.assign(window, { said });
    speechSynthesis.speak = ({ text }) => said.push(text);
  });
}
const saidIn = (page: Page): Promise<string[]> => page.evaluate(() => Reflect.get(window, 'said'));

async function openPayments(page: Page): Promise<void> {
  await page.getByRole('button', { name: '销售管理' }).click();
  await page.getByRole('button', { name: '播报', exact: true }).click();
  await expect(page.locator('#mpBanner')).toContainText('最近同步');
}

test.describe('a payment', () => {
  test.use({ viewport: desktop });

  test('that arrives while other pages are open is shown in every window, and said once', async ({
    page,
    context,
    ownShop,
  }) => {
    await listenTo(page);
    await openSignedIn(page, ownShop);
    await openPayments(page);
    await page.getByRole('tab', { name: '播报设置' }).click();
    await page.locator('#mpSpeechEnabled').check({ force: true });
    await page.locator('#mpSaveSettings').click();
    await page.getByRole('button', { name: '商品管理' }).click();

    // Opened after that, it listens though nobody has opened the payments there.
    const second = await context.newPage();
    await listenTo(second);
    const listening = second.waitForResponse(/payment-notices\/records/);
    await second.goto(`${ownShop.url}/app`);
    await listening;

    const arrived = await page.request.post(`${ownShop.url}${testPaths.paymentArrives}`, {
      data: { amount_minor: 1_234_500, channel: 'qr' },
    });
    expect(arrived.ok()).toBe(true);
    for (const window of [page, second]) await expect(window.locator('#notice')).toContainText('12.345,00');
    await expect
      .poll(async () => [...(await saidIn(page)), ...(await saidIn(second))])
      .toEqual([expect.stringContaining('12.345')]);
  });
});
