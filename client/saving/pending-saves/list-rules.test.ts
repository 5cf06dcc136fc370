/*
 * Checks the rules behind the list as plain functions: a job's stage, the text of the closed list,
 * which kept drafts stand beside the jobs, which keys a job offers and what its notes say. Each
 * case hands a few changed fields to `jobOf` and compares the finished Chinese words, so a new
 * wording breaks these tests just as a new rule does. The last test ties two rules together, since
 * the notes mention keys that are chosen elsewhere.
 */
import { describe, expect, test } from 'vitest';
import type { ProductSaveJob, SaveJobState, SaveProgress } from '../queue/job';
import type { PendingProductDraft } from '../services';
import { buttonText, countSaves } from './button-text';
import { actionsOf, draftsBesideJobs, stageOf } from './job-stages';
import { barcode, context, identity, jobOf } from './job-under-test';
import { jobNotes, keyTextOf } from './texts';

const review: SaveProgress = { existing_product_review: true };
/**
 * A planned retry hangs on auto_retry_at: the case below that sets it to 0 but keeps the attempts
 * turns from waiting to attention.
 */
const retrying: SaveProgress = { auto_retry_at: 5000, auto_retry_attempts: 1 };

test.each<[words: string, tone: string, changes: Partial<ProductSaveJob>]>([
  ['修改待同步', 'queued', {}],
  ['新建同步中', 'sending', { mode: 'create', state: 'sending' }],
  ['修改失败', 'attention', { state: 'failed' }],
  ['修改等待自动重试', 'waiting', { state: 'unknown', progress: retrying }],
  ['修改结果待确认', 'attention', { state: 'unknown', progress: { ...retrying, auto_retry_at: 0 } }],
  ['新建结果待确认', 'attention', { mode: 'create', state: 'unknown', progress: review }],
  ['修改待处理', 'attention', { state: 'editing' }],
  ['修改已保存', 'done', { state: 'confirmed' }],
])('%s', (words, tone, changes) => {
  expect(stageOf(jobOf(changes), context)).toEqual({ words, tone });
});

describe('the closed list', () => {
  const draft = (status: PendingProductDraft['status']): PendingProductDraft => ({
    request_id: status,
    barcode,
    name: '',
    status,
  });
  // It may be sent on its own way only.
  const unguarded = { ...jobOf().request, body: { request_id: 'single-1', expected_updated_at: null } };
  // Differs from the scope of `context` only in its middle parts. A retrying job whose request
  // carries expected_updated_at still counts as retrying from here; with that stamp null it counts
  // as waiting.
  const otherWay = '["7","remote","https://varno","1"]';

  // A job being sent is counted only above 5000 ms: at 5000 the text is empty, at 5001 it reports
  // one. A queued job adds nothing while online, but counts as waiting once offline. In the last
  // case the retrying job waits for the network, and the failed and the editing one add up to 2.
  test.each<[text: string, jobs: Partial<ProductSaveJob>[], online: boolean, sendingMs?: number]>([
    ['', [{ state: 'queued' }, { state: 'sending' }], true, 5000],
    ['正在处理 1 件', [{ state: 'sending' }], true, 5001],
    ['待同步 1 件', [{ state: 'queued' }], false],
    ['待同步 2 件', [{ scope: otherWay }, { progress: { preflight_retry_at: 9 } }], true],
    ['自动重试中 1 件', [{ state: 'unknown', progress: retrying }], true],
    ['自动重试中 1 件', [{ state: 'unknown', progress: retrying, scope: otherWay }], true],
    ['待同步 1 件', [{ state: 'unknown', progress: retrying, scope: otherWay, request: unguarded }], true],
    [
      '等网络恢复 1 件 · 待处理 2 件',
      [{ state: 'unknown', progress: retrying }, { state: 'failed' }, { state: 'editing' }],
      false,
    ],
  ])('says “%s”', (text, jobs, online, sendingMs = 0) => {
    const now = { ...context, online };
    expect(
      buttonText(
        countSaves(jobs.map(jobOf), [], now, () => sendingMs),
        online,
      ),
    ).toBe(text);
  });

  test('counts kept changes too, and asks to be drawn again when a save takes long', () => {
    const drafts = [draft('pending'), draft('conflict'), draft('unknown')];
    const counts = countSaves([jobOf({ state: 'sending' })], drafts, context, () => 1200);
    // The job has been on its way for 1200 ms and is first counted at 5001, so the next drawing is
    // due in 5001 - 1200 = 3801 ms. Until then it is in none of the numbers, which come from the
    // three drafts.
    expect(counts).toMatchObject({ waiting: 1, attention: 2, processing: 0, nextInMs: 3801 });
  });

  test('a kept change stands beside the jobs unless it is one of them, or somebody else’s', () => {
    // The first item has the id of the default job and is listed there already, and a synced one
    // has nothing left to show, so only the conflict remains.
    const items = [{ ...draft('pending'), request_id: 'single-1' }, draft('conflict'), draft('synced')];
    const shown = (owner: string | null) => draftsBesideJobs({ identity: owner, items }, [jobOf()], context);
    expect(shown(identity).map(({ status }) => status)).toEqual(['conflict']);
    expect([shown(null), shown('["2","7"]')]).toEqual([[], []]);
  });
});

