/*
 * Works through the currency tools at two screen sizes while the rate sources are slow, refuse or
 * leave a rate out. A route holds one answer back until another source has been chosen; the other
 * troubles are ordered from the server's test controls just before the press that meets them. The
 * amounts on the page are compared with the test's own arithmetic.
 */
import type { Page } from '@playwright/test';
import { testPaths } from '../server/test-controls.ts';
import { desktop, expect, openSignedIn, phone, test } from './shop.ts';
import type { ShopProcess } from './shop-process.ts';

const behave = async (page: Page, { url }: ShopProcess, behaviour: object): Promise<void> => {
  const reply = await page.request.post(`${url}${testPaths.quotes}`, { data: behaviour });
  expect(reply.status()).toBe(204);
};
/** "US$ 1,234.50" as a number. */
const amountIn = async (page: Page, id: string): Promise<number> =>
  Number((await page.locator(`#${id}`).innerText()).replace(/[^\d.]/g, ''));

for (const size of [phone, desktop]) {
  test(`a delivery is turned into dollars and yuan while sources are slow, refuse and leave things out, at ${size.width} px`, async ({
    page,
    ownShop,
  }) => {
    await page.setViewportSize(size);
    // The resolve function is carried out of the promise, so that the test can release the held
    // request later. The executor runs at once, so the empty function is replaced before anybody
    // calls it.
    let letThrough = (): void => {};
    const isWaitedFor = new Promise<void>((resolve) => {
      letThrough = resolve;
    });
    await page.route('**/api/dolar-hoy', async (route) => {
      await isWaitedFor;
      await route.continue();
    });
    await openSignedIn(page, ownShop);
    // Begun before the click, because a wait begun after it could miss the request.
    const asked = page.waitForRequest('**/api/dolar-hoy');
    await page.locator('[data-tab="tools"]').filter({ visible: true }).first().click();

    // Who doesn't want to wait ticks the other source; the slow answer changes nothing any more.
    const slow = await asked;
    await page.locator('label').filter({ hasText: 'BNA' }).click();
    await expect(page.locator('#dolarHoyFetchedAt')).toContainText('本次读取');
    const price = await page.locator('#dolarHoyVenta').innerText();
    letThrough();
    // The late answer must have arrived before the price is compared again; otherwise the check
    // could pass merely because nothing had come yet.
    await slow.response();
    await expect(page.locator('#dolarHoyVenta')).toHaveText(price);
    await expect(page.locator('#exchangeRateSourceBadge')).toContainText('BNA');

    await page.locator('[data-dolar-currency="ars"]').click();
    const field = page.locator('#dolarAmount');
    await field.click();
    await page.keyboard.type('1250000.5');
    await expect(field).toHaveValue('1,250,000.5');
    // This rate has a decimal comma: "1.234,50" becomes "1234,50" and then 1234.5. amountIn would
    // keep the point and drop the comma, and read 1.2345.
    const venta = Number(price.replace(/[^\d,]/g, '').replace(',', '.'));
    // Two digits allow a difference below 0.005. At a rate of 1250 the quotient is 1000.0004, and
    // a shown 1,000.00 passes.
    expect(await amountIn(page, 'dolarSaleTotal')).toBeCloseTo(1_250_000.5 / venta, 2);
    await expect(page.locator('#dolarSaleUpper')).toContainText('百');

    await behave(page, ownShop, { source: 'bna', refuses: true });
    await page.locator('#refreshDolarHoy').click();
    await expect(page.locator('#dolarHoyStatus')).toHaveText('更新失败，暂用上次读取的汇率');
    // A refused refresh must leave the last price standing.
    await expect(page.locator('#dolarHoyVenta')).toHaveText(price);

    await behave(page, ownShop, { source: 'tradingview', leaves_out: 'cnh' });
    await page.getByRole('button', { name: '人民币', exact: true }).first().click();
    await page.locator('label').filter({ hasText: 'TradingView' }).click();
    await expect(page.locator('#yuanCnyResult')).toContainText('¥ 7');
    await expect(page.locator('#yuanCnhRate')).toHaveText('此来源没有离岸汇率');

    await behave(page, ownShop, { source: 'boc', refuses: true });
    await page.getByRole('button', { name: '比索换算' }).click();
    await expect(page.locator('#crossRateStatus')).toHaveText('读取失败，请重试');
    await behave(page, ownShop, { source: 'boc' });
    await page.locator('#refreshCrossRate').click();
    await expect(page.locator('#crossResult')).toContainText('¥ ');
    const [pesoRate, yuanRate] = [await amountIn(page, 'crossUsedPesoRate'), await amountIn(page, 'crossUsedBocRate')];
    // The result is expected for 1,000,000 pesos, although no amount is typed in this panel. At
    // 1000 pesos a dollar and 7 yuan a dollar it would be 7000, give or take less than 0.05.
    expect(await amountIn(page, 'crossResult')).toBeCloseTo((1_000_000 / pesoRate) * yuanRate, 1);
  });
}
