/*
 * Drives one product session through random events. After each step it checks that typed text
 * which must survive is still in the form, and at a save that the form holds what was checked.
 * Shop plays the database, the phone's copies and the editor; its reads and applies wait in a
 * queue until an event answers them, so answers can come late, in another order or as failures.
 * Errors inside promises are collected in failures, and the loop throws the first one after the
 * step.
 */
import { expect, test } from 'vitest';
import { Chance } from '../../core/chance-under-test';
import { survivesReplacement } from './compare';
import type { BackupFirstOptions, EditorInputs, LatestProduct } from './services';
import { createBackupFirstProduct } from './session';

/**
 * The database answers when it likes, and meanwhile the user types, saves, closes and opens, and other tills save. The
 * order is drawn from a seed, which a failure names.
 */

interface Stored {
  barcode: string;
  gid: number;
  updated_at: string;
  name: string;
  retail_price: number;
  stock: number;
}

const fields = ['name', 'retail_price'] as const;

/** Lets everything run that waits for nothing else. Quicker than a timer, which waits a millisecond. */
function turn(): Promise<void> {
  const { port1, port2 } = new MessageChannel();
  return new Promise((resolve) => {
    port1.onmessage = () => {
      // An open port can keep the process alive after the tests.
      port1.close();
      resolve();
    };
    port2.postMessage(0);
  });
}

class Shop {
  readonly database = new Map(
    ['1', '2'].map((barcode): [string, Stored] => [
      barcode,
      { barcode, gid: Number(barcode), updated_at: '0', name: `name ${barcode}`, retail_price: 100, stock: 9 },
    ]),
  );
  /** What the phone had copied before anybody changed anything. */
  readonly copies = new Map(this.database);
  /** What the user would find lost. */
  typed: EditorInputs = {};
  /**
   * Holds the texts on screen, whoever wrote them, while typed holds those the user entered since
   * the product opened.
   */
  form: EditorInputs = {};
  shown = '';
  /** Answers on their way, and steps of the editor that take a while. */
  readonly waiting: ((isGood: boolean) => void)[] = [];
  /** Counts what only a further check can vouch for; `covered` is what the last check began with. */
  revision = 0;
  covered = 0;
  /** What the last check read; null when it failed. */
  checked: Stored | null = null;
  readonly failures: unknown[] = [];

  readonly session;

  constructor(readonly isAsked: boolean) {
    this.session = createBackupFirstProduct(this.#options());
  }

  #options = (): BackupFirstOptions => ({
    autoReplaceChanges: !this.isAsked,
    saveVerifiedVersion: true,
    scope: () => 'shop',
    current: (barcode) => this.shown === barcode,
    allowed: () => true,
    openBackup: (barcode) => {
      const base = this.copies.get(barcode);
      if (!base) return null;
      // The new typed object marks this opening: reads and saves compare it by identity to notice
      // that a product was opened meanwhile, even the same one.
      Object.assign(this, { shown: barcode, typed: {} });
      this.#write(base);
      return { base: { ...base }, localOnly: false };
    },
    capture: () => ({ ...this.form }),
    read: (_signal, barcode) => this.#read(barcode),
    apply: async ({ snapshot }, kept, { same, isCurrent }) => {
      if (!isCurrent()) return null;
      if (snapshot.barcode !== this.shown) this.failures.push(new Error('applied to another product'));
      if (!same) this.#write(snapshot as Stored);
      // Taken before the kept inputs are put back and before the wait, so what is typed during the
      // wait isn't part of it.
      const captured = { ...this.form };
      Object.assign(this.form, kept);
      await this.#aWhile();
      // The product may have been closed or replaced during the wait.
      return isCurrent() ? captured : null;
    },
    show: () => {},
  });

  #write(product: Stored): void {
    for (const field of fields) this.form[field] = String(product[field]);
  }

  #aWhile(): Promise<boolean> {
    return new Promise((resolve) => this.waiting.push(resolve));
  }

  async #read(barcode: string): Promise<LatestProduct> {
    // Looked up before the wait, so the answer tells what the database held when the read began,
    // not what changed on the way.
    const product = this.database.get(barcode);
    const { revision, typed } = this;
    const isGood = await this.#aWhile();
    if (typed === this.typed) Object.assign(this, { covered: revision, checked: isGood ? product : null });
    if (!isGood) throw new Error('The line is cut.');
    const details = { version: Number(product?.updated_at), inventory_only: false };
    return { product, snapshot: { ...product }, details, metadata: {} } as unknown as LatestProduct;
  }
}

