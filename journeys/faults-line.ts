import { setTimeout as wait } from 'node:timers/promises';
import { type BrowserContext, expect, type Page } from '@playwright/test';
import { Chance } from '../client/core/chance-under-test';
import { untilPaymentEnds } from './faults-inside-till';
import { due, money, openTill, pay, ringUp } from './till';

/** A till that has started without a network, and whose line then comes and goes for as long as it likes. */

/** Whoever opens the shop has no line, and signs in with what the device has kept. */
export async function openWithoutLine(page: Page): Promise<void> {
  await page.context().setOffline(true);
  await page.reload();
  await openTill(page);
}

/** Until the line has broken so often; answers what was paid, in order. Fails when an order changes or isn't paid. */
export async function sellOnBadLine(page: Page, seed: number, breaks: number): Promise<number[]> {
  const chance = new Chance(seed);
  let isSelling = true;
  const line = breakLine(page.context(), chance.branch(), breaks).finally(() => {
    isSelling = false;
  });
  const paid: number[] = [];
  for (let price = 1000; isSelling; price += 10) {
    let total = 0;
    for (let articles = chance.whole(1, 4); articles > 0; articles -= 1) {
      total += price + articles;
      await ringUp(page, price + articles);
      await wait(chance.whole(0, 1500));
      await expect(due(page)).toHaveText(money(total));
    }
    await pay(page);
    paid.push(total);
  }
  await line;
  return paid;
}

async function breakLine(device: BrowserContext, chance: Chance, breaks: number): Promise<void> {
  for (let count = 0; count < breaks; count += 1) {
    for (const isOffline of [false, true]) {
      await device.setOffline(isOffline);
      await wait(chance.happens(2) ? chance.whole(50, 700) : chance.whole(50, 5000));
    }
  }
}

/** Who stands at the till. */
export const seller = (page: Page): Promise<string | undefined> =>
  page.evaluate(() => window.currentScopedIdentity?.().account_key);

/**
 * The line is there long enough for the page to hear what has changed, and then goes once more. Whoever has signed in
 * since may sell in his own shop.
 */
export async function hearOfIt(page: Page, former: string | undefined): Promise<void> {
  const device = page.context();
  await device.setOffline(false);
  const mayStillSell = (): Promise<boolean> =>
    page
      .evaluate((account) => {
        const present = window.currentScopedIdentity?.();
        return present?.lease_valid === true && present.account_key === account;
      }, former)
      .catch(() => true);
  await expect.poll(mayStillSell).toBe(false);
  await device.setOffline(true);
}

/** Whoever stands there presses what he finds: the till may have closed, or the page have gone. */
export async function tryToPay(page: Page): Promise<void> {
  for (const key of ['#openOutagePayment', '#confirmOutagePayment']) {
    await page
      .locator(key)
      .click({ timeout: 3000 })
      .catch(() => {});
  }
  await untilPaymentEnds(page);
}
