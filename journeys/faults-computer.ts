import type { Locator } from '@playwright/test';
import { drawFault } from './faults';
import { pressUnder } from './faults-at-work';
import { Clerk, expect, longestSaveMs, patienceMs } from './faults-clerk';
import type { Save } from './faults-ledger';
import { editor, field, price, restoreKey, saveKey, status } from './product-editor';

/** After so many nothing goes wrong with a save any more. Others may still cut the power. */
const mostFaults = 4;
const mostTries = 15;

/** In a browser or in the desktop shell: what isn't saved comes back into the editor. */
export class ComputerClerk extends Clerk {
  override async openPage(): Promise<void> {
    this.open = [];
    await super.openPage();
  }

  protected closeKey(): Locator {
    return this.place.page.locator('#cancelPosProductEditorDesktop');
  }

  protected async save(save: Save): Promise<void> {
    const { page, computer, chance, faults, somebodyElse } = this.place;
    if (save.faults.length === mostTries) throw new Error(`${save.barcode} can't be saved: ${save.reasons.at(-1)}`);
    const { name, fault } = drawFault(chance, save.faults.length < mostFaults ? faults : ['nothing']);
    save.faults.push(name);
    await pressUnder(fault, {
      device: page.context(),
      computer,
      requests: this.requestsOf(save),
      press: (times) => this.#press(times),
      reload: () => this.openPage(),
      somebodyElse: () => somebodyElse(save.barcode),
    });
  }

  /**
   * The editor closes as soon as the save is on its way, whatever other saves are doing. Only what a new product still
   * lacks is saved under its user's eyes.
   */
  async #press(times: number): Promise<void> {
    const { page } = this.place;
    const confirm = page.locator('#varnoActionConfirm');
    const isCreated = (await status(page).innerText()).includes('商品已新建');
    await this.seeConnected();
    await saveKey(page).click({ clickCount: times, timeout: patienceMs });
    await expect(async () => {
      if (await confirm.isVisible()) await confirm.click({ timeout: 1000 });
      const said = await status(page).innerText();
      if (said.includes('再按一次保存')) await saveKey(page).click({ timeout: 1000 });
      expect(await editor(page).isVisible(), `The save key does nothing: ${said}`).toBe(false);
    }).toPass({ timeout: isCreated ? longestSaveMs : patienceMs, intervals: [50] });
  }

  protected async settle(): Promise<void> {
    const { page } = this.place;
    for (;;) {
      await this.seeConnected();
      await expect(page.locator('#productSavesRunning')).toBeEmpty({ timeout: longestSaveMs });
      if (await restoreKey(page).isDisabled()) break;
      // What the shop has got all the same doesn't come back, and its key may be shut before it is pressed.
      await restoreKey(page)
        .click({ timeout: 1000 })
        .catch(() => {});
      await expect(page.locator('#productSavesRunning')).toBeEmpty({ timeout: longestSaveMs });
      if (await editor(page).isVisible()) await this.#repeat();
    }
    for (const save of this.open) this.hear(save, 'saved');
  }

  /** A save that failed is back in the editor as it was typed. */
  async #repeat(): Promise<void> {
    const { page } = this.place;
    const barcode = await page.locator('#posProductEditForm').getAttribute('data-barcode');
    const save = this.open.find((open) => open.barcode === barcode);
    if (!save) throw new Error(`${barcode} came back, but he had not saved it.`);
    await expect(field(page, 'name')).toHaveValue(save.name);
    await expect(price(page)).toHaveValue(save.price.toLocaleString('es-AR'));
    const reason = await status(page).innerText();
    save.reasons.push(reason);
    if (/可以看最新资料|条码已存在/.test(reason)) await this.#giveUp(save);
    else await this.save(save);
  }

  /** Somebody else was first. */
  async #giveUp(save: Save): Promise<void> {
    const { page } = this.place;
    this.hear(save, 'refused');
    await page.locator('#discardUnsavedProduct').click();
    await page.locator('#varnoActionConfirm').click();
    // A product that was changed opens as it is now.
    if (!save.isNew) {
      const opened = page.locator('#posProductEditForm[data-product-loaded="true"]');
      const told = status(page).filter({ hasText: /没有打开|这件商品已在其他设备更新/ });
      await expect(opened.or(told).first()).toBeAttached();
    }
    await this.closeEditor();
  }
}