const photo = { data_url: 'data:image/jpeg;base64,AA', request_id: 'photo-123' };

// The cases pin down the order of the keys as well as their presence. Giving up is worded by mode,
// and a queued creation may be retried where a queued edit may not. For a reviewed creation the
// mere presence of existing_review brings the key that submits it, which is why an empty object
// will do.
test.each<[keys: string, changes: Partial<ProductSaveJob>]>([
  ['查看 修改原输入 放弃修改', {}],
  ['查看 修改原输入 重试 放弃新建', { mode: 'create' }],
  // It may have arrived.
  ['查看', { progress: { retryingUnknown: true } }],
  ['查看 修改原输入 重试 放弃修改', { state: 'failed' }],
  ['查看 修改原输入 重试 放弃新建', { mode: 'create', state: 'failed' }],
  ['查看 修改原输入 放弃新建', { mode: 'create', state: 'editing' }],
  ['查看 放弃新建', { mode: 'create', state: 'unknown', progress: review }],
  ['查看 提交核对结果', { mode: 'create', state: 'unknown', progress: { ...review, existing_review: {} as never } }],
  ['查看 现在重试 放弃修改', { state: 'unknown', progress: retrying }],
  // Stored already: it can only be finished, if need be without its photo.
  [
    '查看 重试 不存照片',
    { mode: 'create', state: 'unknown', progress: { base_confirmed: true }, followups: { image: photo } },
  ],
  [
    '查看 现在重试',
    { mode: 'create', state: 'unknown', progress: { base_confirmed: true, ...retrying }, followups: { image: photo } },
  ],
  ['查看 完成', { state: 'confirmed' }],
])('offers %s', (keys, changes) => {
  const job = jobOf(changes);
  // Split at spaces, so a key's text can't contain one itself.
  expect(actionsOf(job).map((action) => keyTextOf(action, job))).toEqual(keys.split(' '));
});

test('whatever happens to a save, its notes name only keys that it has', () => {
  const states: SaveJobState[] = ['queued', 'unknown', 'failed', 'editing', 'confirmed'];
  const standings: SaveProgress[] = [{}, review, retrying, { base_confirmed: true }];
  // Goes through 5 states × 2 modes × 4 standings × 2 followups = 80 jobs, each under a scope
  // other than the context's.
  const named = states.flatMap((state) =>
    (['create', 'edit'] as const).flatMap((mode) =>
      standings.flatMap((progress) =>
        [{}, { image: photo }].flatMap((followups) => {
          const job = jobOf({ state, mode, progress, followups, scope: 'another way' });
          const keys = actionsOf(job).map((action) => keyTextOf(action, job));
          // Notes put a key's name between “ and ”. The lazy group ends at the nearest closing
          // mark, so two names in one note are found separately.
          const wanted = [
            ...jobNotes(job, context, false)
              .join()
              .matchAll(/“(.+?)”/g),
          ].map(([, key]) => key ?? '');
          return wanted.map((key) => ({ state, mode, progress, key, isThere: keys.includes(key) }));
        }),
      ),
    ),
  );
  // Keeps the next check from passing on nothing, as it would if the notes came to use other
  // quotation marks.
  expect(named.length).toBeGreaterThan(20);
  expect(named.filter(({ isThere }) => !isThere)).toEqual([]);
});
