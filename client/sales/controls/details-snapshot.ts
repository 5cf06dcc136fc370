/*
 * Takes a picture of the sales details and puts it back when the user returns from elsewhere. A
 * snapshot holds the answer, the page, the fields, the order and the paging keys, together with
 * the scope and access under which it was taken. Restoring compares these two first: another scope
 * leaves the page untouched, and a lesser access brings back the filters but not the data, which
 * is then requested again.
 */
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { answersHold } from '../../core/sessions/product-place';
import { state } from '../../core/state';
import { showRange } from '../periods/minute-range';
import { salesField } from '../periods/panels';
import type { SalesDetailsSnapshot } from '../published';
import { isStillAllowed, salesAccess, salesScope } from '../session/scope';

/**
 * The ends of the field names, used both as ids on the page and as keys in the snapshot.
 */
const inputs = [
  'ProductSearch',
  'SearchMode',
  'Start',
  'End',
  'StartAt',
  'EndAt',
  'Register',
  'Operator',
  'Range',
] as const;

const customFilters = (): HTMLElement | null => $('#salesDetailsCustomFilters');
const pageKey = (name: 'Prev' | 'Next'): HTMLButtonElement | null => $<HTMLButtonElement>(`#salesDetails${name}`);

/**
 * Elements that are absent give a harmless value: empty text, a hidden filter or a disabled key.
 * The data is kept by reference and not copied.
 */
export function captureDetails(): SalesDetailsSnapshot {
  return {
    access: salesAccess(),
    scope: salesScope(),
    data: state.salesDetailsData,
    page: state.salesPages.details,
    values: Object.fromEntries(inputs.map((name) => [name, salesField('salesDetails', name)?.value ?? ''])),
    customHidden: customFilters()?.classList.contains('hidden') ?? true,
    sort: window.VarnoSalesReportSort?.snapshot('details') ?? null,
    pagination: [
      $('#salesDetailsPage')?.textContent ?? '',
      pageKey('Prev')?.disabled ?? true,
      pageKey('Next')?.disabled ?? true,
    ],
  };
}

/** Puts the list back without a request; under another access of the same account to the same shop it is read anew. */
export function restoreDetails(snapshot: SalesDetailsSnapshot): void {
  // Must stand before the first change, so that a snapshot of another shop can't disturb the
  // present view.
  if (!answersHold(snapshot.scope, salesScope())) return;
  const isSameAccess = isStillAllowed(snapshot.scope, snapshot.access);
  // A request still under way belongs to the view that is being replaced, so it is ended before
  // the old data is put in place.
  state.salesDetailsGeneration = (state.salesDetailsGeneration ?? 0) + 1;
  state.salesDetailsController?.abort();
  window.VarnoReportQuery?.cancel('details');
  state.selectedSalesDocument = null;
  state.salesPages.details = snapshot.page;
  // Data read under other rights isn't shown again.
  state.salesDetailsData = isSameAccess ? snapshot.data : null;
  for (const [name, value] of Object.entries(snapshot.values)) {
    const field = salesField('salesDetails', name);
    if (field) field.value = value;
  }
  window.VarnoDocumentQuery?.syncDetailPeople();
  showRange('salesDetails');
  window.VarnoSalesReportSort?.restore('details', snapshot.sort);
  services.renderSelectedSalesDocument();
  customFilters()?.classList.toggle('hidden', snapshot.customHidden);
  services.renderSalesDetailsTable();
  // Chosen through the search control as well, since setting the field's value fires no event.
  const mode = snapshot.values.SearchMode;
  if (mode) window.VarnoDetailSearch?.choose(mode);
  // After the table is drawn, so that the label and keys end as they were captured.
  showPages(snapshot.pagination);
  // Last, when the filters are back in their fields. The same page is asked for, and the promise
  // isn't awaited.
  if (!isSameAccess) void services.loadSalesDetails(snapshot.page);
}

function showPages([label, isFirst, isLast]: SalesDetailsSnapshot['pagination']): void {
  const page = $('#salesDetailsPage');
  if (page) page.textContent = label;
  const [previous, next] = [pageKey('Prev'), pageKey('Next')];
  if (previous) previous.disabled = isFirst;
  if (next) next.disabled = isLast;
}
