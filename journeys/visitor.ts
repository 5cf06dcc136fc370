import type { ElementHandle, Locator, Page } from '@playwright/test';
import type { Chance } from '../client/core/chance-under-test';
import { type Key, keysOnScreen, onScreen, signsOfWaiting } from './pages-of-menu';
import type { SwallowedReads } from './swallowed-reads';

const stepMs = 2500;
/** By then every page says what is missing. */
const longestMs = 45_000;
const marksOpened = '[aria-current], [aria-selected="true"]';
const patience = { timeout: 60_000 };
const asksAgain = /重新|刷新|重试|^查询$/;

/** Goes from page to page, while now and then an answer gets lost, and notes what is wrong there. */
export class Visitor {
  readonly findings: string[] = [];
  readonly #seen = new Set<string>();

  constructor(
    private readonly page: Page,
    private readonly reads: SwallowedReads,
    private readonly chance: Chance,
    private readonly hasFinger: boolean,
  ) {}

  async visitAll(): Promise<void> {
    const menu = await this.#newKeys();
    const pages = menu.filter(({ opensDialog }) => !opensDialog);
    for (const key of menu) await this.#visit(key, [], pages);
  }

  /** And then what can be opened there. */
  async #visit(key: Key, above: readonly Key[], menu: readonly Key[]): Promise<void> {
    const way = [...above, key];
    const place = way.map(({ name }) => name).join(' › ');
    try {
      await this.#go(key, above, place);
      if (!key.opensDialog && this.chance.happens(3)) {
        this.reads.stop();
        await this.#open(this.chance.oneOf(menu));
        await this.#go(key, above, place);
      }
      await this.#lookAt(place);
    } catch (error) {
      this.findings.push(`${place}: ${error}`);
      return;
    }
    if (key.opensDialog) return this.page.keyboard.press('Escape');
    for (const inner of await this.#newKeys()) if (!inner.isOpen) await this.#visit(inner, way, menu);
  }

  /** What is read on the way there is answered. */
  async #go(key: Key, above: readonly Key[], place: string): Promise<void> {
    if (!(await onScreen(this.page, key).isVisible())) for (const one of above) await this.#open(one);
    this.reads.startAt(place);
    await this.#open(key);
  }

  async #lookAt(place: string): Promise<void> {
    for (let passed = 0; passed < longestMs; passed += stepMs) await this.#passTime(stepMs);
    this.reads.stop();
    for (const sign of await this.#stillWaiting()) this.findings.push(`${place}: still waiting, ${sign}`);
    await this.#askAgain();
  }

  async #newKeys(): Promise<Key[]> {
    const found = (await keysOnScreen(this.page)).filter(({ selector }) => !this.#seen.has(selector));
    for (const { selector } of found) this.#seen.add(selector);
    return found;
  }

  #press(key: Locator | ElementHandle): Promise<void> {
    return this.hasFinger ? key.tap(patience) : key.click(patience);
  }

  async #open(key: Key): Promise<void> {
    const found = onScreen(this.page, key);
    const isBusy = await found.and(this.page.locator('[aria-busy="true"]')).isVisible();
    if (isBusy) throw new Error(`the key ${key.name} takes no press`);
    await this.#press(found);
    if (!key.opensDialog) await found.and(this.page.locator(marksOpened)).waitFor(patience);
  }

  async #passTime(milliseconds: number): Promise<void> {
    await this.reads.answersAreHere();
    // What has just come may ask for more.
    await this.page.evaluate(() => undefined);
    await this.reads.answersAreHere();
    this.reads.pass(milliseconds);
    await this.page.clock.fastForward(milliseconds);
    await this.reads.answersAreHere();
  }

  /** What waited for something else first has its own half minute; and what is read every few seconds may say so. */
  async #stillWaiting(): Promise<string[]> {
    let waiting = await signsOfWaiting(this.page);
    for (let looks = 0; waiting.length > 0 && looks < 6; looks += 1) {
      await this.#passTime(stepMs);
      const now = await signsOfWaiting(this.page);
      waiting = waiting.filter((sign) => now.includes(sign));
    }
    return waiting;
  }

  /** Where something is missing, the keys that offer it again take their press. */
  async #askAgain(): Promise<void> {
    const front = this.page.locator('body, dialog[open]').last();
    const keys = front.getByRole('button', { name: asksAgain }).filter({ visible: true });
    for (const key of this.reads.unanswered.size > 0 ? await keys.elementHandles() : []) {
      if (this.reads.unanswered.size === 0 || !(await key.isVisible())) continue;
      await this.#press(key).catch(async (error: unknown) => {
        // What was missing may have come just then, and taken the key with it.
        if (await key.isVisible()) throw error;
      });
      await this.reads.answersAreHere();
    }
  }
}
