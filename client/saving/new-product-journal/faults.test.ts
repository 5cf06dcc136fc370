/*
 * Plays random days against a simulated shop and then checks what the shop and the device are left
 * with. A seed draws the events, waits and faults; each event runs through the real journal, whose
 * store and hooks wait and fail at the will of the day. Events overlap while the day lasts, then
 * an evening without faults settles what is left. The verdict comes from records kept beside the
 * journal: what was promised, what others touched, which writes went out under the wrong account.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PosProduct } from '../../../contract/editor';
import { type BarcodeResolution, inquiryPaths } from '../../../contract/inquiry';
import { chanceOf, seedOfTest } from '../../core/chance-under-test';
import type { ApiOptions } from '../../core/requests/options';
import { createExecutor } from '../executor/executor';
import { Shop } from '../executor/shop-under-test';
import { saveDetails } from '../new-product-fields/save-details';
import type {
  NewProductFields,
  OfflineCreateHooks,
  OfflineNewProductDraft,
  OfflineNewProductJournal,
} from '../new-products/services';
import { createJournal } from './journal';
import { isConfirmed } from './standing';
import { type StoredDrafts, storeOf } from './store-under-test';

/**
 * New products of two accounts on one device, while pages die at any moment, lines break before and after the shop has a
 * request, the device refuses to write, accounts change, and another till is quicker. `SEED=…` draws the same day again.
 */

const accounts = ['ana', 'beto'];
/**
 * Twelve barcodes, 7790001 to 7790012, are few enough that both accounts and the other till keep
 * meeting on the same ones.
 */
const codes = Array.from({ length: 12 }, (_, number) => String(7_790_001 + number));

/**
 * The world of one seed. The shop, the stored drafts and the records outlive a page; the journal
 * is replaced with each new one.
 */
class Day {
  readonly shop = new Shop();
  readonly stored: StoredDrafts = new Map();
  /** By account and barcode: what the device said that it keeps, and nobody has dropped. */
  readonly kept = new Set<string>();
  /** Barcodes that another till has touched, or whose user gave up a step. */
  readonly unequal = new Set<string>();
  readonly labels = new Set<string>();
  /** How often details were written, by barcode. */
  readonly detailWrites = new Map<string, number>();
  /** Writes for one account while another one was signed in. */
  readonly trespasses: string[] = [];
  account = 'ana';
  /**
   * The chance that one write or one half of a request fails. The evening sets it to 0.
   */
  faults = 0.06;
  journal: OfflineNewProductJournal;
  /**
   * Number of the open page. Work remembers the number it began with, and a higher one here means
   * that its page is dead.
   */
  #page = 0;
  readonly #next: () => number;

  constructor(seed: number) {
    this.#next = chanceOf(seed);
    this.journal = this.openPage();
  }

