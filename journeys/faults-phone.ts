import { setTimeout as wait } from 'node:timers/promises';
import type { Locator, Page } from '@playwright/test';
import type {} from '../client/core/bridge/app-bridge';
import { drawFault, type FaultName } from './faults';
import { pressUnder } from './faults-at-work';
import { Clerk, expect, longestBreakMs, patienceMs, type Workplace } from './faults-clerk';
import type { Save } from './faults-ledger';
import { chooseShop } from './other-shop';
import { editor, field, price, showInquiry } from './product-editor';

export interface PhonePlace extends Workplace {
  /** Settles once it is on again, with a new page. */
  cutPower(): Promise<void>;
  /** Signs in on this phone, in place of whoever was. */
  signIn(username?: string): Promise<void>;
}

/** These need no network. */
const farFaults: readonly FaultName[] = ['nothing', 'second press', 'page reloaded', 'phone full'];

/** With everything pressed that the phone offers, and a line that is up most of the time. */
const longestWaitMs = 300_000;

/** From the question that the phone asks, or, when it asked before it had a copy, from the bar. */
export async function useCopy(page: Page): Promise<void> {
  const question = page.locator('.lumatra-backup-choice');
  const keys = [
    question.getByRole('button', { name: /使用备份|我知道了/ }),
    page.locator('#androidOfflineActivate:enabled'),
  ];
  // What it said the last time still stands in the hidden bar.
  const bar = page.locator('#androidOfflineDataSummary').filter({ visible: true });
  await expect(async () => {
    const areVisible = await Promise.all(keys.map((key) => key.isVisible()));
    await keys[areVisible.indexOf(true)]?.click({ timeout: 1000 });
    await expect(bar).toContainText('正在用手机备份', { timeout: 1000 });
  }).toPass({ timeout: longestBreakMs });
}

/** Keeps what is saved until the shop has it: whatever happens, it arrives, or is on the phone's list with a way to go on. */
export class PhoneClerk extends Clerk<PhonePlace> {
  /** No network reaches him. */
  #isFar = false;
  #answering: Promise<void> | null = null;
  /** The page ended before the phone had taken them over. */
  readonly #doubtful = new Set<Save>();

  protected closeKey(): Locator {
    return this.place.page.locator('#closePosProductEditor');
  }

  protected override async saveSome(): Promise<void> {
    const { page, chance, faults } = this.place;
    const hasCopy = (await page.locator('#androidProductBackupStatus').textContent())?.includes('种商品');
    const isLeaving = faults.includes('long without a line') && chance.whole(1, 6) === 1;
    await (hasCopy && isLeaving ? this.#workWithoutLine() : super.saveSome());
  }

  /** He goes on with the phone's copy of the shop's products, while others change them. */
  async #workWithoutLine(): Promise<void> {
    const { page, chance, faults, somebodyElse } = this.place;
    const [taken = '', ...others] = this.someBarcodes(chance.whole(2, 5));
    this.#isFar = true;
    try {
      await page.context().setOffline(true);
      await useCopy(page);
      for (const barcode of [taken, ...others]) await this.change(barcode, 0);
      await somebodyElse(taken);
    } finally {
      await page.context().setOffline(false);
      this.#isFar = false;
    }
    if (!faults.includes('phone off') || chance.happens(2)) return;
    // The battery was empty when he came back: what the phone had kept is there all the same.
    await this.#cutPower();
    await this.openPage();
  }

