import type { Page } from '@playwright/test';
import { Chance } from '../client/core/chance-under-test';
import { drawFault, type FaultName, seedOfRun } from './faults';
import { pressUnder, StoreComputer } from './faults-at-work';
import { desktop, expect, openSignedIn, test } from './shop';
import { lines, openTill, sales, till } from './till';

test.use({ viewport: desktop });

const faults: readonly FaultName[] = [
  ...(['nothing', 'request lost', 'answer lost', 'answer late', 'server error', 'error after the work'] as const),
  ...(['power cut', 'page reloaded', 'no line', 'second press'] as const),
];

/** The store's computer may be off at first. */
const openAgain = (page: Page): Promise<void> =>
  expect(async () => {
    await page.reload();
    await openTill(page);
  }).toPass({ timeout: 90_000 });

async function add(page: Page, pesos: number): Promise<void> {
  await till(page).getByRole('textbox', { name: '扫描或输入商品条码/名称' }).fill(String(pesos));
  await till(page).getByRole('button', { name: '无条码商品' }).click();
  await expect(lines(page)).toHaveCount(1);
}

/** The dialog for the payment may have stayed open. */
async function pay(page: Page, times: number): Promise<void> {
  const confirm = page.locator('#confirmOutagePayment');
  if (!(await confirm.isVisible())) await page.locator('#openOutagePayment').click();
  await confirm.click({ clickCount: times });
}

test('each sale reaches the shop’s books once, whatever goes wrong', async ({ page, ownShop }) => {
  const chance = new Chance(seedOfRun());
  const computer = new StoreComputer(ownShop);
  await openSignedIn(page, ownShop);
  await openTill(page);
  const prices = Array.from({ length: 12 }, (_, index) => 1000 + index);
  for (const pesos of prices) {
    await add(page, pesos);
    for (let tries = 0; (await lines(page).count()) > 0; tries += 1) {
      expect(tries, `${pesos} can't be sold: ${await page.locator('#outagePaymentMessage').innerText()}`).toBeLessThan(
        9,
      );
      const { name, fault } = drawFault(chance, tries < 3 ? faults : ['nothing']);
      await test.step(`${pesos}: ${name}`, () =>
        pressUnder(fault, {
          device: page.context(),
          computer,
          requests: { path: 'outage-checkout/receipts', method: 'POST' },
          press: (times) => pay(page, times),
          reload: () => openAgain(page),
          somebodyElse: async () => {},
        }));
      await expect(page.locator('#confirmOutagePayment')).toBeEnabled();
    }
  }
  const inBooks = prices.map((pesos) => `${pesos * 100} posted`);
  await expect(async () => {
    await page.evaluate(() => window.dispatchEvent(new Event('online')));
    const sold = (await sales(page)).map((sale) => `${sale.total_cents} ${sale.posting_status}`);
    expect(sold.sort()).toEqual(inBooks.sort());
  }).toPass({ timeout: 90_000 });
});
