/*
 * Puts the scale label page together: scanning, setup, the empty figures, date limits, controls,
 * the refresh timer and the badge, and a bridge on `window` for callers outside the modules.
 */
import { provide } from '../../core/services';
import { ScanGate } from '../scale-labels-core/scan-gate';
import { startScaleScan } from '../scale-labels-scan/start';
import { startScaleSetup } from '../scale-labels-setup/start';
import { activateScalePage } from './activation';
import { startBadge } from './badge';
import { startControls } from './controls';
import { startDetail } from './detail';
import { syncDateLimits } from './filter-dates';
import { loadScaleRecords } from './records';
import { startRefreshing } from './refresh';
import { drawStatistics } from './statistics';

/** Labels of weighed trays, from the scale to the receipt. */
export function start(): void {
  // Provided before the rest is started, because the refresh timer and its window events reach
  // `loadScaleRecords` and `activateScalePage` through `services`.
  provide({ activateScalePage, loadScaleRecords });
  startScaleScan();
  startScaleSetup();
  drawStatistics();
  syncDateLimits();
  startControls();
  startDetail();
  startRefreshing();
  startBadge();
  window.VarnoScaleTracking = { activate: activateScalePage, ScanGate };
}
