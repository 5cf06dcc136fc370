import { backupPaths, type ProductFeedPage } from '../../../contract/backup';
import type { PromotionRule } from '../../../contract/promotions';
import type { Id } from '../../../contract/values';
import { connectionErrorText } from '../../core/connection-errors';
import { type CurrencyTest, holdCurrent } from '../../core/current';
import { isSunmiHandheldMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { connectedResourceId } from '../../core/sessions/connection-scope';
import { untilConnectionChecked } from '../../core/sessions/finding-shop';
import { presentPlace } from '../../core/sessions/product-place';
import { state } from '../../core/state';
import { keepPurchaseOffers } from '../phone-copy/purchase-offers';
import { androidBackupHistoryScope, androidProductBackupResource } from '../phone-copy/resource';
import type { ProductBackupResult } from '../services';
import { type OpenAttempt, openAttempt } from './attempt';
import { waitForAndroidBackupIdle } from './idle';
import { keepMetadata, readMetadata, removeStagedMetadata, stageMetadata } from './metadata';
import { runProductBackup } from './page-loop';
import { readPurchaseOffers } from './purchase-offers';
import type { ProductBackupReport } from './services';

const pageSize = 500;
const outcomeShownMs = 5000;

/** Whoever wants the copy up to date, and what must not change until it is. */
interface Call {
  manual: boolean;
  /** Nobody waits for it: it makes way for whatever the user does. */
  publishedOnly: boolean;
  resourceId: Id;
  place: string;
  /** Whose copy it is. */
  scope: string;
  isCurrent: CurrencyTest;
  requireCurrent(): void;
  attempt: OpenAttempt | null;
}

const changedText = '账号或商品数据库已经切换，这次备份已停止。';

function beginCall({ manual = false, publishedOnly = false }): Call {
  const resource = androidProductBackupResource();
  const isCurrent = holdCurrent(presentPlace, androidBackupHistoryScope);
  const isRunning = Boolean(state.productBackupPromise);
  const scope = androidBackupHistoryScope();
  return {
    manual,
    publishedOnly,
    resourceId: String(resource?.id ?? ''),
    place: presentPlace(),
    scope,
    isCurrent,
    requireCurrent() {
      if (!manual && isSunmiHandheldMode()) throw new Error('手持模式下不自动备份商品。');
      if (!isCurrent()) throw new Error(changedText);
    },
    attempt: resource && !isRunning ? openAttempt(scope, resource, manual ? 'manual' : 'automatic') : null,
  };
}

function report({ resourceId, place }: Call, status: ProductBackupReport): void {
  state.productBackupRun = { ...status, resourceId, scope: place };
  services.renderAndroidProductBackup();
}

/** Fails once the page is hidden or shows another database. */
function requireOpen({ resourceId, requireCurrent }: Call, signal: AbortSignal): void {
  if (document.hidden || signal.aborted) throw new Error('备份已暂停，回到柏砚后会接着备份。');
  requireCurrent();
  // The page may be on its way to another database: that one's products would end up in this one's copy.
  const isConnected = connectedResourceId() === resourceId;
  if (!isConnected || String(androidProductBackupResource()?.id ?? '') !== resourceId) throw new Error(changedText);
}

/** Asks the server for what has changed since the cursor. */
async function requestPage(
  call: Call,
  signal: AbortSignal,
  cursor: number,
  isFirst: boolean,
): Promise<ProductFeedPage> {
  const { publishedOnly, requireCurrent, attempt } = call;
  requireOpen(call, signal);
  if (publishedOnly) await waitForAndroidBackupIdle(requireCurrent, signal);
  const query = new URLSearchParams({
    check: 'false',
    refresh: String(isFirst && !publishedOnly),
    limit: String(pageSize),
    cursor: String(cursor),
  });
  const read = services.api<ProductFeedPage>(`${backupPaths.feed}?${query}`, {
    backgroundRead: true,
    cache: 'no-store',
    preserveDatabaseSessionOnForbidden: true,
    // The run tries again by itself, and says so.
    transientRetry: false,
    signal,
    onBackupResponseBytes: attempt?.bytes,
  });
  // Why nobody wants the page any more says more than how its read ended.
  return read.finally(() => requireOpen(call, signal));
}

async function copyProducts(call: Call, signal: AbortSignal): Promise<ProductBackupResult> {
  const { manual, publishedOnly, resourceId, scope, requireCurrent, attempt } = call;
  const startedAt = Date.now();
  let purchaseOffers: PromotionRule[] | null = null;
  try {
    if (publishedOnly) await waitForAndroidBackupIdle(requireCurrent, signal);
    const metadata = await readMetadata(
      resourceId,
      (bytes) => attempt?.bytes(bytes),
      (retry) => report(call, { state: 'running', phase: 'metadata', retry_attempt: retry }),
    );
    requireCurrent();
    attempt?.metadata(metadata);
    stageMetadata(resourceId, metadata);
    const status = await runProductBackup({
      resourceId,
      native: window.VarnoAndroid ?? {},
      async requestPage(cursor, isFirst) {
        const page = await requestPage(call, signal, cursor, isFirst);
        // Later than any change that the phone then has, and before it takes the last ones over.
        if (page?.has_more === false) {
          purchaseOffers = await readPurchaseOffers(signal).finally(() => requireOpen(call, signal));
        }
        return page;
      },
      onStatus: (status) => report(call, status),
      onPage: (page) => attempt?.page(page),
      onRebuild: () => attempt?.rebuild(),
    });
    const result: ProductBackupResult = { ...status, complete: true };
    // The lists beside the products may take their time.
    if (manual) window.VarnoCatalogReference?.refreshAll().catch(() => {});
    keepPurchaseOffers(scope, purchaseOffers);
    keepMetadata(resourceId, metadata);
    requireCurrent();
    if (manual) await services.refreshAndroidCashierBackups(result, requireCurrent);
    services.reconcileSyncedProductDrafts(resourceId, startedAt);
    attempt?.close(result);
    return result;
  } finally {
    removeStagedMetadata(resourceId);
  }
}

/** The database and account that the run under way is for. */
let runPlace = '';

function startRun(call: Call): Promise<ProductBackupResult> {
  const abort = new AbortController();
  state.productBackupAbort = abort;
  runPlace = call.place;
  report(call, { state: 'running' });
  const run = copyProducts(call, abort.signal).finally(() => {
    if (state.productBackupPromise === run) state.productBackupPromise = null;
  });
  state.productBackupPromise = run;
  return run;
}

/** One run at a time; whoever wants the same copy shares it. */
async function joinOrStart(call: Call): Promise<ProductBackupResult> {
  if (!call.resourceId) throw new Error('现在使用的商品数据库没有手机备份。');
  if (call.manual && state.databaseDetectionPending) {
    // The key can be pressed while the page still looks for the way to the database.
    report(call, { state: 'running' });
    await untilConnectionChecked();
    call.requireCurrent();
  }
  const running = state.productBackupPromise;
  if (!services.androidCatalogOnline()) throw new Error('现在没有连接商品数据库，连接后再备份。');
  if (!running) return startRun(call);
  if (runPlace !== call.place) throw new Error('手机正在备份另一个商品数据库，请稍后再试。');
  return running;
}

let outcomeTimer: ReturnType<typeof setTimeout> | undefined;

function showAndroidProductBackupResult(isSuccess: boolean): void {
  clearTimeout(outcomeTimer);
  state.androidProductBackupButtonResult = isSuccess ? 'success' : 'failed';
  outcomeTimer = setTimeout(() => {
    state.androidProductBackupButtonResult = '';
    services.renderAndroidProductBackup();
  }, outcomeShownMs);
}

export async function runAndroidProductBackup(
  options: { manual?: boolean; publishedOnly?: boolean } = {},
): Promise<ProductBackupResult | undefined> {
  const { manual = false } = options;
  if (!manual && isSunmiHandheldMode()) return { complete: false, paused: true };
  if (manual && state.androidProductBackupButtonResult) return undefined;
  const call = beginCall(options);
  try {
    const result = await joinOrStart(call);
    call.requireCurrent();
    if (manual) showAndroidProductBackupResult(true);
    report(call, { ...state.productBackupRun, ...result, state: 'complete', progress: 100 });
    return result;
  } catch (error) {
    call.attempt?.close({}, error);
    if (call.isCurrent()) {
      if (manual) showAndroidProductBackupResult(false);
      report(call, { ...state.productBackupRun, state: 'failed', error: connectionErrorText(error) });
    } else if (state.productBackupRun?.scope === call.place) {
      // Whoever comes back to this database would find a run that never ends.
      state.productBackupRun = null;
      services.renderAndroidProductBackup();
    }
    throw error;
  }
}
