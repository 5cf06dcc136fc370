/*
 * Gathers what the batch price workspace needs of the inquiry table, the product editor and the
 * scanner into one object. Nearly every member passes its call on to a service at the time of the
 * call, with the fixed arguments that this workspace needs. The two permission checks show their
 * own refusals and answer with a boolean, so the workspace merely has to stop on false. Table
 * preferences and sort come from the shared state, with a fallback when it holds none.
 */
import type { PermissionCode } from '../../../contract/database';
import type { PosProduct } from '../../../contract/editor';
import type { InquiryRow } from '../../../contract/inquiry';
import type { InquirySearchMode, InquirySort, InquiryTablePreferences, ScanOptions } from '../../inquiry/services';
import { money } from '../../ui/numbers/amounts';
import { chosenStoreId } from '../navigation/chosen-store';
import { type Services, services } from '../services';
import { state } from '../state';

/** Newest change first, as the inquiry shows its rows. */
const defaultSort: InquirySort = { key: 'source_updated_at', type: 'date', direction: 'desc' };

/**
 * What is read as a fallback isn't stored in the state here, so it is read again at each call
 * until the state has some.
 */
function tablePreferences(): InquiryTablePreferences {
  return state.inquiryTablePreferences ?? services.readInquiryTablePreferences();
}

/** Owners may do everything; others what the way in use allows them. */
function lacksPermission(permission: PermissionCode): boolean {
  const resource = services.inquiryStoreDatabaseResource();
  if (!resource || resource.is_owner) return false;
  // An empty effective list still wins over permissions, as it isn't null: with effective [] and
  // permissions ['batch_price'] the permission is lacking. With neither list, everything is
  // lacking.
  return !(resource.effective_permissions ?? resource.permissions ?? []).includes(permission);
}

function refuse(message: string): false {
  services.notice(message, true);
  return false;
}

/**
 * The order decides which reason the user sees: a local backup comes before a failed connection,
 * and that before a missing permission. For the online check no notice is added here.
 */
function canWrite(): boolean {
  if (services.databaseBackupReadOnly()) return refuse('当前使用本机备份，请重新连接商品数据库后再批量改价');
  if (!services.requireOnlinePriceChange()) return false;
  if (!services.canUseSelectedDatabaseWrite()) return refuse('数据库连接失败，请重新连接后再尝试批量改价');
  return lacksPermission('batch_price') ? refuse('当前设备没有批量改价权限') : true;
}

/**
 * Asks about the permission alone; the connection and a backup in use play no part.
 */
function canPrint(): boolean {
  return lacksPermission('print_labels') ? refuse('当前设备没有打印价签的权限，请联系店主开通') : true;
}

/** What the workspace for changing many prices at once uses of the inquiry and the editor. */
export const batchPriceWorkspace = {
  retailValidation: () => services.retailEndingConfirmationEnabled(),
  loadMetadata: () => services.loadPosProductMetadata(),
  unitDisplayName: (unit: { code: string; name: string }) => services.posUnitDisplayName(unit),
  // The query is matched against the code, the name as displayed and the raw name, so the unit's
  // own name is passed on as rawName.
  unitMatchesQuery: (unit: { code: string; name: string }, query: string) =>
    services.posUnitMatchesQuery(
      { code: unit.code, name: services.posUnitDisplayName(unit), rawName: unit.name },
      query,
    ),
  searchMode: () => services.inquirySearchMode(),
  // Asks for the mode without taking the focus and without keeping it as the user's choice.
  setSearchMode: (mode: InquirySearchMode) => services.setInquirySearchMode(mode, { focus: false, persist: false }),
  searchParams: (query: URLSearchParams) => services.applyProductCategoryParams(query),
  clearSearchCategory: () => services.clearProductCategorySelectionForInquirySearch(),
  tablePreferences,
  // Works on a copy, so the caller's row stays as it is. An empty source_updated_at is replaced by
  // updated_at as well, not just a missing one.
  renderRow: (row: InquiryRow) =>
    services.marketRowHtml(
      { ...row, source_updated_at: row.source_updated_at || row.updated_at },
      tablePreferences(),
      false,
      false,
    ),
  applyTablePreferences: () => services.applyInquiryTablePreferences(),
  sortRows: (rows: InquiryRow[]) => services.sortedInquiryRows(rows, state.marketSort ?? defaultSort),
  restoreTable: () => services.takeInquiryListBack(),
  // Changes with the metadata scope or the permission version, so work begun under one key can be
  // told from the present context. Without a session the key ends in the bare separator.
  contextKey: () => `${services.posProductMetadataCacheKey()}|${state.databaseAccessSession?.permission_version ?? ''}`,
  storeId: chosenStoreId,
  canWrite,
  canPrint,
  formatMoney: money,
  parseMoney: (value: unknown) => services.parsePosMoneyValue(value),
  confirmBelowCost: (...details: Parameters<Services['confirmPosRetailBelowCost']>) =>
    services.confirmPosRetailBelowCost(...details),
  openScanner: (options?: ScanOptions) => services.openBarcodeScanner('batch-price', options),
  stopScanner: () => services.stopBarcodeScanner(),
  prepareScanFeedback: () => services.prepareBatchScanFeedback(),
  showScanRecognized: (code: string) => services.showBatchScanRecognized(code),
  showScanError: (code: string) => services.showBatchScanError(code),
  showScanProduct: (product: InquiryRow) => services.showBatchScanProduct(product),
  // The product shown before is hidden first, then the missing one is announced.
  showScanMissing: () => {
    services.hideBarcodeScannerProduct();
    services.showBarcodeScannerMissingProduct();
  },
  applyProducts: (products: PosProduct[]) => services.applyProductsToInquiry(products),
};
