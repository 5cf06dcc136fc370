import type { BrowserContext, Locator } from '@playwright/test';
import type {} from '../client/saving/new-products/services';
import type { PrinterFaults } from '../hosts/label-printers/faults';
import { expect } from './faults-clerk';
import { PhoneClerk } from './faults-phone';
import { labelsOnPaper, printBars } from './label-paper';

/** What may be wrong with the handheld's own printer for a while. */
const printerFaults: readonly PrinterFaults[] = [
  { isCoverOpen: true },
  { labelsLeft: 0 },
  { isSilent: true },
  { diesHalfway: true },
  { delayMs: 900 },
];

/** Before the phone app is there. Its user has switched on that it works as a handheld. */
export const makeHandheld = (device: BrowserContext): Promise<unknown> =>
  device.addInitScript(() => {
    localStorage.setItem('stand-in:device', '"sunmi"');
    localStorage.setItem('varno-sunmi-handheld-mode-v1', 'true');
  });

/** Saves with a label whenever the printer is there, and looks at what comes out. */
export class HandheldClerk extends PhoneClerk {
  #hasLabel = false;

  override async openPage(): Promise<void> {
    await super.openPage();
    if (this.#hasLabel) return;
    await printBars(this.place.page);
    this.#hasLabel = true;
  }

  protected override async saveKey(): Promise<Locator> {
    const key = this.place.page.locator('#saveBluetoothPosProduct');
    return (await key.isVisible()) && (await key.isEnabled()) ? key : super.saveKey();
  }

  protected override async saveSome(): Promise<void> {
    const { chance } = this.place;
    const builtin = chance.whole(1, 3) === 1 ? chance.oneOf(printerFaults) : {};
    await this.#setPrinter(builtin);
    await super.saveSome();
  }

  protected override async settle(): Promise<void> {
    await super.settle();
    await this.#setPrinter({});
    await this.#lookAtLabels();
    await expect.poll(() => this.#forgottenLabels()).toEqual([]);
  }

  #setPrinter(builtin: PrinterFaults): Promise<void> {
    const text = JSON.stringify({ builtin });
    return this.place.page.evaluate((faults) => localStorage.setItem('stand-in:printer-faults', faults), text);
  }

  /** Nobody else has the price that he typed, so that no two saves have the same label. */
  async #lookAtLabels(): Promise<void> {
    const { page, ledger, name } = this.place;
    const own = ledger.saves.filter(({ by }) => by === name);
    const strange = (await labelsOnPaper(page)).filter(
      ({ barcode, price }) => !own.some((save) => save.barcode === barcode && save.price === price),
    );
    if (strange.length > 0) throw new Error(`Labels that nobody saved: ${JSON.stringify(strange)}`);
    const counts = await page.evaluate(() => Object.values(window.standIn?.labelCounts() ?? {}));
    const times = new Map<string, number>();
    for (const [dots, count] of counts.flatMap((label) => Object.entries(label)))
      if (dots !== 'cut off') times.set(dots, (times.get(dots) ?? 0) + count);
    const doubled = [...times.values()].reduce((sum, count) => sum + count - 1, 0);
    // What the shop refused he has saved once more.
    const savedAgain = own.reduce((sum, { reasons }) => sum + reasons.length, 0);
    const isDoubled = counts.some((label) => Object.values(label).reduce((sum, count) => sum + count) > 1);
    if (isDoubled || doubled > savedAgain) throw new Error(`Printed twice: ${JSON.stringify(counts)}`);
  }

  /** Saves whose label the shop's computer leaves to the phone, and of which the phone knows nothing. */
  async #forgottenLabels(): Promise<string[]> {
    const { keys, waiting } = await this.place.page.evaluate(async () => {
      const outbox = window.VarnoOfflineCreate?.indexedStorage<{ id: string }>(() => '', 'varno-staged-prints-v1');
      return { keys: Object.keys(localStorage), waiting: (await outbox?.list()) ?? [] };
    });
    const savesIn = (prefix: string): string[] =>
      keys.filter((key) => key.startsWith(prefix)).map((key) => JSON.parse(key.slice(prefix.length)).at(-1));
    const known = [...savesIn('varno-immediate-label-save-v1:'), ...waiting.map(({ id }) => id)];
    return savesIn('varno-label-printed-on-phone-v1:').filter((save) => !known.some((id) => id.endsWith(save)));
  }
}
