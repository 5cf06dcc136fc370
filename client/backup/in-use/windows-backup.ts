import type { DatabaseBackupSnapshot } from '../../../contract/backup';
import type { InquiryRow } from '../../../contract/inquiry';
import type { CurrencyTest } from '../../core/current';
import { isWindowsFullCatalogMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { DatabaseBackupScope } from '../services';
import { readWholeWindowsBackup } from './local-backup';

/** Ends the reads of the inquiry's lists that are under way; what they still answer is dropped. */
export function stopWindowsCatalogueReads(): void {
  state.marketFullLoadRead?.abort();
  state.marketPageRead?.abort();
  state.marketFullLoadGeneration += 1;
  // A read that was replaced doesn't clean up after itself, and whoever asks next would be given its answer.
  state.marketFullLoadPromise = null;
}

/** Brings the whole backup into the desktop's list; false when nobody wants it any more. */
export async function loadChosenWindowsBackup(
  scope: DatabaseBackupScope,
  backup: DatabaseBackupSnapshot,
  isCurrent: CurrencyTest,
): Promise<boolean> {
  const rows = await readWholeWindowsBackup(scope, backup, isCurrent);
  if (!rows) return false;
  stopWindowsCatalogueReads();
  state.marketFullLoadKey = services.currentWindowsMarketLoadKey();
  state.marketAllRows = rows;
  state.marketFullReady = true;
  state.marketSavedRow = null;
  state.chosenWindowsBackup = { scope, backup };
  services.applyWindowsFullMarketQuery();
  services.renderOwnDatabaseStatus(state.dashboard);
  return true;
}

/** The server narrows a live list to the chosen categories; a backup always holds the whole shop. */
export function applyChosenWindowsBackupQuery(): void {
  if (services.applyInquirySimilarQuery()) return;
  const rows = state.marketAllRows.filter(services.isInChosenCategories);
  state.marketSearchRows = services.filterWindowsMarketRows(rows, state.marketSearchQuery, state.marketSearchMode);
  services.renderMarketSearchRows();
}

function findProduct(barcode: string): InquiryRow | undefined {
  const exact = state.marketAllRows.find((row) => String(row.barcode) === barcode);
  if (exact) return exact;
  const short = (code: string): string => code.replace(/^0+/, '');
  return state.marketAllRows.find((row) => short(String(row.barcode)) === short(barcode));
}

export function showChosenWindowsBackupProduct(barcode: string): boolean {
  if (!isWindowsFullCatalogMode() || !services.usingChosenDatabaseBackup()) return false;
  const row = findProduct(String(barcode));
  if (!row) {
    services.notice('备份里没有这个商品，重新连接数据库后可以再查一次。', true);
    return false;
  }
  return services.showOfflineProductBackup(
    { ...row, offline_details_complete: true },
    { note: '这是本机备份里的资料，只能查看。' },
  );
}
