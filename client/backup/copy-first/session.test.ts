/*
 * Tests the editing session against a bench that plays the database, the phone's copy and the
 * editor. Opening a product starts a read that stays pending in a queue until the test answers or
 * fails it, so a test decides what happens while the check is under way. Afterwards it looks at
 * the last view shown, the form's texts and whether a save may go on. Timers are faked: settled
 * lets waiting promises run without moving the clock, and the time limit passes at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PosProduct, PosProductEditorDetails } from '../../../contract/editor';
import { differences } from './compare';
import type { BackupFirstOptions, BackupFirstView, EditorInputs, LatestProduct } from './services';
import { createBackupFirstProduct } from './session';

type Values = Record<string, unknown>;

/**
 * Has no editor_version, so at the first check updated_at alone tells whether the copy is stale.
 * The version comes with the first accepted answer.
 */
const stored = {
  barcode: '1',
  gid: 7,
  updated_at: 'monday',
  name: 'Yerba',
  retail_price: 100,
  cost_price: 60,
  stock: 5,
};
/**
 * The stock is left out: it is compared, but the bench's form has no input for it.
 */
const editable = ['name', 'retail_price', 'cost_price'] as const;

/** A shop with one product, its copy on the phone, and an editor that holds texts. */
class Bench {
  database: Values = { ...stored };
  version = 3;
  inventoryOnly = false;
  shown = '';
  allowed = true;
  /** The editor takes as long to show a product. */
  writing = Promise.resolve();
  form: EditorInputs = {};
  views: BackupFirstView[] = [];
  /**
   * Reads that wait for their answer, oldest first. The bench keeps each signal but doesn't act on
   * it, so even an aborted read can still be answered late.
   */
  reads: { answer(): void; fail(error: Error): void; signal: AbortSignal }[] = [];
  readonly session;

