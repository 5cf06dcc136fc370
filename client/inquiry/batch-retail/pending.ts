import { editorPaths } from '../../../contract/editor';
import { $ } from '../../core/dom';
import { isWindowsFullCatalogMode } from '../../core/host/mode';
import { areaReady } from '../../core/later-areas';
import { refusals } from '../../core/requests/refusals';
import { showFailure } from '../../core/requests/show-failure';
import { provide, services } from '../../core/services';

/** Before every change of a price, wherever it is typed. */
export function requireOnlinePriceChange(): boolean {
  if (isWindowsFullCatalogMode() && services.databaseBackupReadOnly()) {
    services.notice(refusals.readOnlyBackup, true);
    return false;
  }
  // The store's own network needs no internet.
  if (services.databaseRequestRoute(`${editorPaths.product}0`, 'PATCH').isLanDirect) return true;
  if (!window.LumatraOffline?.isOffline && navigator.onLine !== false) return true;
  services.notice('现在没有网络，不能修改价格。请联网后再试。', true);
  // One request that failed is enough for this mark, and one that is answered takes it away: before the next press.
  services.refreshOwnDatabaseStatus().catch(() => {});
  return false;
}

/** Choosing products loads later; a press on its switch that comes sooner is answered once it is there. */
export function provideBatchRetailPending(): void {
  provide({
    requireOnlinePriceChange,
    // No product is chosen before the choosing is there.
    toggleBatchRetailProduct: () => {},
    renderBatchRetailControls: () => {},
    resetBatchRetailSelection: () => {},
  });
  const modeSwitch = $<HTMLInputElement>('#batchRetailSwitch');
  modeSwitch?.addEventListener('change', () => {
    areaReady('batch-prices').catch((error: unknown) => {
      modeSwitch.checked = false;
      showFailure(error);
    });
  });
}
