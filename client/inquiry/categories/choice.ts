/*
 * Turns clicks, arrow keys and the phone's back key in the category picker into a chosen category,
 * and starts the search that fits the device. The handlers find the pressed option by its data
 * attributes, look its category up by code and hand it to `apply`. From there the choice goes into
 * the shared `state`, is saved and drawn, and last the query runs, which takes the category from
 * that state. A choice on the second level gets its parent from `state.openedProductCategory`, so
 * a level has to be open before one of its entries can count. `startCategoryFilter` connects all
 * this to the page, whose elements must exist by then.
 */
import { $ } from '../../core/dom';
import { isAndroidFullCatalogMode, isSunmiHandheldMode } from '../../core/host/mode';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { defaultInquirySort, inquirySearchInput, returnCursorToSearch } from '../search-box/box';
import { inquirySearchHistoryParts, setSearchHistoryOpen } from '../search-box/history';
import { setInquirySearchMode } from '../search-box/modes';
import { takeOverInquiry } from '../search-box/progress';
import type { ChosenCategory } from '../services';
import { saveProductCategorySelection } from './filter';
import { inlineExpander } from './inline-levels';
import { categoryByCode, productCategoryChildren } from './options';
import {
  categoryLists,
  closeProductCategoryFilter,
  closeProductSecondaryCategory,
  isPickerOpen,
  openProductCategoryFilter,
  openProductSecondaryCategory,
  renderProductCategoryFilter,
} from './picker';

/** Choosing a category, with the mouse, a finger or the keyboard. */

interface ChoiceOptions {
  /** On the phone: goes on showing what lies below the category. */
  keepPickerOpen?: boolean;
}

/** Null shows the whole shop again. */
async function applyProductCategoryFilter(
  primary: ChosenCategory | null,
  secondary: ChosenCategory | null = null,
  { keepPickerOpen = false }: ChoiceOptions = {},
): Promise<void> {
  // Read once at the start, so that sorting, clearing and the kind of query all follow the same
  // answer. While the workspace is active its sort order is left alone and the query is always
  // `runInquirySearch`.
  const hasWorkspace = window.VarnoBatchPriceWorkspace?.isActive() === true;
  const staysOpen = keepPickerOpen && isAndroidFullCatalogMode();
  if (!hasWorkspace) state.marketSort = defaultInquirySort;
  if (staysOpen) closeProductSecondaryCategory();
  else closeProductCategoryFilter();
  returnCursorToSearch();
  state.marketPrimaryCategory = primary;
  // Without a primary category the secondary becomes null too: a subcategory never stands alone in
  // the state.
  state.marketSecondaryCategory = primary && secondary;
  if (isAndroidFullCatalogMode()) leaveTextSearch(hasWorkspace);
  // Saved and drawn only after both categories are set, because both steps read them back from the
  // state.
  saveProductCategorySelection();
  renderProductCategoryFilter(categoryLists());
  // Drawing the list anew folds its levels, so the level below the category is opened again
  // afterwards.
  if (staysOpen && primary) openProductSecondaryCategory(primary, null);
  // The handheld is asked about first; the phone's own catalogue is used only where it is
  // available, and everything else falls through to the ordinary search. The picker is already up
  // to date here, so a slow or failing query does not hold it back.
  if (!hasWorkspace && isSunmiHandheldMode()) await services.runSunmiHandheldCategoryQuery();
  else if (!hasWorkspace && isAndroidFullCatalogMode() && services.androidCatalogAvailable()) {
    services.applyAndroidCatalogQuery();
  } else await services.runInquirySearch();
}

/** The phone looks through a category instead of searching for a text. */
function leaveTextSearch(hasWorkspace: boolean): void {
  // With an active workspace just the query text, its mode and the input are reset below; the
  // selected barcode and the search history stay as they are.
  if (!hasWorkspace) {
    takeOverInquiry();
    // Keyword mode lets the category chosen a moment ago stand, whereas a switch to barcode mode
    // would drop it. Focus is not asked for, as the user is looking through a list.
    setInquirySearchMode('keyword', { focus: false });
    setSearchHistoryOpen(false);
    state.marketSelectedBarcode = null;
  }
  state.marketSearchQuery = '';
  state.marketSearchMode = 'keyword';
  const input = inquirySearchInput();
  if (input) input.value = '';
}

