import { expect as anyExpect, type Page } from '@playwright/test';
import { editorPaths, productParts } from '../contract/editor';
import type { RequestsHit } from '../server/test-controls';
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
  /** The products that he and his colleagues change. */
  barcodes: readonly string[];
  /** What may go wrong here. */
  faults: readonly FaultName[];
  /** Somebody else saves the same product. */
  somebodyElse(barcode: string): Promise<void>;
}

/** A key that does nothing for longer than this is dead. */
const patienceMs = 10_000;
/** The page waits half a minute for the answer to a save, and as long for each thing that follows it. */
const longestSaveMs = 100_000;
const longestBreakMs = 90_000;
/** After so many nothing goes wrong with a save any more. Others may still cut the power. */
const mostFaults = 4;
const mostTries = 15;

const expect = anyExpect.configure({ timeout: patienceMs });

/** Works on products as people do: goes on while a save is on its way, and repeats what failed. */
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
    try {
      await this.#saveSome();
      await this.#settle();
    } catch (error) {
      const { name, page, ledger } = this.place;
      const picture = `test-results/faults/${ledger.complaints.length}.png`;
      await page.screenshot({ path: picture });
      ledger.complaints.push(`${name}, ${picture}: ${error}\n${JSON.stringify(this.#open)}`);
      await this.openPage();
    }
  }

  /** One right after the other. */
  async #saveSome(): Promise<void> {
    const { chance, barcodes } = this.place;
    const others = [...barcodes];
    for (let count = chance.whole(1, 3); count > 0; count -= 1) {
      const [barcode = ''] = others.splice(chance.whole(0, others.length - 1), 1);
      await (chance.whole(1, 6) === 1 ? this.#create() : this.#change(barcode));
    }
  }

  async #change(barcode: string): Promise<void> {
    const openedAt = Date.now();
    await this.#openProduct(barcode, 'edit');
    await this.#typeAndSave(this.#enter({ barcode, openedAt }));
  }

  async #create(): Promise<void> {
    const { page } = this.place;
    const save = this.#enter({ openedAt: Date.now() });
    await this.#openProduct(save.barcode, 'create');
    await field(page, 'specification').fill('1');
    await field(page, 'unit_code').fill('kg');
    await field(page, 'category_code').selectOption({ index: 1 });
    await this.#typeAndSave(save);
  }

  #enter(save: { barcode?: string; openedAt: number }): Save {
    const { name: by, chance, ledger } = this.place;
    const entered = ledger.enter({ ...save, by, delta: chance.oneOf([0, chance.whole(1, 9)]) });
    this.#open.push(entered);
    return entered;
  }

  async #openProduct(barcode: string, mode: 'edit' | 'create'): Promise<void> {
    const { page } = this.place;
    const form = page.locator(`#posProductEditForm[data-mode="${mode}"][data-barcode="${barcode}"]`);
    const offer = page.locator(`[data-new-product="${barcode}"]`);
    await expect(async () => {
      await this.#closeEditor();
      await lookUp(page, barcode);
      await expect(form.or(offer)).toBeVisible();
      // The desktop shell doesn't ask.
      if (await offer.isVisible()) await offer.click();
      await expect(form).toBeVisible();
      await expect(page.locator('#posInventoryDelta')).toBeEnabled();
      await expect(field(page, 'category_code').locator('option')).not.toHaveCount(1);
    }).toPass({ timeout: longestBreakMs });
  }

  async #closeEditor(): Promise<void> {
    const { page } = this.place;
    if (!(await editor(page).isVisible())) return;
    await page.locator('#cancelPosProductEditorDesktop').click();
    await expect(editor(page)).toBeHidden();
  }

  async #typeAndSave(save: Save): Promise<void> {
    const { page } = this.place;
    await field(page, 'name').fill(save.name);
    if (save.delta) {
      await page.locator('#posInventoryDelta').fill(String(save.delta));
      await page.locator('#posInventoryReason').fill(reasonOf(save));
    }
    const net = page.locator('#posNetQuantity');
    if (!(await net.isVisible())) await page.locator('#posNetComparison summary').click();
    await net.fill(String(save.netQuantity));
    await page.locator('#posNetUnit').selectOption('g');
    await price(page).fill(String(save.price));
    await this.#save(save);
  }

  async #save(save: Save): Promise<void> {
    const { page, computer, chance, faults, somebodyElse } = this.place;
    if (save.faults.length === mostTries) throw new Error(`${save.barcode} can't be saved: ${save.reasons.at(-1)}`);
    const { name, fault } = drawFault(chance, save.faults.length < mostFaults ? faults : ['nothing']);
    save.faults.push(name);
    await pressUnder(fault, {
      device: page.context(),
      computer,
      requests: this.#requestsOf(save),
      press: (times) => this.#press(times),
      reload: () => this.openPage(),
      somebodyElse: () => somebodyElse(save.barcode),
    });
  }

  #requestsOf({ isNew, barcode }: Save): RequestsHit {
    const product = `^${editorPaths.product}${barcode}`;
    if (!isNew) return { path: `${product}${productParts.editorSave}$`, method: 'POST' };
    // A new product's net content follows once the product exists.
    return this.place.chance.oneOf([
      { path: `^${editorPaths.products}$`, method: 'POST' },
      { path: `${product}${productParts.editorDetails}$`, method: 'PATCH' },
    ]);
  }

  /**
   * The editor closes as soon as the save is on its way, whatever other saves are doing. Only what a new product still
   * lacks is saved under its user's eyes.
   */
  async #press(times: number): Promise<void> {
    const { page } = this.place;
    const confirm = page.locator('#varnoActionConfirm');
    const isCreated = (await status(page).innerText()).includes('商品已新建');
    await this.#seeConnected();
    await saveKey(page).click({ clickCount: times, timeout: patienceMs });
    await expect(async () => {
      if (await confirm.isVisible()) await confirm.click({ timeout: 1000 });
      const said = await status(page).innerText();
      if (said.includes('再按一次保存')) await saveKey(page).click({ timeout: 1000 });
      expect(await editor(page).isVisible(), `The save key does nothing: ${said}`).toBe(false);
    }).toPass({ timeout: isCreated ? longestSaveMs : patienceMs, intervals: [50] });
  }

  async #seeConnected(): Promise<void> {
    await expect(this.place.page.locator('#posSyncButton')).toContainText('已连接', { timeout: longestBreakMs });
  }

  /** Until nothing is on its way or unsaved any more. */
  async #settle(): Promise<void> {
    const { page } = this.place;
    for (;;) {
      await this.#seeConnected();
      await expect(page.locator('#productSavesRunning')).toBeEmpty({ timeout: longestSaveMs });
      if (await restoreKey(page).isDisabled()) break;
      await this.#repeat();
    }
    for (const save of this.#open) this.#hear(save, 'saved');
  }

  /** A save that failed is back in the editor as it was typed. */
  async #repeat(): Promise<void> {
    const { page } = this.place;
    await restoreKey(page).click();
    await expect(editor(page)).toBeVisible();
    const barcode = await page.locator('#posProductEditForm').getAttribute('data-barcode');
    const save = this.#open.find((open) => open.barcode === barcode);
    if (!save) throw new Error(`${barcode} came back, but he had not saved it.`);
    await expect(field(page, 'name')).toHaveValue(save.name);
    await expect(price(page)).toHaveValue(save.price.toLocaleString('es-AR'));
    const reason = await status(page).innerText();
    save.reasons.push(reason);
    if (/可以看最新资料|条码已存在/.test(reason)) await this.#giveUp(save);
    else await this.#save(save);
  }

  /** Somebody else was first. */
  async #giveUp(save: Save): Promise<void> {
    const { page } = this.place;
    this.#hear(save, 'refused');
    await page.locator('#discardUnsavedProduct').click();
    await page.locator('#varnoActionConfirm').click();
    // A product that was changed opens as it is now.
    if (!save.isNew) await expect(status(page)).toHaveText(/资料已就绪|没有打开|这件商品已在其他设备更新/);
    await this.#closeEditor();
  }

  #hear(save: Save, told: Save['told']): void {
    Object.assign(save, { told, toldAt: Date.now() });
    this.#open = this.#open.filter((open) => open !== save);
  }
}
