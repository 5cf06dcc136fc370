/*
 * Provides the functions that show, filter and sort the inquiry's products, and then starts the
 * row events and the table settings, which therefore begin with these services registered.
 */
import { provide } from '../core/services';
import { sortedInquiryRows } from '../ui/columns/row-order';
import { startTableSettings } from './column-settings/settings';
import { readInquiryTablePreferences } from './columns/preferences-store';
import { inquiryCellReader } from './columns/supplier-columns';
import { applyInquiryTablePreferences } from './columns/table';
import { enrichAndroidInquiryFields } from './phone/missing-fields';
import { followRowEvents } from './rows/events';
import { marketRowHtml } from './rows/markup';
import { prepareInquiryCatalogue, renderMarketSearchRows, showInquiryMessage } from './rows/rows';
import { filterWindowsMarketRows } from './sorting/filter';

/** From here on the inquiry's products are shown. */
export function startInquiryTable(): void {
  provide({
    readInquiryTablePreferences,
    applyInquiryTablePreferences,
    marketRowHtml,
    renderMarketSearchRows,
    showInquiryMessage,
    prepareInquiryCatalogue,
    enrichAndroidInquiryFields,
    // Callers pass only rows and sort. The cell reader is fetched anew for each sorting, not once
    // at the start, so it belongs to the moment of the call.
    sortedInquiryRows: (rows, sort) => sortedInquiryRows(rows, sort, inquiryCellReader()),
    filterWindowsMarketRows,
  });
  followRowEvents();
  startTableSettings();
}
