import type { Page } from '@playwright/test';
import { testPaths } from '../server/test-controls.ts';
import { takeClock } from './page-clock.ts';
import { orderFault } from './product-editor.ts';
import { desktop, expect, openSignedIn, phone, test } from './shop.ts';
import type { ShopProcess } from './shop-process.ts';

/** The browser of the tests has no voice: what it is to say is written down. */
async function listenTo(page: Page): Promise<void> {
  // Runs again with each load, so the list starts empty after a navigation.
  await page.addInitScript(() => {
    const said: string[] = [];
    Object.assign(window, { said });
    speechSynthesis.speak = ({ text }) => said.push(text);
  });
}
const saidIn = (page: Page): Promise<string[]> => page.evaluate(() => Reflect.get(window, 'said'));

/**
 * `amount_minor` is in hundredths. The request doesn't go through the page, so it also reaches the
 * shop while the browser is offline.
 */
async function somebodyPays(page: Page, { url }: ShopProcess, amount_minor: number): Promise<void> {
  const reply = await page.request.post(`${url}${testPaths.paymentArrives}`, { data: { amount_minor, channel: 'qr' } });
  expect(reply.ok()).toBe(true);
}

async function openPayments(page: Page): Promise<void> {
  await page.locator('[data-tab="sales"]').filter({ visible: true }).first().click();
  await page.locator('[data-mp-open]').click();
  await expect(page.locator('#mpStats')).toContainText('收入');
}

async function switchSpeechOn(page: Page): Promise<void> {
  await page.locator('#mpSpeechEnabled').check({ force: true });
  await page.locator('#mpSaveSettings').click();
}

const openInquiry = (page: Page): Promise<void> =>
  page.locator('[data-tab="priceSearch"]').filter({ visible: true }).first().click();

/** The line stays open, and no question for payments is answered. A minute later it says so, and a payment comes. */
async function missPayment(windows: Page[], shop: ShopProcess, amount_minor: number): Promise<void> {
  // The fault and the payment belong to the shop, so any one window can order them for all.
  const [page] = windows;
  if (!page) return;
  // The silence has to begin before the payment, or the payment could still be announced in the
  // usual way.
  await orderFault(page, shop, { path: '/payment-notices/', kind: 'silent' });
  await somebodyPays(page, shop, amount_minor);
  await letTimePass(windows, 60);
  // The text is also read in a window where the payments were never opened, since it needn't be
  // visible for this.
  for (const window of windows) await expect(window.locator('#mpConnection')).toHaveText('到账通知中断');
  // Only now are questions answered again. What the windows ask from here on can bring the missed
  // payment.
  await page.request.delete(`${shop.url}/__test/faults`);
}

/**
 * Goes second by second in all windows together, so their clocks never drift more than a step
 * apart. One leap of a minute per window would let the first act long before the others.
 */
async function letTimePass(windows: Page[], seconds: number): Promise<void> {
  for (let second = 0; second < seconds; second += 1)
    await Promise.all(windows.map((window) => window.clock.runFor(1000)));
}

test.describe('on the computer a payment', () => {
  test.use({ viewport: desktop });

  test('that arrives while other pages are open is shown in every window, and said once', async ({
    page,
    context,
    ownShop,
  }) => {
    await listenTo(page);
    await openSignedIn(page, ownShop);
    await openPayments(page);
    await page.locator('[data-mp-view="settings"]').click();
    await switchSpeechOn(page);
    await openInquiry(page);

    // Opened after that, it listens though nobody has opened the payments there.
    const second = await context.newPage();
    await listenTo(second);
    // Set up before the window opens; the request could otherwise be gone before anyone waits for
    // it.
    const listening = second.waitForRequest(/payment-notices\/records/);
    await second.goto(`${ownShop.url}/app`);
    await listening;
    await expect(second.locator('#mpBanner')).toContainText('最近同步');

    await somebodyPays(page, ownShop, 1_234_500);
    for (const window of [page, second]) await expect(window.locator('#notice')).toContainText('12.345,00');
    // Either window may be the one that speaks.
    const said = async (): Promise<string[]> => [...(await saidIn(page)), ...(await saidIn(second))].sort();
    // The list must have exactly one entry, so a payment said by both windows fails here.
    await expect.poll(said).toEqual([expect.stringContaining('12.345')]);

    // Both windows belong to this context and lose the connection together. The second payment
    // comes in the gap and has to be fetched afterwards.
    await context.setOffline(true);
    await somebodyPays(page, ownShop, 6_789_000);
    await context.setOffline(false);
    // Sorting makes the order independent of which window spoke. The first payment must still be
    // there just once.
    await expect.poll(said).toEqual([expect.stringContaining('12.345'), expect.stringContaining('67.890')]);
  });

  test('that comes while nobody answers is heard of within a minute, and said once', async ({
    page,
    context,
    ownShop,
  }) => {
    const second = await context.newPage();
    const windows = [page, second];
    // Both windows get their clock and their list while still empty, before either opens the shop.
    for (const window of windows) {
      await takeClock(window);
      await listenTo(window);
    }
    await openSignedIn(page, ownShop);
    await openPayments(page);
    await page.locator('[data-mp-view="settings"]').click();
    await switchSpeechOn(page);
    await second.goto(`${ownShop.url}/app`);
    await expect(second.locator('#mpBanner')).toContainText('最近同步');
    await missPayment(windows, ownShop, 1_234_500);
    await letTimePass(windows, 60);
    const said = async (): Promise<string[]> => [...(await saidIn(page)), ...(await saidIn(second))];
    await expect.poll(said).toEqual([expect.stringContaining('12.345')]);
  });
});

test.describe('on the phone a payment', () => {
  test.use({ viewport: phone, hasTouch: true, host: 'android' });

  test('is said by the app while another page is open', async ({ page, ownShop }) => {
    await openSignedIn(page, ownShop);
    await openPayments(page);
    await page.locator('#mpPhoneSettings').click();
    await switchSpeechOn(page);
    await page.locator('#mpDetailClose').click();
    await openInquiry(page);
    await somebodyPays(page, ownShop, 1_234_500);
    const spoken = (): Promise<string> => page.evaluate(() => JSON.stringify(window.standIn?.spoken));
    await expect.poll(spoken).toContain('12.345');
  });

  test('that comes while nobody answers is said within a minute', async ({ page, ownShop }) => {
    await takeClock(page);
    await openSignedIn(page, ownShop);
    await openPayments(page);
    await page.locator('#mpPhoneSettings').click();
    await switchSpeechOn(page);
    await page.locator('#mpDetailClose').click();
    // The payments stay open here, because the notice of the broken line is looked for on this
    // page.
    await missPayment([page], ownShop, 1_234_500);
    await letTimePass([page], 60);
    const spoken = (): Promise<string> => page.evaluate(() => JSON.stringify(window.standIn?.spoken));
    await expect.poll(spoken).toContain('12.345');
    // One more minute gives the page the chance to repeat itself; the amount must still occur
    // once.
    await letTimePass([page], 60);
    expect((await spoken()).match(/12\.345/g)).toHaveLength(1);
  });
});
