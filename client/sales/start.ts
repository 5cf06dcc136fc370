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

/**
 * What the shop took, from two years at a glance down to the single receipt.
 *
 * - `session/` What all reports stand on: whose sales, which days, may they be seen?
 * - `periods/` Today, this week or any days: which are meant?
 * - `documents/` All receipts of these days, and the way into one of them
 * - `documents-loading/` Reading the receipts, their figures and their curve
 * - `document-filters/` Only certain tills, cashiers, ways to pay or amounts
 * - `receipt-cards/` One receipt, down to its offers and gifts
 * - `details/` What was sold, line by line
 * - `details-loading/` Reading those lines; and who changed the stock by hand?
 * - `detail-search/` Looking for a product among them
 * - `detail-cards/` Those lines as cards that say more than a row
 * - `detail-fields/` What the cards say is the user's choice
 * - `sorting/` Lists by amount, time or whatever stands in a column
 * - `payments/` How was it paid: cash, card, transfer?
 * - `categories/` Which kinds of goods bring in the money?
 * - `daily-trend/` How did the day go?
 * - `period-comparison/` Better than last week?
 * - `charts/` What all curves share: axes, fingers, the figure under a point
 * - `tax/` A month of taxes: what was invoiced, what reached the bank
 * - `tax-trend/` The taxes of a year
 * - `controls/` What can be pressed on the pages of reports
 */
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
