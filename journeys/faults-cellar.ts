/*
 * Plays a clerk who creates products on a phone without a network and sends them to the shop
 * afterwards, under faults. Creating needs the phone's copy of the shop's products, so the line is
 * cut only once that is there. Then one key after another is pressed until the phone's own storage
 * holds nothing unsent. Each save still open in the base class is then reported as saved; one
 * whose barcode was taken meanwhile is reported as refused.
 */
import type { Locator } from '@playwright/test';
import type {} from '../client/saving/new-products/services';
import { drawFault } from './faults';
import { pressUnder } from './faults-at-work';
import { Clerk, expect, longestBreakMs } from './faults-clerk';
import { type PhonePlace, useCopy } from './faults-phone';
import { editor } from './product-editor';

/** With everything pressed that the list offers, and a line that is up most of the time. */
const longestWaitMs = 300_000;
/**
 * Kept short, because a key may vanish between the look and the press; the loop in settle then
 * simply looks again.
 */
const pressMs = 2000;

/** Takes deliveries in where no network reaches: new products are created on the phone, and go to the shop upstairs. */
export class CellarClerk extends Clerk<PhonePlace> {
  protected closeKey(): Locator {
    return this.place.page.locator('#closePosProductEditor');
  }

  override async openPage(): Promise<void> {
    // A round that failed between the two switches in saveSome leaves the line cut, and the page
    // couldn't load.
    await this.place.page.context().setOffline(false);
    await super.openPage();
  }

  protected override async saveSome(): Promise<void> {
    const { page, chance } = this.place;
    await expect(page.locator('#androidProductBackupStatus')).toContainText('种商品', { timeout: longestBreakMs });
    await page.context().setOffline(true);
    await useCopy(page);
    for (let left = chance.whole(1, 4); left > 0; left -= 1) await this.create();
    await page.context().setOffline(false);
  }

  protected async save(): Promise<void> {
    const { page } = this.place;
    await page.getByRole('button', { name: /^不打印/ }).click();
    await expect(editor(page)).toBeHidden();
  }

  protected async settle(): Promise<void> {
    const { page } = this.place;
    const end = Date.now() + longestWaitMs;
    // The storage is read again after each press, since any press may have sent several drafts or
    // none.
    for (let waiting = await this.#waiting(); waiting.length > 0; waiting = await this.#waiting()) {
      if (Date.now() > end) throw new Error(`The shop never gets these: ${waiting}`);
      // What stood there a moment ago may have gone with its page.
      await this.#goOn().catch(() => {});
    }
    for (const save of this.open) this.hear(save, 'saved');
    const close = page.locator('[data-local-new-close]');
    if (await close.isVisible()) await close.click();
  }

  /** What the phone still keeps. */
  #waiting(): Promise<string[]> {
    return this.place.page.evaluate(async () => {
      const kept = await window.VarnoOfflineCreate?.indexedStorage(() => '').list();
      // Drafts in any other state still count as waiting, and their state and reason end up in the
      // error message of settle.
      const waiting = kept
        ?.filter(({ status }) => status !== 'synced')
        .map((draft) => [draft.barcode, draft.status, draft.reason]);
      // A page that hasn't loaded its script yet must not look like an empty phone, or settle
      // would end too early.
      return waiting?.map((parts) => parts.join(' ')) ?? ['not read yet'];
    });
  }

  /** Presses what comes next: everything that can be sent, then what needs a look. */
  async #goOn(): Promise<void> {
    const { page } = this.place;
    const question = page.locator('#varnoActionConfirm');
    const list = page.locator('#localNewProductsDialog:not([data-sync-busy])');
    const next = list.locator('#syncAllLocalNewProducts:enabled, [data-local-new-check]').first();
    const comparison = page.locator('[data-local-new-compare]');
    const taken = list.locator('[data-new-product-row]', { has: comparison }).first();
    const listKey = page.locator('#openLocalNewProducts');
    // One press for each call, in this order: an open question comes before the list, sending
    // before comparing, and the list is opened only if it offers nothing to press.
    if (await question.isVisible()) await this.#send(question);
    else if (await next.isVisible()) await next.click({ timeout: pressMs });
    else if (await taken.isVisible()) await this.#decide(taken);
    else if (await listKey.isVisible()) await listKey.click({ timeout: 100 });
    else await page.waitForTimeout(100);
  }

  async #send(question: Locator): Promise<void> {
    const { page, computer, chance, faults, somebodyElse } = this.place;
    const save = chance.oneOf(this.open);
    // After four draws for a save only 'nothing' is left, so that the sending gets through in the
    // end and settle can finish.
    const { name, fault } = drawFault(chance, save.faults.length < 4 ? faults : ['nothing']);
    save.faults.push(name);
    // Two presses are one double click, without a pause in which the page could take the question
    // away.
    const press = (times = 1): Promise<void> => question.click({ clickCount: times, timeout: pressMs });
    if (fault.kind === 'phone full') await this.#sendWhileFull(press, fault.forMs);
    else if (fault.kind === 'signed out') await this.#sendAndSignOut(press, fault.username);
    else {
      await pressUnder(fault, {
        device: page.context(),
        computer,
        requests: this.requestsOf(save),
        press,
        reload: () => this.openPage(),
        somebodyElse: () => somebodyElse(save.barcode),
      });
    }
  }

  async #sendWhileFull(press: () => Promise<void>, forMs: number): Promise<void> {
    const { page } = this.place;
    // From here on every write to IndexedDB in this page throws as if the phone were full, until
    // the timer puts the real put back.
    await page.evaluate((forMs) => {
      const { put } = IDBObjectStore.prototype;
      const refuse = (): never => {
        throw new DOMException('full', 'QuotaExceededError');
      };
      // If writing is refused already, put is the replacement itself. Keeping that as the original
      // would restore it later, and the phone would stay full until a reload.
      if (put.name === refuse.name) return;
      IDBObjectStore.prototype.put = refuse;
      setTimeout(() => Object.assign(IDBObjectStore.prototype, { put }), forMs);
    }, forMs);
    await press();
  }

  /** He signs in again, and finds what he had created. */
  async #sendAndSignOut(press: () => Promise<void>, username?: string): Promise<void> {
    const { page, ledger, signIn } = this.place;
    await press();
    if (username) {
      await signIn(username);
      await this.openPage();
      // isVisible doesn't wait, so the script has to be there first; otherwise a key that shows up
      // late would be missed.
      await page.waitForFunction(() => window.VarnoOfflineCreate);
      const sees = await page.locator('#openLocalNewProducts').isVisible();
      if (sees) ledger.complaints.push(`${username} sees what somebody else has created.`);
    } else await page.context().clearCookies();
    // Without a name the clerk himself signs in, whether somebody else was there or just the
    // cookies were gone.
    await signIn();
    await this.openPage();
  }

  /** Another till has created a product with this barcode. */
  async #decide(taken: Locator): Promise<void> {
    const { page, chance } = this.place;
    // Read before anything is pressed, because the row may be gone after the answer.
    const barcode = await taken.getAttribute('data-new-product-row');
    await taken.locator('[data-local-new-compare]').click({ timeout: pressMs });
    const answer = chance.oneOf(['same', 'discard']);
    await page.locator(`.new-product-conflict button[value=${answer}]`).click({ timeout: longestBreakMs });
    const save = this.open.find((open) => open.barcode === barcode);
    // Either answer is reported as refused. A save that is no longer open has nothing to report.
    if (save) this.hear(save, 'refused');
  }
}
