/*
 * Plays a cashier whose till loses power in the middle of a step, and checks what is left once the
 * power is back. Work is made of steps that carry the order expected after them. A step that ran
 * to its end is booked in the cashier's own memory, while the interrupted one stays in doubt until
 * the till is read again. The till has to be started before the first cut, and the final check
 * holds that memory against the shop's sales.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from '@playwright/test';
import type { Chance } from '../client/core/chance-under-test';
import { expect, patienceMs } from './faults-clerk';
import { keptSales } from './faults-inside-till';
import type { PoweredDevice } from './power-cut';
import { centsIn, lines, money, pay, proveWho, ringUp, sales, till } from './till';

/** Pieces by price: no two articles of a till cost the same. */
type Order = ReadonlyMap<number, number>;

const nothing: Order = new Map();
/**
 * Sorted, so that orders compare equal whichever line came first: 2 pieces at 1001 and 1 at 1002
 * give "1 × 1002, 2 × 1001".
 */
const textOf = (order: Order): string =>
  [...order]
    .map(([pesos, pieces]) => `${pieces} × ${pesos}`)
    .sort()
    .join(', ');

/** A phone shows them all at once. */
const mostLines = 5;

interface Step {
  does: string;
  /**
   * Worked out from the present order when the step is built, so the step has to run before
   * another one changes that order.
   */
  after: Order;
  run(page: Page): Promise<void>;
}

/** Sells until the power goes, and knows what has to be there when it is back. */
export class CutOffCashier {
  #page: Page | undefined;
  /**
   * Grows with each article and is never set back, so an article lost in a cut can't be mistaken
   * for a later one.
   */
  #lastPrice = 1000;
  #order = nothing;
  /** Before its last change. */
  #before = nothing;
  readonly #sold: Order[] = [];
  readonly #steps: string[] = [];

  constructor(
    private readonly device: PoweredDevice,
    private readonly chance: Chance,
  ) {}

  get #till(): Page {
    if (!this.#page) throw new Error('The till is off.');
    return this.#page;
  }

  async start(): Promise<void> {
    const context = await this.device.switchOn();
    const page = context.pages()[0] ?? (await context.newPage());
    page.setDefaultTimeout(patienceMs);
    await page.goto(`${this.device.shop.url}/app`);
    await page.locator('.tab[data-tab="outage"]').first().click();
    await proveWho(page);
    await expect(till(page)).toBeVisible();
    this.#page = page;
  }

