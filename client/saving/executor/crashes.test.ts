/*
 * Plays whole days of saving against an in-memory shop under fake timers, with delays, faults and
 * choices drawn from one seeded source, so that a failing day can be repeated. A Day holds what
 * outlives a page: the stored jobs, the shop, the context and the ids seen accepted, refused or
 * finished. work submits jobs and mixes in disturbances, endOfDay stops the faults and presses
 * what is offered, and the test then compares the ids with what the shop applied and what is still
 * stored.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PosProduct } from '../../../contract/editor';
import type { PosProductEditorSaveRequest, PosProductSaveRequest } from '../../../contract/saving';
import { chanceOf, seedOfTest } from '../../core/chance-under-test';
import type { ApiOptions } from '../../core/requests/options';
import { rejected } from '../queue/failures';
import { createQueue } from '../queue/queue';
import type { ProductSaveExecutorOptions, ProductSaveQueue } from '../queue/services';
import { failingStep } from '../queue/standing';
import { jobsIn, type StoredJobs, storeOf } from '../queue/store-under-test';
import type { SaveQueueContext } from '../services';
import { createExecutor } from './executor';
import { Shop, type ShopProduct } from './shop-under-test';

/**
 * A day's saves while pages die at any moment, lines break before and after the shop has the save, the phone refuses to
 * write, and the account, the way to the shop and the products change. `SEED=…` draws the same day again.
 */

type NewJob = Parameters<ProductSaveQueue['submit']>[0];

const identity = '["1","7"]';
/**
 * Only the mode differs between two ways, so going from lan to remote changes the scope while the
 * account stays the same.
 */
const wayOf = (mode: string): string => JSON.stringify(['7', mode, 'https://shop', '1']);

/** Compares only the price: what else a staged edit is compared with has tests of its own. */
const prepareDeferred: ProductSaveExecutorOptions['prepareDeferred'] = async (
  { id, barcode, base, followups },
  read,
) => {
  // The price is read afresh for the comparison: a job staged at 100 is refused once
  // changeElsewhere has set the product to 1.
  const product = await read<PosProductEditorSaveRequest & PosProduct>(`/api/pos-products/${barcode}`);
  if (product.retail_price !== base?.retail_price) {
    throw Object.assign(new Error('别人也改了售价'), { status: 409, saveState: rejected });
  }
  // The version and time come from the same read as the compared price, so the request names
  // exactly the state that was compared.
  const { gid, resource, version, updated_at } = product;
  const changes = { ...followups.deferredEdit?.changes, expected_updated_at: updated_at };
  const body = { request_id: id, gid, resource, version, product: changes };
  return { url: `/api/pos-products/${barcode}/editor-save`, method: 'POST', body };
};

class Day {
  readonly shop = new Shop();
  readonly stored: StoredJobs = new Map();
  /**
   * An id lands in neither this set nor refused when its page ends before the queue answers, and
   * the checks on these two sets then say nothing about that job.
   */
  readonly accepted = new Set<string>();
  readonly refused = new Set<string>();
  readonly finished = new Set<string>();
  context: SaveQueueContext | null = { identity, scope: wayOf('lan'), editorScope: 'lan', online: true };
  /** How often anything goes wrong. */
  faults = 0.05;
  queue: ProductSaveQueue;
  #page = 0;
  readonly #next: () => number;

  constructor(seed: number) {
    // Must be set before openPage, because the store and the shop's line draw their delays from
    // it.
    this.#next = chanceOf(seed);
    // openPage sets the field itself; the assignment here lets TypeScript see that it is
    // initialised.
    this.queue = this.openPage();
  }

