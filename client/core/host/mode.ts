import { services } from '../services';

/**
 * Which host the page runs in and how it works there. Ask each time: the user can switch handheld mode or a chosen
 * backup while the page is open.
 */

function userAgent(): string {
  return navigator.userAgent || '';
}

function androidBridgeOffers(method: string): boolean {
  const bridge: unknown = Reflect.get(window, 'VarnoAndroid');
  return typeof bridge === 'object' && bridge !== null && typeof Reflect.get(bridge, method) === 'function';
}

/** The Windows desktop shell itself. */
export function isWindowsProductClient(): boolean {
  return /\bVarnoWindows\//.test(userAgent());
}

/** The style sheets draw the desktop's product screens by this mark. */
export function markWindowsProductClient(): void {
  document.documentElement.classList.toggle('windows-product-client', isWindowsProductClient());
}

/** The desktop shell, or a page opened as if it were one. */
export function isWindowsFullCatalogMode(): boolean {
  return isWindowsProductClient() || document.documentElement.classList.contains('windows-native-shell');
}

/** The Android app with the shop's whole catalogue on the device. */
export function isAndroidFullCatalogMode(): boolean {
  return userAgent().includes('VarnoAndroid/') && androidBridgeOffers('searchProductBackupProductsPage');
}

/** Products are looked up in the copy on the phone. */
export function isAndroidOfflineProductLookup(): boolean {
  return isAndroidFullCatalogMode() && services.usingChosenDatabaseBackup();
}

export function isAndroidInquiryClient(): boolean {
  return (
    androidBridgeOffers('getProductBackupStatus') || window.LumatraPlatform?.clientIdentity().platform === 'ANDROID'
  );
}

/** A Sunmi terminal whose handheld switch is on. */
export function isSunmiHandheldMode(): boolean {
  return window.VarnoSunmiHandheld?.enabled() === true;
}
