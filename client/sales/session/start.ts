/*
 * Publishes the session's helpers through provide() and on window, then marks the report buttons
 * and listens for submits. Buttons must be in the page by then to get their class; forms may come
 * later.
 */
import { provide } from '../../core/services';
import { pageFeedback } from './page-feedback';
import { salesDetailsFullProductName } from './product-name';
import { reportQuery, startReportQueries } from './report-query';
import { detailsSearchSpinner } from './search-spinner';
import { clearSelectedSalesDocument } from './selected-document';

/** What all reports stand on. */
export function startSalesSession(): void {
  provide({ clearSelectedSalesDocument });
  window.VarnoPageFeedback = pageFeedback;
  window.VarnoSalesSearchProgress = { spinner: detailsSearchSpinner };
  window.VarnoReportQuery = reportQuery;
  window.salesDetailsFullProductName = salesDetailsFullProductName;
  startReportQueries();
}
