/*
 * Stands in for the scanner until its area has loaded, and connects the keys and the window's
 * interface that open it. An early request to open waits for the area and then calls the service
 * of the same name again, which the area must have replaced by then, or the call would come back
 * here. A close during the wait cancels the request.
 */
import { holdCurrent } from '../../core/current';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { areaReady } from '../../core/later-areas';
import { showFailure } from '../../core/requests/show-failure';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { dismissInquirySearchKeyboard } from '../search-box/box';
import { inquirySearchMode, setInquirySearchMode } from '../search-box/modes';
import type { ScanOptions, ScanTarget } from './services';

/** The scanner loads later; who opens it sooner waits for it. */

/** Whoever closes the scanner before it is there no longer wants it. */
let closings = 0;

async function toggleBarcodeScanner(target: ScanTarget = 'inquiry', options?: ScanOptions): Promise<boolean> {
  try {
    // Awaited here so that a rejection reaches the catch. Callers that ignore the answer then
    // leave no unhandled rejection behind.
    return await services.openBarcodeScanner(target, options);
  } catch (error) {
    showFailure(error);
    return false;
  }
}

const isOpen = (): boolean => Boolean(state.barcodeScannerPhase);

function handleBack(): boolean {
  // Read before closing; the answer tells the caller whether there was a scanner to close.
  const wasOpen = isOpen();
  if (wasOpen) services.stopBarcodeScanner();
  return wasOpen;
}

/** The sales page comes later than its key is looked for. */
function followKeys({ target }: MouseEvent): void {
  // A press on something inside a key, such as its icon, counts for the key.
  const key = target instanceof Element ? target.closest('#openBarcodeScanner, #openSalesDetailsBarcodeScanner') : null;
  if (!key) return;
  if (key.id === 'openSalesDetailsBarcodeScanner') {
    void toggleBarcodeScanner('sales-details');
    return;
  }
  dismissInquirySearchKeyboard();
  // With the scanner already open the search mode stays as it is; otherwise "barcode" could be
  // remembered as the mode to return to.
  if (!isAndroidFullCatalogMode() || isOpen()) {
    void toggleBarcodeScanner();
    return;
  }
  const before = inquirySearchMode();
  setInquirySearchMode('barcode', { focus: false });
  // The words that still stand in the box are no barcode. A code that is found switches by itself.
  void toggleBarcodeScanner('inquiry', { onClose: () => setInquirySearchMode(before, { focus: false }) });
}

export function provideCameraPending(): void {
  provide({
    openBarcodeScanner: async (...details) => {
      // Holds the count from before the wait: if it goes from 0 to 1 meanwhile, the answer is
      // false and nothing opens.
      const isWanted = holdCurrent(() => closings);
      await areaReady('camera');
      return isWanted() && services.openBarcodeScanner(...details);
    },
    stopBarcodeScanner: () => {
      closings += 1;
    },
    toggleBarcodeScanner,
    prepareBatchScanFeedback: () => false,
    showBatchScanRecognized: () => {},
    showBatchScanError: () => {},
    showBatchScanProduct: () => {},
    hideBarcodeScannerProduct: () => {},
    showBarcodeScannerMissingProduct: () => {},
  });
  document.addEventListener('click', followKeys);
  window.toggleBarcodeScanner = toggleBarcodeScanner;
  window.VarnoBarcodeScanner = {
    // The service is looked up at each call, so one that is provided later is reached too.
    open: (...details) => services.openBarcodeScanner(...details),
    stop: (options) => services.stopBarcodeScanner(options),
    isActive: isOpen,
    // Null while closed; an open scanner without a noted target counts as the inquiry's.
    target: () => (isOpen() ? (state.barcodeScanTarget ?? 'inquiry') : null),
    handleBack,
    // A deep copy, so whoever reads it can't change the history.
    diagnostics: () => structuredClone(state.barcodeScanTimingHistory),
  };
}
