import { isAndroidOfflineProductLookup } from '../../core/host/mode';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { isEditorOpen } from '../../core/navigation/product-editor';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { currentUser } from '../../core/rights/scoped-identity';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { searchProducts } from '../lists/requests';
import { typedQuery } from '../search-box/box';
import { inquirySearchMode } from '../search-box/modes';

/** A search that finds exactly one product opens it by itself, once. */

const confirmationMs = 12_000;

/** Everything that a search was asked under: a result is opened only while all of it still holds. */
export function inquirySingleResultContext(): string {
  return JSON.stringify([
    String(currentUser()?.id ?? ''),
    services.posProductMetadataCacheKey(),
    chosenStoreId(),
    inquirySearchMode(),
    typedQuery(),
    state.marketPrimaryCategory,
    state.marketSecondaryCategory,
    isAndroidOfflineProductLookup(),
  ]);
}

interface SingleResultOptions {
  /** The rows are everything that the search can find. */
  complete?: boolean;
  /** They came from a list in memory, which may lack newer products. */
  verifyOnline?: boolean;
}

const onlyBarcode = (): string => {
  const [row, another] = state.marketSearchRows;
  return row && !another ? String(row.barcode ?? '').trim() : '';
};

export async function openUniqueInquiryResult(
  requestId: number,
  context: string,
  { complete = false, verifyOnline = false }: SingleResultOptions = {},
): Promise<boolean> {
  const barcode = complete ? onlyBarcode() : '';
  const isCurrent = (): boolean =>
    barcode !== '' &&
    state.globalSearchRequestId === requestId &&
    inquirySingleResultContext() === context &&
    !state.batchRetailEditMode &&
    !window.VarnoBatchPriceWorkspace?.isActive() &&
    onlyBarcode() === barcode;
  const mayOpen = (): boolean => isCurrent() && state.uniqueResultOpenedRequestId !== requestId && !isEditorOpen();
  const markOpened = (): void => {
    state.uniqueResultOpenedRequestId = requestId;
    state.marketSelectedBarcode = barcode;
  };

  try {
    if (!mayOpen()) return false;
    if (isAndroidOfflineProductLookup()) {
      markOpened();
      return await services.openAndroidBackupProduct(barcode);
    }
    if (!services.selectedDatabaseMayWrite()) return false;
    if (verifyOnline && !(await isOnlyOneOnServer(barcode))) return false;
    if (!mayOpen() || !services.selectedDatabaseMayWrite()) return false;
    if (!(await makeWritable(isCurrent)) || !mayOpen()) return false;
    markOpened();
    await services.openPosProductEditor(barcode, {
      isCurrent: () => isCurrent() && services.selectedDatabaseMayWrite() && services.canUseSelectedDatabaseWrite(),
    });
    return true;
  } catch {
    // The list stays, and the product can be opened from it.
    return false;
  }
}

async function isOnlyOneOnServer(barcode: string): Promise<boolean> {
  const mode = inquirySearchMode();
  if (services.canUseBackupFirstProduct() || (mode !== 'keyword' && mode !== 'internal')) return true;
  const query = { q: typedQuery(), mode, store_id: chosenStoreId(), limit: 2, offset: 0 };
  const rows = await withinAnswerLimit((signal) => searchProducts(query, { signal }), confirmationMs);
  return rows.length === 1 && String(rows[0]?.barcode ?? '').trim() === barcode;
}

/** The connection may have become a reading one since the search began. */
async function makeWritable(isCurrent: () => boolean): Promise<boolean> {
  if (!services.canUseSelectedDatabaseWrite() && state.databaseAccess) {
    await services.syncSelectedDatabaseConnection(state.databaseAccess, { force: true, isCurrent });
  }
  return services.canUseSelectedDatabaseWrite();
}
