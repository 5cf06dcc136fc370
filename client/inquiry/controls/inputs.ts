/*
 * Turns typing, keys and button clicks in the two search boxes into inquiry searches. On the
 * desktop with its full catalogue, a search goes through one submitting function that reports an
 * empty box by returning false, and each caller decides what that means; elsewhere the handlers
 * call the search directly. Typing only schedules or filters, while Enter and the buttons search
 * at once. The mode has to be set before a search starts, since the search and the history both go
 * by the current mode.
 */
import { connectionErrorText } from '../../core/connection-errors';
import { $ } from '../../core/dom';
import { isWindowsFullCatalogMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { clearProductCategorySelectionForInquirySearch } from '../categories/filter';
import { marketTable } from '../columns/table';
import { openSelectedMarketProduct, selectMarketRowByStep } from '../rows/selection';
import { runInquirySearch } from '../search/search';
import { dismissInquirySearchKeyboard, finishTyping, returnCursorToSearch, typedQuery } from '../search-box/box';
import { enterSearchHistory, rememberSearch, setSearchHistoryOpen } from '../search-box/history';
import { inquirySearchMode, setInquirySearchMode } from '../search-box/modes';
import type { InquirySearchMode } from '../services';
import {
  cancelOfflineInquirySearch,
  filterDesktopListWhileTyping,
  scheduleOfflineInquirySearch,
  searchFailed,
} from './typing';

/** The two search boxes, their keys and the buttons beside them. */

function showFailure(error: unknown): void {
  services.showOfflineProductSearchMessage(searchFailed + connectionErrorText(error));
}

/** The desktop's search goes through the whole shop; false for an empty box. */
function submitWindowsInquirySearch(mode: string = inquirySearchMode()): boolean {
  // For an empty box Enter shows a notice, the search button goes on to the ordinary search, and a
  // mode key merely switches the mode.
  const query = typedQuery();
  if (!query) return false;
  setInquirySearchMode(mode, { focus: false });
  setSearchHistoryOpen(false);
  clearProductCategorySelectionForInquirySearch();
  // The mode is read again after it was set above, so pressing the keyword key remembers the word
  // even if another mode was active before.
  if (inquirySearchMode() === 'keyword') rememberSearch(query);
  runInquirySearch().catch(showFailure);
  // True means that a search was started, not that it has finished or succeeded.
  return true;
}

/**
 * The desktop answers with a boolean at once. Elsewhere an empty box gives undefined, and
 * otherwise the promise settles after the search, with a failure already shown as a notice.
 */
export function searchInquiryByMode(mode: InquirySearchMode): Promise<unknown> | boolean | undefined {
  if (isWindowsFullCatalogMode()) return submitWindowsInquirySearch(mode);
  setInquirySearchMode(mode, { focus: false });
  dismissInquirySearchKeyboard();
  if (!typedQuery()) return undefined;
  return runInquirySearch().catch((error: unknown) => {
    services.notice(searchFailed + connectionErrorText(error), true);
  });
}

function chooseMode(button: HTMLElement): void {
  const mode = button.dataset.setInquirySearch ?? '';
  if (button.classList.contains('windows-inquiry-mode')) {
    // With nothing to look for yet, the next word typed is meant that way.
    if (isWindowsFullCatalogMode() && !submitWindowsInquirySearch(mode)) setInquirySearchMode(mode);
    returnCursorToSearch();
    return;
  }
  setInquirySearchMode(mode, { focus: false, resetCategory: true });
  setSearchHistoryOpen(false);
  cancelOfflineInquirySearch();
  dismissInquirySearchKeyboard();
  returnCursorToSearch();
  // In barcode mode the search runs even with an empty box; the other modes need something typed.
  if (inquirySearchMode() === 'barcode' || typedQuery()) runInquirySearch().catch(showFailure);
}

/** An input method takes Enter for itself while it composes. */
const isKey = (event: KeyboardEvent, key: string): boolean =>
  event.key === key && !event.isComposing && event.keyCode !== 229;

/** The row chosen with the arrow keys, unless something else has been typed since. */
function opensChosenRow(): boolean {
  // In these modes Enter starts a new search even if a row is chosen.
  const mode = inquirySearchMode();
  if (mode === 'barcode' || mode === 'sales' || mode === 'supplier-item') return false;
  // The text is compared first: if the list shows "leche" and the box now says "leche 1", the
  // chosen row is left alone and a new search runs.
  return typedQuery() === state.marketSearchQuery.trim() && openSelectedMarketProduct();
}

function searchByEnter(event: KeyboardEvent, input: HTMLInputElement): void {
  event.preventDefault();
  // Drops the search that typing has scheduled, so it can't follow the one Enter starts or run
  // after a row was opened.
  cancelOfflineInquirySearch();
  setSearchHistoryOpen(false);
  if (opensChosenRow()) return;
  // Comes after the attempt to open a row, so a word is remembered only when it is really searched
  // for.
  if (inquirySearchMode() === 'keyword') rememberSearch(input.value);
  finishTyping(input);
  runInquirySearch({ userInitiated: true }).catch(showFailure);
}

/** Looks for what somebody else has put into the box. */
export function searchTyped(): void {
  cancelOfflineInquirySearch();
  setSearchHistoryOpen(false);
  if (isWindowsFullCatalogMode()) submitWindowsInquirySearch();
  else runInquirySearch({ userInitiated: true }).catch(showFailure);
}

/** Down from the box: into its open history, else into the list. */
function leaveDownwards(event: KeyboardEvent): void {
  event.preventDefault();
  // Entering the history ends the matter; with an empty list the cursor stays in the box.
  if (enterSearchHistory() || state.marketDisplayRows.length === 0) return;
  marketTable()?.focus({ preventScroll: true });
  selectMarketRowByStep(1);
}

function bindPageBox(input: HTMLInputElement): void {
  input.addEventListener('input', () => {
    setSearchHistoryOpen(false);
    scheduleOfflineInquirySearch();
  });
  input.addEventListener('keydown', (event) => {
    if (isKey(event, 'Enter')) searchByEnter(event, input);
    else if (isKey(event, 'ArrowDown')) leaveDownwards(event);
    else if (event.key === 'Escape') setSearchHistoryOpen(false);
  });
}

function bindWindowsBox(input: HTMLInputElement): void {
  const follow = (): void => {
    setSearchHistoryOpen(false);
    filterDesktopListWhileTyping();
  };
  input.addEventListener('input', (event) => {
    // Half-composed text would filter the list by letters nobody meant. The listener for the end
    // of the composition below catches up, as the last input event may still count as composing.
    if (!(event instanceof InputEvent && event.isComposing)) follow();
  });
  input.addEventListener('compositionend', follow);
  input.addEventListener('keydown', (event) => {
    // Outside the desktop's full catalogue the keys of this box keep their browser behaviour.
    if (!isWindowsFullCatalogMode()) return;
    if (isKey(event, 'Enter')) {
      event.preventDefault();
      finishTyping(input);
      if (!submitWindowsInquirySearch()) services.notice('请先输入条码或关键词，再按回车查询。', true);
    } else if (isKey(event, 'ArrowDown')) leaveDownwards(event);
    else if (event.key === 'Escape') setSearchHistoryOpen(false);
  });
}

function searchByButton(): void {
  dismissInquirySearchKeyboard();
  returnCursorToSearch();
  if (isWindowsFullCatalogMode() && submitWindowsInquirySearch()) return;
  runInquirySearch().catch(showFailure);
}

export function startSearchInputs(): void {
  const pageBox = $<HTMLInputElement>('#globalSearchInput');
  const windowsBox = $<HTMLInputElement>('#windowsInquiryInput');
  if (pageBox) bindPageBox(pageBox);
  if (windowsBox) bindWindowsBox(windowsBox);
  // One listener on the panel serves all its keys, and closest also finds the key when an icon
  // inside it was hit.
  $('#priceSearch')?.addEventListener('click', ({ target }) => {
    if (!(target instanceof Element)) return;
    const button = target.closest<HTMLElement>('[data-set-inquiry-search]');
    if (button) chooseMode(button);
    else if (target.closest('[data-run-inquiry-search]')) searchByButton();
  });
  // A supplier was picked whose products are to be found by its own codes.
  document.addEventListener('varno-supplier-inquiry-choice', () => {
    setInquirySearchMode('supplier-item', { focus: false, persist: false });
  });
}