  constructor(options: Partial<BackupFirstOptions> = {}, localOnly = false) {
    this.session = createBackupFirstProduct({
      autoReplaceChanges: true,
      saveVerifiedVersion: true,
      scope: () => 'shop',
      current: (barcode) => this.shown === barcode,
      allowed: () => this.allowed,
      openBackup: (barcode) => {
        // Set before the session is made, because open asks current(barcode) right after the copy
        // was shown.
        this.shown = barcode;
        this.write(stored);
        return { base: { ...stored }, localOnly };
      },
      capture: () => ({ ...this.form }),
      read: (signal) =>
        new Promise((resolve, fail) => {
          // The product is put together when the answer is given, not when it was asked for: a
          // change made in between is part of it.
          this.reads.push({ signal, fail, answer: () => resolve(this.#latest()) });
        }),
      apply: async ({ snapshot }, kept, { same }) => {
        // With "same" the form isn't written, so what is captured below still holds the typed
        // texts.
        if (!same) this.write(snapshot);
        // Taken after the product is written and before the kept inputs go back over it; the
        // session needs these texts to tell what was typed.
        const captured = { ...this.form };
        Object.assign(this.form, kept);
        await this.writing;
        return captured;
      },
      show: (view) => this.views.push(view),
      ...options,
    });
  }

  #latest(): LatestProduct {
    const details = { version: this.version, inventory_only: this.inventoryOnly } as PosProductEditorDetails;
    return { product: {} as PosProduct, metadata: {} as LatestProduct['metadata'], details, snapshot: this.database };
  }

  write(product: Values): void {
    for (const name of editable) this.form[name] = String(product[name]);
  }

  get view(): Partial<BackupFirstView> {
    return this.views.at(-1) ?? {};
  }

  /** Another till saves the product. */
  change(values: Values): void {
    // Makes a new object, so that an answer given earlier keeps its old values. The new updated_at
    // makes the copy stale, and the values may name a later one.
    this.database = { ...this.database, updated_at: 'tuesday', ...values };
  }

  async answer(): Promise<void> {
    // Does nothing when no read is waiting, so a test may call it once more than the session asks.
    this.reads.shift()?.answer();
    await settled();
  }

  async fail(message: string, status = 0): Promise<void> {
    this.reads.shift()?.fail(Object.assign(new Error(message), { status }));
    await settled();
  }
}

/**
 * Advancing by nothing still runs the promise callbacks that are due, while the fifteen seconds of
 * a check don't begin to pass.
 */
const settled = (): Promise<unknown> => vi.advanceTimersByTimeAsync(0);

async function opened(...details: ConstructorParameters<typeof Bench>): Promise<Bench> {
  const bench = new Bench(...details);
  expect(await bench.session.open('1')).toBe(true);
  return bench;
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

// Each row gives the copy, the latest values and the names that must come out. An empty price and
// 0 differ, an empty note and null don't, and a field that one side lacks isn't compared.
test.each<[string, Values, Values, string[]]>([
  ['a price kept as text', { retail_price: '12.50' }, { retail_price: 12.5 }, []],
  ['an empty note and none', { editor_note: '' }, { editor_note: null }, []],
  ['no price, and a price of 0', { cost_price: null }, { cost_price: 0 }, ['cost_price']],
  ['a field that one side lacks', { name: 'a' }, { name: 'a', net_unit: 'kg' }, []],
  ['a number with a word', { specification: '5 kg ' }, { specification: '5 kg' }, []],
  ['codes, which are no numbers', { category_code: '01' }, { category_code: '1' }, ['category_code']],
  ['the order of the form', { stock: 1, name: 'a' }, { stock: 2, name: 'b' }, ['name', 'stock']],
])('compared: %s', (_title, copy, latest, expected) => {
  expect(differences(copy, latest)).toEqual(expected);
});

test.each<[string, (bench: Bench) => unknown, Partial<BackupFirstView>, EditorInputs]>([
  ['the same product', () => {}, { phase: 'ready' }, { name: 'Yerba', retail_price: '100' }],
  [
    'a newer one, whose values come, but for the price that is being typed',
    (bench) => {
      // Both inputs are typed and both have newer values. A replacement keeps the price, so 110
      // stays over 120 and is overtaken, while "Typed" gives way to "Newer" and is replaced.
      Object.assign(bench.form, { name: 'Typed', retail_price: '110' });
      bench.change({ name: 'Newer', retail_price: 120, cost_price: 70 });
    },
    { phase: 'ready', replaced: ['name'], overtaken: ['retail_price'] },
    { name: 'Newer', retail_price: '110', cost_price: '70' },
  ],
  [
    'one that was sold meanwhile, which takes nothing from the user',
    (bench) => {
      bench.form.name = 'Typed';
      // The updated_at is still monday and the stock alone differs, so the product is put in
      // without a replacement and the typed name goes back over it.
      bench.database = { ...stored, stock: 4 };
    },
    { phase: 'ready', replaced: [] },
    { name: 'Typed' },
  ],
  [
    'only its stock and product, so that everything typed stays',
    (bench) => {
      bench.form.name = 'Typed';
      // Although updated_at has changed, such an answer isn't allowed to replace: the typed name
      // stays, and the untouched price still becomes 120.
      bench.inventoryOnly = true;
      bench.change({ retail_price: 120 });
    },
    { phase: 'ready', partial: true },
    { name: 'Typed', retail_price: '120' },
  ],
  [
    'another product',
    (bench) => bench.change({ gid: 8, name: 'Other' }),
    { phase: 'blocked', error: '商品身份已变化，请重新查询' },
    { name: 'Yerba' },
  ],
])('the database answers with %s', async (_title, meanwhile, view, form) => {
  const bench = await opened();
  expect(bench.view.phase).toBe('checking');
  meanwhile(bench);
  await bench.answer();
  expect(bench.view).toMatchObject(view);
  expect(bench.form).toMatchObject(form);
});

test.each([
  [401, 'blocked'],
  [404, 'blocked'],
  [409, 'blocked'],
  [0, 'failed'],
  [503, 'failed'],
])('a check that fails with status %i leaves the product %s', async (status, phase) => {
  const bench = await opened();
  await bench.fail('no answer', status);
  expect(bench.view).toMatchObject({ phase, error: 'no answer' });
  const saving = bench.session.beforeSave();
  // A blocked session refuses the save without reading again, so this finds an empty queue. A
  // failed one has asked once more, and after the second failure the save may go on, to be kept on
  // the phone.
  await bench.fail('no answer', status);
  expect(await saving).toBe(phase === 'failed');
});

test('what a newer version took away stays named until it is typed again, whatever is checked meanwhile', async () => {
  const bench = await opened();
  bench.form.name = 'Typed';
  bench.change({ name: 'Newer' });
  await bench.answer();
  // The second check finds nothing new and is accepted as "same"; the name must be carried over
  // from the first.
  void bench.session.retry();
  await bench.answer();
  expect(bench.view.replaced).toEqual(['name']);
  bench.form.name = 'Typed';
  bench.session.refresh();
  expect(bench.view.replaced).toEqual([]);
});

test('a check that ends while the page looks for its connection anew has failed, and the next one can succeed', async () => {
  const bench = await opened();
  // The answer arrives but can't be put in, so the phase would stay at checking for good if the
  // session didn't turn that into a failure.
  bench.allowed = false;
  await bench.answer();
  expect(bench.view.phase).toBe('failed');
  bench.allowed = true;
  void bench.session.retry();
  await bench.answer();
  expect(bench.view.phase).toBe('ready');
});

test('of a change elsewhere that is told while an older answer is on its way, the user still learns', async () => {
  const bench = await opened();
  const [read] = bench.reads;
  // Resolved with the price of 100, but the session hasn't run on yet; the change and the new
  // revision come before it does. The retry first joins this check, then starts another, since the
  // revision went from 0 to 1.
  read?.answer();
  bench.change({ retail_price: 120 });
  bench.session.requireVerification('1');
  void bench.session.retry();
  await settled();
  // Takes out the read that was answered directly above, so that the next answer goes to the
  // second one.
  bench.reads.shift();
  await bench.answer();
  expect(bench.form.retail_price).toBe('120');
});

test('a check takes fifteen seconds at most, and a later answer counts for nothing', async () => {
  const bench = await opened();
  const [read] = bench.reads;
  await vi.advanceTimersByTimeAsync(15_000);
  expect(bench.view).toMatchObject({ phase: 'failed', error: '最新资料核对超时' });
  expect(read?.signal.aborted).toBe(true);
  bench.change({ name: 'Late' });
  await bench.answer();
  expect(bench.form.name).toBe('Yerba');
});

test.each<[string, (bench: Bench) => unknown, boolean]>([
  ['nothing was changed elsewhere', () => {}, true],
  ['a newer version took the place of what he saw', (bench) => bench.change({ retail_price: 120 }), false],
  ['something changed here, so that it is checked once more', ({ session }) => session.requireVerification('1'), true],
  ['he left', (bench) => (bench.shown = '2'), false],
  ['this device lost the right', (bench) => (bench.allowed = false), false],
])('a save pressed while the product is checked: %s', async (_title, meanwhile, goesOn) => {
  const bench = await opened();
  // Joins the check that open has started. The rows then change something before its answer; the
  // second answer serves the row whose revision was raised, and is idle in the others.
  const saving = bench.session.beforeSave();
  meanwhile(bench);
  await bench.answer();
  await bench.answer();
  expect(await saving).toBe(goesOn);
});

test('a checked product is saved at once, until something changes that the check can’t vouch for', async () => {
  const bench = await opened();
  await bench.answer();
  expect(await bench.session.beforeSave()).toBe(true);
  // Another barcode than the open one leaves the revision as it is.
  expect(bench.session.requireVerification('2')).toBe(false);
  const save = async (meanwhile = (): void => {}): Promise<boolean> => {
    const saving = bench.session.beforeSave();
    await settled();
    // Proves that the save has really asked the database again instead of relying on the earlier
    // check.
    expect(bench.reads).toHaveLength(1);
    meanwhile();
    await bench.answer();
    return saving;
  };
  const change = (): unknown => expect(bench.session.requireVerification('1')).toBe(true);
  change();
  // The revision goes from 1 to 2 during the read, which was asked for at 1 and so can't cover the
  // save. The next save reads at 2 and goes on.
  expect(await save(change)).toBe(false);
  expect(await save()).toBe(true);
});

test('without a network a change is saved on the phone, unless the phone can’t keep it', async () => {
  const bench = await opened({ canStage: (changes) => !('name' in changes) });
  bench.session.requireVerification('1');
  const save = async (): Promise<boolean> => {
    const saving = bench.session.beforeSave();
    // The first save meets the check from open, which began before the revision was raised, and
    // then makes its own: two failures. The second save makes one, and the extra call does
    // nothing.
    await bench.fail('offline');
    await bench.fail('offline');
    return saving;
  };
  bench.form.retail_price = '110';
  expect(await save()).toBe(true);
  bench.form.name = 'Typed';
  expect(await save()).toBe(false);
  expect(bench.view).toMatchObject({ phase: 'failed', stagingBlocked: true });
});

test('where the user is asked, he chooses value by value', async () => {
  const bench = await opened({ autoReplaceChanges: false, saveVerifiedVersion: false });
  Object.assign(bench.form, { name: 'Typed', retail_price: '110' });
  bench.change({ name: 'Newer', retail_price: 120, cost_price: 70 });
  await bench.answer();
  expect(bench.view).toMatchObject({
    phase: 'changed',
    changes: ['name', 'retail_price', 'cost_price'],
    conflicts: ['name', 'retail_price'],
  });
  expect(await bench.session.beforeSave()).toBe(false);
  // Only the name is given up. The typed price stays at 110, and the untouched cost price takes
  // the new 70. As he chose himself, nothing is reported as overtaken.
  expect(await bench.session.accept({ name: 'latest' })).toBe(true);
  expect(bench.form).toEqual({ name: 'Newer', retail_price: '110', cost_price: '70' });
  expect(bench.view).toMatchObject({ phase: 'ready', overtaken: [] });
});

test('an answer that comes while the last one is being put in waits, so that neither covers the other', async () => {
  const bench = await opened({ autoReplaceChanges: false });
  bench.change({ retail_price: 120 });
  await bench.answer();
  let finish = (): void => {};
  // Holds apply open, so that the answer with 130 arrives while 120 is still being put in.
  bench.writing = new Promise((resolve) => {
    finish = resolve;
  });
  void bench.session.accept();
  void bench.session.retry();
  bench.change({ retail_price: 130, updated_at: 'wednesday' });
  await bench.answer();
  finish();
  await settled();
  // The second answer was compared with the accepted 120, not with the copy's 100. Had it not
  // waited, the end of the first acceptance would have cleared its changes.
  expect(bench.view).toMatchObject({ phase: 'changed', changes: ['retail_price'], base: { retail_price: 120 } });
  expect(await bench.session.beforeSave()).toBe(false);
});

test('what the phone had kept of the product is neither checked away nor held up', async () => {
  const bench = await opened({}, true);
  bench.change({ name: 'Newer' });
  await bench.answer();
  expect(bench.view).toMatchObject({ phase: 'local', changes: ['name'] });
  // The difference is shown, but the phone's own unsent values stay in the form, and the save
  // needs no check.
  expect(bench.form.name).toBe('Yerba');
  expect(await bench.session.beforeSave()).toBe(true);
});

test('without a session a save isn’t held up, and a product without a copy opens otherwise', async () => {
  // With no copy to show, no session is made, and the save gets its default answer.
  const bench = new Bench({ openBackup: () => null });
  expect(await bench.session.open('1')).toBe(false);
  expect(bench.session.hasSession()).toBe(false);
  expect(await bench.session.beforeSave()).toBe(true);
});
