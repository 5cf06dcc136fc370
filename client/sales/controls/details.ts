/*
 * Connects the search form, history menu, paging and settings dialog of the sales details to the
 * loaders behind `services`. A submitted search closes the history, remembers its text, drops a
 * chosen receipt and asks for page 1; editing the text later takes back a result it no longer
 * describes. The page number, the running request and the result are shared through `state`.
 * `startDetailControls` binds to the elements it finds when it runs, so the markup has to be on
 * the page first.
 */
import { $ } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { answersHold } from '../../core/sessions/product-place';
import { state } from '../../core/state';
import {
  renderSalesDetailsTableSettingsForm,
  saveSalesDetailsTablePreferencesFromForm,
} from '../details/table-settings';
import { renderSalesDetailsSearchHistory, setSalesDetailsSearchHistoryOpen } from '../documents/search-history';
import { pageFeedback } from '../session/page-feedback';
import { salesScope } from '../session/scope';
import { clearSelectedSalesDocument, documentsReturn } from '../session/selected-document';
import { onClick, onSubmit, startSettingsDialog } from './pressing';

const searchField = (): HTMLInputElement | null => $<HTMLInputElement>('#salesDetailsProductSearch');

function searchDetails(): void {
  setSalesDetailsSearchHistoryOpen(false);
  const field = searchField();
  const text = field?.value.trim() ?? '';
  // The text is trimmed before, so spaces count as empty: nothing is remembered or requested, and
  // the field gets the focus back.
  if (!text) {
    services.resetSalesDetailsIdleState();
    field?.focus();
    services.notice('请先输入商品条码或名称', true);
    return;
  }
  services.rememberSalesDetailsSearch(text);
  // Cleared before the load, which would otherwise start with a receipt still selected.
  clearSelectedSalesDocument();
  loadFirstPage();
}

function loadFirstPage(): void {
  state.salesPages.details = 1;
  void services.loadSalesDetails(1);
}

/** What is shown was found by another text. */
function searchChanged(): void {
  setSalesDetailsSearchHistoryOpen(false);
  const isStockShown = window.VarnoSalesDetailCards?.inventoryMode() === true;
  // With neither a controller nor data there is no earlier search whose result could be out of
  // date.
  const isIdle = !state.salesDetailsController && !state.salesDetailsData;
  if (state.selectedSalesDocument || isStockShown || isIdle) return;
  window.VarnoReportQuery?.cancel('details');
  // An emptied field passes undefined instead of the hint to search again, as there is nothing to
  // search for.
  services.resetSalesDetailsIdleState(searchField()?.value.trim() ? '搜索内容已改，请重新搜索。' : undefined);
}

function startSearchHistory(): void {
  const [toggle, menu] = [$('#salesDetailsSearchHistoryToggle'), $('#salesDetailsSearchHistoryMenu')];
  toggle?.addEventListener('click', (event) => {
    // Without this the same click could go on to the document listener below, which closes the
    // menu after a press outside its parent.
    event.stopPropagation();
    renderSalesDetailsSearchHistory();
    setSalesDetailsSearchHistoryOpen(menu?.classList.contains('hidden') ?? false);
  });
  menu?.addEventListener('click', ({ target }) => {
    const entry = target instanceof Element ? target.closest('button') : null;
    const field = searchField();
    if (!entry || !field) return;
    field.value = entry.textContent;
    // Setting `value` from a script fires no event, so one is sent by hand; through it
    // `searchChanged` closes the menu and resets an outdated result.
    field.dispatchEvent(new Event('input', { bubbles: true }));
    field.focus();
  });
  document.addEventListener('click', ({ target }) => {
    const isInside = target instanceof Node && menu?.parentElement?.contains(target);
    if (!isInside) setSalesDetailsSearchHistoryOpen(false);
  });
}

export function rememberSalesDetailsSearch(text: string): void {
  services.rememberSearch(text);
  renderSalesDetailsSearchHistory();
}

/** Where the receipt was opened from: the product that was being edited, or the list of receipts as it was. */
function leaveReceipt(): void {
  if (services.restorePosRecentSalesEditor()) return;
  const preserveDocuments = documentsReturn.scope !== null && answersHold(documentsReturn.scope, salesScope());
  // The remembered place serves one return. The scroll position is kept apart from it and is still
  // read below.
  documentsReturn.scope = null;
  services.openSales('documents', { preserveDocuments }).catch(showFailure);
  // The list is on the page again, and keeps its height while it is read anew.
  if (preserveDocuments) scrollTo({ top: documentsReturn.scrolled, behavior: 'instant' });
}

function turnPage(busy: string, page: number): void {
  void pageFeedback.run($(busy), () => services.loadSalesDetails(page, false, true));
}

export function startDetailControls(): void {
  onSubmit('#salesDetailsFilters', searchDetails);
  searchField()?.addEventListener('input', searchChanged);
  searchField()?.addEventListener('keydown', ({ key }) => {
    if (key === 'Escape') setSalesDetailsSearchHistoryOpen(false);
  });
  startSearchHistory();
  onClick('#backToSalesDocuments', leaveReceipt);
  onClick('#clearSalesDocumentSelection', () => {
    clearSelectedSalesDocument();
    loadFirstPage();
  });
  // On page 1 the subtraction gives 0, which is raised to page 1 again.
  onClick('#salesDetailsPrev', () => turnPage('#salesDetailsPagination', Math.max(1, state.salesPages.details - 1)));
  onClick('#salesDetailsNext', () => turnPage('#salesDetailsPage', state.salesPages.details + 1));
  startSettingsDialog('salesDetails', {
    draw() {
      // Read before the form is rendered and at every opening, so edits left by a dialog closed
      // without saving don't come back.
      state.salesDetailsTablePreferences = services.readSalesDetailsTablePreferences();
      renderSalesDetailsTableSettingsForm();
    },
    save: saveSalesDetailsTablePreferencesFromForm,
  });
}
