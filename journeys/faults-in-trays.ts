/*
 * Lets several butchers film trays in one shop at the same time, under faults drawn from a seed,
 * and then counts their labels in the shop's database. Each butcher has a signed-in device of his
 * own, but all are handed the same two arrays of trays and complaints, which also decide when the
 * work ends. Only a run without complaints is finished and compared with the database; otherwise
 * the complaints are the outcome.
 */
import { join } from 'node:path';
import type { Browser } from '@playwright/test';
import BetterSqlite3 from 'better-sqlite3';
import { Chance } from '../client/core/chance-under-test';
import { demoResource } from '../server/demo';
import type { FaultName } from './faults';
import { StoreComputer } from './faults-at-work';
import { Butcher, type Tray } from './faults-butcher';
import { openDevice, type TillHost } from './faults-in-sales';
import { joinSecondShop } from './other-shop';
import { signIn } from './shop';
import { freePort, launchShop } from './shop-process';
import { giveTrayCamera } from './tray-camera';

export interface TraysOrder {
  seed: number;
  /**
   * Looked at between two rounds of work, so more may be filmed.
   */
  labels: number;
  /** Each has a butcher of its own. */
  devices: readonly TillHost[];
  faults: readonly FaultName[];
}

export interface TraysOutcome {
  trays: readonly Tray[];
  powerCuts: number;
  /** Everything that must never happen. */
  wrong: string[];
}

/**
 * A barcode that occurs twice on a tray counts twice.
 */
export const labelsOn = (trays: readonly Tray[]): number => trays.flatMap(({ barcodes }) => barcodes).length;

/** Several butchers film the trays of one shop, each with a device of his own, whatever goes wrong. */
export async function filmUnderFaults(browser: Browser, order: TraysOrder): Promise<TraysOutcome> {
  const shop = await launchShop({ env: { TEST_CONTROLS: '1', HOST_PORT: String(await freePort()) } });
  try {
    await joinSecondShop(shop);
    const computer = new StoreComputer(shop);
    const chance = new Chance(order.seed);
    const shared = { computer, faults: order.faults, trays: [] as Tray[], complaints: [] as string[] };
    const butchers: Butcher[] = [];
    for (const [place, host] of order.devices.entries()) {
      const device = await openDevice(browser, host);
      await giveTrayCamera(device);
      // Serves only for signing in: the butcher is handed the context, which keeps the cookies.
      const page = await device.newPage();
      await signIn(page, shop);
      await page.close();
      const butcher = new Butcher({ ...shared, device, name: `${host} ${place}`, chance: chance.branch() });
      await butcher.start();
      butchers.push(butcher);
    }
    const { trays, complaints } = shared;
    const goesOn = (): boolean => labelsOn(trays) < order.labels && complaints.length === 0;
    await Promise.all(
      butchers.map(async (butcher) => {
        while (goesOn()) await butcher.work();
      }),
    );
    if (complaints.length === 0) await Promise.all(butchers.map((butcher) => butcher.finish()));
    const wrong = complaints.length > 0 ? complaints : faultsOf(trays, shop.dataDir);
    return { trays, powerCuts: computer.cuts, wrong };
  } finally {
    await shop.stop();
  }
}

/** Each label that a page has counted is registered once. */
function faultsOf(trays: readonly Tray[], dataDir: string): string[] {
  const db = new BetterSqlite3(join(dataDir, 'stores', `${demoResource}.db`), { readonly: true });
  try {
    const registered = db.prepare<[string], number>('SELECT count(*) FROM scale_labels WHERE barcode = ?').pluck();
    return trays.flatMap((tray) =>
      [...new Set(tray.barcodes)].flatMap((barcode) => {
        // The count below covers the whole table and this one a single tray, so the comparison
        // needs barcodes that no two trays share.
        const copies = tray.barcodes.filter((other) => other === barcode).length;
        const count = registered.get(barcode) ?? 0;
        // With two copies on a taken tray only a count of 2 is right; while it isn't taken, 0 and
        // 1 pass too, but 3 is wrong either way.
        const isRight = count === copies || (!tray.isTaken && count < copies);
        return isRight ? [] : [`${count} of ${copies} labels ${barcode} are registered: ${JSON.stringify(tray)}`];
      }),
    );
  } finally {
    db.close();
  }
}
