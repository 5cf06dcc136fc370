/*
 * Makes the scanner available to the other screens: it puts the functions into the shared services
 * and then connects the torch, the ways to close, the key for the next camera and the QR setting.
 * The services come first, so that whatever the later steps set off finds them in place. The panel
 * has to be in the page beforehand, because the camera key is looked up once and passed over if it
 * isn't there.
 */
import { $ } from '../../core/dom';
import { withMarkup } from '../../core/later-markup';
import { provide } from '../../core/services';
import {
  hideBarcodeScannerProduct,
  prepareBatchScanFeedback,
  showBarcodeScannerMissingProduct,
  showBatchScanError,
  showBatchScanProduct,
  showBatchScanRecognized,
} from '../camera-codes/cards';
import { barcodeScanSafetySeconds, renderBarcodeScanSafetyCountdown } from '../camera-codes/pause';
import { publishCameraQr } from '../camera-codes/qr';
import { followQrSetting, mountQrSwitch } from '../camera-codes/qr-switch';
import { acceptScannedBarcode, barcodeScannerVisible } from '../camera-codes/taking';
import { barcodeCameraIsCurrent } from '../camera-start/operation';
import { markBarcodeScanTiming } from '../camera-start/timing';
import { startBarcodeTorch } from '../camera-start/torch';
import { followClosing } from './closing';
import { openBarcodeScanner, stopBarcodeScanner, switchBarcodeCamera } from './session';

/** The camera as a scanner, for every screen that takes codes. */
export function start(): void {
  provide({
    openBarcodeScanner,
    stopBarcodeScanner,
    prepareBatchScanFeedback,
    showBatchScanRecognized,
    showBatchScanProduct,
    showBatchScanError,
    hideBarcodeScannerProduct,
    showBarcodeScannerMissingProduct,
    // What reading asks of the scanner
    barcodeCameraIsCurrent,
    barcodeScannerVisible,
    barcodeScanSafetySeconds,
    renderBarcodeScanSafetyCountdown,
    markBarcodeScanTiming,
    acceptScannedBarcode,
  });
  startBarcodeTorch();
  followClosing();
  $('#switchBarcodeCamera')?.addEventListener('click', () => void switchBarcodeCamera());
  publishCameraQr();
  // The switch is mounted by a callback tied to the settings markup, while the setting itself is
  // followed from the start.
  withMarkup('settings', mountQrSwitch);
  followQrSetting();
}
