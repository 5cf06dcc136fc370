import { services } from '../services';

/**
 * Which host the page runs in, and how it works there.
 *
 *                              browser   with ?client=windows   desktop shell   phone app
 *   isAndroidApp               no        no                     no              yes
 *   isWindowsProductClient     no        no                     yes             no
 *   isNativeApp                no        no                     yes             yes
 *   isWindowsFullCatalogMode   no        yes                    yes             no
 *   isAndroidFullCatalogMode   no        no                     no              yes, but for old versions
 *   hasPhoneShell              on phones on phones              no              yes
 *
 * Ask each time: in the phone app the user can switch handheld mode or a chosen backup while the page is open.
 */

const namesPhoneApp = (): boolean => navigator.userAgent.includes('VarnoAndroid/');
const isMarked = (mark: string): boolean => document.documentElement.classList.contains(mark);

export function isAndroidApp(): boolean {
  return Boolean(window.VarnoAndroid) || namesPhoneApp();
}

/** The same under the name that the inquiry and its neighbours know it by. */
export const isAndroidInquiryClient = isAndroidApp;

/** The desktop shell itself: only there are the sidebar, the columns and the keys those of a desktop program. */
export function isWindowsProductClient(): boolean {
  return /\bVarnoWindows\//.test(navigator.userAgent);
}

/** One of our own programs, not a browser. */
export function isNativeApp(): boolean {
  return isAndroidApp() || isWindowsProductClient();
}

/** The shop's whole list of products is on the page. */
export function isWindowsFullCatalogMode(): boolean {
  return isWindowsProductClient() || isMarked('windows-native-shell');
}

/** The shop's whole list of products is on the phone. */
export function isAndroidFullCatalogMode(): boolean {
  return namesPhoneApp() && typeof window.VarnoAndroid?.searchProductBackupProductsPage === 'function';
}

/** Products are looked up in the copy on the phone. */
export function isAndroidOfflineProductLookup(): boolean {
  return isAndroidFullCatalogMode() && services.usingChosenDatabaseBackup();
}

/** A Sunmi terminal whose handheld switch is on. */
export function isSunmiHandheldMode(): boolean {
  return window.VarnoSunmiHandheld?.enabled() === true;
}

/** The page was laid out for a phone when it started. */
export function hasPhoneShell(): boolean {
  return isMarked('android-native-shell');
}

/** The style sheets draw the desktop's product screens by this mark. */
export function markWindowsProductClient(): void {
  document.documentElement.classList.toggle('windows-product-client', isWindowsProductClient());
}
