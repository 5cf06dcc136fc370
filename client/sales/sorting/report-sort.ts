/*
 * Holds one SortedList for receipts and one for sold lines, and offers them through
 * salesReportSort. A call names the kind, which picks the list; the order lives in that list,
 * while the columns last rendered are kept here so that the chips can be redrawn without passing
 * them again.
 */
import { services } from '../../core/services';
import type { SalesReportSort, SortableColumn, SortedReadOptions, SortedReport, SortedReportReply } from '../published';
import { salesScope } from '../session/scope';
import { drawSortChips } from './chips';
import { inOrder, type ReportOrder } from './order';
import { SortedList } from './sorted-list';

export const sortedLists = { documents: new SortedList('documents'), details: new SortedList('details') };

const columns: Record<SortedReport, readonly SortableColumn[]> = { documents: [], details: [] };

export const redrawSortChips = (kind: SortedReport): void =>
  drawSortChips(kind, columns[kind], sortedLists[kind].order);

export const salesReportSort: SalesReportSort = {
  query: (kind, ...details) => sortedLists[kind].query(...details),
  render(kind, offered) {
    columns[kind] = offered;
    redrawSortChips(kind);
  },
  invalidate: (kind) => sortedLists[kind].invalidate(),
  // A copy, or null without an order, so a caller can't change the list's order through it.
  snapshot: (kind) => sortedLists[kind].order && { ...sortedLists[kind].order },
  restore(kind, sort) {
    // Goes through the setter, which also drops the kept rows; the chips aren't redrawn here.
    sortedLists[kind].order = sort as ReportOrder | null;
  },
  sortItems(kind, items) {
    const { order } = sortedLists[kind];
    return order ? inOrder(kind, items, order) : items;
  },
};

/** A page of receipts or of sold lines, in the order that the user has chosen. */
export function querySortedSalesReport<Reply extends SortedReportReply>(
  kind: SortedReport,
  query: URLSearchParams,
  options: SortedReadOptions,
): Promise<Reply> {
  return salesReportSort.query<Reply>(kind, query, options, (path, sent) => services.api(path, sent), salesScope);
}