  happens = (chance: number): boolean => this.#next() < chance;
  /**
   * An empty list gives undefined in spite of the type, so a caller whose list may be empty has to
   * check.
   */
  oneOf = <Item>(items: readonly Item[]): Item => items[Math.floor(this.#next() * items.length)] as Item;

  #mayFail(message: string): void {
    if (this.happens(this.faults)) throw new Error(message);
  }

  /** Comes back only to the page that waited. */
  async #passTime(page: number): Promise<void> {
    // Up to 20 ms of fake time, so nothing moves on until the test advances the clock.
    await new Promise((passed) => setTimeout(passed, this.#next() * 20));
    // A promise that never settles is how a page dies: the code behind it gets neither a result
    // nor an error, and no catch or finally runs.
    if (page !== this.#page) await new Promise(() => {});
  }

  /** The page before ends where it stands. */
  openPage(): OfflineNewProductJournal {
    this.#page += 1;
    const page = this.#page;
    const store = storeOf(
      this.stored,
      () => this.account,
      async (run) => {
        // The write fails only before it is run, so an error means that nothing was stored. A page
        // that dies in the second wait has stored its change without learning of it.
        await this.#passTime(page);
        this.#mayFail('存储空间不足');
        const result = run();
        await this.#passTime(page);
        return result;
      },
    );
    this.journal = createJournal(store);
    return this.journal;
  }

  async #ask(owner: string, page: number, path: string, options: ApiOptions = {}): Promise<unknown> {
    // Only requests with a method count as writes. The owner is the account the hooks were made
    // for, compared with the one signed in at the moment of sending.
    if (options.method && owner !== this.account) this.trespasses.push(`${owner} ${path}`);
    await this.#passTime(page);
    this.#mayFail('Failed to fetch');
    // What has left the device arrives, whatever becomes of the page.
    const reply = this.shop.answer(path, options);
    // Counted as soon as the shop has answered, before the way back can fail, so a write whose
    // reply got lost still counts when it is repeated.
    if (options.method === 'PATCH') this.detailWrites.set(path, (this.detailWrites.get(path) ?? 0) + 1);
    await this.#passTime(page);
    this.#mayFail('Failed to fetch');
    return reply;
  }

  /**
   * An arrow function, because it is handed to syncAll without its object. The hooks belong to the
   * page that is open when they are made; once another opens, their requests hang.
   */
  hooksOf = ({ scope, barcode, request_id }: Pick<OfflineNewProductDraft, 'scope' | 'barcode' | 'request_id'>) => {
    const page = this.#page;
    const api = <Reply>(path: string, options?: ApiOptions) => this.#ask(scope, page, path, options) as Promise<Reply>;
    // Read anew at each call, so a change of account in the middle of a step is noticed at the
    // next check.
    const isCurrent = (): boolean => this.account === scope;
    const place = { identity: scope, scope, editorScope: scope, online: true };
    const hooks: OfflineCreateHooks = {
      canWrite: isCurrent,
      read: async (code) => (await api<BarcodeResolution>(inquiryPaths.barcodeResolution + code)).product,
      create: (product, id) => api('/api/pos-products', { method: 'POST', json: { ...product, request_id: id } }),
      afterDetails: (details, created, checkpoint, progress) =>
        saveDetails({ details, created, checkpoint, progress, api, isCurrent, scope }),
      afterCreate: (image, base_result, checkpoint, progress) =>
        createExecutor({ api, context: () => (isCurrent() ? place : null) })(
          {
            ...{ id: request_id, identity: scope, scope, barcode, name: '', mode: 'create', base: null, snapshot: [] },
            request: { url: '', method: 'POST', body: {} as never },
            ...{ followups: { image }, state: 'sending', error: '', progress },
          },
          { checkpoint, retry: false, progress: { ...progress, base_confirmed: true, base_result } },
        ),
      // Labels are a set of request ids: this shows that a label was registered, not how often.
      finish: async () => this.labels.add(request_id),
    };
    return hooks;
  };
}

const keyOf = ({ scope, barcode }: Pick<OfflineNewProductDraft, 'scope' | 'barcode'>): string => `${scope} ${barcode}`;

async function saveProduct(day: Day): Promise<void> {
  const barcode = day.oneOf(codes);
  // The price grows with the number of kept products, so saves of one barcode mostly differ and an
  // old version in the shop shows up. With 5 kept and a draw of 100 it is 1105.
  const product = {
    ...{ barcode, name: 'TÉ', short_name: 'TÉ', category_code: '01', unit_code: 'u', specification: 1 },
    ...{
      retail_price: 1000 + day.kept.size + day.oneOf([0, 100, 200]),
      additional_info: '',
      category_snapshot_required: false,
    },
  } as NewProductFields;
  const photo = {
    name: '',
    type: 'image/jpeg',
    data_url: 'data:image/jpeg;base64,/9j/4AAQ',
    request_id: `photo-of-${barcode}`,
  };
  const draft = await day.journal.save(product, {
    details: day.happens(0.7) ? { chinese_name: '茶', net_quantity: '500', net_unit: 'g' } : null,
    image: day.happens(0.7) ? { ...photo, request_id: `${photo.request_id}-${day.account}` } : null,
    editorAction: { target: day.oneOf(['none', 'bluetooth']) },
  });
  // Reached only if the save came back. A draft whose page died on the way may be stored, but
  // nobody was told so and its loss would not count.
  day.kept.add(keyOf(draft));
}

/** What the list offers for the product. */
async function press(day: Day, draft: OfflineNewProductDraft, isPatient: boolean): Promise<void> {
  const { journal } = day;
  const hooks = day.hooksOf(draft);
  // The status as it was listed chooses the action, just as a user acts on what the screen still
  // shows, even if the stored draft has moved on since.
  if (draft.status === 'pending') await journal.submit(draft, hooks);
  if (draft.status === 'unknown' && !isConfirmed(draft)) await journal.recheck(draft, hooks);
  else if (draft.status === 'unknown' && isPatient) await journal.resumePostCreate(draft, hooks);
  else if (draft.status === 'unknown') {
    // Noted before the attempt: it may take effect although its answer is lost, and the product
    // then need not be complete.
    day.unequal.add(draft.barcode);
    await journal.giveUpStep(draft, hooks);
  }
  if (draft.status !== 'conflict') return;
  if (day.happens(0.5)) return void (await journal.settle(draft, hooks));
  // Dropped from the records first. If the page died after the removal but before this line, the
  // product would be reported as gone without reason.
  day.kept.delete(keyOf(draft));
  await journal.remove(draft);
}

function anotherTill(day: Day): void {
  const code = day.oneOf(codes);
  day.unequal.add(code);
  if (!day.shop.products.has(code)) day.shop.add(code, { chinese_name: day.oneOf(['', '绿茶']) });
  else day.shop.changeElsewhere(code, day.oneOf([{ chinese_name: '红茶' }, { image: 'theirs' }, { retail_price: 1 }]));
}

async function somethingHappens(day: Day): Promise<void> {
  // Saving stands here twice and so gets two draws of seven. The account changes without a new
  // page, which leaves requests of the former account under way.
  const events: (() => unknown)[] = [
    () => saveProduct(day),
    () => saveProduct(day),
    () => day.journal.syncAll(day.hooksOf),
    async () => {
      const draft = day.oneOf(await day.journal.list());
      if (draft) await press(day, draft, day.happens(0.8));
    },
    () => day.openPage(),
    () => {
      day.account = day.oneOf(accounts);
    },
    () => day.happens(0.3) && anotherTill(day),
  ];
  await day.oneOf(events)();
}

/** The line is back, and both users press whatever the list offers them. */
async function endOfDay(day: Day): Promise<void> {
  day.faults = 0;
  // Each account needs a page of its own: opening it ends whatever still hangs on the last one and
  // starts a journal that has no sync running.
  for (const account of accounts) {
    day.account = account;
    day.openPage();
    await day.journal.syncAll(day.hooksOf);
    // Three rounds try to resume a failed step, the next three give it up, so a step that can
    // never succeed does not keep a draft open.
    for (let round = 0; round < 6; round += 1) {
      for (const draft of await day.journal.list()) await press(day, draft, round < 3);
    }
  }
}

/** Of products that nobody else has touched, the shop must have everything. */
function incomplete(day: Day): string[] {
  const drafts = [...day.stored.values()].filter(({ barcode }) => !day.unequal.has(barcode));
  // Leaves out drafts whose request the shop never applied, or whose barcode now belongs to a
  // product with another gid.
  const isOwn = ({ barcode, confirmed, request_id }: OfflineNewProductDraft) =>
    day.shop.applied.has(request_id) && day.shop.products.get(barcode)?.gid === confirmed?.gid;
  return drafts.filter(isOwn).flatMap((draft) => {
    const found = day.shop.products.get(draft.barcode) as (PosProduct & { image: string }) | undefined;
    // The photo is demanded only where the draft says that it is done; a label is demanded for any
    // target but none.
    const isWhole =
      found?.retail_price === draft.product.retail_price &&
      (!draft.details || found.chinese_name === '茶') &&
      (!draft.image_done || found.image !== '') &&
      (draft.editorAction?.target === 'none' || day.labels.has(draft.request_id));
    return isWhole ? [] : [keyOf(draft)];
  });
}

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('whatever breaks, each new product is created once, whole, and by its own user alone', async () => {
  const firstSeed = seedOfTest();
  for (let seed = firstSeed; seed < firstSeed + 40; seed += 1) {
    const day = new Day(seed);
    for (let event = 0; event < 150; event += 1) {
      // Not awaited, so that events run into each other. Errors are expected here and dropped;
      // only the state in the evening counts.
      somethingHappens(day).catch(() => {});
      // 1 ms leaves most waits of the last event open, 1000 ms lets many of them end first.
      await vi.advanceTimersByTimeAsync(day.oneOf([1, 10, 100, 1000]));
    }
    const evening = endOfDay(day);
    // The evening is started first and awaited last: it waits for timers itself, and would never
    // end if nobody moved the clock.
    await vi.runAllTimersAsync();
    await evening;
    const drafts = [...day.stored.values()];
    // Each entry lists offenders and must be empty, so one failed comparison shows everything that
    // went wrong on that day.
    const wrong = {
      doubled: [...day.shop.applied, ...day.detailWrites].filter(([, times]) => times > 1),
      sentOtherwise: day.shop.changedRequests,
      overwritten: day.shop.overwritten,
      trespasses: day.trespasses,
      gone: [...day.kept].filter((key) => !drafts.some((draft) => keyOf(draft) === key)),
      left: drafts
        .filter(({ status }) => status !== 'synced')
        .map(({ barcode, status, reason }) => [barcode, status, reason]),
      missing: drafts.filter(({ barcode }) => !day.shop.products.has(barcode)).map(keyOf),
      incomplete: incomplete(day),
    };
    const nothing = Object.fromEntries(Object.keys(wrong).map((name) => [name, []]));
    expect(wrong, `SEED=${seed}`).toEqual(nothing);
  }
});
