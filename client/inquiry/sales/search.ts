/*
 * Lists the products that a keyword finds in the chosen store, then reads what was sold of them in
 * 30 days. One SalesInquiry object is handed from step to step: its rows are filled in place and
 * copied to the shared state whenever the table is drawn. Its requests wait in one chain kept in
 * the state, so they do not overlap. Two separate things end the work: the user's cancel sets
 * isStopped, and isCurrent() turns false when the question, the store or the rights change. A
 * stopped inquiry still shows what it has; an outdated one must leave the table alone.
 */
import { inquiryPaths } from '../../../contract/inquiry';
import { connectionErrorText, isAbortError } from '../../core/connection-errors';
import { isAndroidOfflineProductLookup, isSunmiHandheldMode } from '../../core/host/mode';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { services } from '../../core/services';
import { untilConnected } from '../../core/sessions/finding-shop';
import { state } from '../../core/state';
import { count } from '../../ui/numbers/amounts';
import { ensureProductCategorySelection } from '../categories/filter';
import { resetMarketTextSearchPaging } from '../lists/product-lists';
import { catalogueAddress } from '../lists/requests';
import { typedQuery } from '../search-box/box';
import { rememberShownSearch } from '../search-box/current-search';
import { inquirySearchMode } from '../search-box/modes';
import { showSearchStatus, stopWaiting, takeOverInquiry } from '../search-box/progress';
import type { SoldRow } from '../services';
import { type FigureTotals, readFigures } from './figures';
import { listMatches } from './list';

/** Which products of a kind sell best: all that a keyword finds, with what was sold of each in 30 days. */

/** More than these are read only when the user wants it. */
const readUnasked = 30;
/**
 * Milliseconds between unforced draws. The last draw in answer is forced, so figures held back by
 * this limit still reach the table.
 */
const redrawMs = 200;
/**
 * Milliseconds for one request. The time starts in send, when the request's turn has come, so
 * waiting in the chain uses none of it.
 */
const requestMs = { remote: 25_000, nearby: 15_000 };

interface SalesInquiry {
  readonly requestId: number;
  readonly keyword: string;
  readonly storeId: string;
  readonly isRemote: boolean;
  readonly rows: SoldRow[];
  isStopped: boolean;
  drawnAt: number;
  /** Its list is whole, and nobody objected to reading the figures. */
  hasList: boolean;
  isCurrent(): boolean;
}

const hasLiveDatabase = (): boolean => !services.usingChosenDatabaseBackup() && !isAndroidOfflineProductLookup();

/**
 * Everything besides mode and keyword that decides the answer, as one string: two strings compare
 * by content, two fresh arrays would not.
 */
function inquiryScope(): string {
  return JSON.stringify([
    services.posProductMetadataCacheKey(),
    state.databaseAccessSession?.permission_version ?? '',
    chosenStoreId(),
    state.marketPrimaryCategory,
    state.marketSecondaryCategory,
  ]);
}

/**
 * The first obstacle wins: a missing keyword is named before a missing database, and that before
 * the store or its rights.
 */
function refusal(keyword: string, storeId: string): string {
  if (!keyword) return '请输入关键词，再查询销量。';
  if (!hasLiveDatabase()) return '销量查询需要连接商品数据库，请重新连接后再查。';
  return storeId && services.canUseSelectedDatabaseRead(storeId) ? '' : '不能读取这家门店的销量，请检查连接和权限。';
}

export async function runSalesInquirySearch(): Promise<void> {
  await untilConnected();
  const keyword = typedQuery();
  const storeId = chosenStoreId();
  const reason = refusal(keyword, storeId);
  if (reason) {
    services.notice(reason, true);
    return;
  }
  await services.ensureInquiryDatabaseAccess();
  // The wait above may have been long. If mode, text or store changed meanwhile, this run ends
  // silently, before it has taken a request id or cleared any rows.
  if (inquirySearchMode() !== 'sales' || typedQuery() !== keyword || chosenStoreId() !== storeId) return;
  const inquiry = beginInquiry(keyword, storeId);
  try {
    await answer(inquiry);
  } catch (error) {
    // The failure of an outdated inquiry stays unsaid, or it would write over the list that has
    // taken its place.
    if (inquiry.isCurrent()) showFailure(inquiry, error);
  } finally {
    // finishWith may have done this already; here it also covers the early ways out of answer,
    // such as a stop during the listing.
    window.VarnoSalesInquiryProgress?.finish(inquiry.requestId);
    sayHowItEnded(inquiry);
  }
}