const events: Record<string, (shop: Shop, chance: Chance) => void> = {
  open: (shop, chance) => void shop.session.open(chance.oneOf(['1', '2'])),
  close: (shop) => {
    shop.shown = '';
    shop.session.reset();
  },
  type: (shop, chance) => {
    const field = chance.oneOf(fields);
    shop.typed[field] = shop.form[field] = String(chance.whole(200, 999));
  },
  'change elsewhere': (shop, chance) => {
    const product = shop.database.get(chance.oneOf(['1', '2']));
    if (!product) return;
    const updated_at = String(Number(product.updated_at) + 1);
    // Puts a new object in the map, because the copies share the old ones and must keep their
    // values. Typed prices start at 200, these at 1000, and the first ones are 100, so a price
    // shows where it came from.
    shop.database.set(product.barcode, { ...product, updated_at, retail_price: chance.whole(1000, 1999) });
  },
  'change here': (shop) => {
    if (shop.session.requireVerification(shop.shown)) shop.revision += 1;
  },
  'take the latest': (shop) => void shop.session.accept({}),
  'check again': (shop) => void shop.session.retry(),
  'answer out of turn': (shop, chance) => shop.waiting.splice(chance.whole(0, shop.waiting.length), 1)[0]?.(true),
  answer: (shop) => shop.waiting.shift()?.(true),
  'cut the line': (shop) => shop.waiting.shift()?.(false),
  save: (shop) => {
    const { typed } = shop;
    const before = { ...shop.form };
    const check = (goesOn: boolean): void => {
      if (!goesOn || !shop.session.hasSession()) return;
      expect(shop.typed === typed, 'saved another product').toBe(true);
      // A change here that needs a check raises the revision, so equality means that the last
      // check began after the last such change.
      expect(shop.covered, 'saved what no check covers').toBe(shop.revision);
      const untouched = fields.filter((field) => !(field in typed));
      // Without asking, a save may not go on with a value that was replaced after the key was
      // pressed, as the user hasn't seen it.
      const unseen = untouched.filter((field) => !shop.isAsked && shop.form[field] !== before[field]);
      expect(unseen, 'saved values that the user had not seen').toEqual([]);
      const old = untouched.filter((field) => shop.checked && shop.form[field] !== String(shop.checked[field]));
      expect(old, 'saved old values').toEqual([]);
    };
    void shop.session
      .beforeSave()
      .then(check)
      .catch((failure) => shop.failures.push(failure));
  },
};

const names = Object.keys(events);

test.each(Array.from({ length: 40 }, (_, index) => 7919 * (index + 1)))('seed %i', async (seed) => {
  const chance = new Chance(seed);
  // Of the 40 seeds the 13 divisible by 3 run with asking; the others replace by themselves.
  const shop = new Shop(seed % 3 === 0);
  for (let step = 0; step < 250; step += 1) {
    const event = chance.oneOf(names);
    events[event]?.(shop, chance);
    await turn();
    if (shop.failures.length > 0) throw shop.failures[0];
    for (const [field, text] of Object.entries(shop.typed)) {
      // Where replacement is automatic the name may be lost and the price must stay; where the
      // user is asked, both must stay.
      if (shop.shown && (shop.isAsked || survivesReplacement(field)))
        expect(shop.form[field], `lost after "${event}"`).toBe(text);
    }
  }
});
