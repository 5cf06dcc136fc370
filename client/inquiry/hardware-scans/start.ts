/*
 * Offers the two scan services on every platform and, in the Android app alone, keeps scanner
 * options, chosen shop and settings page in step through events and a timer.
 */
import { isAndroidApp } from '../../core/host/mode';
import { withMarkup } from '../../core/later-markup';
import { provide, services } from '../../core/services';
import { openSunmiHardwareBarcode } from './opening';
import { followShop, receiveHardwareScan } from './receiving';
import { applySunmiScanOptions, scannerIsReady, scannerStatus, takeScanOptionsOutcome } from './scanner';
import { installSunmiHandheldSettings, renderSunmiHandheldStatus } from './settings';

/** Nobody tells of a change of account or rights that needs no new connection. */
const shopCheckMs = 500;

/**
 * Options go first: applying them sets the readiness and the status text that the redraw then
 * reads.
 */
function applyAnew(): void {
  applySunmiScanOptions();
  renderSunmiHandheldStatus();
}

/**
 * A switch of shop has already applied the scanner options inside followShop, so only the redraw
 * is left.
 */
function checkShop(): void {
  if (followShop()) renderSunmiHandheldStatus();
}

function takeOutcome(event: Event): void {
  // An outcome for other options than those wanted now is neither drawn nor announced.
  if (!(event instanceof CustomEvent) || !takeScanOptionsOutcome(event.detail)) return;
  renderSunmiHandheldStatus();
  const isMissed = window.VarnoSunmiHandheld?.globalEnabled() && !scannerIsReady();
  if (isMissed) services.notice(scannerStatus(), true);
}

/** The terminal's own scanner: the app hands over what it reads. */
export function start(): void {
  provide({ receiveHardwareScan, openSunmiHardwareBarcode });
  if (!isAndroidApp()) return;
  withMarkup('settings', installSunmiHandheldSettings);
  window.addEventListener('varno-sunmi-scan-options', takeOutcome);
  for (const change of ['varno-sunmi-handheld-change', 'varno-native-ready'])
    window.addEventListener(change, applyAnew);
  window.addEventListener('varno-product-sales-query-change', renderSunmiHandheldStatus);
  for (const change of ['lumatra-database-change', 'visibilitychange']) document.addEventListener(change, checkShop);
  // A switch noticed here spares the next scan: receiveHardwareScan refuses a code when it is the
  // first to find the shop changed.
  setInterval(checkShop, shopCheckMs);
  applySunmiScanOptions();
}
