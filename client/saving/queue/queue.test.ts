/*
 * Runs the save queue from submit or refresh to its end on a fake clock, with the phone's storage
 * kept in a plain map and the sending done by a mock. The open helper builds one page and hands
 * back live handles: a test changes the context object, fills the set of refused operations or
 * swaps an option, then asks the queue to act. Stored jobs are text in that map, so a second page
 * opened over the same map sees just what the first one wrote. Checks compare what was sent, what
 * is still stored and what the page lists, mostly after the clock has been moved on by hand.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { SaveQueueContext } from '../services';
import { rejected } from './failures';
import type { ExistingReviewRecord, ProductSaveJob, SaveJobState, SaveProgress } from './job';
import { createQueue } from './queue';
import type { ProductSaveQueueOptions, SaveResult, SendJob } from './services';
import { jobsIn, type StoredJobs, type StoreOperation, storeOf } from './store-under-test';

const identity = '["1","7"]';
/**
 * Both routes carry the same database here but are different strings, so a job made under one is
 * off its route while the context names the other.
 */
const lan = '["7","lan","lan","1"]';
const remote = '["7","remote","https://shop","1"]';
/**
 * No status and no beforeMutation mark: the request may have arrived before the line broke, so the
 * queue has to treat the outcome as unknown and not as unsent.
 */
const noLine = Object.assign(new Error('Failed to fetch'), { name: 'TypeError' });

/**
 * The request id follows the job id, so jobOf({ id: 'c' }) sends request_id 'c', but the address
 * keeps 779 whatever the barcode. Changes are spread last and shallowly: a given request or
 * progress replaces the whole default object.
 */
const jobOf = (changes: Partial<ProductSaveJob> = {}): ProductSaveJob => ({
  id: 'a',
  identity,
  scope: lan,
  barcode: '779',
  name: 'YERBA',
  mode: 'edit',
  request: {
    url: '/api/pos-products/779',
    method: 'PATCH',
    body: { request_id: changes.id ?? 'a', expected_updated_at: 'v1' },
  },
  followups: {},
  snapshot: [],
  base: { gid: 5 },
  state: 'queued',
  error: '',
  progress: {},
  ...changes,
});
/**
 * With no expected version the database can't notice that the edit was made before, which is what
 * keeps such a job from moving to another route.
 */
const unguarded = { ...jobOf().request, body: { request_id: 'a', expected_updated_at: null } };
const creation: Partial<ProductSaveJob> = {
  mode: 'create',
  request: { url: '/api/pos-products', method: 'POST', body: { request_id: 'a', barcode: '779' } as never },
};
const saved = (job: ProductSaveJob): SaveResult => ({
  product: { barcode: job.barcode, gid: 5 } as SaveResult['product'],
});

/**
 * The map is keyed by job id, so two jobs without an id would both land on 'a' and the later would
 * win.
 */
const keptJobs = (jobs: Partial<ProductSaveJob>[]): StoredJobs =>
  new Map(jobs.map((job) => [job.id ?? 'a', JSON.stringify(jobOf(job))]));

/** A page on a phone that holds these jobs. */
function open(
  jobs: Partial<ProductSaveJob>[] = [],
  options: Partial<ProductSaveQueueOptions> = {},
  stored = keptJobs(jobs),
) {
  // Looked up at each store operation, so a test can refuse an operation halfway through and allow
  // it again with clear().
  const refused = new Set<StoreOperation>();
  // The queue gets this same object at each call of context(), so assigning to it moves the page
  // to another route, account or line without opening it again.
  const context: SaveQueueContext = { identity, scope: lan, editorScope: 'lan', online: true };
  const execute = vi.fn<SendJob>(async (job) => saved(job));
  const queue = createQueue({
    store: storeOf(stored, async (operation, run) => {
      // Thrown before run(), so a refused operation leaves the stored jobs as they were.
      if (refused.has(operation)) throw new Error('手机存储空间不足');
      return run();
    }),
    // The options come after these defaults and may replace them. When a test passes its own
    // execute or store, the default one is not used, and the mock returned below records nothing.
    context: () => context,
    execute,
    ...options,
  });
  return { queue, execute, context, refused, stored: () => jobsIn(stored) };
}