/**
 * Lets event handlers start a choice without waiting for its query. Everything up to the first
 * `await` has already run when this returns, so the state and the drawn list are new by then; a
 * later failure is shown to the user.
 */
function apply(...choice: Parameters<typeof applyProductCategoryFilter>): void {
  applyProductCategoryFilter(...choice).catch((error: unknown) => {
    showFailure(error);
  });
}

/**
 * A press may land on the icon or the text span inside a button, so the search goes upwards from
 * the target. Null means that the press hit nothing of interest.
 */
const clicked = ({ target }: Event, selector: string): HTMLElement | null =>
  target instanceof Element ? target.closest<HTMLElement>(selector) : null;
const clickedOption = (event: Event): HTMLElement | null => clicked(event, '.product-category-option');

/**
 * Listens for the whole primary list, which on the phone also holds the unfolded subcategories.
 * The order of the checks matters: the expander is no option, the key for all products has no
 * category code, and a secondary code must not be looked up among the primary categories.
 */
function handleInquiryCategoryPickerClick(event: Event): void {
  const lists = categoryLists();
  const expander = clicked(event, '[data-product-primary-expand]');
  if (expander) {
    expandInline(categoryByCode(lists.categories, expander.dataset.productPrimaryExpand ?? null), expander);
    return;
  }
  const option = clickedOption(event);
  if (!option) return;
  if (option.id === 'clearProductCategoryFilter') {
    apply(null);
    return;
  }
  if (option.dataset.categoryLevel === 'secondary') {
    applySecondary(option);
    return;
  }
  const category = categoryByCode(lists.categories, option.dataset.categoryCode ?? null);
  if (!category) return;
  // On the phone a tap takes the category at once, as unfolding has a key of its own. Elsewhere a
  // category with children opens its second level first: 粮油 with 大米 below it opens, 饮料 without
  // children is applied directly.
  if (isAndroidFullCatalogMode() || productCategoryChildren(lists, category).length === 0) apply(category);
  else openProductSecondaryCategory(category, option);
}

/** Behind the phone's list the products follow what is opened in it. */
function expandInline(category: ChosenCategory | null, expander: HTMLElement): void {
  if (!category) return;
  // The products already show this category, so its level is merely opened or folded and no query
  // runs. Codes are compared as strings, since they may come as numbers.
  if (String(state.marketPrimaryCategory?.code) === String(category.code)) {
    openProductSecondaryCategory(category, expander);
    return;
  }
  // Has to be read before `apply`, which draws the list anew and thereby replaces the focused key.
  // Afterwards the new key of the same category is looked up and focused, without scrolling the
  // list away.
  const hadFocus = document.activeElement === expander;
  apply(category, null, { keepPickerOpen: true });
  if (hadFocus) inlineExpander(category)?.focus({ preventScroll: true });
}

/**
 * The entry for the whole category carries an empty code, for which `categoryByCode` gives null:
 * 全部粮油 thus applies 粮油 with no subcategory. With no level open there is no parent, and nothing
 * happens.
 */
function applySecondary(option: HTMLElement): void {
  const parent = state.openedProductCategory;
  if (!parent) return;
  const children = productCategoryChildren(categoryLists(), parent);
  apply(parent, categoryByCode(children, option.dataset.categoryCode ?? null));
}

function handleSecondaryClick(event: Event): void {
  const option = clickedOption(event);
  if (option) applySecondary(option);
}

/**
 * Leaves the second level and puts the focus on the category it belonged to. The code is noted
 * first because the opened category is forgotten on the way, and the option is searched for last
 * because the list has been redrawn.
 */
