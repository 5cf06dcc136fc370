/*
 * Registers the drawing, filtering and sorting of the inquiry's rows as services, the phone's
 * viewport included, and only then starts the row events and the table settings.
 */
import { provide } from '../core/services';
import { filterWindowsMarketRows } from './catalogue-filter';
import { applyInquiryTablePreferences } from './columns-table';
import { renderMarketSearchRows, sortAndroidCatalogRows } from './result-rows';
import { followRowEvents } from './result-rows-events';
import { marketRowHtml } from './result-rows-markup';
import { sortedInquiryRows } from './row-values';
import { inquiryCellReader } from './supplier-columns';
import { readInquiryTablePreferences } from './table-preferences-store';
import { startTableSettings } from './table-settings';
import { scheduleAndroidMarketViewport } from './viewport-phone';

/** From here on the inquiry's products are shown. */
export function startInquiryTable(): void {
  provide({
    readInquiryTablePreferences,
    applyInquiryTablePreferences,
    marketRowHtml,
    renderMarketSearchRows,
    scheduleAndroidMarketViewport,
    sortAndroidCatalogRows,
    // Adds the cell reader that callers don't pass. It is asked for at each call, so a reader from
    // start-up is never kept.
    sortedInquiryRows: (rows, sort) => sortedInquiryRows(rows, sort, inquiryCellReader()),
    filterWindowsMarketRows,
  });
  followRowEvents();
  startTableSettings();
}
