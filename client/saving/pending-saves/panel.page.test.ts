/*
 * Drives the panel through a real queue engine under fake timers, from stored jobs to the words
 * and keys on the page. `open` fills the store, ties the engine's changes to the renderer, starts
 * the panel and lets pending work settle; then a test presses keys and looks at the page, the
 * store or the notices. The variables shared by helpers and tests are set anew by `beforeEach` or
 * `open`. `send`, `isOnline` and `kept` are read at the time of each call, so a test may change
 * them midway.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PosProductSaveReply } from '../../../contract/saving';
import { provide, services } from '../../core/services';
import { element } from '../../ui/page-under-test';
import type { ProductSaveJob } from '../queue/job';
import { createQueue } from '../queue/queue';
import { type StoredJobs, storeOf } from '../queue/store-under-test';
import type { PendingProductDraft } from '../services';
import { barcode, context, identity, jobOf } from './job-under-test';
import { renderPendingSaves, startPendingSaves } from './start';

/** The list over a real queue, whose phone and database are the test's own. */

const status = () => element<HTMLButtonElement>('#productSaveQueueStatus');
const list = () => element<HTMLDialogElement>('#productSaveQueue');
const rows = () => [...list().querySelectorAll<HTMLElement>('[data-save-row]')];
/**
 * Compares the whole trimmed text, so 重试 doesn't find 一键重试同步. A missing key throws with its name
 * instead of failing later on a null.
 */
const key = (text: string, root: ParentNode = list()): HTMLButtonElement => {
  const found = [...root.querySelectorAll('button')].find((button) => button.textContent?.trim() === text);
  if (!found) throw new Error(`There is no ${text}.`);
  return found;
};
/**
 * Advancing by 0 ms runs what is due now and lets settled promises go on, without using up any of
 * the time after which a save counts as slow.
 */
const soon = () => vi.advanceTimersByTimeAsync(0);

let stored: StoredJobs;
let said: string[];
let kept: PendingProductDraft[];
let isOnline: boolean;
/** What the database does with a save. */
let send: (job: ProductSaveJob) => Promise<PosProductSaveReply>;

const answer = ({ barcode }: ProductSaveJob) => ({ product: { barcode } }) as PosProductSaveReply;

async function open(...jobs: Partial<ProductSaveJob>[]): Promise<void> {
  // Kept as JSON text, so the store holds copies and not the objects built here.
  stored = new Map(jobs.map(jobOf).map((job) => [job.id, JSON.stringify(job)]));
  const store = storeOf(stored);
  const engine = createQueue({
    store,
    context: services.productSaveQueueContext,
    // Wrapped in a function, so that a `send` replaced after `open` is the one that gets called.
    execute: (job) => send(job),
    onChange: renderPendingSaves,
  });
  // With no drafts in the map, a correction takes the way of a page that was loaded anew.
  startPendingSaves({ engine, read: store.read, drafts: new Map(), refresh: engine.refresh });
  await engine.refresh();
  await soon();
}

