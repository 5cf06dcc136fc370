/*
 * Adds the search text to a receipts query under the parameter name held by the mode field, and
 * keeps the form from being submitted with an amount that can't be read. The check before a query
 * runs the same code as the query itself, on parameters that are thrown away, so the two can't
 * disagree. Another text or another mode invalidates what was found before.
 */
import { $ } from '../../core/dom';
import { receiptAmount } from './amount';

/** Receipts by their number or by what they came to. */

const field = (): HTMLInputElement | null => $<HTMLInputElement>('#salesDocumentsSearch');
const mode = (): HTMLInputElement | null => $<HTMLInputElement>('#salesDocumentsSearchMode');
const modeKeys = (): NodeListOf<HTMLElement> =>
  document.querySelectorAll('#salesDocumentsFilters [data-receipt-search]');

/** Throws with a message for the user when the amount can't be read. */
export function addReceiptSearch(query: URLSearchParams): URLSearchParams {
  const text = field()?.value.trim();
  const name = mode()?.value;
  // An empty text or mode adds nothing. Only under amount_query is the text converted, which may
  // throw; under another name it goes out as typed, without the blanks around it.
  if (text && name) query.set(name, name === 'amount_query' ? receiptAmount(text) : text);
  return query;
}

function showWrong(message: string): void {
  const status = $('#salesDocumentsSearchStatus');
  // An empty message both clears and hides the line.
  if (status) Object.assign(status, { textContent: message, hidden: !message });
  if (message) field()?.setAttribute('aria-invalid', 'true');
  else field()?.removeAttribute('aria-invalid');
}

/** Says below the field what is wrong with it. */
function isReadable(): boolean {
  try {
    addReceiptSearch(new URLSearchParams());
    showWrong('');
    return true;
  } catch (error) {
    showWrong(error instanceof Error ? error.message : String(error));
    return false;
  }
}

/** What is shown, or on its way, was found by another text. */
function forgetFound(): void {
  window.VarnoSalesDocumentsQuery?.invalidate();
  window.VarnoSalesReportSort?.invalidate('documents');
}

function markMode(): void {
  for (const key of modeKeys()) {
    const isCurrent = key.dataset.receiptSearch === mode()?.value;
    key.classList.toggle('is-selected', isCurrent);
    key.ariaPressed = String(isCurrent);
  }
}

let isSearching = false;

async function chooseMode({ dataset }: HTMLElement): Promise<void> {
  const input = mode();
  // Clicks are dropped while a query started here is running, so the mode can't change beneath it.
  if (isSearching || !input) return;
  input.value = dataset.receiptSearch ?? '';
  markMode();
  // The mode stays switched even if the text doesn't fit it; just the query is withheld.
  if (!isReadable()) return;
  forgetFound();
  isSearching = true;
  try {
    await window.VarnoSalesDocumentsQuery?.query();
  } finally {
    // Released after a failure too, or the mode keys would stay dead.
    isSearching = false;
  }
}

export function startReceiptSearch(): void {
  for (const key of modeKeys()) key.addEventListener('click', () => chooseMode(key));
  field()?.addEventListener('input', () => {
    showWrong('');
    forgetFound();
  });
  $('#salesDocumentsFilters')?.addEventListener(
    'submit',
    (event) => {
      // The listener captures, so it comes before those that wait for the event to bubble;
      // stopping it there keeps them from querying with an unreadable amount.
      if (isReadable()) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    { capture: true },
  );
  markMode();
}