  /** Whenever the shop doesn't answer, the phone asks how to go on. */
  #answerQuestions(): Promise<void> {
    const { page } = this.place;
    return page.addLocatorHandler(page.locator('.lumatra-backup-choice'), async (question) => {
      // Without a copy there is nothing to choose.
      const answer = this.#isFar ? /使用备份|我知道了/ : /重新连接|我知道了/;
      // It may be gone by itself.
      await question
        .getByRole('button', { name: answer })
        .click({ timeout: patienceMs })
        .catch(() => {});
    });
  }

  override async openPage(): Promise<void> {
    this.#answering ??= this.#answerQuestions();
    await this.#answering;
    if (!this.#isFar) return super.openPage();
    const { page, computer } = this.place;
    await page.goto(`${computer.shop.url}/app`);
    await useCopy(page);
    await page.locator('[data-tab="priceSearch"]').first().click();
  }

  protected async save(save: Save): Promise<void> {
    const { page, computer, chance, faults, somebodyElse } = this.place;
    const possible = this.#isFar ? faults.filter((name) => farFaults.includes(name)) : faults;
    const { name, fault } = drawFault(chance, possible.length > 0 ? possible : ['nothing']);
    save.faults.push(name, ...(this.#isFar ? (['long without a line'] as const) : []));
    if (fault.kind === 'phone full') await this.#pressWhileFull(save, fault.forMs);
    else if (fault.kind === 'page reloaded')
      await this.#pressAndLose(save, fault.afterMs, () => page.goto('about:blank', { timeout: patienceMs }));
    else if (fault.kind === 'phone off') await this.#pressAndLose(save, fault.afterMs, () => this.#cutPower());
    else if (fault.kind === 'signed out') await this.#pressAndSignOut(save, fault.username);
    else if (fault.kind === 'another shop') await this.#pressAndLookElsewhere(save);
    else {
      await pressUnder(fault, {
        device: page.context(),
        computer,
        requests: this.requestsOf(save),
        press: (times) => this.#press(save, times),
        reload: () => this.openPage(),
        somebodyElse: () => somebodyElse(save.barcode),
      });
    }
  }

  /** Either it has no room for the save, or none to write down what comes of it. */
  async #pressWhileFull(save: Save, forMs: number): Promise<void> {
    const { page, chance } = this.place;
    if (chance.whole(0, 1)) await this.#press(save);
    await page.evaluate(() => localStorage.setItem('stand-in:full', 'yes'));
    const freed = wait(forMs).then(() => page.evaluate(() => localStorage.removeItem('stand-in:full')));
    await Promise.all([this.#press(save), freed]);
  }

  /** Only what the phone had taken over by then must arrive. */
  async #pressAndLose(save: Save, afterMs: number, losePage: () => Promise<unknown>): Promise<void> {
    const { page } = this.place;
    // Two hands at one page would answer its questions at once, and wait for each other: the first lets go in time.
    page.setDefaultTimeout(1000);
    const pressed = this.#press(save).catch(() => {});
    await wait(afterMs);
    const isKept = !(await editor(page).isVisible());
    await losePage();
    await pressed;
    page.setDefaultTimeout(patienceMs);
    await this.openPage();
    if (!isKept) this.#doubtful.add(save);
  }

  /** A sign-in takes half a minute to reach the disk. */
  async #cutPower(): Promise<void> {
    await this.place.cutPower();
    this.#answering = null;
    await this.place.signIn();
  }

  /** He signs in again, and finds what he had saved. */
  async #pressAndSignOut(save: Save, username?: string): Promise<void> {
    const { page, signIn } = this.place;
    await this.#press(save);
    if (username) {
      await signIn(username);
      await this.openPage();
      await this.#seeNothingWaiting(username);
    } else await page.context().clearCookies();
    await signIn();
    await this.openPage();
  }

  async #pressAndLookElsewhere(save: Save): Promise<void> {
    await this.#press(save);
    await this.#chooseShop('another');
    await this.#seeNothingWaiting('another shop');
    await this.#chooseShop('own');
  }

  async #chooseShop(which: 'own' | 'another'): Promise<void> {
    await chooseShop(this.place.page, which, longestBreakMs);
    await showInquiry(this.place.page);
  }

  async #seeNothingWaiting(where: string): Promise<void> {
    if (await this.#listKey().isVisible()) throw new Error(`${where} shows what was saved elsewhere.`);
  }

  protected async saveKey(): Promise<Locator> {
    return this.place.page.getByRole('button', { name: /^不打印/ });
  }

  /** Until the phone has taken it over. */
  async #press(save: Save, times = 1): Promise<void> {
    const { page } = this.place;
    const question = page.locator('dialog[open]', { has: page.locator('#varnoActionConfirm') });
    // What the shop has only half of goes first.
    const unfinished = page.locator('#recoverAndroidNetSave');
    await expect(async () => {
      // The battery is empty.
      if (page.isClosed()) return;
      const key = await this.saveKey();
      if (await question.isVisible()) await this.#answer(question);
      else if (await unfinished.isVisible()) await unfinished.click({ timeout: 1000 });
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
    let fewest = Number.POSITIVE_INFINITY;
    let end = 0;
    for (let seen = 0; ; seen += 1) {
      const held = await this.#held();
      if (held.length === 0) break;
      // As long as they become fewer, the phone may take its time.
      if (held.length < fewest) [fewest, end] = [held.length, Date.now() + longestWaitMs];
      if (Date.now() > end) throw new Error(`The phone keeps this for good: ${held}`);
      // Most are gone before anybody could look.
      if (seen % 10 === 9) await this.#attend();
      else await wait(200);
    }
    for (const save of this.open) this.hear(save, this.#doubtful.has(save) ? undefined : 'saved');
  }

  #listKey(): Locator {
    return this.place.page.locator('#productSaveQueueStatus');
  }

  /** What the phone hasn't got rid of yet. It goes on with its copy until he leaves it. */
  #held(): Promise<string[]> {
    return this.place.page.evaluate(() => {
      const isCut = document.querySelector('#androidOfflineReconnect')?.checkVisibility() ?? true;
      const jobs = window.VarnoProductSaveQueueUI?.engine.rows() ?? [{ barcode: '', state: 'not read', error: '' }];
      const drafts = window.LumatraAppBridge?.pendingProductDrafts().items ?? [];
      return [
        ...(isCut ? ['not connected'] : []),
        ...jobs.map(({ barcode, state, error }) => `${barcode} ${state} ${error}`),
        ...drafts.map(({ barcode, status }) => `${barcode} kept change ${status}`),
      ];
    });
  }

  /** Sends everything again that can be sent, and does what the list offers for the first save that waits for its user. */
  async #attend(): Promise<void> {
    const { page } = this.place;
    const list = page.locator('#productSaveQueue');
    const reconnect = page.locator('#androidOfflineReconnect:enabled');
    if (await reconnect.isVisible()) await reconnect.click({ timeout: 1000 }).catch(() => {});
    const everything = list.locator('#productSaveQueueRetryAll');
    await this.#listKey()
      .click({ timeout: 1000 })
      .catch(() => {});
    if (!(await list.isVisible())) return;
    // The last one may be gone by now.
    if (await everything.isEnabled()) await everything.click({ timeout: 1000 }).catch(() => {});
    await expect(everything).not.toHaveAttribute('aria-busy', 'true', { timeout: longestBreakMs });
    const row = list.locator('#productSaveQueueJobs > li', { has: page.locator('[data-tone="attention"]') }).first();
    if (await row.isVisible()) await this.#attendTo(row);
    if (await list.isVisible()) await list.locator('[data-save-close]').click();
  }

  async #attendTo(row: Locator): Promise<void> {
    const { page, chance } = this.place;
    const name = await row.getByRole('heading').innerText();
    const reason = (await row.locator('.pending-save-notes').textContent()) ?? '';
    const save = this.open.find((open) => open.name === name);
    if (!save) throw new Error(`${name} waits, but he had not saved it: ${reason}`);
    save.reasons.push(reason);
    // He changed the phone's copy, which may be as old as the day.
    if (reason.includes('没有网络时改的')) save.openedAt = 0;
    const key = (action: string): Locator => row.locator(`[data-save-action="${action}"]`);
    const correct = key('correct');
    if ((await correct.isVisible()) && chance.whole(0, 3)) {
      await correct.click();
      // The list makes room for the editor, and is back when the shop doesn't answer just now.
      const shown = editor(page).or(page.locator('#productSaveQueue')).filter({ visible: true }).first();
      await expect(shown).toBeVisible({ timeout: longestBreakMs });
      if (await editor(page).isVisible()) await this.#correct(save);
      return;
    }
    await key('discardChange').click();
    await page.locator('#varnoActionConfirm').click();
    await expect(row.getByText(name)).toHaveCount(0);
    this.hear(save, 'refused');
  }

  /** The editor is back with what he had typed. */
  async #correct(save: Save): Promise<void> {
    const { page } = this.place;
    await expect(field(page, 'name')).toHaveValue(save.name);
    await expect(price(page)).toHaveValue(save.price.toLocaleString('es-AR'));
    await this.#press(save);
  }
}
