/*
 * Looks up the products behind a supplier's own item code and lists them in the inquiry table. The
 * entry function refuses what can't be asked, takes over the inquiry and makes sure that supplier
 * and catalogue share a database; findItems then reads the items and fills the shared state. Every
 * wait may let a newer question in, so the request number and the conditions of the question are
 * compared again before anything is shown.
 */
import type { InquiryRow } from '../../../contract/inquiry';
import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { isAndroidOfflineProductLookup, isSunmiHandheldMode } from '../../core/host/mode';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { SupplierItems } from '../../purchase/services';
import { typedQuery } from '../search-box/box';
import { inquirySearchMode, setInquirySearchMode } from '../search-box/modes';
import { enableSearchButton, showSearchStatus, takeOverInquiry } from '../search-box/progress';

/** On the phone: the store's products that a supplier sells under a code of its own. */

export async function runAndroidSupplierItemInquirySearch(): Promise<void> {
  const refuse = (message: string): void => services.notice(message, true);
  const search = window.VarnoSupplierItemSearch;
  const supplier = search?.selected();
  const query = typedQuery();
  if (!search || !supplier) return refuse('请先选择供应商。');
  if (!query) return refuse('请输入供方货号。');
  if (isAndroidOfflineProductLookup() || !services.androidCatalogOnline()) {
    return refuse('供方货号查询需要连接商品数据库，请重新连接后再查。');
  }
  // Stands after the refusals above, so a search that can't start leaves the running one alone,
  // and before findItems, which notes the request number.
  takeOverInquiry();
  const database = services.androidCatalogIdentity();
  // An empty identity can't be compared, so the search goes on. A supplier of another database is
  // cleared and the mode goes back to barcode.
  if (database && database !== String(supplier.resource)) {
    search.clear();
    setInquirySearchMode('barcode', { focus: false });
    return refuse('这个供应商属于另一个商品数据库，请重新选择。');
  }
  await findItems(query, () => search.search(query));
}

async function findItems(query: string, read: () => Promise<SupplierItems>): Promise<void> {
  const storeId = chosenStoreId();
  const isHandheld = isSunmiHandheldMode();
  // Off the handheld the last entry is always false and so never ends the question.
  const isCurrent = holdCurrent(
    () => state.globalSearchRequestId,
    inquirySearchMode,
    chosenStoreId,
    () => isHandheld && services.androidCatalogScope(),
  );
  const requestId = state.globalSearchRequestId;
  enableSearchButton(false);
  showSearchStatus('正在查找供方货号…');
  try {
    await services.ensureInquiryDatabaseAccess();
    const { items, total, supplier } = await read();
    if (!isCurrent()) return;
    // Off the handheld the catalogue is refreshed first, because the rows below are taken from it.
    if (!isHandheld && !(await services.refreshAndroidCatalog({ searchRequested: true }))) return;
    // Asked again, since the refresh may have taken long enough for another question.
    if (!isCurrent()) return;
    Object.assign(state, { marketSearchQuery: query, marketSearchMode: 'supplier-item', marketSearchStoreId: storeId });
    state.marketSearchRows = supplierItemRows(items, state.androidCatalogRows ?? []);
    state.marketRecentMode = false;
    state.marketSelectedBarcode = null;
    if (isHandheld) services.cancelSunmiHandheldQuery();
    services.resetBatchRetailSelection();
    services.renderMarketSearchRows();
    showSearchStatus(`${supplier.name}：找到 ${total} 件商品`);
  } catch (error) {
    // The failure of an overtaken search is kept quiet.
    if (state.globalSearchRequestId !== requestId) return;
    const message = `供方货号查询失败：${connectionErrorText(error)}`;
    showSearchStatus(message);
    services.notice(message, true);
  } finally {
    // A newer search looks after the button itself.
    if (state.globalSearchRequestId === requestId) enableSearchButton(true);
  }
}

/** Each product once, as the phone's catalogue knows it; what it lacks is at least named. */
function supplierItemRows(items: SupplierItems['items'], catalogue: readonly InquiryRow[]): InquiryRow[] {
  const known = new Map(catalogue.map((row) => [String(row.barcode), row]));
  const rows = new Map<string, InquiryRow>();
  for (const { barcode, name } of items) {
    const code = String(barcode ?? '');
    // The first item with a barcode wins and empty barcodes are skipped: 5, 5 and an empty one
    // give one row.
    if (code && !rows.has(code)) rows.set(code, known.get(code) ?? { barcode: code, name: name || '未命名商品' });
  }
  return [...rows.values()];
}
