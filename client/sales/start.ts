import { services } from '../core/services';
import { state } from '../core/state';
import { startCategories } from './categories/start';
import { startCharts } from './charts/start';
import { publishSalesControls, startSalesControls } from './controls/start';
import { startDetailCards } from './detail-cards/start';
import { startDetailSearch } from './detail-search/start';
import { startDetails } from './details/start';
import { startDetailsLoading } from './details-loading/start';
import { startDocumentFilters } from './document-filters/start';
import { startDocuments } from './documents/start';
import { startDocumentsLoading } from './documents-loading/start';
import { startPayments } from './payments/start';
import { startPeriodComparison } from './period-comparison/start';
import { startPeriods } from './periods/start';
import { startReceiptCards } from './receipt-cards/start';
import { startSalesSession } from './session/start';
import { startSorting } from './sorting/start';
import { startTax } from './tax/start';
import { startTaxTrend } from './tax-trend/start';

/** What the shop took, from two years at a glance down to the single receipt. */
export function start(): void {
  startSalesSession();
  publishSalesControls();
  startSorting();
  startCharts();
  startPeriodComparison();
  startPayments();
  startDocumentFilters();
  startDocuments();
  startDocumentsLoading();
  startReceiptCards();
  startDetailSearch();
  startDetails();
  startDetailsLoading();
  startDetailCards();
  startCategories();
  startTax();
  startTaxTrend();
  // The presets load through what all of these have put in place.
  startPeriods();
  startSalesControls();
  drawEmptyReports();
}

/** The page asked for this when it started, before the reports were there. */
function drawEmptyReports(): void {
  state.salesDocumentsTablePreferences = services.readSalesDocumentsTablePreferences();
  services.renderSalesDocumentsTable();
  state.salesDetailsTablePreferences = services.readSalesDetailsTablePreferences();
  services.renderSalesDetailsTable();
  services.renderSelectedSalesDocument();
}
