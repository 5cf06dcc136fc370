import type { Locator } from '@playwright/test';
import type {} from '../client/core/bridge/app-bridge';
import { drawFault } from './faults';
import { pressUnder } from './faults-at-work';
import { Clerk, expect, longestBreakMs, type Workplace } from './faults-clerk';
import type { Save } from './faults-ledger';
import { editor, field, price } from './product-editor';

export interface PhonePlace extends Workplace {
  /** Signs in on this phone, in place of whoever was. */
  signIn(username?: string): Promise<void>;
}

/** With everything pressed that the phone offers, and a line that is up most of the time. */
const longestWaitMs = 300_000;

/** Keeps what is saved until the shop has it: whatever happens, it arrives, or is on the phone's list with a way to go on. */
export class PhoneClerk extends Clerk<PhonePlace> {
  protected closeKey(): Locator {
    return this.place.page.locator('#closePosProductEditor');
  }

  protected async save(save: Save): Promise<void> {
    const { page, computer, chance, faults, somebodyElse } = this.place;
    const { name, fault } = drawFault(chance, faults);
    save.faults.push(name);
    await pressUnder(fault, {
      device: page.context(),
      computer,
      requests: this.requestsOf(save),
      press: (times) => this.#press(save, times),
      reload: () => this.openPage(),
      somebodyElse: () => somebodyElse(save.barcode),
    });
  }

  /** Until the phone has taken it over. */
  async #press(save: Save, times = 1): Promise<void> {
    const { page } = this.place;
    const question = page.locator('dialog[open]', { has: page.locator('#varnoActionConfirm') });
    const key = page.getByRole('button', { name: /^不打印/ });
    await expect(async () => {
      if (await question.isVisible()) await this.#answer(question);
      else if ((await editor(page).isVisible()) && (await key.isEnabled())) {
        await this.type(save);
        await key.click({ clickCount: times, timeout: 1000 });
      }
      const said = page.locator('#notice, #posEditorStatus, #mobileProductStatus').filter({ visible: true });
      const isOpen = await editor(page).isVisible();
      expect(isOpen, `The save key does nothing: ${isOpen && (await said.allInnerTexts())}`).toBe(false);
    }).toPass({ timeout: longestBreakMs, intervals: [50, 100, 300, 1000] });
  }

  /** What somebody else's newer version took the place of, he types again first. */
  async #answer(question: Locator): Promise<void> {
    const isLost = (await question.innerText({ timeout: 1000 })).includes('要重新输入');
    await question.locator(isLost ? '#varnoActionCancel' : '#varnoActionConfirm').click({ timeout: 1000 });
  }

  protected async settle(): Promise<void> {
    const { page } = this.place;
    const attention = page.locator('#productSaveQueueStatus[data-attention="true"]').filter({ visible: true });
    const end = Date.now() + longestWaitMs;
    for (let held = await this.#held(); held.length > 0; held = await this.#held()) {
      if (Date.now() > end) throw new Error(`The phone keeps this for good: ${held}`);
      if (await attention.isVisible()) await this.#attend();
      else await page.waitForTimeout(100);
    }
    for (const save of this.open) this.hear(save, 'saved');
  }

  /** What the phone hasn't got rid of yet. */
  #held(): Promise<string[]> {
    return this.place.page.evaluate(() => {
      const jobs = window.VarnoProductSaveQueueUI?.engine.rows() ?? [{ barcode: '', state: 'not read', error: '' }];
      const drafts = window.LumatraAppBridge?.pendingProductDrafts().items ?? [];
      return [
        ...jobs.map(({ barcode, state, error }) => `${barcode} ${state} ${error}`),
        ...drafts.map(({ barcode, status }) => `${barcode} kept change ${status}`),
      ];
    });
  }

  /** Does what the list offers for the first save that waits for its user. */
  async #attend(): Promise<void> {
    const { page, chance } = this.place;
    const list = page.locator('#productSaveQueue');
    await page.locator('#productSaveQueueStatus').click();
    const row = list.locator('#productSaveQueueJobs > li', { has: page.locator('[data-tone="attention"]') }).first();
    if (!(await row.isVisible())) return list.locator('[data-save-close]').click();
    const id = await row.getAttribute('data-save-row');
    const barcode = await row.locator('.pending-save-state > span').first().innerText();
    const reason = (await row.locator('.pending-save-notes').textContent()) ?? '';
    const save = this.open.find((open) => open.barcode === barcode);
    if (!save) throw new Error(`${barcode} waits, but he had not saved it: ${reason}`);
    const key = (action: string): Locator => list.locator(`[data-save-row="${id}"] [data-save-action="${action}"]`);
    const isNew = save.reasons.at(-1) !== reason;
    save.reasons.push(reason);
    if (isNew && (await key('retry').isVisible())) {
      await key('retry').click();
      await expect(key('retry').and(page.locator('[aria-busy="true"]'))).toHaveCount(0, { timeout: longestBreakMs });
      await list.locator('[data-save-close]').click();
    } else if (await key('correct').isVisible()) {
      await key('correct').click();
      await this.#correct(save);
    } else {
      await key('view').click();
      const review = page.locator('.save-review');
      const correct = review.locator('[data-review-edit]');
      await expect(review).toBeVisible();
      if ((await correct.isVisible()) && chance.whole(0, 1)) {
        await correct.click();
        await this.#correct(save);
        return;
      }
      await review.locator('[data-review-close]').click();
      await key('discardChange').click();
      await page.locator('#varnoActionConfirm').click();
      await expect(key('discardChange')).toHaveCount(0);
      await list.locator('[data-save-close]').click();
      this.hear(save, 'refused');
    }
  }

  /** The editor comes back with what he had typed, unless the shop doesn't answer just now. */
  async #correct(save: Save): Promise<void> {
    const { page } = this.place;
    const later = page.getByText('商品现在打不开');
    await expect(editor(page).or(later).first()).toBeVisible({ timeout: longestBreakMs });
    if (!(await editor(page).isVisible())) return page.locator('#productSaveQueue [data-save-close]').click();
    await expect(field(page, 'name')).toHaveValue(save.name);
    await expect(price(page)).toHaveValue(save.price.toLocaleString('es-AR'));
    await this.#press(save);
  }
}
