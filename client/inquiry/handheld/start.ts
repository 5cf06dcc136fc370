import { connectionErrorText } from '../../core/connection-errors';
import { isAndroidApp, isAndroidFullCatalogMode, isSunmiHandheldMode } from '../../core/host/mode';
import { areaReady, provideLater } from '../../core/later-areas';
import { provide, services } from '../../core/services';
import { leaveSunmiHandheldCopy, readSunmiHandheldPage, runSunmiHandheldCategoryQuery } from './category-query';
import { loadSunmiHandheldOfflineMatches } from './copy';
import {
  cancelSunmiHandheldQuery,
  clearSunmiHandheldInquiry,
  renderSunmiHandheldIdle,
  sunmiHandheldQueryIsCurrent,
} from './list';
import { startHandheldSwitches } from './switches';

/** As a phone it holds the whole shop again. */
function changeWayOfWorking(): void {
  clearSunmiHandheldInquiry();
  if (isSunmiHandheldMode() || !isAndroidFullCatalogMode()) return;
  services.refreshAndroidCatalog({ force: true }).catch((error: unknown) => {
    services.notice(`商品没有重新读取：${connectionErrorText(error)}`, true);
  });
}

/** The inquiry on a terminal with a scanner of its own. */
export function startHandheld(): void {
  provide({
    sunmiHandheldQueryIsCurrent,
    renderSunmiHandheldIdle,
    clearSunmiHandheldInquiry,
    cancelSunmiHandheldQuery,
    runSunmiHandheldCategoryQuery,
    readSunmiHandheldPage,
    leaveSunmiHandheldCopy,
    loadSunmiHandheldOfflineMatches,
  });
  startHandheldSwitches();
  window.addEventListener('varno-sunmi-handheld-change', changeWayOfWorking);
  provideLater('hardware-scans', 'receiveHardwareScan', 'openSunmiHardwareBarcode');
  // The first product may be scanned before the page has loaded everything else.
  if (isAndroidApp() && isSunmiHandheldMode()) areaReady('hardware-scans').catch(() => {});
}
