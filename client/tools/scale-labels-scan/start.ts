/*
 * Registers starting and stopping a batch scan as services, so that the setup dialog can begin one
 * without importing scanning.ts.
 */
import { provide } from '../../core/services';
import { publishScaleFastScan } from '../scale-labels-core/publish';
import '../scale-labels-page/inner-services';
import { followScanKeys } from './keys';
import { startBatchScan, stopBatchScan } from './scanning';

/** Filming a whole tray of labels. */
export function startScaleScan(): void {
  publishScaleFastScan();
  provide({ startBatchScan, stopBatchScan });
  followScanKeys();
}
