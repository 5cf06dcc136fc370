/*
 * Connects the list of receipts and the period comparison above the loaders in `services` to their
 * filters, pages, rows and settings. A new filter goes back to page 1, while paging runs through
 * `pageFeedback` with the element that is to look busy. The comparison loads when its fold is
 * opened, on a press of refresh, and when one of its choices changes. `state.salesPages.documents`
 * is the page that the keys and the page field count from.
 */
import { $ } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { state } from '../../core/state';
import {
  renderSalesDocumentsTableSettingsForm,
  resetSalesDocumentsTableSettingsForm,
  saveSalesDocumentsTablePreferencesFromForm,
} from '../documents/table-settings';
import { pageFeedback } from '../session/page-feedback';
import { chooseOption, followFold, onClick, onSubmit, startSettingsDialog } from './pressing';

const pageForm = (): HTMLElement | null => $('#salesDocumentsPage');

function turnPage(busy: Element | null, page: number): Promise<void> {
  // The last `then` drops the result, so that callers get a plain `Promise<void>`; a rejection
  // still passes through it.
  return pageFeedback.run(busy, () => services.loadSalesDocuments(page, false, true)).then(() => {});
}

function startPages(): void {
  onClick('#salesDocumentsPrev', () => {
    void turnPage($('#salesDocumentsPagination'), Math.max(1, state.salesPages.documents - 1));
  });
  onClick('#salesDocumentsNext', () => void turnPage(pageForm(), state.salesPages.documents + 1));
  const input = $<HTMLInputElement>('#salesDocumentsPageInput');
  if (!input) return;
  onSubmit('#salesDocumentsPage', async () => {
    const page = Number(input.value);
    // An empty field gives 0 and "2.5" is no integer, so both are turned away. An empty `max`
    // counts as 1, which lets through page 1 alone.
    const isPage = Number.isInteger(page) && page >= 1 && page <= Number(input.max || 1);
    if (input.disabled || !isPage || page === state.salesPages.documents) return;
    input.blur();
    await turnPage(pageForm(), page);
    // Written back from the state, so the field shows the page reached even if that isn't the one
    // typed.
    input.value = String(state.salesPages.documents || 1);
  });
}

/** A row leads to its receipt; the controls in it are their own. */
function openRow(event: Event): void {
  if (!(event.target instanceof Element) || event.target.closest('a, button, input, summary')) return;
  const row = event.target.closest<HTMLElement>('[data-receipt-no]');
  if (!row) return;
  // Comes after the row is found, so Space doesn't scroll the page when it opens a receipt but
  // keeps its usual effect elsewhere.
  event.preventDefault();
  services.openSalesDocumentDetails(row).catch(showFailure);
}

function startComparison(): void {
  const load = (): void => void services.loadSalesPeriodComparison();
  followFold('#salesComparisonDetails', '#salesComparisonToggleText', load);
  $('[data-sales-comparison-unit]')?.parentElement?.addEventListener('click', (event) => {
    // A press on the chosen unit, or between the buttons, gives false and causes no second load.
    if (chooseOption(event)) load();
  });
  onClick('#refreshSalesComparison', load);
  for (const name of ['Periods', 'Register', 'Operator']) {
    $(`#salesComparison${name}`)?.addEventListener('change', () => {
      // A change behind a closed fold needs no request, because opening the fold loads with the
      // choices made by then.
      if ($<HTMLDetailsElement>('#salesComparisonDetails')?.open) load();
    });
  }
}

export function startDocumentControls(): void {
  onSubmit('#salesDocumentsFilters', () => {
    state.salesPages.documents = 1;
    void services.loadSalesDocuments(1);
  });
  startPages();
  const table = $('#salesDocumentsTable');
  table?.addEventListener('click', openRow);
  table?.addEventListener('keydown', (event) => {
    if (event.key === 'Enter' || event.key === ' ') openRow(event);
  });
  startSettingsDialog('salesDocuments', {
    draw() {
      state.salesDocumentsTablePreferences = services.readSalesDocumentsTablePreferences();
      renderSalesDocumentsTableSettingsForm();
    },
    save: saveSalesDocumentsTablePreferencesFromForm,
  });
  onClick('#resetSalesDocumentsTableSettings', resetSalesDocumentsTableSettingsForm);
  startComparison();
}
