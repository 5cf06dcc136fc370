import { join } from 'node:path';
import type { Browser } from '@playwright/test';
import type { PosProduct } from '../contract/editor';
import { editorPaths } from '../contract/editor';
import { Visitor } from '../server/test-shop';
import { Chance, type FaultName } from './faults';
import { StoreComputer } from './faults-at-work';
import { Clerk } from './faults-clerk';
import { Ledger, type Save } from './faults-ledger';
import { desktop, signIn } from './shop';
import { clientDir, freePort, launchShop, password } from './shop-process';

export interface SavesUnderFaults {
  seed: number;
  saves: number;
  /** Half of them in the desktop shell. */
  pages: number;
  faults: readonly FaultName[];
}

/** Several people at several pages change the products of one shop, whatever goes wrong. */
export async function saveUnderFaults(
  browser: Browser,
  { seed, saves, pages, faults }: SavesUnderFaults,
): Promise<{ saves: Save[]; wrong: string[]; powerCuts: number }> {
  const shop = await launchShop({ env: { TEST_CONTROLS: '1', HOST_PORT: String(await freePort()) } });
  const computer = new StoreComputer(shop);
  const ledger = new Ledger(shop.dataDir);
  const chance = new Chance(seed);
  const barcodes = ledger.barcodes(pages * 4);
  const manager = new Visitor(shop.url);
  await manager.signIn('LINMEI', 'manager', password);

  const somebodyElse = async (barcode: string): Promise<void> => {
    const save = ledger.enter({ barcode, by: 'LINMEI', delta: 0, hasNet: false, openedAt: Date.now() });
    const fields = { name: save.name, retail_price: save.price, request_id: `manager-${save.price}` };
    const path = editorPaths.product + barcode;
    const seen = await computer.whileOn(() => manager.get<PosProduct>(path));
    const { status } = await computer.whileOn(() =>
      save.isNew
        ? manager.post(editorPaths.products, { ...fields, barcode, unit_code: 'u', specification: 1 })
        : manager.send('PATCH', path, { ...fields, expected_updated_at: seen.body.updated_at }),
    );
    Object.assign(save, { told: status === 200 ? 'saved' : 'refused', toldAt: Date.now() });
  };

  try {
    await Promise.all(
      Array.from({ length: pages }, async (_, place) => {
        const isShell = place % 2 === 1;
        const device = await browser.newContext({ viewport: desktop, locale: 'zh-CN', serviceWorkers: 'block' });
        if (isShell) await device.addInitScript({ path: join(clientDir(), 'hosts/windows.js') });
        const page = await device.newPage();
        page.on('dialog', (dialog) => void dialog.accept());
        await signIn(page, shop);
        const name = `${isShell ? 'shell' : 'browser'} ${place}`;
        const clerk = new Clerk({
          ...{ name, page, computer, ledger, barcodes, faults, somebodyElse },
          chance: chance.branch(),
        });
        await clerk.openPage();
        while (ledger.saves.length < saves) await clerk.work();
        await device.close();
      }),
    );
    return { saves: ledger.saves, wrong: ledger.faults(), powerCuts: computer.cuts };
  } finally {
    await shop.stop();
  }
}
