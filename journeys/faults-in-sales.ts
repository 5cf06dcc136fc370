/*
 * Runs one shop with several tills that sell side by side under faults, and returns what was found
 * wrong. Each till gets its device, sign-in and products before the selling begins. The tills
 * share one list of sales and one of complaints, and these decide when everybody stops. Only
 * without complaints are late sales waited for and the tills finished, and then the books are
 * compared with the sales.
 */
import { join } from 'node:path';
import { type Browser, type BrowserContext, expect } from '@playwright/test';
import { Chance } from '../client/core/chance-under-test';
import type { FaultName } from './faults';
import { StoreComputer } from './faults-at-work';
import { Books } from './faults-books';
import { makeFaulty } from './faults-device';
import { Nights } from './faults-restored';
import { TillCashier, type TillSale } from './faults-till';
import { desktop, phone, signIn } from './shop';
import { clientDir, freePort, launchShop } from './shop-process';
import { plainProducts } from './till';

export type TillHost = 'browser' | 'windows' | 'android';

export interface SalesOrder {
  seed: number;
  sales: number;
  /** At most four: each has a cashier of its own. */
  tills: readonly TillHost[];
  faults: readonly FaultName[];
  /** Copies of the shop's data are put back meanwhile. */
  hasNights?: boolean;
}

export interface SalesOutcome {
  sales: readonly TillSale[];
  powerCuts: number;
  restored: number;
  /** Everything that must never happen. */
  wrong: string[];
}

const cashiers = ['陈美玲', '林志强', 'Carla Giménez', 'Martín Ruiz'];

/** Several cashiers sell in one shop, each at a till of his own, whatever goes wrong. */
export async function sellUnderFaults(browser: Browser, order: SalesOrder): Promise<SalesOutcome> {
  const shop = await launchShop({ env: { TEST_CONTROLS: '1', HOST_PORT: String(await freePort()) } });
  try {
    const computer = new StoreComputer(shop);
    const books = new Books(shop.dataDir);
    const chance = new Chance(order.seed);
    const { hasNights = false, faults } = order;
    // The same two lists go to each till, so what one of them adds is seen by goesOn for the
    // others.
    const shared = { computer, faults, hasNights, sales: [] as TillSale[], complaints: [] as string[] };
    const tills: TillCashier[] = [];
    for (const [place, host] of order.tills.entries()) {
      const device = await openDevice(browser, host);
      const name = `${host} ${place}`;
      const page = await device.newPage();
      await signIn(page, shop, 'demo', name, `till-${place}`);
      const products = await plainProducts(page, shop, 20);
      await page.close();
      const cashier = cashiers[place] ?? '';
      const signsInOffline = host === 'browser';
      // A branch for each till: if they drew from one sequence side by side, their numbers would
      // depend on who asks first.
      const his = { name, cashier, device, signsInOffline, products, chance: chance.branch() };
      const till = new TillCashier({ ...shared, ...his });
      await till.start();
      tills.push(till);
    }
    const { sales, complaints } = shared;
    // Asked only between two rounds of work, so tills that are still busy can bring the total
    // above order.sales. A single complaint stops them all.
    const goesOn = (): boolean => sales.length < order.sales && complaints.length === 0;
    const nights = hasNights ? new Nights(computer, chance.branch()) : null;
    await Promise.all(
      tills.map(async (till) => {
        while (goesOn()) await till.work();
      }),
    );
    // Ended before the sales are counted, so that the count doesn't run alongside the nights.
    await nights?.end();
    if (complaints.length === 0) {
      await arrived(books, sales, tills);
      await Promise.all(tills.map((till) => till.finish()));
    }
    // Whoever couldn't go on has left an order unpaid: then the books say nothing more.
    return {
      sales,
      powerCuts: computer.cuts,
      restored: nights?.restored ?? 0,
      wrong: complaints.length > 0 ? complaints : books.faults(sales),
    };
  } finally {
    await shop.stop();
  }
}

/** By themselves: nobody does anything for it. */
const arrived = (books: Books, sales: readonly TillSale[], tills: readonly TillCashier[]): Promise<void> =>
  expect(async () => {
    for (const { page } of tills) await page.evaluate(() => window.dispatchEvent(new Event('online')));
    // Too many fail as well as too few. After five minutes the wait ends without an error, and the
    // verdict is left to books.faults.
    expect(books.count(sales)).toBe(sales.length);
  })
    .toPass({ timeout: 300_000, intervals: [1000] })
    .catch(() => {});

export async function openDevice(browser: Browser, host: TillHost): Promise<BrowserContext> {
  const isPhone = host === 'android';
  const device = await browser.newContext({
    viewport: isPhone ? phone : desktop,
    hasTouch: isPhone,
    locale: 'zh-CN',
    timezoneId: 'America/Argentina/Buenos_Aires',
  });
  // Init scripts run in each page before its own scripts, so the host's part is there when the app
  // starts. A plain browser gets none.
  if (host !== 'browser') await device.addInitScript({ path: join(clientDir(), 'hosts', `${host}.js`) });
  await makeFaulty(device);
  return device;
}
