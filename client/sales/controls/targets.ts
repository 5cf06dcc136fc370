import { $ } from '../../core/dom';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { writeSalesDates } from '../periods/panels';
import { salesPresetDates } from '../periods/presets';
import { initializeSalesDates, setSalesCustomRangeOpen, updateSalesRangeButtons } from '../periods/range-buttons';
import type { SalesTarget } from '../services';
import { waitForSalesReportAuthorization } from '../session/authorization';

const isOpen = (id: string): boolean => $<HTMLDetailsElement>(id)?.open === true;

const loaders: Record<Exclude<SalesTarget, 'documents'>, () => Promise<void>> = {
  async details() {
    // Without a receipt somebody has to say first which product he means.
    if (state.selectedSalesDocument) await services.loadSalesDetails();
    else services.resetSalesDetailsIdleState();
  },
  async categories() {
    if (isOpen('#salesCategoryComparisonDetails')) void services.loadSalesCategoryComparison();
    await services.loadSalesCategories();
  },
  'tax-invoices': () => services.loadTaxInvoices(),
};

async function loadSalesTarget(target: SalesTarget): Promise<void> {
  if (target === 'documents') {
    initializeSalesDates();
    return services.loadSalesDocuments();
  }
  await waitForSalesReportAuthorization();
  initializeSalesDates();
  await loaders[target]();
}

/** Whoever opens the receipts on a phone wants to know about today. */
function resetAndroidSalesDocuments(): void {
  state.salesPages.documents = 1;
  writeSalesDates('salesDocuments', salesPresetDates('today'));
  setSalesCustomRangeOpen('salesDocuments', false);
  updateSalesRangeButtons('salesDocuments', 'today');
  window.VarnoSalesMinuteRange?.prepare('salesDocuments', true);
  window.VarnoDocumentQuery?.resetPeople();
  const search = $<HTMLInputElement>('#salesDocumentsSearch');
  if (!search) return;
  search.value = '';
  search.dispatchEvent(new Event('input', { bubbles: true }));
}

export function provideSalesTargets(): void {
  provide({ loadSalesTarget, resetAndroidSalesDocuments });
}
