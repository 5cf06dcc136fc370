/*
 * Builds the row of search keys from the stored methods and keeps it in step with the chosen mode.
 * The page's own barcode and camera buttons are reused, and the other keys are made anew at each
 * rendering. A click on a made key first sets the mode and then submits the form, so the search
 * already finds the mode in its field.
 */
import { $ } from '../../core/dom';
import type { DetailSearchMethod } from '../services';
import { chooseSearchMode, chosenSearchMode, clearSearchMode, markChosenSearchKey } from './chosen-mode';
import { normalizeSearchMethods, searchKeySpans } from './methods';

/** One key for each way to search, below the search field. */

/** They look as they do in the product inquiry. */
const inquiryKeys: Partial<Record<string, string>> = {
  keyword: '#keywordSearchButton',
  barcode: '#globalSearchButton',
  scan: '#openBarcodeScanner',
};

export const barcodeKey = (): HTMLButtonElement | null => $<HTMLButtonElement>('#salesDetailsSearchButton');
export const cameraKey = (): HTMLButtonElement | null => $<HTMLButtonElement>('#openSalesDetailsBarcodeScanner');

function madeKey(mode: string): HTMLButtonElement {
  const key = document.createElement('button');
  key.type = 'submit';
  key.className = 'key report-query-button secondary ui-action';
  // The mark by which the next rendering finds and removes the keys made here, without touching
  // the page's own two.
  key.dataset.detailGeneratedSearch = 'true';
  key.addEventListener('click', () => chooseSearchMode(mode));
  return key;
}

function keyOf({ key: mode, label }: DetailSearchMethod): HTMLButtonElement {
  // Reusing the page's buttons keeps the listeners already bound to them.
  const key = (mode === 'barcode' && barcodeKey()) || (mode === 'scan' && cameraKey()) || madeKey(mode);
  // The icon is cloned, as moving it would take it away from the inquiry's key. A mode without a
  // counterpart there gets its label alone.
  const icon = $(inquiryKeys[mode] ?? '#none')
    ?.querySelector('svg')
    ?.cloneNode(true);
  key.replaceChildren(...(icon ? [icon] : []), label);
  key.dataset.detailSearchMode = mode;
  return key;
}

export function renderSearchKeys(stored: readonly DetailSearchMethod[]): void {
  const container = barcodeKey()?.parentElement;
  if (!container) return;
  for (const key of container.querySelectorAll('[data-detail-generated-search]')) key.remove();
  container.classList.add('detail-search-keys');
  const methods = normalizeSearchMethods(stored);
  const shown = methods.filter(({ visible }) => visible);
  const spans = searchKeySpans(shown.length);
  for (const method of methods) {
    const key = keyOf(method);
    key.hidden = !method.visible;
    // With five visible keys the spans are 4, 4, 4, 6, 6, so the fourth takes 6. The index counts
    // visible keys only, since hidden ones take no room.
    key.style.gridColumn = method.visible ? `span ${spans[shown.indexOf(method)]}` : '';
    // Appending a button that is already there moves it, which puts reused and made keys into the
    // user's order.
    container.append(key);
  }
  // Otherwise a mode whose key has just been hidden would go on steering the search.
  if (!shown.some(({ key }) => key === chosenSearchMode())) clearSearchMode();
  markChosenSearchKey(container.querySelectorAll<HTMLElement>('[data-detail-search-mode]'));
}
