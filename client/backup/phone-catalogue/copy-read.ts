/*
 * Joins a running read, shows again what is loaded or begins a new read, depending on a key made
 * of resource, user, device, last success and scope. openCopy decides whether there is a copy to
 * read, beginRead prepares the shared state, and readAndShow collects the pages, checks them and
 * puts them in place through showCatalog. A read gives up at its next check once the generation,
 * the scope or the permission has changed. Reads of the database raise the same generation, so the
 * read that began last wins.
 */
import type { InquiryRow } from '../../../contract/inquiry';
import { connectionErrorText } from '../../core/connection-errors';
import { type CurrencyTest, holdCurrent } from '../../core/current';
import type { ProductBackupStatus } from '../../core/host/bridges';
import { isAndroidOfflineProductLookup, isSunmiHandheldMode } from '../../core/host/mode';
import { nextTurn } from '../../core/next-turn';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { ProjectedDatabaseResource } from '../../database/services';
import { androidProductBackupResource, phoneCopyLease } from '../phone-copy/resource';
import { CollectedRows, emptyCatalog, nextCatalogGeneration, shareRead, showCatalog, showWaiting } from './memory';
import { androidCatalogAvailable, androidCatalogScope, canPreviewAndroidCatalogBackup, isCatalogDenied } from './scope';

/** Reads the phone's own copy of the catalogue into memory. */

const pageSize = 100;

interface Copy {
  resource: ProjectedDatabaseResource;
  status: ProductBackupStatus;
  /** Names the copy in this very state, and who reads it. */
  key: string;
  /** Shown until the products of the connected database have come. */
  preview: boolean;
}

const mayRead = (preview: boolean): boolean =>
  preview ? canPreviewAndroidCatalogBackup() : isAndroidOfflineProductLookup();

/** Null where there is none that may be read; without the preview the inquiry says why. */
function openCopy(preview: boolean): Copy | null {
  const resource = androidProductBackupResource();
  const lease = phoneCopyLease(resource);
  try {
    // Thrown to be caught below, so that a missing right and a failing status check end alike: in
    // a message, or in silence for a preview.
    if (!resource || !lease || isCatalogDenied()) throw new Error('这台手机现在不能用商品备份，请联网后再试。');
    const status = services.verifiedAndroidBackupStatus(resource);
    const parts = [resource.id, lease.user_id, lease.device_id, status.last_success, androidCatalogScope()];
    return { resource, status, key: parts.join('|'), preview };
  } catch (error) {
    if (!preview) services.showOfflineProductSearchMessage(connectionErrorText(error));
    return null;
  }
}

export async function loadAndroidOfflineCatalog({ force = false, preview = false } = {}): Promise<boolean> {
  if (isSunmiHandheldMode()) return false;
  services.synchronizeDatabaseBackupScope();
  const copy = document.hidden || !mayRead(preview) ? null : openCopy(preview);
  if (!copy) return false;
  const running = state.androidOfflineCatalogPromise;
  // A preview doesn't share the read of a chosen copy, because they differ in what mayRead asks
  // and in whether a failure is told.
  if (running?.key === copy.key && running.preview === preview) return running.promise;
  const isShown = state.androidCatalogOffline && state.androidCatalogLoaded;
  if (!force && isShown && state.androidCatalogLoadKey === copy.key) {
    state.androidCatalogPreview = preview;
    services.applyAndroidCatalogQuery();
    return true;
  }
  return beginRead(copy);
}

function beginRead(copy: Copy): Promise<boolean> {
  const { key, preview, status } = copy;
  // A copy on screen stays while it is read again. Other rows no longer count as loaded, since the
  // state set below would pass them off as the phone's.
  const hadCopy = androidCatalogAvailable() && state.androidCatalogOffline === true;
  if (!hadCopy && state.androidCatalogLoadKey && state.androidCatalogLoadKey !== key) emptyCatalog();
  if (!hadCopy) state.androidCatalogLoaded = false;
  nextCatalogGeneration();
  Object.assign(state, {
    androidCatalogOffline: true,
    androidCatalogPreview: preview,
    androidCatalogBackupTime: status.last_success,
  });
  showWaiting('正在打开手机里的商品…');
  // Has to follow nextCatalogGeneration, so that it holds this read's own number; held earlier, it
  // would be outdated at once.
  const isSame = holdCurrent(() => state.androidCatalogGeneration, androidCatalogScope);
  const promise = readAndShow(copy, () => isSame() && mayRead(preview));
  return shareRead('androidOfflineCatalogPromise', { key, preview, promise });
}

async function readAndShow(copy: Copy, isCurrent: CurrencyTest): Promise<boolean> {
  const rows = await readWholeCopy(copy, isCurrent).catch((error: unknown) => {
    // Instead of the preview the database is read.
    const isAwaited = !copy.preview && isCurrent() && !androidCatalogAvailable();
    if (isAwaited) services.showInquiryMessage('failed', connectionErrorText(error));
    throw error;
  });
  if (!rows) return false;
  const { key, preview } = copy;
  const writes = window.VarnoAndroidCatalogWrites;
  const merged = writes?.merge(androidCatalogScope(), rows, { backup: true }) ?? rows;
  await services.prepareInquiryCatalogue(merged);
  // Another read may have begun during the preparation, and its rows must not be overwritten by
  // these.
  if (!isCurrent()) return false;
  showCatalog(merged, key, { offline: true, preview });
  services.renderOfflineProductDraftCard();
  services.renderOwnDatabaseStatus(state.dashboard);
  return true;
}

/** Null once nobody wants it any more. Half a catalogue is never taken for the whole one. */
async function readWholeCopy(
  { resource, status, preview }: Copy,
  isCurrent: CurrencyTest,
): Promise<InquiryRow[] | null> {
  const collected = new CollectedRows();
  for (let offset = 0; ; ) {
    await nextTurn();
    if (document.hidden || !isCurrent()) return null;
    const page = services.searchOfflineProductBackup('', offset, pageSize, { preview });
    // Asked before the page is judged, so a read that lost its permission during the call ends in
    // null, not in an error.
    if (!isCurrent()) return null;
    if (!page) throw new Error('手机里的商品备份现在不能读取，请联网后再试。');
    collected.add(page.items);
    if (!page.has_more) break;
    // Written as a negation so that a missing or NaN next_offset is refused too: comparing either
    // with a number is false.
    if (page.items.length === 0 || !(page.next_offset > offset)) throw new Error(incomplete);
    offset = page.next_offset;
  }
  const { rows } = collected;
  // Pages of two states could otherwise be mixed. This comes before the count, so that a renewed
  // copy isn't called incomplete.
  if (preview && !isSameCopy(services.verifiedAndroidBackupStatus(resource), status)) {
    throw new Error('手机里的商品备份刚刚更新，请再查一次。');
  }
  // CollectedRows drops blank and repeated barcodes, so 250 announced products with one barcode
  // twice give 249 rows and are refused.
  if (rows.length !== Number(status.item_count)) throw new Error(incomplete);
  return rows;
}

const incomplete = '手机里的商品备份不完整，请联网后重新备份。';

const isSameCopy = (one: ProductBackupStatus, other: ProductBackupStatus): boolean =>
  one.last_success === other.last_success && Number(one.item_count) === Number(other.item_count);
