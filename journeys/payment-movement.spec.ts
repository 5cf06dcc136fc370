/*
 * Looks up demonstration payments by their number and checks what the details tell about each
 * kind. One table of movements serves both layouts: the phone opens a page of its own and leaves
 * it by the back key, the computer opens a dialog and closes it with Escape. Every round has to
 * end with the details gone, since the next search uses the list behind them.
 */
import type { Page } from '@playwright/test';
import { desktop, expect, openSignedIn, phone, test } from './shop.ts';

/** The last digits of the demonstration's movements, and what must be read of each. */
const movements = [
  ['00', 'a transfer', ['资金来源与去向', 'CVU', '实收金额']],
  ['01', 'a sale by code', ['扫码付款人', '营业税预扣', '0001-00018888']],
  // A day after it was paid, which just after midnight was yesterday
  ['02', "a card's money that comes a day later", ['待到账', /预计[明今]天到账/, '预计实收金额', '尾号']],
  ['04', 'a sale of which a part went back', ['已部分退款', '手续费退回', '退款后商户实收']],
  ['05', 'a refused attempt', ['付款人的余额或额度不足', '付款尝试编号', '实际到账']],
  ['06', 'a toll', ['Autopistas del Oeste', '高速通行费']],
] as const;

/**
 * Ending `04` gives the number 120000000104. Searching for it brings the row up however far down
 * the list it stands.
 */
async function openMovement(page: Page, ending: string): Promise<void> {
  const id = `1200000001${ending}`;
  await page.locator('#mpQuery').fill(id);
  await page.locator('#mpReferenceSearch').click();
  // A movement may have a row in more than one layout; the visible one is clicked.
  const row = page.locator(`[data-mp-detail="${id}"]`).filter({ visible: true }).first();
  await row.click();
}

async function openPayments(page: Page): Promise<void> {
  await page.locator('[data-tab="sales"]').filter({ visible: true }).first().click();
  await page.locator('[data-mp-open]').click();
  // Those of the last hours may be yesterday's.
  await page.locator('[data-mp-preset="7"]').click();
}

test.describe('the phone tells what is left of a payment', () => {
  test.use({ viewport: phone, hasTouch: true });

  test('and the back key leads to the list again', async ({ page, phoneShop }) => {
    await openSignedIn(page, phoneShop);
    await openPayments(page);
    // The key opens and closes the list, so pressing it when the list is already open would hide
    // it.
    const list = page.locator('#mpHistoryToggle');
    if ((await list.getAttribute('aria-expanded')) !== 'true') await list.click();
    const detail = page.locator('#mpTransactionPage');
    for (const [ending, name, texts] of movements) {
      // A step for each movement puts its name into the report when a text is absent.
      await test.step(name, async () => {
        await openMovement(page, ending);
        for (const text of texts) await expect(detail).toContainText(text);
        // `consume` has to report that it used the key. Without the bridge the value would be
        // `undefined`, which fails as well.
        expect(await page.evaluate(() => window.VarnoNativeBack?.consume())).toBe(true);
        // The page must be gone from the document, not just hidden, or the next round could read
        // the old details.
        await expect(detail).toHaveCount(0);
      });
    }
  });
});

test.describe('the computer tells what is left of a payment', () => {
  test.use({ viewport: desktop });

  test('beside the list', async ({ page, shop }) => {
    await openSignedIn(page, shop);
    await openPayments(page);
    // The name keeps other dialogs from being taken for the details.
    const dialog = page.getByRole('dialog', { name: '交易详情' });
    for (const [ending, name, texts] of movements) {
      await test.step(name, async () => {
        await openMovement(page, ending);
        for (const text of texts) await expect(dialog).toContainText(text);
        // The key goes to whatever has the focus, so this also shows that the dialog listens
        // without being clicked.
        await page.keyboard.press('Escape');
        await expect(dialog).toBeHidden();
      });
    }
  });
});
