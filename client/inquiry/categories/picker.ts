/*
 * Shows the shop's categories in a panel with two levels: the primary list, and the children of an
 * opened category, in a second list or, in the phone's full catalog, between the rows. Opening
 * shows the panel first, then waits for the connection and the lists, and draws only if the panel
 * is still open. A later click on a category takes the lists from state.posProductMetadata.
 * state.openedProductCategory holds the category whose second list is open, and closing that level
 * or the whole panel sets it back to null.
 */
import type { PosProductMetadata } from '../../../contract/editor';
import { connectionErrorText } from '../../core/connection-errors';
import { $, html, setHtml } from '../../core/dom';
import { isAndroidFullCatalogMode, isAndroidOfflineProductLookup } from '../../core/host/mode';
import { services } from '../../core/services';
import { untilConnected } from '../../core/sessions/finding-shop';
import { state } from '../../core/state';
import type { ChosenCategory } from '../services';
import { ensureProductCategorySelection } from './filter';
import { closeInlineLevels, inlineCategoryRow, openInlineLevel } from './inline-levels';
import {
  allCategoriesButton,
  type CategoryLists,
  productCategoryButton,
  productCategoryChildren,
  subcategoryButtons,
} from './options';

/** The category list: the store's categories, and beside them those below the one that is open. */

const panel = (): HTMLElement | null => $('#productCategoryFilterPanel');
const options = (list: string): NodeListOf<HTMLElement> =>
  document.querySelectorAll(`${list} .product-category-option`);

const noCategories: CategoryLists = { categories: [], subcategories: [] };

export const categoryLists = (): CategoryLists => state.posProductMetadata ?? noCategories;

function show(element: HTMLElement | null, shown: boolean): void {
  element?.classList.toggle('hidden', !shown);
  element?.setAttribute('aria-hidden', String(!shown));
}

function say(text: string): void {
  const status = $('#productCategoryFilterStatus');
  if (status) status.textContent = text;
  status?.classList.toggle('hidden', text === '');
}

/**
 * The panel's hidden class is the record of whether it is open. Without a panel the chain gives
 * undefined, which is not false, so a missing panel counts as closed.
 */
export function isPickerOpen(): boolean {
  return panel()?.classList.contains('hidden') === false;
}

export function renderProductCategoryFilter(lists: CategoryLists): void {
  // A category whose second level is open takes the highlight before the one that is chosen for
  // the search.
  const highlighted = state.openedProductCategory ?? state.marketPrimaryCategory;
  const isPhone = isAndroidFullCatalogMode();
  const buttons = lists.categories.map((category) => {
    // Codes are compared as text, so 12 and '12' are the same category.
    const isActive = String(category.code) === String(highlighted?.code ?? '');
    const hasChildren = productCategoryChildren(lists, category).length > 0;
    return isPhone
      ? inlineCategoryRow(category, isActive, hasChildren)
      : productCategoryButton(category, 'primary', isActive, hasChildren);
  });
  const list = $('#productPrimaryCategoryList');
  if (list) list.role = isPhone ? 'group' : 'listbox';
  setHtml(list, html`${allCategoriesButton(!highlighted)}${buttons}`);
}

/** Without the database the phone's copy has them. */
function copiedCategories(): PosProductMetadata {
  const lists = window.LumatraAppBridge?.offlineProductMetadata();
  if (!lists) throw new Error('手机里没有可以查看的分类，请联网后再试。');
  // Kept in state because openProductSecondaryCategory finds the children there, not in what is
  // returned here.
  state.posProductMetadata = lists;
  return lists;
}

/** Opens the list, or closes it when it is open. */
export async function openProductCategoryFilter(): Promise<void> {
  ensureProductCategorySelection();
  if (isPickerOpen()) {
    closeProductCategoryFilter();
    return;
  }
  closeProductSecondaryCategory();
  // Shown before the waiting starts: isPickerOpen can then tell below whether the user has closed
  // the panel meanwhile.
  show(panel(), true);
  document.documentElement.classList.toggle('android-category-filter-open', isAndroidFullCatalogMode());
  $('#openProductCategoryFilter')?.setAttribute('aria-expanded', 'true');
  say('正在读取分类…');
  try {
    await untilConnected();
    const lists = isAndroidOfflineProductLookup() ? copiedCategories() : await services.loadPosProductMetadata();
    // Closed while the lists were on their way: drawing now would also move the focus into a
    // hidden panel.
    if (!isPickerOpen()) return;
    renderProductCategoryFilter(lists);
    say('');
    focusChosen('#productPrimaryCategoryList');
  } catch (error) {
    if (isPickerOpen()) say(`分类读取失败：${connectionErrorText(error)}`);
  }
}

function focusChosen(list: string): void {
  const all = [...options(list)];
  // Without an active option the first one gets the focus; in an empty list chosen is undefined
  // and nothing happens.
  const chosen = all.find((option) => option.classList.contains('is-active')) ?? all[0];
  chosen?.focus({ preventScroll: true });
  chosen?.scrollIntoView({ block: 'nearest' });
}

/** Opens what stands below the category, or closes it when it is open. */
export function openProductSecondaryCategory(category: ChosenCategory, clicked: Element | null): void {
  const lists = categoryLists();
  const children = productCategoryChildren(lists, category);
  if (children.length === 0) return;
  // Must be worked out before closeProductSecondaryCategory runs, which sets openedProductCategory
  // to null.
  const isOpen = String(state.openedProductCategory?.code) === String(category.code);
  if (isAndroidFullCatalogMode()) {
    closeProductSecondaryCategory();
    if (!isOpen) openInlineLevel(category, lists);
    return;
  }
  const section = $('#productSecondaryCategorySection');
  if (isOpen) {
    closeProductSecondaryCategory();
    // Closing has emptied openedProductCategory, so drawing again gives the highlight back to the
    // chosen category.
    renderProductCategoryFilter(lists);
    focusChosen('#productPrimaryCategoryList');
    return;
  }
  state.openedProductCategory = category;
  setHtml($('#productSecondaryCategoryList'), subcategoryButtons(category, children, state));
  // The marks are changed on the buttons that are already there, so the list keeps its scroll
  // position. Without a clicked element opened is undefined, and no primary option stays marked.
  const opened = clicked?.closest('.product-category-option');
  for (const option of options('#productPrimaryCategoryList')) {
    const isOpened = option === opened;
    option.classList.toggle('is-active', isOpened);
    option.setAttribute('aria-selected', String(isOpened));
  }
  show(section, true);
  $('#backProductPrimaryCategory')?.classList.remove('hidden');
  panel()?.classList.add('has-second-level');
  focusChosen('#productSecondaryCategoryList');
}

/**
 * Clears the second list and the inline levels alike, so callers need not know which layout is in
 * use. It may be called when nothing is open.
 */
export function closeProductSecondaryCategory(): void {
  state.openedProductCategory = null;
  show($('#productSecondaryCategorySection'), false);
  $('#backProductPrimaryCategory')?.classList.add('hidden');
  panel()?.classList.remove('has-second-level');
  $('#productSecondaryCategoryList')?.replaceChildren();
  closeInlineLevels();
}

export function closeProductCategoryFilter(): void {
  show(panel(), false);
  document.documentElement.classList.remove('android-category-filter-open');
  $('#openProductCategoryFilter')?.setAttribute('aria-expanded', 'false');
  // The second level goes too, so the next opening starts from the primary list.
  closeProductSecondaryCategory();
}
