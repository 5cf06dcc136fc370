/*
 * Sells fifteen orders at a till with two windows while drawn faults disturb the payments, and
 * checks that each order is sold and posted once. FaultyShop holds the fault of the moment, which
 * its api, its server and its windows consult when they act. The test adds an order and presses
 * pay until the order has left the stored cart, then takes the next. The draws come from one seed,
 * which the story names for a failing run.
 */
import { expect, test } from 'vitest';
import { openIdentityPort } from '../../../../hosts/identity/open';
import { openSellingTill, refusal, SalesServer } from '../../../checkout/ledger/server-under-test';
import type { CheckoutReceipt } from '../../../checkout/services';
import { readAllFromStore } from '../../../checkout/session/device-database';
import { cartStorageKey } from '../../../checkout/session/scope';
import { cashierScope } from '../../../checkout/till-under-test';
import { Chance, seedOfTest } from '../../../core/chance-under-test';
import type { TillWindow, TillWorld } from './till-window-under-test';

const windowUrl = new URL('./till-window-under-test.ts', import.meta.url).href;

const faults = [
  ...['nothing', 'answer lost', 'request lost', 'server away', 'refused'],
  ...['window closed', 'second window', 'second press', 'device full', 'authorization renewed'],
] as const;
type Fault = (typeof faults)[number];

/** A shop with one till, on which two windows show the same order. */
class FaultyShop {
  readonly scope = { ...cashierScope };
  /**
   * Server and windows ask for the scope through a function, so a renewed lease reaches them at
   * their next question.
   */
  readonly server = new SalesServer(() => this.scope);
  fault: Fault = 'nothing';
  clockMs = 0;

  readonly #frames: HTMLIFrameElement[] = [];
  readonly #tills: TillWindow[] = [];

  readonly #delays: Chance;

  constructor(
    readonly chance: Chance,
    readonly hasHost: boolean,
  ) {
    // Delays and refusal codes draw from their own branch, so the number of requests does not
    // shift the draws of windows and faults.
    this.#delays = chance.branch();
    this.server.fail = (request) => {
      if (this.fault === 'refused' && request.startsWith('send')) return refusal(this.#delays.oneOf([400, 409]));
      return this.fault === 'request lost' ? new TypeError('Failed to fetch') : undefined;
    };
  }

  readonly api = async (path: string, options = {}): Promise<unknown> => {
    // Waits of 0 to 8 ms let requests of both windows overlap in changing order.
    await pause(this.#delays.whole(0, 8));
    if (this.fault === 'server away') throw refusal(this.#delays.oneOf([0, 502, 503]));
    const answer = await this.server.api(path, options);
    // The server has answered by now, so the window sees a network error for a request that may
    // have taken effect.
    if (this.fault === 'answer lost') throw new TypeError('Failed to fetch');
    return answer;
  };

  async till(place: number): Promise<TillWindow> {
    // A window is opened on first use and kept until close forgets it; the next use opens a new
    // one.
    this.#tills[place] ??= await this.#open(place);
    return this.#tills[place];
  }

  #open(place: number): Promise<TillWindow> {
    const frame = document.createElement('iframe');
    this.#frames[place] = frame;
    document.body.append(frame);
    return new Promise((opened) => {
      const world: TillWorld = {
        api: this.api as TillWorld['api'],
        scope: () => ({ ...this.scope }),
        host: this.hasHost ? openIdentityPort() : null,
        clock: () => this.clockMs,
        isFull: () => this.fault === 'device full',
        opened,
      };
      const page = frame.contentWindow;
      const program = frame.contentDocument?.createElement('script');
      if (!page || !program) throw new Error('There is no window.');
      // The world has to be on the frame's window before the script is appended, and the promise
      // resolves only when something in the frame calls opened.
      page.tillWorld = world;
      Object.assign(program, { type: 'module', src: windowUrl });
      frame.contentDocument?.head.append(program);
    });
  }

  close(place: number): void {
    this.#frames[place]?.remove();
    delete this.#tills[place];
  }

  keptOrder = (): number[] =>
    JSON.parse(localStorage.getItem(cartStorageKey(this.scope)) ?? '[]').map(
      (line: { unit_price_cents: number }) => line.unit_price_cents,
    );
}

const pause = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));

