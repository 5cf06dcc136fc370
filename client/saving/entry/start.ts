/*
 * Puts the save queue together and connects it to the page. The services are provided first, then
 * the phone's store is opened; without one, no queue is started. The queue reports each change of
 * its jobs, and the latest list feeds the pending list, the waiting edits, the notices and the
 * follower that decides when to read the phone again. The engine, the entry and the follower refer
 * to each other through closures, so their order of creation matters.
 */
import { databaseChangeEvent } from '../../core/host/change-stream';
import { errorMessage } from '../../core/requests/error';
import { provide, services } from '../../core/services';
import { createExecutor } from '../executor/executor';
import { publishSaveQueue } from '../executor/start';
import { isInEditor } from '../pending-saves/reopening';
import { renderPendingSaves, startPendingSaves } from '../pending-saves/start';
import type { ProductSaveJob } from '../queue/job';
import { createQueue } from '../queue/queue';
import type { ProductSaveQueue, ProductSaveQueueOptions, SaveJobStore } from '../queue/services';
import { prepareStagedEdit } from '../staged/prepare';
import { startStagedSaves } from '../staged/start';
import { refusedText } from '../staged/texts';
import { claim } from './claim';
import { completeQueuedProductSave, withoutFollowUps } from './confirmed';
import { productSaveQueueContext } from './context';
import { createEntry } from './entry';
import { followContext } from './following';
import { confirmQueuedProductDraft, discardQueuedProductDraftMirror, pendingProductDrafts } from './phone-copies';
import { takeBackLabel } from './printed-labels';
import { reviewQueuedProductSave } from './review';
import { deferredProductEditContext } from './staged-base';
import { openSaveJobStore } from './store';
import { takeBackSettled, tellFailed } from './told-failures';
import { showWaitingEdits, waitingEdit, withWaitingEdit } from './waiting-edits';

/**
 * Shorter than the follower's own five seconds for moving saves: with ticks at 2, 4 and 6 seconds,
 * such saves are read at the third.
 */
const followMs = 2000;

type Tellers = Pick<ProductSaveQueueOptions, 'onChange' | 'onReplaced'>;

function openQueue(store: SaveJobStore, tellers: Tellers): ProductSaveQueue {
  return createQueue({
    store,
    context: productSaveQueueContext,
    execute: createExecutor({
      api: (...details) => services.api(...details),
      context: productSaveQueueContext,
      prepareDeferred: prepareStagedEdit,
    }),
    ...tellers,
    claim,
    isInEditor,
    // Looked up in services at the time of the call, as is the completion below, so whatever is
    // provided then is used.
    onRecoveredConfirmed: (job) => services.confirmQueuedProductDraft(job),
    onConfirmed(job, result) {
      const { existing_review_done: reviewed } = job.progress;
      // Without a fresh result, the one noted by an earlier review stands in. A reviewed save is
      // completed without its follow-ups, and with neither result nothing is completed.
      const saved = result ?? reviewed;
      return saved && services.completeQueuedProductSave(reviewed ? withoutFollowUps(job) : job, saved);
    },
    onLost: (job) => void takeBackLabel(job),
    onRefused: (job) => tellFailed(job, refusedText(job)),
    onError: (error) => console.warn('手机待保存：', errorMessage(error)),
  });
}

function startQueue(store: SaveJobStore): void {
  let jobs: ProductSaveJob[] = [];
  const engine = openQueue(store, {
    onChange(changed) {
      // Compares lengths only: a job that merely changes state doesn't redraw the draft card.
      const isOther = changed.length !== jobs.length;
      // Assigned before the tellers below run; the follower reads this variable too.
      jobs = changed;
      renderPendingSaves();
      showWaitingEdits();
      takeBackSettled(changed);
      // The changes kept beside them are counted without those that are sent from here.
      if (isOther) services.renderOfflineProductDraftCard();
    },
    onReplaced(job) {
      // The entry is created after the engine, so this may run only once startQueue has got past
      // that line.
      entry.drafts.delete(job.id);
      services.discardQueuedProductDraftMirror(job);
    },
  });
  const entry = createEntry(engine);
  const following = followContext({
    context: productSaveQueueContext,
    // A getter, because each change replaces the whole array.
    rows: () => jobs,
    refresh: engine.refresh,
    // Counts from the page's start and isn't moved by a change of the device's clock, which would
    // upset the wait between reads.
    now: () => performance.now(),
    onError: (error) => console.warn('手机待保存资料没有更新：', errorMessage(error)),
  });
  // The waiting edits read the queue's rows through this global; until it is set they see none.
  window.VarnoProductSaveQueueUI = {
    available: () => productSaveQueueContext() !== null,
    context: productSaveQueueContext,
    blocked: engine.blocked,
    engine,
    enqueueDeferred: entry.enqueueDeferred,
    refreshPending: renderPendingSaves,
    run: entry.run,
  };
  // Takes the follower's refresh instead of the engine's, so that a read asked for by hand also
  // restarts the five-second wait.
  startPendingSaves({ engine, read: store.read, drafts: entry.drafts, refresh: following.refresh });
  window.VarnoAndroidProductActions?.sync();
  entry.jobsRead().catch((error: unknown) => {
    services.notice(`手机待保存资料读取失败：${errorMessage(error)}`, true);
  });
  // The timer reads only after a change or for moving saves. The events below forget the last key
  // first, so they read even when the context looks the same.
  setInterval(() => void following.check(), followMs);
  window.addEventListener('online', () => void following.checkAnew());
  document.addEventListener(databaseChangeEvent, () => void following.checkAnew());
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) void following.checkAnew();
  });
}

/** Saves that the phone keeps until the database has them. */
export function start(): void {
  // This and the services come before the store is looked for, so other code finds them even where
  // no queue runs.
  publishSaveQueue();
  provide({
    productSaveQueueContext,
    deferredProductEditContext,
    waitingEdit,
    withWaitingEdit,
    showWaitingEdits,
    pendingProductDrafts,
    discardQueuedProductDraftMirror,
    confirmQueuedProductDraft,
    reviewQueuedProductSave,
    completeQueuedProductSave,
  });
  const store = openSaveJobStore();
  if (!store) return;
  startQueue(store);
  startStagedSaves();
}
