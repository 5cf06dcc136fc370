import { connectionErrorText } from '../../core/connection-errors';
import { $, html, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { ChosenCategory } from '../services';
import { ensureProductCategorySelection } from './filter';
import { allCategoriesButton, type CategoryLists, productCategoryButton, productCategoryChildren } from './options';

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

export function isPickerOpen(): boolean {
  return panel()?.classList.contains('hidden') === false;
}

export function renderProductCategoryFilter(lists: CategoryLists): void {
  const highlighted = state.openedProductCategory ?? state.marketPrimaryCategory;
  const buttons = lists.categories.map((category) =>
    productCategoryButton(
      category,
      'primary',
      String(category.code) === String(highlighted?.code ?? ''),
      productCategoryChildren(lists, category).length > 0,
    ),
  );
  setHtml($('#productPrimaryCategoryList'), html`${allCategoriesButton(!highlighted)}${buttons}`);
}

/** Opens the list, or closes it when it is open. */
export async function openProductCategoryFilter(): Promise<void> {
  ensureProductCategorySelection();
  if (isPickerOpen()) {
    closeProductCategoryFilter();
    return;
  }
  closeProductSecondaryCategory();
  show(panel(), true);
  $('#openProductCategoryFilter')?.setAttribute('aria-expanded', 'true');
  say('正在读取分类…');
  try {
    const lists = await services.loadPosProductMetadata();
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
  const chosen = all.find((option) => option.classList.contains('is-active')) ?? all[0];
  chosen?.focus({ preventScroll: true });
  chosen?.scrollIntoView({ block: 'nearest' });
}

/** Opens what stands below the category, or closes it when it is open. */
export function openProductSecondaryCategory(category: ChosenCategory, clicked: Element | null): void {
  const lists = categoryLists();
  const children = productCategoryChildren(lists, category);
  if (children.length === 0) return;
  const section = $('#productSecondaryCategorySection');
  const isOpen = section?.classList.contains('hidden') === false;
  if (isOpen && String(state.openedProductCategory?.code) === String(category.code)) {
    closeProductSecondaryCategory();
    renderProductCategoryFilter(lists);
    focusChosen('#productPrimaryCategoryList');
    return;
  }
  state.openedProductCategory = category;
  const isChosen = String(state.marketPrimaryCategory?.code) === String(category.code);
  const chosenCode = isChosen ? String(state.marketSecondaryCategory?.code ?? '') : '';
  const all = { code: '', name: `全部${category.name}` };
  const buttons = children.map((child) => productCategoryButton(child, 'secondary', String(child.code) === chosenCode));
  setHtml(
    $('#productSecondaryCategoryList'),
    html`${productCategoryButton(all, 'secondary', chosenCode === '')}${buttons}`,
  );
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

export function closeProductSecondaryCategory(): void {
  state.openedProductCategory = null;
  show($('#productSecondaryCategorySection'), false);
  $('#backProductPrimaryCategory')?.classList.add('hidden');
  panel()?.classList.remove('has-second-level');
  $('#productSecondaryCategoryList')?.replaceChildren();
}

export function closeProductCategoryFilter(): void {
  show(panel(), false);
  $('#openProductCategoryFilter')?.setAttribute('aria-expanded', 'false');
  closeProductSecondaryCategory();
}
