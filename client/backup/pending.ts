import { provide, services } from '../core/services';

/** The phone's copy of the catalogue isn't built yet: there is none to fall back on. */
export function provideBackupPending(): void {
  provide({
    androidCatalogScope: () => '',
    androidCatalogOnline: () => false,
    androidCatalogAvailable: () => false,
    refreshAndroidCatalog: async () => false,
    loadAndroidOfflineCatalog: async () => false,
    loadAndroidOnlineCatalog: async () => false,
    verifiedAndroidBackupStatus: () => {
      throw new Error('这部手机还没有商品备份。');
    },
    androidCatalogIdentity: () => '',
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
    maybeStartAndroidProductBackup: () => {},
    renderAndroidProductBackup: () => {},
    catalogFoundationResource: () => null,
    catalogBackupScopeKey: () => '',
    catalogCategoryKey: (scope) => `varnoCatalogCategories:v1:${scope}`,
    openBackupFirstProductPreview: () => false,
    captureBackupFirstInputs: () => null,
    readBackupFirstLatest: () => null,
    applyBackupFirstLatest: () => null,
  });
}
