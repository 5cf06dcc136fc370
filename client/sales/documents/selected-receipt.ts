/*
 * Opens one receipt in the details page and switches the page between the receipt's bar and the
 * search filters. Opening reuses the search fields: they are set to the receipt's day and
 * register, after a function that can put the old values back has been stored. The selected
 * receipt lives in the shared state, from which the bar and the filters are drawn. Where the way
 * back leads is recorded first, while the list is still in view.
 */
import { $, setOptionalTextContent } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { preciseTime } from '../../ui/dates/time-format';
import { salesField, salesValue, writeSalesDates } from '../periods/panels';
import type { SalesDocumentSource } from '../services';
import { salesLocalDate } from '../session/dates';
import { salesScope } from '../session/scope';
import { documentsReturn, searchBeforeReceipt } from '../session/selected-document';
import { setSalesDetailsSearchHistoryOpen } from './search-history';

/** The details show the lines of one receipt in place of what a search found. */

const bar = (): HTMLElement | null => $('#salesSelectedDocument');
/**
 * An element that isn't on the page counts as not shown.
 */
const isShown = (element: HTMLElement | null): boolean => element?.classList.contains('hidden') === false;

export async function openSalesDocumentDetails({ dataset }: SalesDocumentSource): Promise<void> {
  // From one receipt to the next: the way back still leads to the list.
  if ($('#salesDocuments')?.classList.contains('active')) {
    // Must come before the jump to the top below, which would make the remembered scroll position
    // 0.
    Object.assign(documentsReturn, { scope: salesScope(), scrolled: scrollY });
  } else if (!isShown(bar())) documentsReturn.scope = null;
  const { receiptNo = '', register = '', operator = '', soldAt = '' } = dataset;
  // "2025-12-31 20:41:05" gives 2025-12-31; a text without a leading date gives today.
  const day = /^\d{4}-\d\d-\d\d/.exec(soldAt)?.[0] ?? salesLocalDate();
  // Must run before the selection and the fields are overwritten. With a receipt already open the
  // fields hold that receipt's day, so the search remembered earlier is left alone.
  if (!state.selectedSalesDocument) searchBeforeReceipt.putBack = rememberSearch();
  state.salesDetailsData = null;
  state.selectedSalesDocument = { receiptNo, register, operator, soldAt };
  writeSalesDates('salesDetails', { start: day, end: day });
  writeRegister(register);
  const search = salesField('salesDetails', 'ProductSearch');
  if (search) search.value = '';
  setSalesDetailsSearchHistoryOpen(false);
  state.salesPages.details = 1;
  renderSelectedSalesDocument();
  // The page is started first and awaited last, so the jump to the top doesn't wait for it to
  // finish.
  const opening = services.openSales('details');
  scrollTo({ top: 0, behavior: 'instant' });
  await opening;
}

/** The next search covers the days and the register that are still marked as chosen, and finds its words typed. */
function rememberSearch(): () => void {
  // The values are read now and not inside the returned function, which runs when the fields
  // already hold those of a receipt.
  const dates = { start: salesValue('salesDetails', 'Start'), end: salesValue('salesDetails', 'End') };
  const register = salesValue('salesDetails', 'Register');
  const text = salesValue('salesDetails', 'ProductSearch');
  return () => {
    writeSalesDates('salesDetails', dates);
    writeRegister(register);
    const search = salesField('salesDetails', 'ProductSearch');
    // A code may have been scanned meanwhile.
    if (search && !search.value) search.value = text;
  };
}

/** A register that the list doesn't offer yet would leave the choice empty. */
function writeRegister(register: string): void {
  const select = salesField<HTMLSelectElement>('salesDetails', 'Register');
  if (!select) return;
  if (![...select.options].some(({ value }) => value === register)) select.add(new Option(register, register));
  select.value = register;
  // Called after the choice is written, so that the people are matched to the new register and not
  // to the former one.
  window.VarnoDocumentQuery?.syncDetailPeople();
}

/**
 * Works from the state alone, so it serves for showing a receipt as well as for taking it away; in
 * the latter case it stops once the filters are back.
 */
export function renderSelectedSalesDocument(): void {
  const document = state.selectedSalesDocument;
  const hasDocument = document !== null;
  bar()?.classList.toggle('hidden', !hasDocument);
  window.VarnoSalesDetailCards?.render(state.salesDetailsData, hasDocument);
  $('#salesDetailsFilters')?.classList.toggle('hidden', hasDocument);
  const isCustom = salesValue('salesDetails', 'Range') === 'custom';
  // The fields for own dates need both: no open receipt, and a range set to custom.
  $('#salesDetailsCustomFilters')?.classList.toggle('hidden', hasDocument || !isCustom);
  if (!document) return;
  const { receiptNo, register, operator, soldAt } = document;
  setOptionalTextContent('salesSelectedDocumentTitle', `单据 ${receiptNo}`);
  // Missing parts are empty texts and are filtered out, so no separator is left without a
  // neighbour.
  const details = [register && `收银台 ${register}`, operator && `收银员 ${operator}`, preciseTime(soldAt, '')];
  setOptionalTextContent('salesSelectedDocumentMeta', details.filter(Boolean).join(' · '));
}
