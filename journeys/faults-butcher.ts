/*
 * Plays somebody who films trays of scale labels while things go wrong. Each round makes up a
 * tray, gets the page ready to film, draws a fault and films the tray under it; now and then the
 * scanner is closed or a new batch begun. The page's two counts decide: a tray is taken once their
 * sum has grown by its labels. Trays and complaints collect in the Butchery, and start has to come
 * before work and finish.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { BrowserContext, Locator, Page } from '@playwright/test';
import type { Chance } from '../client/core/chance-under-test';
import { checkDigit } from '../client/core/values/ean13';
import { scaleLabelPath, scaleLabelPaths } from '../contract/scale-labels';
import { drawFault, type Fault, type FaultName } from './faults';
import { pressUnder, type StoreComputer } from './faults-at-work';
import { expect, patienceMs } from './faults-clerk';
import { setDeviceFault } from './faults-device';
import { chooseShop } from './other-shop';
import { showTray } from './tray-camera';

/** Its labels lie on no other tray. */
export interface Tray {
  butcher: string;
  /** One for each label; equal ones are copies. */
  barcodes: readonly string[];
  /**
   * Stays 'nothing' until a fault is drawn for the tray.
   */
  fault: FaultName;
  /** The page has counted all of them. */
  isTaken: boolean;
}

export interface Butchery {
  name: string;
  device: BrowserContext;
  computer: StoreComputer;
  chance: Chance;
  faults: readonly FaultName[];
  trays: Tray[];
  complaints: string[];
}

/** The computer may be off, and the line down. */
const longestBreakMs = 120_000;

const scanner = (page: Page): Locator => page.getByRole('dialog', { name: '扫描条码' });
const nextBatch = (page: Page): Locator => page.locator('#scaleNextBatch');
const retry = (page: Page): Locator => page.locator('#scaleRetry');

/** Saved, and still waiting. */
async function counted(page: Page): Promise<readonly [number, number]> {
  // The first number in the text is taken as saved, the second as waiting; one that is missing
  // counts as 0.
  const [saved = 0, waiting = 0] = (await page.locator('#scaleScanCount').innerText()).match(/\d+/g)?.map(Number) ?? [];
  return [saved, waiting];
}

/** Films one tray after the other. */
export class Butcher {
  #page: Page | undefined;

  constructor(private readonly place: Butchery) {}

  get page(): Page {
    if (!this.#page) throw new Error('Nobody films.');
    return this.#page;
  }

  async start(): Promise<void> {
    this.#page = await this.#openWindow();
  }

  async work(): Promise<void> {
    const { chance, complaints, name, trays, device } = this.place;
    // Made outside the try, so a tray that fails stays in the list with isTaken false.
    const tray = this.#nextTray();
    try {
      await this.#settle(this.page);
      await this.#filmUnder(drawn(this.place, tray), tray);
      if (chance.happens(4)) await this.#leave();
      if (chance.happens(4)) await this.#startNextBatch();
    } catch (error) {
      const picture = `test-results/faults/butcher-${complaints.length}.png`;
      // A picture that can't be taken, say because the page is closed, must not hide the error
      // itself.
      await this.page.screenshot({ path: picture }).catch(() => {});
      complaints.push(`${name}, ${picture}, tray ${trays.indexOf(tray)}: ${error}\n${JSON.stringify(tray)}`);
      // The error may have come while a fault had the line cut, and the next round needs it.
      await device.setOffline(false);
    }
  }

  /** Whatever waits is sent. */
  async finish(): Promise<void> {
    await this.#settle(this.page);
    await this.#leave();
  }

  #nextTray(): Tray {
    const { name, trays, chance } = this.place;
    const barcodes = Array.from({ length: chance.whole(1, 4) }, (_, kind) => {
      // With 7 trays in the list, the second kind gets 20, 00007 and 01001, twelve digits that the
      // check digit makes thirteen. Nothing is awaited between reading the length and the push, so
      // butchers who share the list can't get the same number.
      const digits = `20${String(trays.length % 100_000).padStart(5, '0')}${String(1000 + kind).padStart(5, '0')}`;
      return Array<string>(chance.whole(1, 5)).fill(`${digits}${checkDigit(digits)}`);
    }).flat();
    const tray: Tray = { butcher: name, barcodes, fault: 'nothing', isTaken: false };
    trays.push(tray);
    return tray;
  }

