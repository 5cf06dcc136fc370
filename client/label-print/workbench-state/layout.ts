import { hasPhoneShell, isAndroidApp } from '../../core/host/mode';

/** Room for the whole list of products as a table. */
export const wideLayout = (): MediaQueryList => matchMedia('(min-width: 901px)');

/** In the phone's app, also on a tablet, and in a browser on a phone. Only the app prints by itself. */
export const hasPhonePage = (): boolean => isAndroidApp() || hasPhoneShell();

export const isWideLayout = (): boolean => wideLayout().matches && !hasPhonePage();

/** The page reads the whole list and puts it in order by itself; a narrow browser window reads it page by page. */
export const hasWholeList = (): boolean => isWideLayout() || hasPhonePage();
