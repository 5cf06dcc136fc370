/*
 * When another store is picked, the reads and lists of the former one are dropped, the database of
 * the new one is connected if it isn't yet, and the current search runs again. The chosen store is
 * noted at the start and compared after the connecting, since the user may pick yet another store
 * meanwhile. Refusals and failures appear in the list and as a notice.
 */
import { connectionErrorText } from '../../core/connection-errors';
import { $ } from '../../core/dom';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { writeText } from '../../core/storage';
import { ensureProductCategorySelection } from '../categories/filter';
import { resetMarketTextSearchPaging } from '../lists/product-lists';
import { runInquirySearch } from '../search/search';
import { inquirySearchInput } from '../search-box/box';
import { inquirySearchMode, setInquirySearchMode } from '../search-box/modes';
import { hideSearchStatus, takeOverInquiry } from '../search-box/progress';

/** Another store: nothing of the last one stays on screen, and what stands in the box is looked for in the new one. */

function leaveSupplierSearch(): void {
  window.VarnoSupplierItemSearch?.clear();
  // Words typed for a supplier's item are given up together with that mode; in other modes they
  // stay in the box for the search that follows.
  if (inquirySearchMode() !== 'supplier-item') return;
  const input = inquirySearchInput();
  if (input) input.value = '';
  setInquirySearchMode('barcode', { focus: false });
}

function leaveLists(): void {
  // The inquiry is taken over and the reads under way are aborted before the rows are emptied, so
  // that the lists are cleared after their sources have been told to stop.
  takeOverInquiry();
  state.marketPageRead?.abort();
  state.marketFullLoadRead?.abort();
  resetMarketTextSearchPaging();
  Object.assign(state, {
    marketSearchRows: [],
    marketDisplayRows: [],
    marketAllRows: [],
    marketFullReady: false,
    marketSelectedBarcode: null,
    marketRecentMode: false,
  });
  hideSearchStatus();
  services.showInquiryMessage('reading', '正在打开这家门店的商品…');
}

/**
 * Both ids are compared as text, so 7 and '7' are the same database.
 */
const isConnected = (resourceId: unknown): boolean =>
  String(state.databaseConnection?.resource_id ?? '') === String(resourceId);

function refuse(message: string): void {
  services.showInquiryMessage('failed', message);
  services.notice(message, true);
}

async function handleInquiryStoreSelectionChange(): Promise<void> {
  if (isAndroidFullCatalogMode()) leaveSupplierSearch();
  services.synchronizeDatabaseBackupScope();
  const storeId = chosenStoreId();
  const resource = services.inquiryStoreDatabaseResource(storeId);
  leaveLists();
  state.marketCategoryStoreId = '';
  ensureProductCategorySelection(storeId);
  services.resetBatchRetailSelection({ exitMode: true });
  writeText('lumatraInquiryStore', storeId);
  try {
    if (resource && !isConnected(resource.id)) await services.selectDatabaseResource(resource.id);
    // A later choice has started its own run of this handler, so this one stops without a word.
    if (chosenStoreId() !== storeId) return;
    services.updatePriceStoreSourceNote();
    // The connecting can end without an error and still leave another database connected, hence
    // the second look.
    if (resource && !isConnected(resource.id)) {
      refuse('没有连上这家门店的商品数据库，请稍后再试或换一家门店。');
      return;
    }
    const { mode, label, reason } = state.databaseConnection ?? {};
    // A chosen backup can be searched although the database is unavailable.
    if (mode === 'unavailable' && !services.usingChosenDatabaseBackup()) {
      services.showInquiryMessage('failed', label || '这家门店的商品数据库没有连接。', reason);
      return;
    }
    await runInquirySearch();
  } catch (error) {
    // The search runs inside the try as well, so its errors end here; those of a store already
    // left are not shown.
    if (chosenStoreId() === storeId) refuse(connectionErrorText(error));
  }
}

export function startStoreChoice(): void {
  $('#priceStoreSelect')?.addEventListener('change', () => void handleInquiryStoreSelectionChange());
}
