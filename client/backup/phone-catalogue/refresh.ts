import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { isAndroidFullCatalogMode, isAndroidOfflineProductLookup, isSunmiHandheldMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { loadAndroidOfflineCatalog } from './copy-read';
import { isAccessDenial } from './failures';
import { emptyCatalog, nextCatalogGeneration, showWaiting } from './memory';
import { loadAndroidOnlineCatalog } from './online-read';
import {
  androidCatalogAvailable,
  androidCatalogScope,
  canPreviewAndroidCatalogBackup,
  isCatalogDenied,
  isConnectionPending,
} from './scope';

/** Keeps the phone's catalogue in step with the connection, the store and the rights of its user. */

export interface CatalogRefresh {
  force?: boolean;
  /** A search waits for the catalogue, and asks the database for the newest matches itself. */
  searchRequested?: boolean;
  /** The user has only come back to the inquiry: the products on screen stay as they are. */
  navigation?: boolean;
}

const lacksDatabase = (): boolean =>
  Boolean(state.databaseAccess) && !services.selectedDatabaseResource(state.databaseAccess);

export async function refreshAndroidCatalog(options: CatalogRefresh = {}): Promise<boolean> {
  if (services.matrixProductReadDenied()) return services.showMatrixProductRestriction();
  if (isSunmiHandheldMode()) return refreshHandheld();
  if (!isAndroidFullCatalogMode()) return false;
  services.databaseBackupChoice()?.scopeChanged();
  dropForeignCatalog();
  if (lacksDatabase()) {
    services.showUnpairedOwnStorePrompt();
    return false;
  }
  services.renderOfflineProductDraftCard();
  const { force = false, searchRequested = false } = options;
  if (isAndroidOfflineProductLookup()) return loadAndroidOfflineCatalog({ force });
  if (isConnectionPending()) {
    // Whoever was refused has been told so, and waits for nothing.
    if (!isCatalogDenied() && !androidCatalogAvailable()) showWaiting('正在连接商品数据库…');
    return false;
  }
  if (!services.androidCatalogOnline()) return offerCopy(searchRequested);
  state.androidCatalogFullRead = false;
  if (canPreviewAndroidCatalogBackup()) {
    const isOnHand = await showPreview(options);
    if (isOnHand !== null) return isOnHand;
  }
  state.androidCatalogFullRead = searchRequested;
  return loadAndroidOnlineCatalog({ force: force || searchRequested });
}

/** The handheld terminal holds no list: it asks for each category. */
function refreshHandheld(): boolean {
  const isCurrent = services.sunmiHandheldQueryIsCurrent();
  if (lacksDatabase()) services.showUnpairedOwnStorePrompt();
  else if (!isCurrent) services.renderSunmiHandheldIdle();
  return isCurrent;
}

/** Whether the copy is to be used, or that there is none. */
const isQuestionOpen = (): boolean => $('.lumatra-backup-choice[open]') !== null;

/** So no list comes that would end the use of its copy, or the question whether to use it. */
async function returnHandheldToDatabase(): Promise<boolean> {
  const isBack = !isConnectionPending() && services.androidCatalogOnline();
  if (!isBack || !(isAndroidOfflineProductLookup() || isQuestionOpen())) return false;
  if (!(await services.verifyDatabaseBackupConnection())) return false;
  if (isAndroidOfflineProductLookup()) services.leaveSunmiHandheldCopy();
  else services.markDatabaseBackupRecovered();
  return true;
}

function dropForeignCatalog(): void {
  if (!state.androidCatalogLoaded || androidCatalogAvailable()) return;
  state.androidCatalogAbort?.abort();
  nextCatalogGeneration();
  emptyCatalog();
}

async function offerCopy(searchRequested: boolean): Promise<boolean> {
  const { mode, reason } = state.databaseConnection ?? {};
  // A phone that has lost its network keeps the way that it had found, and why it was good.
  const told = mode === 'unavailable' && reason ? reason : '商品数据库暂时无法连接';
  const failure = state.databaseConnectionError ?? new Error(told);
  const text = connectionErrorText(failure).replace(/。$/, '');
  const message = `暂时不能查询商品：${text}。`;
  if (searchRequested) services.showOfflineProductSearchMessage(message);
  else services.showCatalogueFailure(message);
  const offer = services.promptDatabaseBackup(failure);
  return searchRequested && offer;
}

/** Answers at once from what the phone has; null when the database must be read first. */
async function showPreview({ force, searchRequested, navigation }: CatalogRefresh): Promise<boolean | null> {
  const isSameScope = holdCurrent(androidCatalogScope);
  const wasOnHand = androidCatalogAvailable();
  try {
    if (!wasOnHand) await loadAndroidOfflineCatalog({ force, preview: true });
  } catch (error) {
    if (!isSameScope()) return false;
    const isRefused = isAccessDenial(error) || /授权|权限/.test(connectionErrorText(error));
    if (isRefused || !canPreviewAndroidCatalogBackup()) throw error;
    state.androidCatalogOffline = false;
    state.androidCatalogPreview = false;
  }
  if (document.hidden || !isSameScope() || !canPreviewAndroidCatalogBackup()) return false;
  if (!androidCatalogAvailable()) return null;
  if (!navigation || force || searchRequested) services.applyAndroidCatalogQuery();
  if (!searchRequested) {
    loadAndroidOnlineCatalog({ force: true, background: true }).catch(() => {
      // The products on screen stay, and the next occasion reads them anew.
    });
  }
  return true;
}

/**
 * So lately read, a catalogue needn't be read again because its user has looked at something else. Away from the shop he
 * pays for its megabytes, and each search asks for the newest products anyway.
 */
const freshMs = (): number => (state.databaseConnection?.mode === 'remote' ? 300_000 : 30_000);

/** Awaited when the user comes to the inquiry; the tab says why it failed. */
export async function scheduleAndroidCatalogNavigationRefresh(): Promise<void> {
  const isFresh = !state.androidCatalogOffline && Date.now() - (state.androidCatalogReadAt ?? 0) < freshMs();
  if (!isFresh || !androidCatalogAvailable()) await refreshAndroidCatalog({ navigation: true });
}

/** Completes what an interruption has left undone; with a new connection, what may have changed meanwhile too. */
export async function resumeAndroidCatalogRead({ connectionSettled = false } = {}): Promise<boolean> {
  if (!isAndroidFullCatalogMode() || document.hidden) return false;
  if (isSunmiHandheldMode()) return connectionSettled && returnHandheldToDatabase();
  const scope = androidCatalogScope();
  const running = state.androidCatalogResumePromise;
  // The one under way may be waiting for a read that the new connection has just ended.
  if (running?.scope === scope && !connectionSettled) return running.promise;
  const promise = completeReads(scope, connectionSettled);
  const resume = { scope, promise };
  state.androidCatalogResumePromise = resume;
  const clear = (): void => {
    if (state.androidCatalogResumePromise === resume) state.androidCatalogResumePromise = null;
  };
  promise.then(clear, clear);
  return promise;
}

async function completeReads(scope: string, connectionSettled: boolean): Promise<boolean> {
  await Promise.allSettled([state.androidCatalogReadPromise?.promise, state.androidOfflineCatalogPromise?.promise]);
  if (document.hidden || androidCatalogScope() !== scope || isCatalogDenied()) return false;
  const isComplete = androidCatalogAvailable() && !state.androidCatalogPreview;
  // Only products that have come end it: the connection may have been found while nobody looked.
  const isAsked = isQuestionOpen();
  if (isComplete && !connectionSettled && !isAsked) return false;
  if (!isAndroidOfflineProductLookup()) return !isConnectionPending() && refreshAndroidCatalog({ force: isAsked });
  const isBack = connectionSettled && !isConnectionPending() && services.androidCatalogOnline();
  // The copy answers until the products of the database have come, which end its use.
  return isBack ? loadAndroidOnlineCatalog({ force: true, background: true }) : loadAndroidOfflineCatalog();
}
