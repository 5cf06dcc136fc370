/*
 * Runs syncOne against a made-up database and checks two things: the result it returns and which
 * writing hooks it called with what. draftOf builds what the phone kept, databaseWith builds the
 * hooks that answer for the other side, and both start from the same stored product. A test
 * therefore names only the difference it is about, on one side or the other. No state is shared
 * between tests, since each makes its own hooks.
 */
import { expect, test, vi } from 'vitest';
import type { PosProduct, PosProductEditorDetails } from '../../../contract/editor';
import type { OfflineProductDraft } from '../../core/host/bridges';
import type { ConflictAnswers, DetailsScope, DraftSyncHooks } from './services';
import { syncOne } from './sync-one';

const snapshot = 'b2'.repeat(32);
/**
 * Serves both as the draft's base and as the product read back, so without overrides nobody else
 * seems to have changed anything.
 */
const stored = { gid: 5, barcode: '779', name: 'Yerba', retail_price: 100, category_code: '01', updated_at: 'v1' };
const storedDetails = { gid: 5, resource: '7', database_resource_id: '7', version: 3, note: '', chinese_name: '茶' };

/**
 * The trip through JSON drops undefined fields as real storage would, and lets a partial object
 * pass for a whole draft. Values in base replace single fields of stored.
 */
const draftOf = (changes: object, base: object = {}): OfflineProductDraft =>
  JSON.parse(
    JSON.stringify({ barcode: '779', request_id: 'r1', resource_id: '7', base: { ...stored, ...base }, changes }),
  );

interface Database {
  product?: object;
  details?: object;
  /**
   * Null is also the default: a conflict that a test didn't expect then ends as cancelled instead
   * of being written.
   */
  answers?: ConflictAnswers | null;
  /** What comes back in place of a success. */
  refusal?: object;
}

/** A database on the other side of the hooks, which tells what it was asked to write. */
function databaseWith({ product, details, answers = null, refusal }: Database = {}) {
  // Both saving hooks fail alike. The fields of refusal are laid over a real Error, so status,
  // code or even name can be set while the message stays.
  const write = async (): Promise<void> => {
    if (refusal) throw Object.assign(new Error('不行'), refusal);
  };
  const read: PosProduct = JSON.parse(JSON.stringify({ ...stored, ...product }));
  const beside: PosProductEditorDetails = JSON.parse(JSON.stringify({ ...storedDetails, ...details }));
  return {
    readProduct: vi.fn(async () => read),
    readDetails: vi.fn(async (_barcode: string, _scope: DetailsScope) => beside),
    chooseConflicts: vi.fn(async () => answers),
    saveCombined: vi.fn(write),
    saveDetails: vi.fn(write),
    markStatus: vi.fn(),
  } satisfies DraftSyncHooks;
}

// The draft began at v1 and the database is at v2, but the price there is still 100, so there is
// no conflict. The save must name v2, the state just compared, and not the older v1 of the draft.
test('a price goes out with the version that it was compared with', async () => {
  const database = databaseWith({ product: { updated_at: 'v2' } });
  expect(await syncOne(draftOf({ retail_price: 110 }), database)).toEqual({ status: 'synced' });
  expect(database.saveCombined).toHaveBeenCalledExactlyOnceWith(
    {
      gid: 5,
      resource: '7',
      version: 3,
      request_id: 'r1',
      product: { retail_price: 110, expected_updated_at: 'v2', print_label: false },
    },
    { scope: 'full' },
  );
  expect(database.markStatus).toHaveBeenCalledExactlyOnceWith('synced');
});

test('what the database has already is not sent again', async () => {
  // The database gives the price as text and the draft as a number. They have to count as equal,
  // or a change that already arrived would be sent again or asked about.
  const database = databaseWith({ product: { retail_price: '110' } });
  expect(await syncOne(draftOf({ retail_price: 110 }), database)).toEqual({ status: 'synced', already_current: true });
  expect(database.saveCombined).not.toHaveBeenCalled();
});

// An empty supplier name is a change of its own and goes out as null, which differs from leaving
// the supplier out.
test.each([
  ['note alone', { editor_note: 'frágil' }, { note: 'frágil' }],
  ['supplier taken away', { editor_supplier_name: '' }, { supplier: null }],
])('details alone leave the product as it is: %s', async (_name, changes, sent) => {
  // Base and database both name Molino, so taking the supplier away meets no conflict.
  const database = databaseWith({ details: { supplier: { source: 'CUSTOM', name: 'Molino' } } });
  await syncOne(draftOf(changes, { editor_supplier: { name: 'Molino' } }), database);
  expect(database.saveDetails).toHaveBeenCalledExactlyOnceWith({ gid: 5, resource: '7', version: 3, ...sent });
  expect(database.saveCombined).not.toHaveBeenCalled();
});

