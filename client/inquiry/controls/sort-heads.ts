/*
 * A click, or Enter or Space, on a sortable header becomes a sort order kept in state, with
 * separate orders for the market and the supplier table. Supplier rows are then drawn again at
 * once. A market order passes through showSorted, which decides whether the rows at hand can be
 * sorted on the spot, must be read anew in that order, or have to wait while just the headers
 * change. The listeners sit on the tables found when startTableSorting runs, so the tables must be
 * in the page by then.
 */
import {
  isAndroidFullCatalogMode,
  isAndroidOfflineProductLookup,
  isSunmiHandheldMode,
  isWindowsFullCatalogMode,
} from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { updateInquirySortHeaders } from '../columns/table';
import { hasFurtherPages, readInOrder } from '../lists/whole-order';
import { renderSupplierSearchRows } from '../search/supplier-prices';
import { showListFromTop } from '../search-box/box';
import { showListStatus } from '../search-box/progress';
import type { InquirySort } from '../services';

/** A press on a column's header puts its table in that order; another one turns the order round. */

const sorts = { market: 'marketSort', supplier: 'supplierSort' } as const;

function tableOf(header: Element): keyof typeof sorts | null {
  const name = header.closest('[data-sort-table]')?.getAttribute('data-sort-table');
  return name === 'market' || name === 'supplier' ? name : null;
}

function sortInquiryTable(header: HTMLElement): void {
  const table = tableOf(header);
  const { sortKey: key, sortType: type = 'text' } = header.dataset;
  // What was sold keeps its own order.
  if (!table || !key || (table === 'market' && state.marketSearchMode === 'sales')) return;
  const previous = state[sorts[table]];
  // A first press on a column sorts upwards, a second downwards and a third upwards again; a press
  // on another column starts upwards.
  const direction: InquirySort['direction'] = previous?.key === key && previous.direction === 'asc' ? 'desc' : 'asc';
  const sort = { key, type, direction };
  // The order must be in state before the supplier rows are drawn, because their renderer isn't
  // handed it.
  state[sorts[table]] = sort;
  if (table === 'supplier') renderSupplierSearchRows();
  else showSorted(sort);
}

const isPhoneCatalogueMissing = (): boolean =>
  isAndroidFullCatalogMode() && !isSunmiHandheldMode() && !state.androidCatalogLoaded;

function showSorted(sort: InquirySort): void {
  showListFromTop();
  const workspace = window.VarnoBatchPriceWorkspace;
  const isSimilar = state.marketSearchMode === 'similar';
  if (workspace?.isActive()) workspace.refresh();
  else if (isPhoneCatalogueMissing() && !isSimilar) updateInquirySortHeaders('market');
  else if (isWindowsFullCatalogMode() && !state.marketFullReady && !isSimilar) {
    updateInquirySortHeaders('market');
    showListStatus('商品还在读取，读完后按这一列排序');
  } else if (hasFurtherPages() && !isAndroidOfflineProductLookup()) {
    updateInquirySortHeaders('market');
    // Sorting the loaded pages alone would mislead: with 50 of 200 products read, the cheapest may
    // be among the other 150.
    void readInOrder(sort);
  } else services.renderMarketSearchRows();
}

/**
 * The column resizer sits inside a header, so a press on it must not count as a sort.
 */
const sortableHeader = ({ target }: Event): HTMLElement | null =>
  target instanceof Element && !target.closest('.windows-column-resizer')
    ? target.closest<HTMLElement>('th[data-sort-key]')
    : null;

function bindTable(table: HTMLElement): void {
  table.addEventListener('click', (event) => {
    const header = sortableHeader(event);
    if (header) sortInquiryTable(header);
  });
  table.addEventListener('keydown', (event) => {
    const header = event.key === 'Enter' || event.key === ' ' ? sortableHeader(event) : null;
    if (!header) return;
    // Space would otherwise scroll the page. Keys pressed outside a sortable header keep their
    // usual effect.
    event.preventDefault();
    sortInquiryTable(header);
  });
}

export function startTableSorting(): void {
  for (const table of document.querySelectorAll<HTMLElement>('[data-sort-table]')) bindTable(table);
}