function goBack(): void {
  const opened = String(state.openedProductCategory?.code ?? '');
  closeProductSecondaryCategory();
  renderProductCategoryFilter(categoryLists());
  const option = [...document.querySelectorAll<HTMLElement>('#productPrimaryCategoryList [data-category-code]')].find(
    ({ dataset }) => dataset.categoryCode === opened,
  );
  option?.focus({ preventScroll: true });
}

/** For the phone's back key: one step out of the categories, or out of the search history. */
export function closeInquiryList(): boolean {
  // One press of the back key takes back one thing: the second level, else the picker, else the
  // search history. The result tells the caller whether anything was closed; false leaves the key
  // to it.
  if (isPickerOpen()) {
    if (state.openedProductCategory) goBack();
    else closeProductCategoryFilter();
    return true;
  }
  // Must be read before the history is closed, or the answer would always be false. A missing menu
  // gives undefined and so counts as closed.
  const isHistoryOpen = inquirySearchHistoryParts().menu?.classList.contains('hidden') === false;
  setSearchHistoryOpen(false);
  return isHistoryOpen;
}

/** Up and down within a list, right into the open category, left back out. */
function moveByKey(event: KeyboardEvent): void {
  const option = clickedOption(event);
  const list = option?.parentElement;
  if (!option || !list) return;
  if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
    // At either end of the list there is no neighbour and the focus stays, yet the key is still
    // used up below so that the page does not scroll.
    const next = event.key === 'ArrowDown' ? option.nextElementSibling : option.previousElementSibling;
    if (next instanceof HTMLElement) next.focus();
  } else if (event.key === 'ArrowRight' && option.hasAttribute('data-has-subcategories')) option.click();
  else if (event.key === 'ArrowLeft' && list.id === 'productSecondaryCategoryList') goBack();
  else return;
  // Reached only by keys that were handled. Others, such as Enter and Escape, returned before and
  // keep their usual effect, including the Escape listener on the document.
  event.preventDefault();
  event.stopPropagation();
}

function closeFromOutside(event: Event): void {
  if (!isPickerOpen()) return;
  // The list may have been drawn anew under the finger: where the press began is what counts.
  const inside = ['#productCategoryFilterPanel', '#openProductCategoryFilter'].some((selector) => {
    // The event's path is fixed when it is sent, so it still names the panel even if the pressed
    // entry has since been removed. The opening button counts as inside; otherwise the click that
    // opens the picker could close it again.
    const element = $(selector);
    return element !== null && event.composedPath().includes(element);
  });
  if (!inside) closeProductCategoryFilter();
}

/**
 * To be called once: a second call would add the inline listeners again. The clicks are caught on
 * the lists and not on their entries, so entries drawn later need no listeners.
 */
export function startCategoryFilter(): void {
  $('#openProductCategoryFilter')?.addEventListener('click', () => {
    openProductCategoryFilter().catch(showFailure);
  });
  $('#closeProductCategoryFilter')?.addEventListener('click', () => {
    closeProductCategoryFilter();
    $('#openProductCategoryFilter')?.focus();
  });
  $('#backProductPrimaryCategory')?.addEventListener('click', goBack);
  $('#productPrimaryCategoryList')?.addEventListener('click', handleInquiryCategoryPickerClick);
  $('#productSecondaryCategoryList')?.addEventListener('click', handleSecondaryClick);
  $('#productCategoryFilterPanel')?.addEventListener('keydown', moveByKey);
  document.addEventListener('click', closeFromOutside);
  document.addEventListener('keydown', (event) => {
    // Escape is taken only while the picker is open. The focus then returns to the key that opened
    // it, so that work with the keyboard goes on from there.
    if (event.key !== 'Escape' || !isPickerOpen()) return;
    closeProductCategoryFilter();
    $('#openProductCategoryFilter')?.focus();
  });
  // With the category method gone, a choice left behind would go on narrowing the results. If
  // nothing was chosen, no needless query is started.
  window.addEventListener('varno-inquiry-category-method-removed', () => {
    if (state.marketPrimaryCategory || state.marketSecondaryCategory) apply(null);
  });
}
