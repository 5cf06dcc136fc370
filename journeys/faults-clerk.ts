import { expect as anyExpect, type Locator, type Page } from '@playwright/test';
import type { Chance } from '../client/core/chance-under-test';
import { editorPaths, productParts } from '../contract/editor';
import type { RequestsHit } from '../server/test-controls';
import type { FaultName } from './faults';
import type { StoreComputer } from './faults-at-work';
import { type Ledger, reasonOf, type Save } from './faults-ledger';
import { editor, field, lookUp, price, showInquiry } from './product-editor';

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

/** A key that does nothing for longer than this is dead, on a busy machine too. */
export const patienceMs = 30_000;
/** Then he tries once more. */
export const onePressMs = 10_000;
/** The page waits half a minute for the answer to a save, and as long for each thing that follows it. */
export const longestSaveMs = 100_000;
export const longestBreakMs = 150_000;

export const expect = anyExpect.configure({ timeout: patienceMs });

/** Pages show "100.010" for 100010. */
const isSameText = (shown: string, typed: string): boolean => shown.replaceAll('.', '') === typed;

/** Works on products as people do: goes on while a save is on its way, and repeats what failed. */
export abstract class Clerk<Place extends Workplace = Workplace> {
  /** Of these he doesn't know yet what became of them. */
  protected open: Save[] = [];

  constructor(protected readonly place: Place) {}

  /** Settles once the product is in safe hands, or its user has heard that it isn't. */
  protected abstract save(save: Save): Promise<void>;
  /** Until nothing is on its way or unsaved any more. */
  protected abstract settle(): Promise<void>;
  protected abstract closeKey(): Locator;

  async openPage(): Promise<void> {
    const { page, computer } = this.place;
    await expect(async () => {
      await page.goto(`${computer.shop.url}/app`);
      await showInquiry(page);
    }).toPass({ timeout: longestBreakMs });
  }

  async work(): Promise<void> {
    try {
      await this.saveSome();
      await this.settle();
    } catch (error) {
      const { name, page, ledger } = this.place;
      const picture = `test-results/faults/${ledger.complaints.length}.png`;
      // A page that is just ending has none.
      await page.screenshot({ path: picture }).catch(() => {});
      ledger.complaints.push(`${name}, ${picture}: ${error}\n${JSON.stringify(this.open)}`);
      this.open = [];
      await page.context().setOffline(false);
      await this.openPage();
    }
  }

  /** One right after the other. */
  protected async saveSome(): Promise<void> {
    const { chance } = this.place;
    for (const barcode of this.someBarcodes(chance.whole(1, 3))) {
      await (chance.whole(1, 6) === 1 ? this.create() : this.change(barcode));
    }
  }

  protected someBarcodes(count: number): string[] {
    const { chance, barcodes } = this.place;
    const others = [...barcodes];
    return Array.from({ length: count }, () => others.splice(chance.whole(0, others.length - 1), 1)).flat();
  }

  protected async change(barcode: string, openedAt = Date.now()): Promise<void> {
    await this.openProduct(barcode, 'edit');
    await this.#typeAndSave(this.#enter({ barcode, openedAt }));
  }

  protected async create(): Promise<void> {
    const { page } = this.place;
    const save = this.#enter({ openedAt: Date.now() });
    await this.openProduct(save.barcode, 'create');
    await field(page, 'specification').fill('1');
    await field(page, 'unit_code').fill('kg');
    await field(page, 'category_code').selectOption({ index: 1 }, { force: true });
    await this.#typeAndSave(save);
  }

  #enter(save: { barcode?: string; openedAt: number }): Save {
    const { name: by, chance, ledger } = this.place;
    const entered = ledger.enter({ ...save, by, delta: chance.oneOf([0, chance.whole(1, 9)]) });
    this.open.push(entered);
    return entered;
  }

  protected async openProduct(barcode: string, mode: 'edit' | 'create'): Promise<void> {
    const { page } = this.place;
    const form = page.locator(`#posProductEditForm[data-mode="${mode}"][data-barcode="${barcode}"]`);
    const offer = page.locator(`[data-new-product="${barcode}"]`);
    await expect(async () => {
      // What was asked for before may still be on its way: its price would take the code that is typed meanwhile.
      await expect(page.locator('#posProductLoadingOverlay')).toBeHidden();
      await this.closeEditor();
      await lookUp(page, barcode);
      await expect(form.or(offer)).toBeVisible({ timeout: onePressMs });
      // The desktop shell doesn't ask.
      if (await offer.isVisible()) await offer.click();
      await expect(form).toBeVisible();
      await this.seeReady();
    }).toPass({ timeout: longestBreakMs });
  }

  protected async seeReady(): Promise<void> {
    const { page } = this.place;
    await expect(field(page, 'category_code').locator('option')).not.toHaveCount(1);
    const unfinished = page.locator('#recoverAndroidNetSave');
    if (await unfinished.isVisible()) await unfinished.click();
    await expect(page.locator('#posInventoryDelta')).toBeEnabled();
  }

  protected async closeEditor(): Promise<void> {
    const { page } = this.place;
    if (!(await editor(page).isVisible())) return;
    await this.closeKey().click();
    await expect(editor(page)).toBeHidden();
  }

  async #typeAndSave(save: Save): Promise<void> {
    await this.type(save);
    await this.save(save);
  }

  /** Only what doesn't stand there: somebody else's newer version may have taken its place. */
  protected async type(save: Save): Promise<void> {
    const { page } = this.place;
    const fill = async (control: Locator, text: string): Promise<void> => {
      if (!isSameText(await control.inputValue(), text)) await control.fill(text);
    };
    await fill(field(page, 'name'), save.name);
    if (save.delta) {
      await fill(page.locator('#posInventoryDelta'), String(save.delta));
      await fill(page.locator('#posInventoryReason'), reasonOf(save));
    }
    const net = page.locator('#posNetQuantity');
    if (!(await net.isVisible())) await page.locator('#posNetComparison summary').click();
    await fill(net, String(save.netQuantity));
    await page.locator('#posNetUnit').selectOption('g');
    await fill(price(page), String(save.price));
  }

  protected requestsOf({ isNew, barcode }: Save): RequestsHit {
    const product = `^${editorPaths.product}${barcode}`;
    if (!isNew) return { path: `${product}${productParts.editorSave}$`, method: 'POST' };
    // A new product's net content follows once the product exists.
    return this.place.chance.oneOf([
      { path: `^${editorPaths.products}$`, method: 'POST' },
      { path: `${product}${productParts.editorDetails}$`, method: 'PATCH' },
    ]);
  }

  protected async seeConnected(): Promise<void> {
    await expect(this.place.page.locator('#posSyncButton')).toContainText('已连接', { timeout: longestBreakMs });
  }

  protected hear(save: Save, told: Save['told']): void {
    Object.assign(save, { told, toldAt: Date.now() });
    this.open = this.open.filter((open) => open !== save);
  }
}
