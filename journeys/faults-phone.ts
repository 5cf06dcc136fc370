import type { Locator } from '@playwright/test';
import type { ProductSaveJob } from '../client/saving/queue/job';
import { drawFault, type Fault } from './faults';
import { pressUnder } from './faults-at-work';
import { Clerk, expect, longestBreakMs, longestSaveMs, type Workplace } from './faults-clerk';
import { reasonOf, type Save } from './faults-ledger';
import { editor, field, price } from './product-editor';

export interface PhonePlace extends Workplace {
  /** Signs in on this phone, in place of whoever was. */
  signIn(username?: string): Promise<void>;
}

/** At the phone, which keeps what is saved until the shop has it: whatever happens, it must arrive or be on the phone's list. */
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
  async #press(save: Save, times: number): Promise<void> {
    const { page } = this.place;
    const confirm = page.locator('#varnoActionConfirm');
    const key = page.getByRole('button', { name: /^不打印/ });
    let said = '';
    await expect(async () => {
      if (await confirm.isVisible()) await confirm.click({ timeout: 1000 });
      else if ((await editor(page).isVisible()) && (await key.isEnabled())) {
        said = await page
          .locator('#notice, #posEditorStatus, #mobileProductStatus')
          .allInnerTexts()
          .then((all) => all.join(' '));
        await key.click({ clickCount: times, timeout: 1000 });
      }
      expect(await editor(page).isVisible(), `The save key does nothing: ${said}`).toBe(false);
    }).toPass({ timeout: longestSaveMs, intervals: [50, 100, 300, 1000] });
  }

  protected async settle(): Promise<void> {
    await expect.poll(() => this.#waiting(), { timeout: longestSaveMs }).toEqual([]);
    for (const save of this.open) this.hear(save, 'saved');
  }

  /** What the phone still holds. */
  #waiting(): Promise<string[]> {
    return this.place.page.evaluate(() => {
      const jobs = window.VarnoProductSaveQueueUI?.engine.rows() ?? [];
      return jobs.map(({ barcode, state, error }) => `${barcode} ${state} ${error}`);
    });
  }
}