  /**
   * Each draw moves the sequence on, so an added or removed call changes the rest of the day for a
   * given seed.
   */
  happens = (chance: number): boolean => this.#next() < chance;
  /**
   * With three items a draw of 0.7 gives index 2. An empty list gives undefined in spite of the
   * cast, which somethingHappens relies on when the queue has no rows.
   */
  oneOf = <Item>(items: readonly Item[]): Item => items[Math.floor(this.#next() * items.length)] as Item;

  /** The page before ends where it stands: nothing that it waited for comes back. */
  openPage(): ProductSaveQueue {
    this.#page += 1;
    const page = this.#page;
    // Waits less than 20 ms and only then looks whether a newer page has opened. If so, the caller
    // waits on a promise that never settles, so it neither goes on nor sees an error, like code on
    // a closed page.
    const alive = async (): Promise<void> => {
      await new Promise((passed) => setTimeout(passed, this.#next() * 20));
      if (page !== this.#page) await new Promise(() => {});
    };
    const fails = (message: string): void => {
      if (this.happens(this.faults)) throw new Error(message);
    };
    // Hands out a copy, since somethingHappens changes the context in place: without it, a context
    // taken earlier would change along with the day's.
    const context = () => this.context && { ...this.context };
    this.queue = createQueue({
      store: storeOf(this.stored, async (_operation, run) => {
        // The page can end before the write or after it, when the store has changed but the page
        // never learns of it. A fault comes only before run, so a reported storage failure means
        // that nothing was written.
        await alive();
        fails('手机存储空间不足');
        const result = run();
        await alive();
        return result;
      }),
      context,
      execute: createExecutor({
        context,
        prepareDeferred,
        api: async <Reply>(path: string, options?: ApiOptions) => {
          // A break before the answer leaves the shop untouched; one after it loses the reply to a
          // request that the shop has already handled. At 0.05 for either, nearly one request in
          // ten breaks (1 - 0.95 × 0.95 = 0.0975).
          await alive();
          fails('Failed to fetch');
          const reply = this.shop.answer(path, options);
          await alive();
          fails('Failed to fetch');
          return reply as Reply;
        },
      }),
      onRecoveredConfirmed: async ({ id }) => {
        await alive();
        fails('手机上的草稿没有更新');
        // Reached only when the callback has neither failed nor hung, so an id in this set was
        // really confirmed to the page.
        this.finished.add(id);
      },
    });
    // Not awaited, because the clock moves only in work and endOfDay. The catch keeps a storage
    // fault from becoming an unhandled rejection.
    this.queue.refresh().catch(() => {});
    return this.queue;
  }

  submit(job: NewJob): void {
    this.queue.submit(job).accepted.then(
      () => this.accepted.add(job.id),
      () => this.refused.add(job.id),
    );
  }
}

type Order = Pick<NewJob, 'mode' | 'request' | 'followups' | 'base'> & Partial<NewJob>;

/**
 * Carries both follow-ups, so one job passes through three steps and can be interrupted between
 * them.
 */
function creation(id: string, barcode: string, retail_price: number): Order {
  return {
    mode: 'create',
    request: {
      url: '/api/pos-products',
      method: 'POST',
      body: { request_id: id, barcode, retail_price } as PosProductSaveRequest,
    },
    followups: {
      netContent: { net_quantity: '500', net_unit: 'g' },
      image: { data_url: 'data:image/jpeg;base64,/9j/4AAQ', request_id: `photo-of-${id}` },
    },
    base: null,
  };
}

function edit(id: string, barcode: string, retail_price: number, { gid, updated_at }: ShopProduct): Order {
  return {
    mode: 'edit',
    request: {
      url: `/api/pos-products/${barcode}`,
      method: 'PATCH',
      body: { request_id: id, expected_updated_at: updated_at, retail_price },
    },
    followups: {},
    base: { gid },
  };
}

/**
 * The request itself holds no price: the price sits in deferredEdit, and prepareDeferred builds
 * what is sent. The scope names the account but no way to the shop.
 */
function stagedEdit(id: string, barcode: string, retail_price: number, product: ShopProduct): Order {
  const { request, mode } = edit(id, barcode, retail_price, product);
  const intent = { resourceId: '7', changes: { retail_price }, extensions: {}, inventory: null };
  return {
    mode,
    scope: `deferred:${identity}`,
    request: { ...request, body: { request_id: id, expected_updated_at: null } },
    followups: { deferredEdit: { ...intent, printLabel: false, unverified: [] } },
    base: { gid: product.gid, retail_price: product.retail_price },
  };
}

/**
 * The number makes the id, barcode and price unique: 3 gives single-3, 779003 and 1003. No two
 * jobs compete for one product.
 */
function newJob(day: Day, number: number): NewJob {
  const [id, barcode, price] = [`single-${number}`, String(779_000 + number), 1000 + number];
  const isNew = day.happens(0.4);
  const change = day.oneOf([edit, stagedEdit]);
  // Four in ten are creations, the rest are split evenly between the two kinds of edit. Only an
  // edit adds its product to the shop first, as a creation must find its barcode free.
  const order = isNew ? creation(id, barcode, price) : change(id, barcode, price, day.shop.add(barcode));
  // The order is spread last, so the scope of a staged edit replaces the ordinary one.
  return { id, identity, scope: wayOf('lan'), barcode, name: barcode, snapshot: [], ...order };
}

/** Something that happens beside the saves. */
function somethingHappens(day: Day): void {
  const row = day.oneOf(day.queue.rows());
  // The events are functions, so that only the drawn one takes effect.
  const events: (() => unknown)[] = [
    () => day.openPage(),
    () => day.queue.refresh().catch(() => {}),
    () => row && day.queue.retry(row.id).catch(() => {}),
    () => day.context && Object.assign(day.context, { online: !day.context.online }),
    () => day.context && Object.assign(day.context, { scope: wayOf(day.oneOf(['lan', 'lan', 'remote'])) }),
    () => {
      // Replaces the whole context, so it also brings the line back. Another account stays until
      // this event is drawn again, or until the day ends.
      day.context = {
        identity: day.oneOf([identity, '["2","7"]']),
        scope: wayOf('lan'),
        editorScope: 'lan',
        online: true,
      };
    },
    () => {
      // The price, the photo and the net quantity collide with what the jobs here write; the name
      // does not, but still changes the product under them.
      const change = day.oneOf([
        { retail_price: 1 },
        { chinese_name: '茶' },
        { image: 'theirs' },
        { net_quantity: '1' },
      ]);
      // The product of a creation may not exist yet, and then there is nothing to change.
      if (row && day.shop.products.has(row.barcode)) day.shop.changeElsewhere(row.barcode, change);
    },
  ];
  day.oneOf(events)();
}

async function work(day: Day): Promise<void> {
  for (let number = 1; number <= 30; number += 1) {
    // Jobs belong to the first account, so none is submitted while another one is signed in.
    if (day.context?.identity === identity) day.submit(newJob(day, number));
    for (let step = 0; step < 4; step += 1) {
      if (day.happens(0.4)) somethingHappens(day);
      // A step of 1 ms can leave a request halfway when the next event strikes, while 3000 ms
      // gives several requests time to end.
      await vi.advanceTimersByTimeAsync(day.oneOf([1, 10, 100, 3000]));
    }
  }
}

/** The line is back, and the user presses whatever the list offers. */
async function endOfDay(day: Day): Promise<void> {
  day.faults = 0;
  day.context = { identity, scope: wayOf('lan'), editorScope: 'lan', online: true };
  for (let round = 0; round < 4; round += 1) {
    day.queue.refresh().catch(() => {});
    await vi.advanceTimersByTimeAsync(120_000);
    // A job that fails again after a press is offered once more in the next round.
    for (const job of day.queue.rows()) {
      if (job.state !== 'failed' && job.state !== 'unknown') continue;
      const press = failingStep(job) ? day.queue.giveUpRest : day.queue.retry;
      // Awaiting the press here would hang, since its delays pass only when the clock is advanced
      // below. The catch is attached at once, so that an early rejection is handled.
      const outcome = press(job.id).catch(() => {});
      await vi.advanceTimersByTimeAsync(60_000);
      await outcome;
    }
  }
}

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('whatever breaks, each save that the phone accepted is done once or listed with its reason', async () => {
  const firstSeed = seedOfTest();
  for (let seed = firstSeed; seed < firstSeed + 40; seed += 1) {
    const day = new Day(seed);
    await work(day);
    await endOfDay(day);
    // Read from the store and not from the queue's rows, so the verdict rests on what was written
    // down.
    const listed = jobsIn(day.stored);
    // Collects the offending jobs by kind, so that one failure shows them all. A job that was
    // applied and then dropped without being confirmed passes gone but is caught by unfinished.
    const wrong = {
      doubled: [...day.shop.applied].filter(([, times]) => times > 1),
      sentOtherwise: day.shop.changedRequests,
      overwritten: day.shop.overwritten,
      gone: [...day.accepted].filter((id) => !day.shop.applied.has(id) && !listed.some((job) => job.id === id)),
      doneThoughRefused: [...day.refused].filter((id) => day.shop.applied.has(id)),
      unfinished: [...day.accepted].filter((id) => !day.finished.has(id) && !listed.some((job) => job.id === id)),
      withoutReason: listed.filter((job) => !job.error || job.state === 'sending').map(({ id }) => id),
      listedThoughDone: listed.filter((job) => day.shop.applied.has(job.id)).map(({ id, error }) => [id, error]),
    };
    expect(wrong, `SEED=${seed}`).toEqual({
      doubled: [],
      sentOtherwise: [],
      overwritten: [],
      gone: [],
      doneThoughRefused: [],
      unfinished: [],
      withoutReason: [],
      listedThoughDone: [],
    });
  }
});
