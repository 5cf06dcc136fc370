import { type InquiryRow, inquiryPaths } from '../../../contract/inquiry';
import { connectionErrorText, isAbortError } from '../../core/connection-errors';
import { type CurrencyTest, holdCurrent } from '../../core/current';
import { isSunmiHandheldMode } from '../../core/host/mode';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { nextTurn } from '../../core/next-turn';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { services } from '../../core/services';
import { connectedResourceId } from '../../core/sessions/connection-scope';
import { state } from '../../core/state';
import { androidCatalogConnectionFailure, isAccessDenial } from './failures';
import { CollectedRows, emptyCatalog, nextCatalogGeneration, shareRead, showCatalog, showWaiting } from './memory';
import { androidCatalogAvailable, androidCatalogScope, isConnectionPending } from './scope';

/** Reads the whole catalogue of the connected database into the phone's memory. */

const pageSize = 25_000;
const pageLimitMs = 15_000;
/** The products are here by then: a slow answer must not cost them. */
const connectionLimitMs = 20_000;

interface OnlineRead {
  signal: AbortSignal;
  storeId: string;
  /** Names the database and the store. */
  key: string;
  scope: string;
  /** Products of the same scope stay on screen meanwhile. */
  hadCatalog: boolean;
  /** Nobody waits for it. */
  background: boolean;
  isCurrent: CurrencyTest;
}

/** Empty when nothing stands in the way. */
function obstacle(storeId: string, resourceId: string): string {
  if (!storeId) return '请先选择要查询的门店。';
  if (!resourceId) return '这家门店的商品数据库没有向这台手机开放。';
  return services.androidCatalogOnline() ? '' : '现在没有连接商品数据库，请重新连接后再查。';
}

export async function loadAndroidOnlineCatalog({ force = false, background = false } = {}): Promise<boolean> {
  if (services.matrixProductReadDenied()) return services.showMatrixProductRestriction();
  if (isSunmiHandheldMode()) return false;
  const storeId = chosenStoreId();
  const resourceId = services.androidCatalogIdentity();
  const reason = obstacle(storeId, resourceId);
  if (reason) {
    services.showOfflineProductSearchMessage(reason);
    return false;
  }
  if (!force && androidCatalogAvailable() && !state.androidCatalogPreview) {
    services.applyAndroidCatalogQuery();
    return true;
  }
  const key = `${resourceId}|${storeId}`;
  const scope = androidCatalogScope();
  const running = state.androidCatalogReadPromise;
  if ((!force || background) && running?.key === key && running.scope === scope) return running.promise;
  return beginRead({ storeId, key, scope, background });
}

function beginRead(wanted: Pick<OnlineRead, 'storeId' | 'key' | 'scope' | 'background'>): Promise<boolean> {
  const { key, scope, background } = wanted;
  state.androidCatalogAbort?.abort();
  const abort = new AbortController();
  state.androidCatalogAbort = abort;
  nextCatalogGeneration();
  const hadCatalog = androidCatalogAvailable();
  if (!hadCatalog) {
    emptyCatalog();
    state.androidCatalogOffline = false;
  }
  // What nobody waits for changes nothing on screen before it is done.
  if (!hadCatalog || !background) showWaiting('正在读取商品…');
  const isSame = holdCurrent(() => state.androidCatalogGeneration, androidCatalogScope, chosenStoreId);
  const { signal } = abort;
  const promise = readAndShow({ ...wanted, signal, hadCatalog, isCurrent: () => isSame() && !signal.aborted });
  return shareRead('androidCatalogReadPromise', { key, scope, promise });
}

async function readAndShow(read: OnlineRead): Promise<boolean> {
  const startedAt = performance.now();
  try {
    const rows = await readWholeCatalog(read);
    if (!rows || !(await isDatabaseThere(read))) return false;
    await services.prepareInquiryCatalogue(rows);
    if (!isWanted(read)) return false;
    log(`catalogue read in ${Math.round(performance.now() - startedAt)} ms`);
    state.androidCatalogReadAt = Date.now();
    services.markDatabaseBackupRecovered();
    showCatalog(rows, read.key, { offline: false, preview: false });
    return true;
  } catch (error) {
    return handleFailure(read, error);
  }
}

