import { $ } from '../../core/dom';
import type { SortedReport } from '../published';
import { reportQuery } from '../session/report-query';
import { showSorting, sortControls } from './chips';
import type { ReportOrder } from './order';
import { redrawSortChips, salesReportSort, sortedLists } from './report-sort';

/** The same column again turns the order round; times begin with the newest. */
function nextOrder(key: string, order: ReportOrder | null): ReportOrder {
  if (order?.key === key) return { key, direction: order.direction === 'asc' ? 'desc' : 'asc' };
  return { key, direction: key === 'sold_at' ? 'desc' : 'asc' };
}

/** Within this time an answer needs no sign that it is being waited for. */
const patience = 160;

async function sortBy(kind: SortedReport, key: string): Promise<void> {
  const control = kind === 'documents' ? window.VarnoSalesDocumentsQuery : window.VarnoSalesDetailsControl;
  if (!control) return;
  const list = sortedLists[kind];
  list.invalidate();
  reportQuery.cancel(kind);
  const order = nextOrder(key, list.order);
  list.order = order;
  redrawSortChips(kind);
  let showSorted = (): void => {};
  const waiting = setTimeout(() => {
    if (list.order === order) showSorted = showSorting(kind);
  }, patience);
  await control.query(1, true);
  clearTimeout(waiting);
  showSorted();
}

/** Any column in order, over all pages. Binds what the page shows of it; runs once, when the markup is there. */
export function startSorting(): void {
  window.VarnoSalesReportSort = salesReportSort;
  for (const kind of ['documents', 'details'] as const) {
    sortControls(kind)?.addEventListener('click', ({ target }) => {
      const key = target instanceof Element && target.closest<HTMLElement>('[data-sales-report-sort]');
      if (key) void sortBy(kind, key.dataset.salesReportSort ?? '');
    });
    const filters = $(kind === 'documents' ? '#salesDocumentsFilters' : '#salesDetailsFilters');
    // Before whoever asks for the list then.
    for (const event of ['change', 'submit']) {
      filters?.addEventListener(event, () => sortedLists[kind].invalidate(), { capture: true });
    }
  }
}
