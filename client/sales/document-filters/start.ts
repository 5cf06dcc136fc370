/*
 * Publishes the query, filter and trend functions on window and binds the filter controls of the
 * receipts. A change in a filter select is stored in the shared choices, the keys are redrawn from
 * them, and only then is a new query requested; a changed day goes straight to that request. The
 * published query functions read the same choices, so they reflect whatever was stored last.
 */
import { $ } from '../../core/dom';
import { showStats } from '../payments/breakdown-dialog';
import { reportedMethods } from '../payments/columns';
import { trendCurve, trendRange } from '../payments/trend';
import { receiptAmount } from './amount';
import { startChoiceDialog } from './choice-dialog';
import { filterKinds, writeChoices } from './choices';
import {
  cancelQueryAgain,
  choose,
  fillSelect,
  filterControls,
  filterSelect,
  filters,
  queryAgain,
  refreshFilterKeys,
  resetFilters,
} from './filters';
import { loadingPeople, setPeople } from './people';
import { refreshPersonKeys, startPersonPickers } from './person-picker';
import { addReceiptSearch, startReceiptSearch } from './receipt-search';

/**
 * Only an explicit false turns lists off; as long as the support is unknown, lists are written.
 */
const addFilters = (query: URLSearchParams): URLSearchParams =>
  writeChoices(query, filters.choices, filters.areListsSupported !== false);

/**
 * Sorting works in place, so it is done on a copy to leave the stored choices as they are. The
 * same codes chosen in another order give the same selection.
 */
const sortedCodes = (codes: readonly string[]): string[] => [...codes].sort();

function publish(): void {
  window.VarnoReceiptSearch = Object.freeze({
    // The search goes in first: an unreadable amount throws before any filter is written, and the
    // caller has to deal with it.
    query: (query: URLSearchParams) => addFilters(addReceiptSearch(query)),
    amount: receiptAmount,
  });
  window.VarnoSalesPaymentFilter = Object.freeze({ query: addFilters, reset: resetFilters, methods: reportedMethods });
  window.VarnoSalesMultiFilter = Object.freeze({
    query: addFilters,
    reset: resetFilters,
    selection: () => ({
      register: sortedCodes(filters.choices.register),
      operator: sortedCodes(filters.choices.operator),
      payment_method: sortedCodes(filters.choices.payment_method),
    }),
  });
  window.VarnoDocumentQuery = {
    stats: showStats,
    curve: trendCurve,
    trendRange,
    loadingPeople,
    setPeople,
    selectedName: refreshFilterKeys,
    syncDetailPeople: refreshPersonKeys,
    resetPeople: resetFilters,
  };
}

const dayFields = ['salesDocumentsStart', 'salesDocumentsEnd', 'salesDocumentsStartAt', 'salesDocumentsEndAt'];

function filterChanged({ target }: Event): void {
  if (!(target instanceof Element)) return;
  const kind = filterKinds.find((each) => filterSelect(each) === target);
  if (kind) {
    // The option for everything has an empty value and must become an empty list, not a list with
    // an empty code: '' gives [], '7' gives ['7'].
    choose(kind, [filterSelect(kind)?.value ?? ''].filter(Boolean));
    refreshFilterKeys();
  }
  // Changes of other controls in the form end here without a new query.
  if (kind || dayFields.includes(target.id)) queryAgain();
}

/** Which receipts: by register, cashier, payment, number or amount. Binds what the page shows of it; runs once, when the markup is there. */
export function startDocumentFilters(): void {
  publish();
  const ways = reportedMethods.map(({ code, label }) => [code, label] as const);
  // The payment methods come from a fixed list, so this select can be filled at the start, before
  // the keys are drawn from the selects below.
  fillSelect(filterSelect('payment_method'), filterControls.payment_method.all, ways);
  $('#salesDocumentsFilters')?.addEventListener('change', filterChanged);
  window.addEventListener('pagehide', cancelQueryAgain);
  startReceiptSearch();
  startChoiceDialog();
  startPersonPickers();
  refreshFilterKeys();
}