test('what others changed meanwhile stays until the user decides', async () => {
  const product = { retail_price: 120 };
  const draft = draftOf({ retail_price: 110 });
  const conflicts = [{ field: 'retail_price', original: 100, phone: 110, computer: 120 }];

  // Null is no answer at all, {} an answer that leaves this field out. Both leave the price
  // undecided.
  for (const answers of [null, {}]) {
    const database = databaseWith({ product, answers });
    expect(await syncOne(draft, database)).toEqual({ status: 'cancelled', conflicts });
    expect(database.markStatus).not.toHaveBeenCalled();
    expect(database.saveCombined).not.toHaveBeenCalled();
  }
  // With the database's 120 kept, no change is left: the draft counts as synced without a write.
  const kept = databaseWith({ product, answers: { retail_price: 'computer' } });
  expect(await syncOne(draft, kept)).toEqual({ status: 'synced', already_current: true });
  expect(kept.saveCombined).not.toHaveBeenCalled();
  const replaced = databaseWith({ product, answers: { retail_price: 'phone' } });
  expect(await syncOne(draft, replaced)).toEqual({ status: 'synced' });
  const saved = { retail_price: 110, expected_updated_at: 'v1', print_label: false };
  expect(replaced.saveCombined).toHaveBeenCalledWith(expect.objectContaining({ product: saved }), { scope: 'full' });
});

// The category went from 01 to 02 on the phone and to 03 in the database. Keeping 03 must also
// drop subcategory 0201, even though the answers say phone for it. Only the price of 110 remains,
// and without a category field the snapshot isn't sent either.
test("whoever keeps the database's category keeps no subcategory of another one", async () => {
  const changes = { category_code: '02', subcategory_code: '0201', expected_category_snapshot: snapshot };
  const product = { category_code: '03', retail_price: 100 };
  const answers = { category_code: 'computer', subcategory_code: 'phone' } as const;
  const database = databaseWith({ product, answers });
  expect(await syncOne(draftOf({ ...changes, retail_price: 110 }), database)).toEqual({ status: 'synced' });
  const saved = { retail_price: 110, expected_updated_at: 'v1', print_label: false };
  expect(database.saveCombined).toHaveBeenCalledWith(expect.objectContaining({ product: saved }), { scope: 'full' });
});

const listed = { supplier: null, supplier_name: 'MAYORISTA' };
/**
 * Product changes may go this way, but fields kept in the details may not.
 */
const limited = { inventory_only: true, product_save_supported: true };

// Each row stops before the comparison, so no conflict is ever put to the user. The last column is
// only a piece of the reason, enough to tell the causes apart.
test.each([
  ['a category without its list', draftOf({ category_code: '02' }), {}, '重新选择分类'],
  ['another product under the code', draftOf({ retail_price: 1 }), { product: { gid: 6 } }, '身份'],
  ['another database', draftOf({ retail_price: 1 }), { details: { database_resource_id: '8' } }, '身份'],
  ['packaging on a way that can’t carry it', draftOf({ carton_length_cm: 30 }), { details: limited }, '包装'],
  ['a supplier who isn’t chosen', draftOf({ editor_supplier_name: 'NUEVO' }), { product: listed }, '“NUEVO”'],
  ['a product without its version', draftOf({ retail_price: 1 }), { product: { updated_at: null } }, '不完整'],
])('%s waits, and nothing is written or marked', async (_name, draft, database, reason) => {
  const hooks = databaseWith(database);
  expect(await syncOne(draft, hooks)).toEqual({ status: 'blocked', reason: expect.stringContaining(reason) });
  expect(hooks.saveCombined).not.toHaveBeenCalled();
  expect(hooks.markStatus).not.toHaveBeenCalled();
});

test('where only the stock can be read, the product goes out the same way', async () => {
  const hooks = databaseWith({ details: limited });
  // Rejects the first read only; the second one falls back to the usual answer. Status and code
  // must both fit for that second read to happen.
  hooks.readDetails.mockRejectedValueOnce({ status: 409, code: 'REMOTE_EDITOR_EXTRAS_UNAVAILABLE' });
  expect(await syncOne(draftOf({ retail_price: 110 }), hooks)).toEqual({ status: 'synced' });
  expect(hooks.readDetails.mock.calls.map(([, scope]) => scope)).toEqual(['full', 'inventory']);
  expect(hooks.saveCombined).toHaveBeenCalledWith(expect.anything(), { scope: 'inventory' });
});

// What counts is whether the database surely wrote nothing. A 403 alone proves that, but the same
// 403 with a saveState doesn't, and neither does a 503 or a broken connection.
test.each([
  [{ status: 403 }, 'conflict'],
  [{ status: 409, code: 'BASE_FAILED' }, 'conflict'],
  [{ status: 503 }, 'unknown'],
  [{ name: 'TypeError' }, 'unknown'],
  [{ status: 403, saveState: 'sent' }, 'unknown'],
])('a save that fails with %j leaves the change in “%s”', async (refusal, status) => {
  const hooks = databaseWith({ refusal });
  expect(await syncOne(draftOf({ retail_price: 110 }), hooks)).toEqual({ status, reason: '不行' });
  // Once a write was tried, the outcome is marked exactly once, unlike drafts that are blocked or
  // cancelled.
  expect(hooks.markStatus).toHaveBeenCalledExactlyOnceWith(status);
});
