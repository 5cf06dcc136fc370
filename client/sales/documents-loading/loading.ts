import { state } from '../../core/state';
import { renderSalesDailyTrendPlaceholder } from '../daily-trend/chart';
import { renderSalesDocumentsTableMessage } from '../documents/table';
import { reportQuery } from '../session/report-query';
import { salesScope } from '../session/scope';
import { cancelSalesPeriodComparison } from './comparison';
import { DocumentsLoad } from './load';
import { chartArea, retainedTexts, showRetainedStatus, statsArea } from './retained';

/** Figures, curve and receipts of the days and filters that are chosen. Failures are shown, not thrown. */
export async function loadSalesDocuments(
  page = state.salesPages.documents || 1,
  sortOnly = false,
  pageTurn = false,
): Promise<void> {
  const query = sortOnly ? null : reportQuery.begin('documents', [page, pageTurn], salesScope());
  if (query?.duplicate) return query.promise;
  state.salesDocumentsController?.abort();
  const controller = new AbortController();
  state.salesDocumentsController = controller;
  try {
    await new DocumentsLoad({ page, sortOnly, pageTurn }, controller.signal).run();
  } finally {
    query?.end();
    if (state.salesDocumentsController === controller) state.salesDocumentsController = null;
  }
}

/** Whatever is on its way was asked for with other filters. */
export function invalidateSalesDocuments(): void {
  const running = state.salesDocumentsController;
  state.salesDocumentsController = null;
  running?.abort();
  cancelSalesPeriodComparison();
  reportQuery.cancel('documents');
  if (running) showInterrupted();
}

/** Nothing runs any more that would take the place of what says that it is being read. */
function showInterrupted(): void {
  const searchAgain = '筛选已改，请重新查询';
  if (!state.salesDocumentsData) renderSalesDocumentsTableMessage(searchAgain);
  const isChartKept = chartArea()?.dataset.reportScope !== undefined;
  if (!isChartKept) renderSalesDailyTrendPlaceholder(searchAgain);
  if (isChartKept || statsArea()?.dataset.reportScope !== undefined) showRetainedStatus(retainedTexts.interrupted);
}
