import { expect, type Page } from '@playwright/test';
import { editorPaths, productParts } from '../contract/editor';
import { type Chance, drawFault, type FaultName } from './faults';
import { pressUnder, type StoreComputer } from './faults-at-work';
import { type Ledger, reasonOf, type Save } from './faults-ledger';
import { editor, field, lookUp, price, restoreKey, saveKey, showInquiry, status } from './product-editor';

export interface Workplace {
  name: string;
  page: Page;
  computer: StoreComputer;
  ledger: Ledger;
  chance: Chance;
  /** What he and his colleagues change. */
  barcodes: readonly string[];
  /** What may go wrong here. */
  faults: readonly FaultName[];
  /** Somebody else gives the product a new price. */
  somebodyElse(barcode: string): Promise<void>;
}

/** A key that does nothing for longer than this is dead. */
const patienceMs = 10_000;
/** A page waits half a minute for the answer to a save. */
const longestSaveMs = 50_000;
const longestBreakMs = 90_000;

/** Changes products as a person does: goes on while a save is on its way, and repeats what failed. */
export class Clerk {
  /** Of these he doesn't know yet what became of them. */
  #open: Save[] = [];

  constructor(private readonly place: Workplace) {}

  async openPage(): Promise<void> {
    const { page, computer } = this.place;
    this.#open = [];
    await expect(async () => {
      await page.goto(`${computer.shop.url}/app`);
      await showInquiry(page);
    }).toPass({ timeout: longestBreakMs });
  }

  async work(): Promise<void> {
    const { name, page, ledger } = this.place;
    try {
      await this.#changeSome();
    } catch (error) {
      ledger.complain(`${name}: ${error instanceof Error ? error.stack : error}`);
      await page.screenshot({ path: `/tmp/w6/shots/${name}-${ledger.complaints.length}.png` });
      console.log(ledger.complaints.at(-1), JSON.stringify(this.#open), new Date().toISOString());
      await this.openPage();
    }
  }

  /** A few products one right after the other, then what is left of them. */
  async #changeSome(): Promise<void> {
    const { chance, barcodes } = this.place;
    const others = [...barcodes];
    for (let count = chance.whole(1, 3); count > 0; count -= 1) {
      const [barcode = ''] = others.splice(chance.whole(0, others.length - 1), 1);
      await this.#change(barcode);
    }
    await this.#settle();
  }

  async #change(barcode: string): Promise<void> {
    const { page, name, chance, ledger } = this.place;
    const delta = chance.oneOf([0, chance.whole(1, 9)]);
    await this.#openProduct(barcode);
    const save = ledger.enter({ barcode, by: name, delta, faults: [] });
    this.#open.push(save);
    await field(page, 'name').fill(save.name);
    if (delta) {
      await page.locator('#posInventoryDelta').fill(String(delta));
      await page.locator('#posInventoryReason').fill(reasonOf(save));
    }
    await price(page).fill(String(save.price));
    await this.#save(save);
  }

  async #openProduct(barcode: string): Promise<void> {
    const { page } = this.place;
    await expect(async () => {
      if (!(await editor(page).isVisible())) await lookUp(page, barcode);
      await expect(page.locator(`#posProductEditForm[data-barcode="${barcode}"]`)).toBeVisible();
      await expect(page.locator('#posInventoryDelta')).toBeEnabled();
    }).toPass({ timeout: longestBreakMs });
  }

  async #save(save: Save): Promise<void> {
    const { page, computer, chance, faults, somebodyElse } = this.place;
    const { name, fault } = drawFault(chance, faults);
    save.faults.push(name);
    await pressUnder(fault, {
      device: page.context(),
      computer,
      requests: { path: `^${editorPaths.product}${save.barcode}${productParts.editorSave}$`, method: 'POST' },
      press: (times) => this.#press(times),
      reload: () => this.openPage(),
      somebodyElse: () => somebodyElse(save.barcode),
    });
  }

  /** The editor closes as soon as the save is on its way, whatever other saves are doing. */
  async #press(times: number): Promise<void> {
    const { page } = this.place;
    const confirm = page.locator('#varnoActionConfirm');
    await saveKey(page).click({ clickCount: times });
    await expect(async () => {
      if (await confirm.isVisible()) await confirm.click({ timeout: 1000 });
      expect(await editor(page).isVisible(), await status(page).innerText()).toBe(false);
    }).toPass({ timeout: patienceMs, intervals: [50] });
  }

  async #settle(): Promise<void> {
    const { page } = this.place;
    for (;;) {
      await expect(page.locator('#posSyncButton')).toContainText('已连接', { timeout: longestBreakMs });
      await expect(page.locator('#productSavesRunning')).toBeEmpty({ timeout: longestSaveMs });
      if (await restoreKey(page).isDisabled()) break;
      await this.#repeat();
    }
    for (const save of this.#open) this.#hear(save, 'saved');
  }

  /** A save that failed is back in the editor as it was typed. */
  async #repeat(): Promise<void> {
    const { page, ledger } = this.place;
    await restoreKey(page).click();
    await expect(editor(page)).toBeVisible();
    const barcode = await page.locator('#posProductEditForm').getAttribute('data-barcode');
    const save = this.#open.find((open) => open.barcode === barcode);
    if (!save) throw new Error(`${barcode} came back, but nobody had changed it.`);
    const shown = [await field(page, 'name').inputValue(), await price(page).inputValue()];
    const typed = [save.name.toUpperCase(), save.price.toLocaleString('es-AR')];
    if (shown.join() !== typed.join()) ledger.complain(`${shown} came back in place of ${typed}`);
    if ((await status(page).innerText()).includes('放弃修改')) await this.#giveUp(save);
    else await this.#save(save);
  }

  /** Somebody else was first. */
  async #giveUp(save: Save): Promise<void> {
    const { page } = this.place;
    this.#hear(save, 'refused');
    await page.locator('#discardUnsavedProduct').click();
    await page.locator('#varnoActionConfirm').click();
    await expect(price(page)).not.toHaveValue(save.price.toLocaleString('es-AR'));
    await page.locator('#cancelPosProductEditorDesktop').click();
    await expect(editor(page)).toBeHidden();
  }

  #hear(save: Save, told: Save['told']): void {
    Object.assign(save, { told, toldAt: Date.now() });
    this.#open = this.#open.filter((open) => open !== save);
  }
}