/** What each kept sale took, and how often it is there. */
async function soldPrices(): Promise<number[]> {
  const receipts = await readAllFromStore<CheckoutReceipt>('receipts');
  return receipts.flatMap(({ payload }) => payload.items.map((item) => Math.round(Number(item.unit_price) * 100)));
}

/** Whoever waits longer at a till complains. A busy machine takes its time to open another window of it. */
async function within(work: Promise<unknown>, story: readonly string[]): Promise<void> {
  const complaint = pause(60_000).then(() => {
    throw new Error(`The till is stuck.\n${story.join('\n')}`);
  });
  // The timer runs on when the work wins, but a settled race ignores its late rejection.
  await Promise.race([work, complaint]);
}

async function press(shop: FaultyShop, place: number): Promise<void> {
  const { chance, fault } = shop;
  const till = await shop.till(place);
  if (fault === 'window closed') {
    // Not awaited, because a payment whose window closes after 0 to 60 ms may never settle.
    void till.pay();
    await pause(chance.whole(0, 60));
    shop.close(place);
    return;
  }
  const presses = [till.pay()];
  if (fault === 'second press') presses.push(till.pay());
  // 1 - place is the other window: 1 for 0, and 0 for 1.
  if (fault === 'second window') presses.push((await shop.till(1 - place)).pay());
  if (fault === 'authorization renewed') {
    await pause(chance.whole(0, 30));
    shop.scope.lease_id += '+';
  }
  await Promise.all(presses);
}

test.each([
  ['a browser', false],
  ['an app that keeps sales itself', true],
])(
  'in %s each order is sold once, whatever goes wrong',
  async (_, hasHost) => {
    const seed = seedOfTest();
    await openSellingTill();
    const shop = new FaultyShop(new Chance(seed), hasHost);
    // The prices run from 10000 to 10014 cents, so each one identifies its order.
    const prices = Array.from({ length: 15 }, (_none, index) => 10_000 + index);
    const story: string[] = [`SEED=${seed} draws the same again.`];
    for (const price of prices) {
      const place = shop.chance.whole(0, 1);
      const till = await shop.till(place);
      await within(till.add(price), story);
      // After the next frame.
      await expect.poll(() => shop.keptOrder()).toContain(price);
      for (let tries = 0; shop.keptOrder().includes(price); tries += 1) {
        expect(tries, story.join('\n')).toBeLessThan(20);
        // Tries 0 to 4 draw a fault, which may be nothing; from try 5 on nothing goes wrong, and
        // the order must leave the cart before try 20.
        shop.fault = tries > 4 ? 'nothing' : shop.chance.oneOf(faults);
        story.push(`${price} in window ${place}: ${shop.fault}`);
        await within(press(shop, place), story);
        shop.fault = 'nothing';
        story.push((await shop.till(place)).says());
      }
    }
    // The last sale may just have failed to go out: then it waits once more.
    const till = await shop.till(0);
    for (const minutes of [10, 20]) {
      // The clock stands at 0 during the sales and moves only here, to 600,000 and then 1,200,000
      // ms.
      shop.clockMs = minutes * 60_000;
      await till.sync();
    }
    // sort compares as text, which matches the numeric order because all these prices have five
    // digits.
    expect((await soldPrices()).sort(), story.join('\n')).toEqual(prices);
    // A sale booked twice under different numbers would make this list longer than the orders.
    expect([...shop.server.sales.values()], story.join('\n')).toEqual(prices.map(() => 'posted'));
    for (const place of [0, 1]) shop.close(place);
  },
  600_000,
);
