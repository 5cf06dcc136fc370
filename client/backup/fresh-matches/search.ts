import { connectionErrorText } from '../../core/connection-errors';
import { isAndroidOfflineProductLookup, isSunmiHandheldMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { InquirySearchMode } from '../../inquiry/services';
import { androidProductBackupResource, phoneCopyLease } from '../phone-copy/resource';
import { applyAndroidCatalogQuery } from './catalogue-query';
import { showLine } from './copy-lines';
import { startAndroidFreshQuery } from './fresh-query';
import { lookupAndroidSupplierCode } from './supplier-codes';

/** What the phone answers to a search: from its list of all products, or from its copy while there is no database. */

/** The list answers at once, then the database; true when that is all there is to find. */
export async function searchAndroidCatalog({ id, isCurrent }: { id: number; isCurrent(): boolean }): Promise<boolean> {
  // Where the connection or all products must come first, what is at hand answers meanwhile.
  if (state.databaseDetectionPending || !services.canPreviewAndroidCatalogBackup()) applyAndroidCatalogQuery();
  // Whatever way the list was brought up to date, it has been searched by then.
  if (!(await services.refreshAndroidCatalog({ searchRequested: true })) || !isCurrent()) return false;
  const isNothingFound = (): boolean => state.marketSearchRows.length === 0;
  if (state.marketSearchMode === 'supplier-item' && isNothingFound()) {
    await lookupAndroidSupplierCode(state.marketSearchQuery);
    if (!isCurrent()) return false;
    applyAndroidCatalogQuery();
  }
  if (!isNothingFound()) services.finishInquirySearchProgress(id);
  return state.androidCatalogFullRead === true || (await startAndroidFreshQuery()) === true;
}

export async function searchAndroidProductBackup({
  mode,
  query,
}: {
  mode: InquirySearchMode;
  query: string;
}): Promise<boolean> {
  try {
    requireReadableCopy();
    if (mode === 'keyword') return await findInCopy(query);
    await openCode(query.replace(/\s/g, ''));
    return true;
  } catch (error) {
    services.showOfflineProductSearchMessage(`不能用手机备份查询：${connectionErrorText(error)}`);
    return false;
  }
}

function requireReadableCopy(): void {
  const resource = androidProductBackupResource();
  if (!resource) throw new Error('这个商品数据库没有手机备份。');
  if (!phoneCopyLease(resource)) throw new Error('这台手机的离线授权不包括查看商品，请联网后再试。');
  services.verifiedAndroidBackupStatus(resource);
}

async function findInCopy(words: string): Promise<boolean> {
  if (isSunmiHandheldMode()) {
    services.loadSunmiHandheldOfflineMatches(words);
    return true;
  }
  const isListed = await services.loadAndroidOfflineCatalog();
  // Whoever is connected again by now reads the products from the database.
  if (!isListed && isAndroidOfflineProductLookup()) throw new Error('手机里的商品没有读出来，请再查一次。');
  return isListed;
}

async function openCode(code: string): Promise<void> {
  for (const barcode of new Set([code, code.replace(/^0+/, '')])) {
    if (!barcode || !(await openAndroidBackupProduct(barcode))) continue;
    // The product stays in the list when its page is closed.
    state.marketSearchQuery = barcode;
    const product = isSunmiHandheldMode() ? services.readOfflineProductBackup(barcode) : null;
    if (product) state.marketSearchRows = [product];
    applyAndroidCatalogQuery();
    return;
  }
  state.marketSearchRows = [];
  const isCode = /^\d+$/.test(code);
  const advice = isCode ? '连接商品数据库后可以再查一次。' : '这里只查条码，按名称查请点“关键词”。';
  const title = `手机备份里没有条码 ${code}`;
  services.showInquiryMessage('blank', title, advice);
  // On a handheld terminal the table's words stand below the screen.
  showLine('#globalSearchStatus', title);
  await services.showOfflineNewProductPrompt(code);
}

export async function openAndroidBackupProduct(barcode: string): Promise<boolean> {
  if (await services.openWaitingSave(barcode)) return true;
  if (await services.tryOpenOfflinePosProductDraft(barcode)) return true;
  const product = services.readOfflineProductBackup(barcode);
  return product ? services.showOfflineProductBackup(product) : services.openWaitingCreation(barcode);
}
