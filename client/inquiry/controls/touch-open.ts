/*
 * A tap on a product row opens its editor, or answers false so that the caller just selects the
 * row. Without a connection the product comes from the phone's backup. Otherwise the tap gets a
 * generation number, the database is reconnected if the user may write but the connection can't,
 * and the editor opens if the tap is still the latest for the same user and store.
 */
import { isAndroidOfflineProductLookup } from '../../core/host/mode';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { showFailure } from '../../core/requests/show-failure';
import { currentUser } from '../../core/rights/scoped-identity';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { stopEvent } from '../../core/taken-event';
import { markSelectedRow, shouldOpenMarketProductOnTap } from '../rows/selection';

/** A finger on a product opens it, after the connection has been made fit for what the user may do. */

const overlayAfterMs = 120;

/**
 * Goes up with each tap that starts an opening through the database; an older tap sees the
 * difference and gives way.
 */
let generation = 0;
let opening: { scope: string; barcode: string } | null = null;

const scopeKey = (): string => JSON.stringify([currentUser()?.id ?? '', chosenStoreId()]);

/** True when the tap has been dealt with; otherwise it only chooses the row. */
export async function tryOpenMarketProductFromTouch(row: HTMLElement, event: Event): Promise<boolean> {
  const barcode = row.dataset.barcode ?? '';
  if (!barcode || !shouldOpenMarketProductOnTap(event)) return false;
  if (isAndroidOfflineProductLookup()) {
    stopEvent(event);
    await openFromBackup(barcode);
    return true;
  }
  if (!services.selectedDatabaseMayWrite() && !services.canUseSelectedDatabaseRead()) return false;
  // The event must be stopped before the first await, because afterwards the browser has already
  // passed it on.
  stopEvent(event);
  const scope = scopeKey();
  // A second tap on the product that is already opening is swallowed and doesn't start it again.
  if (opening?.scope === scope && opening.barcode === barcode) return true;
  generation += 1;
  const own = generation;
  const attempt = { scope, barcode };
  opening = attempt;
  try {
    await openWhenWritable(row, barcode, () => generation === own && scopeKey() === scope);
  } finally {
    // A tap on another product may have put its own attempt here, which must stay.
    if (opening === attempt) opening = null;
  }
  return true;
}

async function openFromBackup(barcode: string): Promise<void> {
  try {
    const isOpen = await services.openAndroidBackupProduct(barcode);
    if (!isOpen) services.notice('手机备份里没有这件商品的资料。', true);
  } catch (error) {
    showFailure(error);
  }
}

async function openWhenWritable(row: HTMLElement, barcode: string, isCurrent: () => boolean): Promise<void> {
  try {
    const mayChange = services.selectedDatabaseMayWrite();
    if (state.databaseAccess && mayChange && !services.canUseSelectedDatabaseWrite()) await reconnect(isCurrent);
    if (!isCurrent()) return;
    // If the reconnecting brought no right to write, reading is still enough to open the product.
    if (!services.canUseSelectedDatabaseWrite() && !services.canUseSelectedDatabaseRead()) {
      services.notice(state.databaseConnection?.reason || '商品数据库没有连接，暂时不能打开商品。', true);
      return;
    }
    state.marketSelectedBarcode = barcode;
    markSelectedRow(row);
    await services.openPosProductEditor(barcode);
  } catch (error) {
    if (isCurrent()) showFailure(error);
  }
}

async function reconnect(isCurrent: () => boolean): Promise<void> {
  const own = generation;
  // A reconnection that ends within 120 ms shows no overlay.
  const timer = setTimeout(() => {
    if (isCurrent()) services.showPosProductLoading(state.databaseConnection?.mode);
  }, overlayAfterMs);
  try {
    await services.syncSelectedDatabaseConnection(state.databaseAccess, { force: true, isCurrent });
  } finally {
    clearTimeout(timer);
    // The bare generation is compared, not isCurrent: after a change of store isCurrent is false,
    // and the overlay would stay up. A newer tap looks after the overlay itself.
    if (generation === own) services.hidePosProductLoading();
  }
}
