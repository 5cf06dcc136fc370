/*
 * Narrows the list of payments by channel, state and time, and compares how many are left.
 * `countAfter` carries both tests: it watches for the request that the chosen filter should cause,
 * takes the total from its answer and waits until the page shows the same number. The filters add
 * up within a test, so each count is compared with the one before it, and the order of the steps
 * matters.
 */
import type { Page } from '@playwright/test';
import { desktop, expect, openSignedIn, phone, test } from './shop.ts';

async function openPayments(page: Page): Promise<void> {
  await page.locator('[data-tab="sales"]').filter({ visible: true }).first().click();
  await page.locator('[data-mp-open]').click();
  // Seven days give enough payments for the filters to make a difference.
  await page.locator('[data-mp-preset="7"]').click();
}

/** How many payments there are once the page has asked for those that `filter` chooses, and shows them. */
async function countAfter(page: Page, filter: RegExp, act: () => Promise<void>): Promise<number> {
  // The wait starts before the act, or a quick answer would be missed. Addresses are decoded
  // because a comma or colon may be escaped in them: `transfer%2Cqr` is compared as `transfer,qr`.
  const answered = page.waitForResponse((response) => filter.test(decodeURIComponent(response.url())));
  await act();
  const reply: { total: number } = await (await answered).json();
  // The banner writes thousands with a point, 12345 as 12.345. Once it agrees, the page shows this
  // answer and not an earlier one.
  await expect(page.locator('#mpBanner')).toContainText(`共 ${reply.total.toLocaleString('es-AR')} 笔`);
  return reply.total;
}

test.describe('on the phone', () => {
  test.use({ viewport: phone, hasTouch: true });

  test('several channels and several states are looked at together', async ({ page, phoneShop }) => {
    await openSignedIn(page, phoneShop);
    await openPayments(page);
    const choose = (filter: RegExp, key: string, ...names: string[]): Promise<number> =>
      countAfter(page, filter, async () => {
        await page.locator(key).tap();
        const dialog = page.getByRole('dialog');
        // A tap turns an option over: one that was chosen before is taken out again.
        for (const name of names) await dialog.getByRole('option', { name }).tap();
        await dialog.getByRole('button', { name: '确定' }).tap();
      });
    // The `&` behind the value makes the match exact, so `transfer,qr` wouldn't pass as
    // `transfer`.
    const transfers = await choose(/&channel=transfer&/, '#mpMethodMultiButton', '转账');
    const both = await choose(/&channel=transfer,qr&/, '#mpMethodMultiButton', '二维码');
    const gone = await choose(/&status=rejected,refunded&/, '#mpStatusMultiButton', '失败', '已退款');
    // The refunded ones were chosen a step earlier, so this tap removes them and leaves `rejected`
    // alone.
    const lost = await choose(/&status=rejected&/, '#mpStatusMultiButton', '已退款');
    // A second channel adds payments; the states then cut down that larger number, first to two
    // and then to one.
    expect(both).toBeGreaterThan(transfers);
    expect(gone).toBeLessThan(both);
    expect(lost).toBeLessThan(gone);
    await expect(page.locator('#mpMethodMultiButton')).toHaveText('已选 2 种');
  });
});

test.describe('on the computer', () => {
  test.use({ viewport: desktop });

  test('the payments from one minute to another are chosen by keys alone', async ({ page, shop }) => {
    await openSignedIn(page, shop);
    await openPayments(page);
    await page.locator('#mpRangeToggle').press('Enter');
    const turnHour = (asked: RegExp, field: RegExp, steps: number): Promise<number> =>
      countAfter(page, asked, async () => {
        await page.getByRole('button', { name: field }).press('Enter');
        // The hour alone is turned, so the minutes stay 59 at the end and 00 at the start.
        for (let step = 0; step < steps; step += 1) await page.locator('#varnoDateHour').press('ArrowUp');
        await page.getByRole('textbox', { name: '输入日期' }).press('Enter');
      });
    const untilNoon = await turnHour(/&end=\S{10}T12:59&/, /^结束日期/, 11);
    // The end at 12:59 still holds when the start moves, so this count must be smaller than the
    // last.
    const sinceNight = await turnHour(/\?start=\S{10}T23:00&/, /^开始日期/, 1);
    await expect(page.locator('#mpDateLabel')).toContainText(/ 23:00 至 .* 12:59/);
    expect(sinceNight).toBeLessThan(untilNoon);
  });
});