beforeEach(() => {
  vi.useFakeTimers();
  document.body.innerHTML = '<main id="main"></main>';
  [said, kept, isOnline] = [[], [], true];
  send = async (job) => answer(job);
  // The list leaves out its discard keys where this method is missing, and looking for 放弃修改 would
  // then throw.
  vi.stubGlobal('VarnoAndroid', { discardEditingProductSaveJob: () => '' });
  provide({
    notice: (message) => said.push(message),
    showVarnoConfirm: vi.fn(async () => true),
    productSaveQueueContext: () => ({ ...context, online: isOnline }),
    pendingProductDrafts: () => ({ identity, items: kept }),
    discardQueuedProductDraftMirror: vi.fn(),
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('a save that is on its way shows only when it takes long', async () => {
  // Gets its real body only when the engine calls `send`; until the test calls it, the save stays
  // on its way.
  let finish = (): void => {};
  send = (job) =>
    new Promise((done) => {
      finish = () => done(answer(job));
    });
  await open({});
  expect(status().hidden).toBe(true);
  // One millisecond past the 5000 that a save may take unseen.
  await vi.advanceTimersByTimeAsync(5001);
  expect([status().hidden, status().textContent]).toEqual([false, '正在处理 1 件']);
  finish();
  await soon();
  expect([status().hidden, stored.size]).toEqual([true, 0]);
});

test('each save says where it stands, and the words of others stay words', async () => {
  kept = [{ request_id: 'draft-1', barcode: '779', name: 'HARINA', status: 'conflict', reason: '价格不同' }];
  await open({ state: 'failed', name: '<img src=x>', error: '<b>价格太低</b>' }, { id: 'single-2', state: 'editing' });
  // The failed job, the editing job and the conflicting draft make 3.
  expect([status().textContent, status().dataset.attention]).toEqual(['待处理 3 件', 'true']);
  status().click();
  expect(rows().map((row) => row.querySelector('.state')?.textContent)).toEqual(['修改失败', '修改待处理', '修改冲突']);
  expect(rows()[0]?.querySelector('h3')?.textContent).toBe('<img src=x>');
  const [first] = rows();
  key('详情', first).click();
  // Drawing again must not close the notes just opened: the row says the same as before, so its
  // element stays. The tags show up in the text content because they were put in as words.
  renderPendingSaves();
  const notes = element('.pending-save-notes', rows()[0]);
  expect([notes.hidden, notes.textContent]).toEqual([false, expect.stringContaining('<b>价格太低</b>')]);
});

test('one key sends everything again, and tells how many are left', async () => {
  await open({ state: 'failed' }, { id: 'single-2', state: 'editing' }, { id: 'single-3', state: 'unknown' });
  status().click();
  send = async (job) => {
    if (job.id === 'single-3') throw Object.assign(new Error('价格太低'), { status: 422 });
    return answer(job);
  };
  key('一键重试同步').click();
  await soon();
  // The first job is saved and the third refused with 422. The second is being edited and takes no
  // part in the run, so it stays stored without being in either number.
  expect(element('#productSaveQueueProgress').textContent).toBe('重试完成：已保存 1 件，还剩 1 件。');
  expect([...stored.keys()]).toEqual(['single-2', 'single-3']);
  isOnline = false;
  renderPendingSaves();
  expect(key('一键重试同步').disabled).toBe(true);
});

test('a change is given up only when the user says so, together with the phone’s own copy', async () => {
  await open({ state: 'failed' });
  status().click();
  services.showVarnoConfirm = async () => false;
  key('放弃修改').click();
  await soon();
  expect(stored.size).toBe(1);
  services.showVarnoConfirm = async () => true;
  key('放弃修改').click();
  await soon();
  // The list stays open after its last job has gone, and shows the empty notice.
  expect([stored.size, list().textContent]).toEqual([0, expect.stringContaining('没有待同步的商品')]);
  expect(services.discardQueuedProductDraftMirror).toHaveBeenCalledWith(expect.objectContaining({ id: 'single-1' }));
});

test('a photo that can’t be stored doesn’t hold up its product for ever', async () => {
  const image = { data_url: 'data:image/jpeg;base64,AA', request_id: 'photo-123' };
  // The product itself is stored and its answer kept; only the photo is still owed. Giving that up
  // completes the job, which leaves the store without a notice.
  const progress = { base_confirmed: true, base_result: answer(jobOf()) };
  await open({ mode: 'create', state: 'unknown', followups: { image }, progress });
  status().click();
  key('不存照片').click();
  await soon();
  expect([stored.size, said]).toEqual([0, []]);
});

test.each<[string, Partial<ProductSaveJob>, boolean]>([
  ['that had no answer', { mode: 'create', state: 'unknown' }, true],
  ['that lacks only its photo', { mode: 'create', state: 'unknown', progress: { base_confirmed: true } }, true],
  ['but not to a change', { state: 'unknown' }, false],
])('a code that is asked for again leads to its creation %s', async (_name, job, isFound) => {
  const shown: string[] = [];
  await open(job);
  // `push` returns the new length, here 1, so this notes the barcode and answers true in one go.
  provide({ openQueuedProductCreate: async ({ barcode }) => Boolean(shown.push(barcode)) });
  expect(await services.openWaitingCreation(barcode)).toBe(isFound);
  expect(shown).toEqual(isFound ? [barcode] : []);
});

test('what fails says why, and its key can be pressed again', async () => {
  await open({ state: 'failed' });
  status().click();
  // Nothing is drawn after the connection goes, so the key can still be pressed and it is the
  // press that gets refused.
  isOnline = false;
  const retry = key('重试');
  retry.click();
  await soon();
  expect([said, retry.disabled]).toEqual([[expect.stringContaining('恢复连接后再重试')], false]);
});

test('what can’t be corrected while the database is away is still listed, and can be later', async () => {
  await open({ state: 'failed' });
  status().click();
  const isListed: boolean[] = [];
  provide({
    usingChosenDatabaseBackup: () => false,
    openPosProductEditor: async () => {
      isListed.push(list().open);
      return false;
    },
  });
  // Pressed twice, since a failed opening has to leave the job stored and its key usable.
  for (let tries = 0; tries < 2; tries += 1) {
    key('修改原输入').click();
    await soon();
  }
  // The list was closed at each moment the editor was asked for; the next check finds it open
  // again.
  expect(isListed).toEqual([false, false]);
  expect([list().open, stored.size]).toEqual([true, 1]);
  expect(said).toEqual(Array(2).fill(expect.stringContaining('手机上填的内容还在')));
});
