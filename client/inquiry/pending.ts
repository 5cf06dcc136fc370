import { provide } from '../core/services';

/** What the inquiry answers for its parts that aren't built yet. */
export function provideInquiryPending(): void {
  provideWithoutScanner();
  provideWithoutHandheld();
  provide({
    // The phone's list of all products
    enrichAndroidInquiryFields: async () => {},
    resetAndroidInquirySearchCategory: () => false,
    // The workspace for many different prices
    applyProductsToInquiry: () => {},
  });
}

/** The camera scans nothing yet. The mark on the page hides every key that would open it (`opens-scanner`). */
function provideWithoutScanner(): void {
  document.documentElement.classList.add('without-scanner');
  provide({
    openBarcodeScanner: async () => false,
    stopBarcodeScanner: () => {},
    prepareBatchScanFeedback: () => {},
    showBatchScanRecognized: () => {},
    showBatchScanError: () => {},
    showBatchScanProduct: () => {},
    hideBarcodeScannerProduct: () => {},
    showBarcodeScannerMissingProduct: () => {},
  });
}

/** The handheld terminal with a scanner of its own searches like any phone. */
function provideWithoutHandheld(): void {
  provide({
    openSunmiHardwareBarcode: async () => false,
    sunmiHandheldQueryIsCurrent: () => true,
    runSunmiHandheldCategoryQuery: async () => false,
    clearSunmiHandheldInquiry: () => {},
    renderSunmiHandheldIdle: () => {},
    cancelSunmiHandheldQuery: () => {},
    loadMoreSunmiHandheldResults: async () => {},
  });
}
