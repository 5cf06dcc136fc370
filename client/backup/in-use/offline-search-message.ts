import { $ } from '../../core/dom';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { currentCatalogFailure } from '../../core/requests/catalog-read-failure';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { currentDatabaseBackupScope } from './scope';

const offlineHint = (): string =>
  hasPhoneCopy()
    ? '商品数据库没有连接。可以使用本机备份查询，或者点右上角的连接状态重新连接。'
    : '商品数据库没有连接。点右上角的连接状态，可以重新连接。';

function hasPhoneCopy(): boolean {
  const resource = services.androidProductBackupResource();
  try {
    return resource !== null && services.verifiedAndroidBackupStatus(resource).complete === true;
  } catch {
    return false;
  }
}

/** The phone has no database to search, and its backup isn't in use either. */
function isPhoneOffline(): boolean {
  if (!isAndroidFullCatalogMode() || state.androidCatalogOffline) return false;
  const isLost = state.databaseConnection?.mode === 'unavailable' || state.databaseConnectionFailed === true;
  // Whose copy is shut is told why.
  return (isLost || currentCatalogFailure() !== null) && currentDatabaseBackupScope().authorized;
}

function clearResults(): void {
  state.marketTextSearchMode = false;
  state.marketSearchHasMore = false;
  state.marketSearchRows = [];
  state.marketDisplayRows = [];
  state.marketSearchLoading = false;
  state.barcodeLookupPendingRequestId = null;
}

export function showOfflineProductSearchMessage(message: string): void {
  clearResults();
  const isOffline = isPhoneOffline();
  services.showInquiryMessage('failed', isOffline ? offlineHint() : message);
  const line = $('#globalSearchStatus');
  if (line) line.textContent = isOffline ? '' : message;
  line?.classList.toggle('hidden', isOffline);
  services.renderOfflineProductDraftCard();
}

/** Nobody has asked for anything: what is listed stays where it is, below the bar that tells of a lost database. */
export function showCatalogueFailure(message: string): void {
  const isListed = services.androidCatalogAvailable() && state.marketSearchRows.length > 0;
  if (isListed) services.renderOfflineProductDraftCard();
  else showOfflineProductSearchMessage(message);
}
