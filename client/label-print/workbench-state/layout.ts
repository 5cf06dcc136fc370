import { isAndroidApp } from '../../core/host/mode';

/** Room for the whole list of products as a table. */
export const wideLayout = (): MediaQueryList => matchMedia('(min-width: 901px)');

/** The phone's app has cards, also on a tablet. */
export const isWideLayout = (): boolean => wideLayout().matches && !isAndroidApp();

/** The page reads the whole list and puts it in order by itself; a narrow browser window reads it page by page. */
export const hasWholeList = (): boolean => isWideLayout() || isAndroidApp();