function beginInquiry(keyword: string, storeId: string): SalesInquiry {
  // The category that was chosen last time belongs to the question.
  ensureProductCategorySelection(storeId);
  // Taken after the category selection is settled. The categories are part of the scope, so a
  // change made after this line would outdate the inquiry at once.
  const scope = inquiryScope();
  const requestId = takeOverInquiry();
  const inquiry: SalesInquiry = {
    requestId,
    keyword,
    storeId,
    isRemote: state.databaseConnection?.mode === 'remote',
    rows: [],
    isStopped: false,
    drawnAt: 0,
    hasList: false,
    // Compares live values with those captured above. An ordinary search raises
    // globalSearchRequestId in beginSearch, and that alone ends this inquiry; so does one more
    // letter in the box, but not a space at its end, which typedQuery trims.
    isCurrent: () =>
      state.globalSearchRequestId === requestId &&
      inquirySearchMode() === 'sales' &&
      typedQuery() === keyword &&
      inquiryScope() === scope &&
      hasLiveDatabase() &&
      services.canUseSelectedDatabaseRead(storeId),
  };
  state.marketPageRead?.abort();
  services.resetBatchRetailSelection();
  resetMarketTextSearchPaging();
  state.marketRecentMode = false;
  if (isSunmiHandheldMode()) services.cancelSunmiHandheldQuery();
  rememberShownSearch({ query: keyword, mode: 'sales', storeId });
  state.marketSearchRows = [];
  services.showInquiryMessage('reading', '正在列出商品…');
  report(inquiry, '正在列出商品…');
  return inquiry;
}

/**
 * The stricter test, asked before more work is begun. Where results are merely shown, isCurrent()
 * alone decides, because a stop does not make the rows wrong.
 */
const goesOn = (inquiry: SalesInquiry): boolean => !inquiry.isStopped && inquiry.isCurrent();

/** One request at a time, whichever inquiry it belongs to; none for an inquiry that has ended. */
function request(inquiry: SalesInquiry, address: string): Promise<unknown> {
  // The test runs when the turn comes, not when the request is queued: one that waited behind a
  // slow answer gives null, unsent, if its inquiry has ended meanwhile.
  const turn = (state.salesInquiryRequestChain ?? Promise.resolve()).then(() =>
    goesOn(inquiry) ? send(inquiry, address) : null,
  );
  // The chain keeps a copy that swallows the failure, so the next request still gets its turn; the
  // caller holds the turn itself and sees the error.
  state.salesInquiryRequestChain = turn.catch(() => {});
  return turn;
}

async function send({ isRemote }: SalesInquiry, address: string): Promise<unknown> {
  const limitMs = isRemote ? requestMs.remote : requestMs.nearby;
  try {
    return await withinAnswerLimit(
      (signal) =>
        services.api(address, { signal, preserveDatabaseSessionOnForbidden: true, transientRetry: !isRemote }),
      limitMs,
      { tooLate: '销量查询超时，请检查网络后重试' },
    );
  } catch (error) {
    // showFailure puts the error's text before the user, so an abort is reworded as a sentence;
    // other errors pass through unchanged.
    throw isAbortError(error) ? new Error('连接中断，请重新查询') : error;
  }
}

function report(inquiry: SalesInquiry, message: string, completed = 0, current = 0): void {
  const progress = window.VarnoSalesInquiryProgress;
  if (!progress) {
    showSearchStatus(message);
    return;
  }
  // During the listing current is 0 and no total is given, as the list is still growing. Batches
  // pass offset + 1, so even the first one, at offset 0, shows the total.
  const total = current > 0 ? inquiry.rows.length : 0;
  const onCancel = (): void => {
    // This only raises a flag. A request already sent runs on to its answer or its time limit, and
    // the work ends at the next check.
    inquiry.isStopped = true;
  };
  progress.show({ requestId: inquiry.requestId, message, total, completed, current, onCancel });
}

function draw(inquiry: SalesInquiry, isForced = true): void {
  const now = Date.now();
  // After a draw at 1000 ms, one at 1150 is dropped and one at 1200 goes through. A dropped draw
  // leaves drawnAt alone, so a steady stream of figures cannot put off the redraw for ever.
  if (!isForced && now - inquiry.drawnAt < redrawMs) return;
  inquiry.drawnAt = now;
  // The array is copied but the row objects are shared: an added row needs another draw to get
  // into the state, a changed row needs it just to be seen.
  state.marketSearchRows = [...inquiry.rows];
  services.renderMarketSearchRows();
}

/**
 * Rows still pending when the reading is over would look as if their figures were on the way. Call
 * it before the draw that ends an inquiry.
 */
function skipUnread({ rows }: SalesInquiry): void {
  for (const row of rows) if (row.sales_30_days_state === 'pending') row.sales_30_days_state = 'skipped';
}

