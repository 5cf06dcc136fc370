/*
 * Looks up products by text among checkout.products and lets the user pick one in a dialog. A
 * search copies its matches into checkout.searchResults, sorts them by name and opens the dialog.
 * The sort buttons reorder that array in place, and a click on a card puts the product at the
 * card's index into the cart. An index therefore holds only while the list on screen follows the
 * array's present order, so a new order has to be rendered at once.
 */
import type { CheckoutCatalogProduct } from '../../../contract/checkout';
import { $ } from '../../core/dom';
import { lastOpenDialog } from '../../ui/dialogs/open-dialogs';
import { count } from '../../ui/numbers/amounts';
import { addCartLine } from '../cart/adding';
import { productToCartLine } from '../cart/records';
import { hasProducts, productsAtHand } from '../catalogue/at-hand';
import { refreshCatalog } from '../catalogue/refresh';
import { renderCatalogStatus, shouldTryLiveDatabase } from '../catalogue/status';
import type { CheckoutCartLine } from '../services';
import { setMessage } from '../session/message';
import { checkout } from '../state';
import { sellable } from './barcode';
import { bindSearchList, focusCard, indexOfCard, renderSearchWindow, scrollToTop } from './search-list';
import { compareProducts, findByName, nextSort, type SearchSort, type SortKey, sortKeys } from './search-rules';

/** Products by their name, found on this device and chosen from a list. */

const dialogElement = (): HTMLDialogElement | null => $<HTMLDialogElement>('#outageProductSearchDialog');

let sort: SearchSort = { key: 'name', direction: 1 };
let shownQuery = '';

const searchLocalProducts = (text: string): CheckoutCatalogProduct[] => findByName(checkout.products.values(), text);

export async function searchProductsByText(text: string): Promise<CheckoutCatalogProduct[]> {
  const query = text.trim();
  if (!query) {
    setMessage('请输入商品条码或商品名称', 'error');
    return [];
  }
  // Numbers the searches, because another may start while productsAtHand is awaited. If search 4
  // wakes up and the shared counter stands at 5, it returns nothing and leaves the list to search
  // 5.
  checkout.searchRequestId += 1;
  const { searchRequestId } = checkout;
  setMessage(`正在本机查找“${query}”…`);
  if (!hasProducts()) {
    await productsAtHand();
    // Who has left the till since, or is being paid, isn't looking for anything any more.
    if (lastOpenDialog()?.id !== 'outageCheckoutDialog') return [];
  }
  if (searchRequestId !== checkout.searchRequestId) return [];
  const results = searchLocalProducts(query);
  renderCatalogStatus();
  showSearchResults(query, results);
  // The next search may find it.
  if (results.length === 0 && shouldTryLiveDatabase()) void refreshCatalog({ quiet: true });
  return results;
}

function showSearchResults(query: string, results: readonly CheckoutCatalogProduct[]): boolean {
  // A copy, because the sort works in place: searchProductsByText still returns the matches best
  // first, while the dialog shows them by name.
  checkout.searchResults = [...results];
  sort = { key: 'name', direction: 1 };
  sortSearchResults();
  if (results.length === 0) {
    setMessage(`没有找到“${query}”，请换个说法，或直接扫描条码。`, 'error');
    return false;
  }
  updateSearchHeader(query);
  $('#outageBarcodeInput')?.blur();
  const dialog = dialogElement();
  // A search made while the dialog stands open only refreshes its list.
  if (dialog && !dialog.open) dialog.showModal();
  scrollToTop();
  focusCard(0);
  return true;
}

const sortSearchResults = (): unknown => checkout.searchResults.sort((a, b) => compareProducts(a, b, sort));

/**
 * Without an argument the last query stays in the heading, which is what sortBy needs: it changes
 * the order, not the search.
 */
function updateSearchHeader(query = shownQuery): void {
  shownQuery = query;
  const status = $('#outageProductSearchStatus');
  if (status) status.textContent = `“${query}”共找到 ${count(checkout.searchResults.length)} 件商品`;
  for (const button of document.querySelectorAll<HTMLElement>('[data-outage-search-sort]')) {
    const isActive = button.dataset.outageSearchSort === sort.key;
    const isRising = sort.direction === 1;
    button.classList.toggle('active', isActive);
    button.ariaPressed = String(isActive);
    button.dataset.sort = isActive ? (isRising ? 'ascending' : 'descending') : 'none';
    button.querySelector('span')?.replaceChildren(isActive ? (isRising ? '↑' : '↓') : '↕');
  }
  renderSearchWindow();
}

const isSortKey = (key: string | undefined): key is SortKey => sortKeys.some((known) => known === key);

/**
 * The key comes from a data attribute and may be missing or unknown; then nothing changes. The
 * order is sorted first and shown afterwards, since updateSearchHeader reads sort for the arrows
 * and renders the rows.
 */
function sortBy(key: string | undefined): void {
  if (!isSortKey(key)) return;
  sort = nextSort(sort, key);
  sortSearchResults();
  scrollToTop();
  updateSearchHeader();
}

/**
 * Answers null when the index has no product, the product can't be sold or the cart doesn't take
 * it. The dialog and its results then stay as they are, so that another card can be chosen.
 */
function addSearchResult(index: number): CheckoutCartLine | null {
  const product = checkout.searchResults[index];
  const record = product && sellable(() => productToCartLine(product, 'backup'));
  const line = record && addCartLine(record);
  if (!line) return null;
  const field = $<HTMLInputElement>('#outageBarcodeInput');
  if (field) field.value = '';
  dialogElement()?.close();
  checkout.searchResults = [];
  return line;
}

export function bindProductSearch(): void {
  bindSearchList();
  const dialog = dialogElement();
  dialog?.addEventListener('click', ({ target }) => {
    if (!(target instanceof Element)) return;
    // A click on the backdrop has the dialog itself as its target; a click on its content has an
    // inner element.
    if (target === dialog || target.closest('#closeOutageProductSearch')) dialog.close();
    const button = target.closest<HTMLElement>('[data-outage-search-sort]');
    if (button) sortBy(button.dataset.outageSearchSort);
    // Runs after clicks on the sort and close buttons too; only an index with a product behind it
    // adds anything.
    addSearchResult(indexOfCard(target));
  });
}
