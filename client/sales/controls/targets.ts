import { $ } from '../../core/dom';
import { databaseChangeEvent } from '../../core/host/change-stream';
import type { SalesTarget } from '../../core/navigation/sub-targets';
import { showFailure } from '../../core/requests/show-failure';
import { provide, services } from '../../core/services';
import { answersHold, resourceOf } from '../../core/sessions/product-place';
import { state } from '../../core/state';
import { writeSalesDates } from '../periods/panels';
import { salesPresetDates } from '../periods/presets';
import { initializeSalesDates, setSalesCustomRangeOpen, updateSalesRangeButtons } from '../periods/range-buttons';
import { salesScope } from '../session/scope';
import { clearSelectedSalesDocument } from '../session/selected-document';

const isOpen = (id: string): boolean => $<HTMLDetailsElement>(id)?.open === true;

/** Each waits for its shop when it reads: until then it says so, and where it may not read it says why. */
const loaders: Record<SalesTarget, () => Promise<void>> = {
  documents: () => services.loadSalesDocuments(),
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
  initializeSalesDates();
  await loaders[target]();
}

/** When another shop is chosen, perhaps in another window, the open report would go on showing the former one's sales. */
export function followChosenShop(): void {
  let scope = salesScope();
  document.addEventListener(databaseChangeEvent, () => {
    const present = salesScope();
    if (!resourceOf(present)) return;
    const isOther = !answersHold(scope, present);
    scope = present;
    const target = state.salesTarget;
    if (!isOther || !target) return;
    const isSearched = !state.selectedSalesDocument && Boolean(state.salesDetailsData ?? state.salesDetailsController);
    // The other shop may have a receipt of the same number, and has other cashiers.
    clearSelectedSalesDocument();
    if (target === 'details') window.VarnoSalesDetailCards?.enter();
    const loading =
      target === 'details' && isSearched ? services.loadSalesDetails(1) : services.loadSalesTarget(target);
    loading.catch(showFailure);
  });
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
