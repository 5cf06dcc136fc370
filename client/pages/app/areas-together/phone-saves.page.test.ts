/*
 * Checks how the save of a product is kept on the phone before it is sent, and what becomes of it
 * when the phone is full, the database changes, the server refuses or the network fails. save puts
 * one request through the entry, whose queue writes it to the store and hands it to send; accepted
 * tells whether it was kept, completion when the attempt is over. openPage builds a new entry over
 * the same store, as a reopened page would. The state is one shared object, so it is emptied and
 * begun again before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { openAndroidBridge } from '../../../../hosts/android-bridge';
import { provide } from '../../../core/services';
import { beginState, state } from '../../../core/state';
import { productSaveQueueContext } from '../../../saving/entry/context';
import { createEntry, type SaveEntry } from '../../../saving/entry/entry';
import { openSaveJobStore } from '../../../saving/entry/store';
import type { ProductSaveJob } from '../../../saving/queue/job';
import { createQueue } from '../../../saving/queue/queue';
import type { SaveResult } from '../../../saving/queue/services';
import type { BackgroundSaveDraft, EditorSaveQueueItem } from '../../../saving/services';

const barcode = '7790000000017';
const notice = vi.fn();
const release = vi.fn();
const send = vi.fn<(job: ProductSaveJob) => Promise<SaveResult>>();
let entry: SaveEntry;

/**
 * Opens the store anew at each call, so that kept reads what the phone holds and not what an entry
 * remembers.
 */
const phone = () => {
  const store = openSaveJobStore(openAndroidBridge());
  if (!store) throw new Error('The phone keeps no saves.');
  return store;
};
const kept = (): Promise<ProductSaveJob[]> => phone().list(productSaveQueueContext()?.identity ?? '');

function openPage(): void {
  const store = phone();
  entry = createEntry(createQueue({ store, context: productSaveQueueContext, execute: (job) => send(job) }));
}

/**
 * The scope equals what posProductMetadataCacheKey gives for database 7, "7|lan||1". After a
 * change to database 8 the key reads "8|lan||1" and the draft no longer belongs to it.
 */
const draftOf = (code = barcode) => ({ scope: '7|lan||1', mode: 'edit', barcode: code }) as BackgroundSaveDraft;

function save(id: string, onSuccess = vi.fn()) {
  const item = {
    name: 'YERBA',
    request: {
      url: `/api/pos-products/${barcode}`,
      method: 'PATCH',
      body: { request_id: id, expected_updated_at: 'x' },
    },
    followups: {},
    snapshot: [],
    base: null,
    release,
    markFailed: vi.fn(),
  } satisfies EditorSaveQueueItem;
  const completion = entry.run(
    draftOf(),
    async () => ({}) as SaveResult,
    onSuccess,
    () => {},
    item,
  );
  return { completion, accepted: completion.accepted, markFailed: item.markFailed };
}

beforeEach(() => {
  localStorage.clear();
  vi.resetAllMocks();
  // Fields are deleted one by one because other modules hold this same object; a new one would not
  // reach them.
  for (const field of Object.keys(state)) Reflect.deleteProperty(state, field);
  beginState({
    account: JSON.parse('{"id":"1"}'),
    databaseConnection: { mode: 'lan', label: '', reason: '', resource_id: '7', base_url: 'http://192.168.1.20:3001' },
  });
  provide({
    notice,
    posProductMetadataCacheKey: () => `${state.databaseConnection?.resource_id}|lan||1`,
    usingChosenDatabaseBackup: () => false,
  });
  // Has to follow resetAllMocks, which takes the answers away from the mocks.
  send.mockImplementation(async (job) => ({ product: { barcode: job.barcode } }) as SaveResult);
  openPage();
});

test('a full phone keeps nothing, says so, and sends nothing', async () => {
  // Makes the phone refuse to write. The save must fail before anything goes out, since a save
  // that was sent but not kept could not be taken up again.
  localStorage.setItem('stand-in:full', '1');
  await expect(save('single-1').accepted).rejects.toThrow('手机存储空间不足');
  expect([send.mock.calls.length, entry.drafts.size]).toEqual([0, 0]);
  // The editor is let go after a failure too, though not necessarily by the time accepted has
  // failed.
  await vi.waitFor(() => expect(release).toHaveBeenCalled());
  localStorage.removeItem('stand-in:full');
  // The same request id goes through once there is room, so the failed attempt has left nothing in
  // its way.
  await save('single-1').completion;
  expect(send).toHaveBeenCalledOnce();
});

test('nothing is kept for another database than the one that the user pressed the key in', async () => {
  const { accepted } = save('single-1');
  // Changed right after the key, while the save is still being kept. The draft's scope is that of
  // the key press and must not be replaced by the new one.
  state.databaseConnection = { mode: 'lan', label: '', reason: '', resource_id: '8' };
  await expect(accepted).rejects.toThrow('账号或数据库已变化，原输入尚未提交');
  expect(await kept()).toEqual([]);
});

test('a product waits for its earlier save, also for one of yesterday’s page', async () => {
  send.mockRejectedValue(Object.assign(new Error('价格不对'), { status: 422 }));
  const { completion, markFailed } = save('single-1');
  // A refusal by the server, here 422, does not make completion reject; it is told by markFailed
  // and a single notice that names the barcode.
  await completion;
  expect([markFailed.mock.calls.length, notice.mock.calls]).toEqual([1, [[expect.stringContaining(barcode), true]]]);
  openPage();
  // The failed save is still in the store when the new page opens, so another for the same barcode
  // is turned away and single-1 remains the one kept.
  await expect(save('single-2').accepted).rejects.toThrow('待处理');
  expect((await kept()).map(({ id, state }) => [id, state])).toEqual([['single-1', 'failed']]);
});

test('a save that goes out again by itself troubles nobody, and the next one waits for no answer of the user', async () => {
  // An error without a status means that no answer came. It is not reported as a failure, and from
  // the second sending on the mock answers normally.
  send.mockRejectedValueOnce(new TypeError('Failed to fetch'));
  await save('single-1').completion;
  expect(notice).not.toHaveBeenCalled();
  // Clears away what the first half has stored, so that single-2 has no earlier save to wait for.
  localStorage.clear();
  openPage();
  await save(
    'single-2',
    vi.fn(() => new Promise(() => {})),
  ).completion;
  await vi.waitFor(async () => expect(await kept()).toEqual([]));
});

test('a save waits for its own way, which stays the same when the store’s computer gets another address', async () => {
  const scope = () => productSaveQueueContext()?.scope;
  const before = scope();
  // The address is changed within the same connection. The scope must not contain it, or waiting
  // saves would be cut off from their way; the mode, changed next, does belong to it.
  Object.assign(state.databaseConnection ?? {}, { base_url: 'http://192.168.1.77:3001' });
  expect(scope()).toBe(before);
  Object.assign(state.databaseConnection ?? {}, { mode: 'remote' });
  expect(scope()).not.toBe(before);
});