  async sellUntilCut(): Promise<void> {
    this.#steps.length = 0;
    if (this.chance.happens(4)) await this.#sellAfterWriting();
    for (let steps = this.chance.whole(0, 6); steps > 0; steps -= 1) await this.#take(this.#anyStep());
    const last = this.#anyStep();
    // Not awaited, so that the power can go before, during or after it. Its error is dropped,
    // since the page may die under it. It bypasses #take because nobody knows yet whether it
    // counted.
    const interrupted = last.run(this.#till).catch(() => {});
    await wait(this.chance.whole(0, 800));
    await this.device.cutPower();
    await interrupted;
    await this.start();
    await this.#compare(last);
  }

  /** The browser has written down an order that is paid by the time the power goes. The second time it takes a minute. */
  async #sellAfterWriting(): Promise<void> {
    if (this.#order.size > 0) await this.#take(this.#pay());
    for (let writes = this.chance.whole(1, 2); writes > 0; writes -= 1) {
      const since = Date.now();
      for (let articles = 2; articles > 0; articles -= 1) await this.#take(this.#ringUp());
      await this.device.untilStorageWritten(since);
    }
    // Each payment finds something to pay: first the articles from above, then the one rung up for
    // the next customer.
    for (let customers = this.chance.whole(1, 3); customers > 0; customers -= 1) {
      await this.#take(this.#pay());
      await this.#take(this.#ringUp());
    }
  }

  /**
   * Books a step only after it has run without an error. A payment leaves nothing to go back to;
   * after another step, the order before it stays a possible outcome of the next cut.
   */
  async #take(step: Step): Promise<void> {
    this.#steps.push(step.does);
    await step.run(this.#till);
    if (step.does === 'pay') {
      this.#sold.push(this.#order);
      this.#before = nothing;
    } else this.#before = this.#order;
    this.#order = step.after;
  }

  /**
   * An empty order gets an article, and a full one is paid. Otherwise two of five choices ring up.
   * The choices are functions, so that only the drawn one is built: building a ring-up already
   * uses up a price.
   */
  #anyStep(): Step {
    if (this.#order.size === 0) return this.#ringUp();
    if (this.#order.size === mostLines) return this.#pay();
    return this.chance.oneOf([
      ...[() => this.#ringUp(), () => this.#ringUp(), () => this.#pay()],
      ...[() => this.#change('#outageIncreaseItem', 1), () => this.#change('#outageDecreaseItem', -1)],
    ])();
  }

  #ringUp(): Step {
    this.#lastPrice += 1;
    const pesos = this.#lastPrice;
    const after = new Map([...this.#order, [pesos, 1]]);
    return { does: `ring up ${pesos}`, after, run: (page) => see(page, after, () => ringUp(page, pesos)) };
  }

  /** Of any line. The last piece goes with it. */
  #change(key: string, by: 1 | -1): Step {
    const pesos = this.chance.oneOf([...this.#order.keys()]);
    const pieces = (this.#order.get(pesos) ?? 0) + by;
    // A copy, since the old map lives on as #before. One piece and -1 make 0, so the line goes.
    const after = new Map(this.#order).set(pesos, pieces);
    if (pieces === 0) after.delete(pesos);
    const change = async (page: Page): Promise<void> => {
      await lines(page)
        .filter({ hasText: `× ${money(pesos)}` })
        .click();
      await page.locator(key).click();
    };
    return { does: `${by} of ${pesos}`, after, run: (page) => see(page, after, () => change(page)) };
  }

  #pay(): Step {
    return { does: 'pay', after: nothing, run: pay };
  }

  /** What was paid stays so, and of the present order at most the last change is missing. */
  async #compare(last: Step): Promise<void> {
    const page = this.#till;
    // With 1001 and 1002 rung up and the power lost at 1003, the till may show 1001 alone, the
    // first two or all three. An interrupted payment adds no order here.
    const possible = [this.#before, this.#order, ...(last.does === 'pay' ? [] : [last.after])].map(textOf);
    const sold = this.#sold.map(textOf);
    const now = textOf(this.#order);
    const story = `${this.#steps.join('; ')}; then, without power: ${last.does}`;
    let isPaid = false;
    await expect(async () => {
      const [order, kept] = [await shownOrder(page), await paidOrders(page)];
      isPaid = last.does === 'pay' && kept.includes(now);
      // Whole lists, so that a lost sale fails as well as one kept twice. An interrupted payment
      // may be among them or not.
      expect(kept.sort(), `What is paid, after: ${story}`).toEqual([...sold, ...(isPaid ? [now] : [])].sort());
      expect(isPaid ? [''] : possible, `The order, after: ${story}`).toContain(textOf(order));
      if (order.size === 0) return;
      const told = await page.locator('#outageCheckoutMessage').innerText();
      expect(told, `What the till says, after: ${story}`).toContain('请核对');
    }).toPass({ timeout: patienceMs });
    if (isPaid) this.#sold.push(this.#order);
    this.#order = await shownOrder(page);
    // What has survived this cut must survive the next, so no older state is accepted then.
    this.#before = this.#order;
  }

  /** Everything is paid, and the shop gets it once. */
  async finish(): Promise<void> {
    if (this.#order.size > 0) await this.#take(this.#pay());
    await expect(async () => {
      const booked = (await sales(this.#till)).filter(({ posting_status }) => posting_status === 'posted');
      const orders = booked.map(({ items }) =>
        textOf(new Map(items.map(({ unit_price_cents, quantity }) => [unit_price_cents / 100, quantity]))),
      );
      expect(orders.sort()).toEqual(this.#sold.map(textOf).sort());
    }).toPass({ timeout: 2 * patienceMs });
  }
}

const paidOrders = async (page: Page): Promise<string[]> =>
  (await keptSales(page)).map((items) =>
    textOf(new Map(items.map(({ unit_price, quantity }) => [Number(unit_price), quantity]))),
  );

async function shownOrder(page: Page): Promise<Order> {
  const amounts = await lines(page).locator('.outage-line-price').allInnerTexts();
  return new Map(
    amounts.map((text) => {
      // The text has the pieces first, the map the price. Both numbers go through centsIn, so both
      // are divided by 100.
      const [pieces = 0, pesos = 0] = text.split('×').map((amount) => centsIn(amount) / 100);
      return [pesos, pieces] as const;
    }),
  );
}

/**
 * Holds the cashier back until the screen shows the expected order, so that the next step starts
 * from a known state.
 */
async function see(page: Page, order: Order, act: () => Promise<void>): Promise<void> {
  await act();
  await expect.poll(async () => textOf(await shownOrder(page)), { intervals: [20] }).toBe(textOf(order));
}