  async #openWindow(): Promise<Page> {
    const page = await this.place.device.newPage();
    page.setDefaultTimeout(patienceMs);
    // Playwright dismisses dialogs when nobody listens, which would answer a question with no.
    // Accepting fails if the page has gone meanwhile, and that doesn't matter.
    page.on('dialog', (dialog) => dialog.accept().catch(() => {}));
    // The page is passed along because #page is set only after this method returns.
    await this.#settle(page);
    return page;
  }

  /** Until the camera films and nothing waits, with everything pressed that the page offers. */
  async #settle(page: Page): Promise<void> {
    // Each try begins with what the page shows at that moment, so it also recovers from a reload
    // or a closed scanner. The short limits inside keep one dead key from using up the whole time.
    await expect(async () => {
      if (!(await scanner(page).isVisible())) await this.#startScan(page);
      if (await retry(page).isVisible()) await retry(page).click({ timeout: 1000 });
      await expect(nextBatch(page)).toBeEnabled({ timeout: 3000 });
    }).toPass({ timeout: longestBreakMs });
  }

  async #startScan(page: Page): Promise<void> {
    const key = page.locator('#scaleStart');
    // Without the start key the page is somewhere else or not loaded, so the app is opened anew
    // and led to the right tab.
    if (!(await key.isVisible())) {
      await page.goto(`${this.place.computer.shop.url}/app`, { timeout: 5000 });
      await page.locator('[data-tab="tools"]').first().click({ timeout: 5000 });
      await page.locator('[data-tools-tab="scaleTracking"]').filter({ visible: true }).click({ timeout: 5000 });
    }
    // It says why the last try came to nothing.
    if (await page.locator('dialog[open]').count()) await page.keyboard.press('Escape');
    await key.click({ timeout: 3000 });
    await expect(scanner(page)).toBeVisible({ timeout: 3000 });
  }

  async #filmUnder(fault: Fault, tray: Tray): Promise<void> {
    const { device, computer } = this.place;
    if (fault.kind === 'device full') await this.#filmWithoutRoom(tray);
    else if (fault.kind === 'two windows') await this.#filmInTwoWindows(tray);
    else if (fault.kind === 'another shop') await this.#filmAndLookElsewhere(tray);
    else if (fault.kind === 'window closed') {
      // The labels are counted before the window closes. start then opens a new window, which has
      // to settle before the next tray.
      await this.#film(this.page, tray);
      await wait(fault.afterMs);
      await this.page.close();
      await this.start();
    } else {
      await pressUnder(fault, {
        device,
        computer,
        requests: { path: `^${scaleLabelPath}${scaleLabelPaths.registrations}$`, method: 'POST' },
        // The number of presses is ignored, since a tray is filmed once.
        press: () => this.#film(this.page, tray),
        // A reload that fails is left to the next #settle, which opens the app again if need be.
        reload: async () => void (await this.page.reload({ timeout: 5000 }).catch(() => {})),
        somebodyElse: async () => {},
      });
    }
  }

  /** Holds the camera over the tray until its labels are counted, and then over the table. */
  async #film(page: Page, tray: Tray): Promise<void> {
    const [saved, waiting] = await counted(page);
    await showTray(page, tray.barcodes);
    // The sum is compared because labels move from waiting to saved meanwhile: 12 saved, 3 waiting
    // and a tray of 5 make 20, whether the page says 12 and 8 or 20 and 0. Copies count one by
    // one.
    const all = saved + waiting + tray.barcodes.length;
    await expect.poll(async () => (await counted(page)).reduce((sum, count) => sum + count)).toBe(all);
    tray.isTaken = true;
    await showTray(page, []);
  }

  /** The page refuses the tray and says why. */
  async #filmInVain(page: Page, tray: Tray, reason: string): Promise<void> {
    const before = await counted(page);
    await showTray(page, tray.barcodes);
    await expect(page.locator('#scaleScanStatus')).toContainText(reason);
    expect(await counted(page)).toEqual(before);
    await showTray(page, []);
  }

  /**
   * The same tray is first refused and then filmed with room again, so labels kept from the first
   * try would spoil the second count.
   */
  async #filmWithoutRoom(tray: Tray): Promise<void> {
    await setDeviceFault(this.page, 'full', 1);
    await this.#filmInVain(this.page, tray, '存储');
    await setDeviceFault(this.page, 'full', '');
    await this.#film(this.page, tray);
  }

  /** Whoever began last goes on, with whatever the other one had still to save. */
  async #filmInTwoWindows(tray: Tray): Promise<void> {
    const earlier = this.page;
    const other = await this.#openWindow();
    await this.#filmInVain(earlier, tray, '另一个窗口');
    // The new window has taken over, so later rounds go on there.
    this.#page = other;
    await this.#film(other, tray);
    await scanner(earlier).getByRole('button', { name: '关闭扫码' }).click();
    await earlier.close();
  }

  async #filmAndLookElsewhere(tray: Tray): Promise<void> {
    await this.#film(this.page, tray);
    await this.#leave();
    await chooseShop(this.page, 'another');
    await chooseShop(this.page, 'own');
  }

  async #startNextBatch(): Promise<void> {
    // The key for the next batch can be pressed only once nothing holds it back, which #settle
    // waits for.
    await this.#settle(this.page);
    await nextBatch(this.page).click();
    await this.page.getByRole('button', { name: '开始下一批' }).click();
    await expect(this.page.locator('#scaleScanFeedback')).toContainText('新的一批');
  }

  /** Whatever still waits is told. */
  async #leave(): Promise<void> {
    const { page } = this;
    if (!(await scanner(page).isVisible())) return;
    const isPaused = await retry(page).isVisible();
    // Only now does it stay: until the pause some more may have been saved.
    const [, waiting] = await counted(page);
    await scanner(page).getByRole('button', { name: '关闭扫码' }).click();
    if (isPaused) await expect(page.locator('#scaleMessage')).toContainText(`还有 ${waiting} 张`);
  }
}

function drawn({ chance, faults }: Butchery, tray: Tray): Fault {
  const { name, fault } = drawFault(chance, faults);
  // Noted before the fault strikes, so that a complaint about the tray names it.
  tray.fault = name;
  return fault;
}
