/*
 * Builds the query string of a report from what stands in its inputs. The dates come first, then
 * the filters, the page and last the bounds to the minute. The categories are asked for by dates
 * alone, and the details are narrowed either to the open receipt or by cashier, and then by
 * product.
 */
import type { SalesDetailsQuery, SalesDocumentsQuery } from '../../../contract/sales';
import { state } from '../../core/state';
import { type SalesPrefix, salesValue } from './panels';
import { renewSalesDetailsDates } from './range-buttons';

type Add = (name: keyof SalesDocumentsQuery | keyof SalesDetailsQuery, value: string) => void;

const pageSizes = { salesDocuments: 20, salesDetails: 50 } as const;

/** What a report is asked for. Throws with a message for the user when his filters can't be read. */
export function salesQuery(prefix: SalesPrefix, page = 1): URLSearchParams {
  // Has to come before the dates are read below, since it may rewrite those inputs.
  if (prefix === 'salesDetails') renewSalesDetailsDates();
  const minutes = window.VarnoSalesMinuteRange?.query(prefix, state.selectedSalesDocument !== null);
  const query = new URLSearchParams({
    start_date: salesValue(prefix, 'Start'),
    end_date: salesValue(prefix, 'End'),
  });
  if (prefix === 'salesCategories') return query;
  const add: Add = (name, value) => {
    // An empty filter is left out of the query instead of being sent empty.
    if (value) query.set(name, value);
  };
  add('register', salesValue(prefix, 'Register'));
  if (prefix === 'salesDocuments') {
    window.VarnoReceiptSearch?.query(query);
    // Several chosen cashiers stand there already; the select holds only the first.
    if (!query.has('operator')) add('operator', salesValue(prefix, 'Operator'));
  } else addDetailsSearch(query, add);
  query.set('page', String(page));
  query.set('page_size', String(pageSizes[prefix]));
  // Set last, so that bounds named `start_date` or `end_date` replace the days from the inputs.
  for (const [name, value] of Object.entries(minutes ?? {})) query.set(name, value);
  return query;
}

function addDetailsSearch(query: URLSearchParams, add: Add): void {
  const document = state.selectedSalesDocument;
  if (document) add('receipt_no', document.receiptNo);
  else add('operator', salesValue('salesDetails', 'Operator'));
  const text = salesValue('salesDetails', 'ProductSearch');
  if (!text || window.VarnoDetailSearch?.query(query, text)) return;
  // Only digits once the spaces are gone means a barcode: "779 123" is sent as 779123, while "cola
  // 2" goes as a product name with its space.
  const compact = text.replace(/\s/g, '');
  if (/^\d+$/.test(compact)) add('barcode', compact);
  else add('product_name', text);
}