/**
 * Lets pending promises and timers due right now finish. A wake-up of the queue lies at least 1 ms
 * ahead, so this does not set it off.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);

beforeEach(() => {
  // A fixed start in whole seconds keeps the measured waits exact.
  vi.useFakeTimers({ now: 1_000_000 });
});
afterEach(() => {
  vi.useRealTimers();
});

const mark = (message: string, marks: object = {}): Error => Object.assign(new Error(message), marks);

// Each row gives the error, the state the job must end in, whether it is sent again by itself, and
// the progress noted before the error. Progress can outweigh the error: a 422 alone gives
// 'failed', but after base_confirmed it gives 'unknown', since the product has changed already.
test.each<[string, Error, SaveJobState, boolean, SaveProgress?]>([
  ['the line breaks', noLine, 'unknown', true],
  ['somebody else was first', mark('已在别处修改', { status: 409 }), 'unknown', false],
  ['the database refuses it', mark('售价不对', { status: 422 }), 'failed', false],
  [
    'a staged edit must be looked at',
    mark('', { status: 409, saveState: rejected, beforeMutation: true }),
    'failed',
    false,
  ],
  ['nothing was sent for want of a line', mark('读取超时', { beforeMutation: true }), 'queued', true],
  ['a step after the stored product is refused', mark('', { status: 422 }), 'unknown', false, { base_confirmed: true }],
  ['the barcode is taken', mark('条码已存在 offline'), 'unknown', false, { existing_product_review: true }],
])('when %s the job is afterwards as it has to be', async (_what, error, state, comesAgain, progress) => {
  const onLost = vi.fn();
  const { queue, execute, stored } = open([], { onLost });
  // Only the first send fails. A second one meets the default mock and succeeds, so a job that
  // comes again is sent twice and then leaves the store.
  execute.mockImplementationOnce(async (_job, controls) => {
    if (progress) await controls.checkpoint(progress);
    throw error;
  });
  const failure = vi.fn();
  await expect(queue.submit(jobOf(), { failure }).completion).resolves.toMatchObject({ ok: false, state, error });
  expect(stored()).toMatchObject([{ state }]);
  // A job that is back in the queue has not failed for the user yet, so the hook stays silent.
  expect(failure).toHaveBeenCalledTimes(state === 'queued' ? 0 : 1);
  expect(onLost).toHaveBeenCalledTimes(state === 'failed' ? 1 : 0);
  // Ten minutes is far beyond the longest automatic wait of 30 seconds, so a job not sent by then
  // waits for the user.
  await vi.advanceTimersByTimeAsync(600_000);
  expect(execute).toHaveBeenCalledTimes(comesAgain ? 2 : 1);
  expect(stored()).toHaveLength(comesAgain ? 0 : 1);
});

test('a refusal is told with its reason whenever it comes, also where nobody waits for the save any more', async () => {
  const onRefused = vi.fn();
  const { queue, execute } = open([{}], { onRefused });
  execute.mockRejectedValueOnce(mark('售价不对', { status: 422 }));
  // The job comes from the store and not from submit, so no hook or completion belongs to it and
  // onRefused is the only way to tell.
  await queue.refresh();
  await vi.advanceTimersByTimeAsync(0);
  expect(onRefused.mock.calls).toMatchObject([[{ id: 'a', state: 'failed', error: '售价不对' }]]);
});

// An unknown outcome doubles the wait from 5 seconds, a job that was never sent adds 5 each time,
// and both stop growing at 30.
test.each([
  ['of unknown outcome', noLine, [5, 10, 20, 30, 30]],
  ['that was never sent', mark('读取超时', { beforeMutation: true }), [5, 10, 15, 20, 25, 30, 30]],
])('a job %s comes again after growing waits', async (_what, error, waits) => {
  const times: number[] = [];
  const { queue } = open([], {
    execute: async () => {
      times.push(Date.now() / 1000);
      throw error;
    },
  });
  queue.submit(jobOf());
  // The clock moves by exactly the sum of the waits, 95 seconds for the first row. One retry too
  // many or too few would change the length of the list.
  await vi.advanceTimersByTimeAsync(waits.reduce((sum, wait) => sum + wait, 0) * 1000);
  // After slice(1), times[index] is the send just before: 1000, 1005, 1015 gives 5 and 10.
  expect(times.slice(1).map((time, index) => time - (times[index] ?? 0))).toEqual(waits);
});

const stagedScope = `deferred:${identity}`;
const followups = { editorAction: { target: 'computer', staged: true } } as const;

// sentAfter is in seconds, and null means not sent within ten minutes. An interrupted send may
// have arrived, so it waits and goes out as a retry. A staged edit without a prepared request was
// only compared, so it returns to the queue and goes out at once as a first send.
test.each<[string, Partial<ProductSaveJob>, { sentAfter: number | null; isRetry?: boolean; isFollowed?: boolean }]>([
  ['that was being sent', { state: 'sending' }, { sentAfter: 5, isRetry: true }],
  ['that was being compared', { state: 'sending', scope: stagedScope }, { sentAfter: 0, isRetry: false }],
  ['whose line had broken', { state: 'unknown', error: '连接请求失败' }, { sentAfter: 5, isRetry: true }],
  ['that needs the user', { state: 'unknown', error: '已在别处修改' }, { sentAfter: null }],
  [
    'that was stored with its label still due',
    { state: 'confirmed', followups },
    { sentAfter: null, isFollowed: true },
  ],
  ['that was stored and shown', { state: 'confirmed' }, { sentAfter: null, isFollowed: false }],
])('a job %s when the page ended is taken up again', async (_what, job, { sentAfter, isRetry, isFollowed }) => {
  const onConfirmed = vi.fn();
  const { queue, execute, stored } = open([job], { onConfirmed });
  await queue.refresh();
  if (sentAfter) {
    // One millisecond short of the due time nothing may have gone out; the single millisecond that
    // follows must bring the send.
    await vi.advanceTimersByTimeAsync(sentAfter * 1000 - 1);
    expect(execute).not.toHaveBeenCalled();
  }
  await vi.advanceTimersByTimeAsync(sentAfter === null ? 600_000 : 1);
  expect(execute.mock.calls.map(([, { retry }]) => retry)).toEqual(sentAfter === null ? [] : [isRetry]);
  if (isFollowed !== undefined) expect([onConfirmed.mock.calls.length, stored()]).toEqual([isFollowed ? 1 : 0, []]);
});

test.each<[string, boolean, Partial<ProductSaveJob>, Partial<SaveQueueContext>]>([
  ['on its own way', true, {}, {}],
  ['without a line', false, {}, { online: false }],
  ['on another way', true, {}, { scope: remote }],
  ['on another way, where it could be done twice', false, { request: unguarded }, { scope: remote }],
  ['on any way, made without the database', true, { scope: stagedScope }, { scope: remote }],
  ['in another account', false, {}, { identity: '["2","7"]' }],
])('a job is sent %s: %s', async (_where, isSent, job, place) => {
  const { queue, execute, context } = open();
  Object.assign(context, place);
  // Completion also settles when the job can't go out from here: pump answers requests that are
  // off their route as not sent, so this does not hang.
  const outcome = await queue.submit(jobOf(job)).completion;
  expect([outcome.ok, execute.mock.calls.length]).toEqual([isSent, isSent ? 1 : 0]);
  // Back on its own route, a job that stayed on the phone now goes out, while one already sent
  // must not go again. Both end at one call.
  Object.assign(context, { identity, scope: lan, online: true });
  await queue.refresh();
  await settle();
  expect(execute).toHaveBeenCalledTimes(1);
});

// The creation takes the present route by itself, the doubtful edit only when the user retries it,
// and the unguarded edit not at all. Both that go out carry the remote scope and count as retries.
test('what waits for the user goes out on another way to the same database too, unless that could do it twice', async () => {
  const doubtful = { id: 'b', barcode: '780', state: 'unknown' } as const;
  const { queue, execute, context } = open([creation, doubtful, { id: 'c', barcode: '781', request: unguarded }]);
  context.scope = remote;
  await queue.refresh();
  await settle();
  await expect(queue.retry('c')).rejects.toThrow('请恢复这笔任务原来的数据库连接');
  await expect(queue.retry('b')).resolves.toMatchObject({ ok: true });
  expect(execute.mock.calls).toMatchObject(['a', 'b'].map((id) => [{ id, scope: remote }, { retry: true }]));
});

test('a clock that was set back holds up no job', async () => {
  // A retry time a day ahead can't come from waits of at most 30 seconds, so the job has to count
  // as due now instead of sleeping until tomorrow.
  const { queue, execute } = open([{ state: 'unknown', progress: { auto_retry_at: Date.now() + 86_400_000 } }]);
  await queue.refresh();
  await settle();
  expect(execute).toHaveBeenCalledOnce();
});

test('a save counts as kept only once the phone has stored it', async () => {
  const { queue, execute, refused, stored } = open();
  refused.add('put');
  // The two promises fail differently: accepted rejects when the job can't be stored, while
  // completion resolves with ok false.
  const { accepted, completion } = queue.submit(jobOf());
  await expect(accepted).rejects.toThrow('手机存储空间不足');
  await expect(completion).resolves.toMatchObject({ ok: false });
  expect([queue.rows(), stored(), execute.mock.calls]).toEqual([[], [], []]);
});

test('where the phone can not write down how a save ended, the user may still send it again', async () => {
  const { queue, execute, refused, stored } = open();
  execute.mockImplementationOnce(async () => {
    // Refused only once the send is running, because the step to 'sending' has to be written
    // first. The phone then still says 'sending' while the page knows better.
    refused.add('transition');
    throw noLine;
  });
  await queue.submit(jobOf()).completion;
  const isToldOf = [{ state: 'unknown', error: '本机状态未确认：手机存储空间不足' }];
  expect(queue.rows()).toMatchObject(isToldOf);
  // Refresh finds the stored 'sending' and tries to end it, which is refused again. The row must
  // stay listed as unknown, or the user would have nothing to retry.
  await expect(queue.refresh()).rejects.toThrow('手机存储空间不足');
  expect(queue.rows()).toMatchObject(isToldOf);
  refused.clear();
  await expect(queue.retry('a')).resolves.toMatchObject({ ok: true });
  expect([execute.mock.calls[1]?.[1].retry, stored()]).toEqual([true, []]);
});

test.each<[string, boolean, Partial<ProductSaveJob>, Partial<SaveQueueContext>]>([
  ['a refused edit', true, { state: 'failed' }, {}],
  ['a refused edit on another way to its database', true, { state: 'failed' }, { scope: remote }],
  ['an edit of unknown outcome on another way', false, { state: 'unknown' }, { scope: remote }],
  [
    'a creation whose barcode is taken, on another way',
    true,
    { ...creation, state: 'unknown', progress: { existing_product_review: true } },
    { scope: remote },
  ],
  ['an edit that waits', true, {}, { online: false }],
  ['an edit that may have arrived', false, { progress: { retryingUnknown: true } }, { online: false }],
  ['a creation that waits', true, creation, { online: false }],
  ['what the database has changed already', false, { state: 'unknown', progress: { base_confirmed: true } }, {}],
])('%s can be given up: %s', async (_what, isAllowed, job, place) => {
  const onLost = vi.fn();
  const { queue, context, stored } = open([job], { onLost });
  Object.assign(context, place);
  // Taken offline in every row, so that refresh can't send the job before it is given up.
  context.online = false;
  await queue.refresh();
  const given = queue.discardEditing('a').then(
    () => true,
    () => false,
  );
  expect(await given).toBe(isAllowed);
  expect(stored()).toHaveLength(isAllowed ? 0 : 1);
  // Nobody knows whether the others arrived.
  expect(onLost).toHaveBeenCalledTimes(isAllowed && job.state !== 'unknown' ? 1 : 0);
});

test('a refused save that is opened again frees its product, and replaces itself when it comes back unchanged', async () => {
  const { queue, stored } = open([{ state: 'failed', error: '售价不对' }]);
  await queue.refresh();
  expect(queue.blocked('edit', '779')).toBe(true);
  // The same id is refused while the failed job stands; beginEdit moves it to 'editing', which no
  // longer blocks the product and may be replaced.
  await expect(queue.submit(jobOf()).accepted).rejects.toThrow('已经在手机上');
  await queue.beginEdit('a');
  expect([queue.blocked('edit', '779'), stored()]).toMatchObject([false, [{ state: 'editing' }]]);
  await expect(queue.submit(jobOf()).completion).resolves.toMatchObject({ ok: true });
  expect(stored()).toEqual([]);
});

test('a refused save is gone once the phone keeps what the user made of it', async () => {
  const onReplaced = vi.fn();
  const { queue, refused, stored } = open([{ state: 'failed', error: '售价不对' }], {
    isInEditor: ({ id }) => id === 'a',
    onReplaced,
  });
  await queue.refresh();
  await queue.beginEdit('a');
  // If the new job can't be stored, the old one has to survive in 'editing', and onReplaced must
  // wait until the new one is kept.
  refused.add('put');
  await expect(queue.submit(jobOf({ id: 'b' })).accepted).rejects.toThrow('手机存储空间不足');
  expect([stored(), onReplaced.mock.calls]).toMatchObject([[{ id: 'a', state: 'editing' }], []]);
  refused.clear();
  await expect(queue.submit(jobOf({ id: 'b' })).completion).resolves.toMatchObject({ ok: true });
  expect([stored(), onReplaced.mock.calls]).toMatchObject([[], [[{ id: 'a' }]]]);
});

describe('a save that never left the phone', () => {
  const openInEditor = async (...jobs: Partial<ProductSaveJob>[]) => {
    let shown = 'a';
    const page = open(jobs, { isInEditor: ({ id }) => id === shown });
    await page.queue.refresh();
    await settle();
    // A held job is left out when pump works out its next wake-up, so closing the editor has to be
    // followed by a call of pump.
    const closeEditor = async (): Promise<void> => {
      shown = '';
      void page.queue.pump();
      await settle();
    };
    return { ...page, closeEditor };
  };

  test('waits while the editor shows it, and goes out when that closes', async () => {
    const { queue, execute, closeEditor } = await openInEditor({}, { id: 'b', barcode: '780' });
    // Job b goes out past the held one, and the held one does not block its own product, since the
    // user is editing it right now.
    expect([execute.mock.calls.map(([{ id }]) => id), queue.blocked('edit', '779')]).toEqual([['b'], false]);
    await closeEditor();
    expect(execute).toHaveBeenCalledTimes(2);
  });

  // Under the same id the new save overwrites the old, under another id it takes its place. Either
  // way only MATE may be sent.
  test.each(['a', 'c'])('makes room for what the user saves in its place under the id %s', async (id) => {
    const { queue, execute, stored, closeEditor } = await openInEditor({});
    await queue.submit(jobOf({ id, name: 'MATE' })).accepted;
    await closeEditor();
    expect([execute.mock.calls.map(([job]) => job.name), stored()]).toEqual([['MATE'], []]);
  });

  test('goes on waiting when the phone has no room for the new one', async () => {
    const { queue, refused, stored } = await openInEditor({});
    refused.add('put');
    await expect(queue.submit(jobOf({ id: 'c' })).accepted).rejects.toThrow('手机存储空间不足');
    expect(stored()).toMatchObject([{ id: 'a', state: 'queued' }]);
  });

  // Each row names the step that never happens, what the next page sends and how many jobs stay
  // stored. Before the transition the old save is still whole and goes out. Before the put it has
  // left the queue, so nothing is sent but it is still there. Before the discard both are stored
  // and only the new one goes out.
  test.each<[StoreOperation, string[], number]>([
    ['transition', ['YERBA'], 0],
    ['put', [], 1],
    ['discard', ['MATE'], 1],
  ])('is never sent beside the new one, nor gone, when the page ends before its %s', async (last, sent, listed) => {
    const jobs = keptJobs([{}]);
    // A promise that never settles, with run() not called, leaves the map as a page that ended at
    // that moment would.
    const store = storeOf(jobs, async (operation, run) => (operation === last ? new Promise(() => {}) : run()));
    const { queue } = open([], { store, isInEditor: ({ id }) => id === 'a' }, jobs);
    await queue.refresh();
    void queue.submit(jobOf({ id: 'c', name: 'MATE' }));
    await settle();
    const next = open([], {}, jobs);
    await next.queue.refresh();
    await settle();
    expect([next.execute.mock.calls.map(([{ name }]) => name), next.stored().length]).toEqual([sent, listed]);
  });

  test('still blocks its product when it may have arrived', async () => {
    const { queue } = await openInEditor({ state: 'unknown', error: '已在别处修改' });
    expect(queue.blocked('edit', '779')).toBe(true);
  });
});

test('two pages of the app over one phone send each save once, and finish it once', async () => {
  const claimed = new Set<string>();
  // Both pages share one set: the first to ask gets a function that releases the key, the other
  // gets null and must leave the job alone.
  const claim = async (key: string) => {
    if (claimed.has(key)) return null;
    claimed.add(key);
    return () => claimed.delete(key);
  };
  const jobs = keptJobs([{ followups }, { id: 'b', barcode: '780' }]);
  const onConfirmed = vi.fn(async () => new Promise((done) => setTimeout(done, 1000)));
  const execute = vi.fn<SendJob>(async (job) => {
    await new Promise((done) => setTimeout(done, 1000));
    return saved(job);
  });
  const pages = [1, 2].map(() => open([], { claim, onConfirmed, execute }, jobs));
  // Twenty rounds of 500 ms make ten seconds. Sends and follow-ups last a second each, so
  // refreshes of both pages fall into the middle of them.
  for (let second = 0; second < 20; second += 1) {
    for (const { queue } of pages) void queue.refresh();
    await vi.advanceTimersByTimeAsync(500);
  }
  expect(execute.mock.calls.map(([{ id }]) => id).sort()).toEqual(['a', 'b']);
  expect([onConfirmed.mock.calls.length, pages.flatMap(({ queue }) => queue.rows())]).toEqual([2, []]);
});

const review = { original_id: 'a', identity, scope: lan, barcode: '779', gid: 5 } as ExistingReviewRecord;

test('a new product whose barcode is taken waits for the decision of the user, also after that was refused', async () => {
  const { queue, execute } = open([{ ...creation, state: 'unknown', progress: { existing_product_review: true } }]);
  await queue.refresh();
  await expect(queue.retry('a')).rejects.toThrow('先点“查看”');
  await expect(queue.prepareExistingReview('a', { ...review, barcode: '780' })).rejects.toThrow('不是这件商品');
  execute.mockImplementationOnce(async (_job, { checkpoint, progress }) => {
    // Clearing the review before failing uses up the user's decision, so the next plain retry is
    // turned away until a review is given again.
    await checkpoint({ ...progress, existing_review: null });
    throw mark('已在别处修改', { status: 409 });
  });
  await expect(queue.prepareExistingReview('a', review)).resolves.toMatchObject({ ok: false, state: 'unknown' });
  await expect(queue.retry('a')).rejects.toThrow('先点“查看”');
  await expect(queue.prepareExistingReview('a', review)).resolves.toMatchObject({ ok: true });
  expect(execute.mock.lastCall?.[1].progress.existing_review).toEqual(review);
});

test('a photo that can not be stored is given up alone, and frees its product', async () => {
  const progress = { base_confirmed: true };
  const image = { data_url: '', request_id: 'photo' };
  const { queue, execute, stored } = open([
    { ...creation, state: 'unknown', error: '已有图片', progress, followups: { image } },
  ]);
  await queue.refresh();
  await expect(queue.giveUpRest('a')).resolves.toMatchObject({ ok: true });
  // The job still passes through execute, with image_done set so that the photo counts as dealt
  // with while the confirmed product is kept.
  expect(execute.mock.calls[0]?.[1].progress).toMatchObject({ base_confirmed: true, image_done: true });
  expect([stored(), queue.blocked('create', '779')]).toEqual([[], false]);
});

test('what fails on the phone after a confirmed save is done again, and its label is asked for once', async () => {
  const onRecoveredConfirmed = vi.fn().mockRejectedValueOnce(new Error('草稿没有更新'));
  const onConfirmed = vi.fn();
  const { queue, stored } = open([], { onRecoveredConfirmed, onConfirmed });
  // The database has the product, so the save counts as ok even though the step on the phone
  // failed; the row stays as 'confirmed' until refresh has repeated that step.
  await expect(queue.submit(jobOf({ followups })).completion).resolves.toMatchObject({ ok: true });
  const error = '电脑已保存，手机暂存状态待更新：草稿没有更新';
  expect(queue.rows()).toMatchObject([{ state: 'confirmed', cleanupPending: true, error }]);
  await queue.refresh();
  expect([stored(), queue.rows(), onConfirmed.mock.calls.length]).toEqual([[], [], 1]);
});

test.each([
  ['until the phone has noted its label', { target: 'bluetooth' } as const, 2],
  ['no longer when its label is out', { target: 'bluetooth', immediate: true } as const, 1],
])('a save that has arrived is kept %s', async (_, editorAction, times) => {
  const onConfirmed = vi.fn().mockRejectedValueOnce(new Error('手机存储空间不足'));
  const { queue, stored } = open([], { onConfirmed });
  await queue.submit(jobOf({ followups: { editorAction } })).completion;
  // times is the number of onConfirmed calls expected in all. With 2 the failed label keeps the
  // job stored for another go; with 1 the label was immediate, so the job is gone after the first
  // call and nothing is repeated.
  expect(stored()).toHaveLength(times - 1);
  await queue.refresh();
  expect([stored(), onConfirmed.mock.calls.length]).toEqual([[], times]);
});

test('one job that the phone refuses to write hides no other', async () => {
  const { queue, refused } = open([
    { state: 'sending' },
    { id: 'b', barcode: '780', state: 'failed', error: '售价不对' },
  ]);
  refused.add('transition');
  // Job a needs a write to leave 'sending' and fails. Refresh collects that error, goes on to b
  // and throws only at the end, so both rows are listed although the call rejects.
  await expect(queue.refresh()).rejects.toThrow('手机存储空间不足');
  expect(queue.rows().map(({ id }) => id)).toEqual(['a', 'b']);
});