async function answer(inquiry: SalesInquiry): Promise<void> {
  const { keyword, storeId, rows } = inquiry;
  const isListed = await listMatches(rows, {
    read: (limit, offset) => {
      const query = { q: keyword, mode: 'keyword', store_id: storeId, limit, offset, sales_match: 'true' };
      return request(inquiry, catalogueAddress(inquiryPaths.search, query));
    },
    goesOn: () => goesOn(inquiry),
    onRows: () => {
      draw(inquiry);
      report(inquiry, `正在列出商品 · 已找到 ${rows.length} 个`);
    },
  });
  if (!isListed) return;
  // 30 products are read without a question; from 31 on the user decides.
  if (rows.length > readUnasked && !(await wantsFigures(inquiry))) return;
  // Set before the figures are read, so that a stop from here on is told by summary, and
  // sayHowItEnded adds no second message.
  inquiry.hasList = true;
  const totals = await readFigures(rows, {
    read: (codes) => request(inquiry, `${inquiryPaths.salesSummaryBatch}?codes=${codes.join(',')}`),
    isCurrent: inquiry.isCurrent,
    isStopped: () => inquiry.isStopped,
    onBatch: (completed, offset) =>
      report(inquiry, `正在批量查询销量 · 已完成 ${completed}/${rows.length}`, completed, offset + 1),
    onFigures: (completed) => {
      draw(inquiry, false);
      report(inquiry, `已完成 ${completed}/${rows.length} 个商品`, completed, completed);
    },
  });
  // A stop does not return here: the figures read so far are drawn, and summary says how many
  // there are.
  if (!inquiry.isCurrent()) return;
  skipUnread(inquiry);
  draw(inquiry);
  finishWith(inquiry, summary(inquiry, totals));
}

/**
 * False has two meanings: the user declined, and the list is finished off here, or the question
 * changed while the dialog stood open, and nothing more is drawn.
 */
async function wantsFigures(inquiry: SalesInquiry): Promise<boolean> {
  const found = count(inquiry.rows.length);
  finishWith(inquiry, `找到 ${found} 件商品，还没有读取销量`);
  // Where the page has no such dialog the answer is undefined, which counts as a no.
  const isWanted = await window.LumatraDialog?.confirm({
    icon: '!',
    title: '读取这些商品的销量？',
    message: `找到 ${found} 件商品。读取 ${found} 件商品近30天的销量需要一些时间。`,
    confirmText: '读取销量',
    cancelText: '只看商品',
  });
  if (!inquiry.isCurrent()) return false;
  if (isWanted) return true;
  skipUnread(inquiry);
  inquiry.hasList = true;
  draw(inquiry);
  finishWith(inquiry, `已列出 ${found} 件商品，没有读取销量`);
  return false;
}

/** The block gives way to a plain sentence. */
function finishWith({ requestId }: SalesInquiry, text: string): void {
  window.VarnoSalesInquiryProgress?.finish(requestId);
  showSearchStatus(text);
}

/**
 * A stop outranks the rest, so failures go unmentioned then. With 12 rows, 10 completed and 2
 * failed the text reads 共 12 件商品，已读取 10/12，2 件没有读到.
 */
function summary({ rows, isStopped }: SalesInquiry, { completed, failed, error }: FigureTotals): string {
  const progress = `${completed}/${rows.length}`;
  if (isStopped) return `已停止查询，读取了 ${progress} 件商品的销量`;
  if (rows.length === 0) return '没有找到匹配的商品';
  const failures = failed > 0 ? `，${failed} 件没有读到` : '';
  return `共 ${rows.length} 件商品，已读取 ${progress}${failures}${error ? `（${error}）` : ''}`;
}

/** What has been listed stays; without any product the table says why. */
function showUnfinished(inquiry: SalesInquiry, kind: 'blank' | 'failed', title: string): void {
  skipUnread(inquiry);
  draw(inquiry);
  if (inquiry.rows.length === 0) services.showInquiryMessage(kind, title);
}

function showFailure(inquiry: SalesInquiry, error: unknown): void {
  // Marks the ending as told, even if the list is not whole; otherwise sayHowItEnded would replace
  // the failure text after a stop.
  inquiry.hasList = true;
  showUnfinished(inquiry, 'failed', inquiry.isStopped ? '查询已停止' : '商品没有列出，请重新查询');
  finishWith(inquiry, `销量查询失败：${connectionErrorText(error)}`);
}

/** An inquiry that ended by itself has said so already. */
function sayHowItEnded(inquiry: SalesInquiry): void {
  // Once the id has moved on, the status line belongs to another search. With the same id but a
  // changed question, the waiting has to be ended here.
  if (state.globalSearchRequestId !== inquiry.requestId) return;
  if (!inquiry.isCurrent()) {
    showSearchStatus('查询条件已经改变，这次销量查询已停止');
    stopWaiting();
  } else if (inquiry.isStopped && !inquiry.hasList) {
    showUnfinished(inquiry, 'blank', '查询已停止');
    showSearchStatus(`查询已停止，列出了 ${inquiry.rows.length} 件商品`);
  }
}
