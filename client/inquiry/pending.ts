import { provide } from '../core/services';

/** The product inquiry isn't built yet: it finds nothing, scans nothing and keeps no settings. */
export function provideInquiryPending(): void {
  provide({
    applyProductsToInquiry: () => {},
    enrichAndroidInquiryFields: async () => {},
    sunmiHandheldQueryIsCurrent: () => true,
    resetAndroidInquirySearchCategory: () => false,
    runSunmiHandheldCategoryQuery: async () => false,
    clearSunmiHandheldInquiry: () => {},
    renderSunmiHandheldIdle: () => {},
    cancelSunmiHandheldQuery: () => {},
    loadMoreSunmiHandheldResults: async () => {},
    openBarcodeScanner: async () => false,
    stopBarcodeScanner: () => {},
    openSunmiHardwareBarcode: async () => false,
    prepareBatchScanFeedback: () => {},
    showBatchScanRecognized: () => {},
    showBatchScanError: () => {},
    showBatchScanProduct: () => {},
    hideBarcodeScannerProduct: () => {},
    showBarcodeScannerMissingProduct: () => {},
  });
}
