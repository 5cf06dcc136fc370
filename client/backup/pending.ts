import { provide, services } from '../core/services';
import { state } from '../core/state';

/** The phone's copy of the catalogue isn't built yet: there is none to fall back on. */
export function provideBackupPending(): void {
  provide({
    androidCatalogScope: () => '',
    androidCatalogOnline: () => false,
    androidCatalogAvailable: () => false,
    refreshAndroidCatalog: async () => {
      const { inquiryMessage: message, marketSearchRows: rows, barcodeLookupPendingRequestId: lookup } = state;
      // There is nothing to wait for.
      const isWaiting = !message || message.kind === 'reading';
      if (rows.length === 0 && isWaiting && !lookup) services.showInquiryMessage('blank', '输入条码查询商品');
      return false;
    },
    loadAndroidOfflineCatalog: async () => false,
    loadAndroidOnlineCatalog: async () => false,
    canPreviewAndroidCatalogBackup: () => false,
    applyAndroidCatalogQuery: () => {},
    searchAndroidCatalog: async () => {
      services.showOfflineProductSearchMessage('手机上暂时只能按条码查询，请扫码或输入完整条码。');
    },
    searchAndroidProductBackup: async () => false,
    openAndroidBackupProduct: async () => false,
    rememberAndroidMissingProductPrompt: () => {},
    tryOpenBackupFirstProduct: async () => false,
    canUseBackupFirstProduct: () => false,
    rememberAndroidCatalogWrite: () => {},
    scheduleAndroidCatalogNavigationRefresh: async () => {},
    resumeAndroidCatalogRead: async () => {},
    catalogFoundationResource: () => null,
    catalogBackupScopeKey: () => '',
    catalogCategoryKey: (scope) => `varnoCatalogCategories:v1:${scope}`,
    openBackupFirstProductPreview: () => false,
    captureBackupFirstInputs: () => null,
    readBackupFirstLatest: () => null,
    applyBackupFirstLatest: () => null,
  });
}