const isConnected = (): boolean => !isConnectionPending() && services.androidCatalogOnline();
const isWanted = ({ isCurrent }: OnlineRead): boolean => !document.hidden && isConnected() && isCurrent();

/** Null once nobody wants it any more. */
async function readWholeCatalog(read: OnlineRead): Promise<InquiryRow[] | null> {
  const { signal, storeId, background, hadCatalog } = read;
  // A new lease ends this read and begins it anew: so it is paid for once.
  await state.pendingLeaseVerification?.promise;
  if (!read.isCurrent()) return null;
  const collected = new CollectedRows();
  for (let offset = 0; ; ) {
    if (isConnectionPending()) return null;
    const startedAt = performance.now();
    const query = new URLSearchParams({ store_id: storeId, limit: String(pageSize), offset: String(offset) });
    const page = await requestAndroidCatalogStep(signal, pageLimitMs, (step) => {
      const options = { signal: step, quietCatalogRead: background && hadCatalog };
      return noticeRefusal(read, services.api<InquiryRow[]>(`${inquiryPaths.list}?${query}`, options));
    });
    if (!isWanted(read)) return null;
    log(`catalogue page read in ${Math.round(performance.now() - startedAt)} ms`);
    if (!Array.isArray(page)) throw new Error('商品目录不完整，请重新读取。');
    collected.add(page);
    if (page.length < pageSize) return collected.rows;
    offset += page.length;
    await nextTurn();
  }
}

function requestAndroidCatalogStep<T>(
  signal: AbortSignal,
  milliseconds: number,
  step: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  return withinAnswerLimit(step, milliseconds, { signal });
}

/** A relay may have answered from what it remembered. */
async function isDatabaseThere(read: OnlineRead): Promise<boolean> {
  const isThere = await requestAndroidCatalogStep(read.signal, connectionLimitMs, (signal) =>
    noticeRefusal(read, services.verifyDatabaseBackupConnection({ signal })),
  );
  return isThere && isWanted(read);
}

function log(text: string): void {
  try {
    window.VarnoAndroid?.log?.(text);
  } catch {
    // the log is for diagnosis only
  }
}

/** A refusal ends all reads that are under way, this one too, before it arrives here: it counts all the same. */
async function noticeRefusal<T>({ scope }: OnlineRead, request: Promise<T>): Promise<T> {
  try {
    return await request;
  } catch (error) {
    if (isAccessDenial(error) && scope === androidCatalogScope()) {
      void services.promptDatabaseBackup(error);
      state.androidCatalogDeniedScope = scope;
      emptyCatalog();
      services.showOfflineProductSearchMessage(connectionErrorText(error));
    }
    throw error;
  }
}

function handleFailure({ hadCatalog, background, isCurrent }: OnlineRead, error: unknown): boolean {
  if (!isCurrent() || isAbortError(error)) return false;
  const message = connectionErrorText(error);
  if (isAccessDenial(error)) throw error;
  if (androidCatalogConnectionFailure(error)) {
    if ((background && hadCatalog) || services.databaseBackupReconnectPending()) return false;
    services.showCatalogueFailure(`商品没有读取成功：${message.replace(/。$/, '')}。`);
    // A read that took too long was given up, of which the database's status has heard nothing: from here on the page
    // looks for the database again, and the question about the copy goes once it is found.
    const resourceId = connectedResourceId();
    const sequence = state.catalogReadSequence ?? 0;
    services.recordCatalogReadFailure(inquiryPaths.list, error, { resourceId, sequence });
    return false;
  }
  if (!hadCatalog) services.showInquiryMessage('failed', '商品没有读取成功', message);
  throw error;
}
