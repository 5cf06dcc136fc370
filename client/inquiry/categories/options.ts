/*
 * Finds categories in the store's lists and builds the buttons that stand for them. The buttons
 * carry level and code as data attributes, by which the click and key handlers recognise them
 * later. An empty code stands for the whole of a level, both when a button is drawn and when a
 * code is looked up.
 */
import type { PosProductMetadata } from '../../../contract/editor';
import { html, type Markup, rawHtml } from '../../core/dom';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { isSameId } from '../../core/values/same-id';
import { icon } from '../../ui/look/icons';
import type { ChosenCategory } from '../services';

/** The entries of the category list. */

export type CategoryLists = Pick<PosProductMetadata, 'categories' | 'subcategories'>;

type CategoryLevel = 'primary' | 'secondary';

/**
 * Just the part of the state that is needed to mark the chosen entry, so the whole `state` can be
 * passed in.
 */
export interface ChosenCategories {
  readonly marketPrimaryCategory: ChosenCategory | null;
  readonly marketSecondaryCategory: ChosenCategory | null;
}

/**
 * Null for an empty code as well as for an unknown one. For a subcategory this means the whole
 * category; for a primary one the caller does nothing.
 */
export function categoryByCode<T extends ChosenCategory>(list: readonly T[], code: string | null): T | null {
  return code ? (list.find((entry) => isSameId(entry.code, code)) ?? null) : null;
}

export function productCategoryChildren(
  { subcategories }: Pick<CategoryLists, 'subcategories'>,
  category: ChosenCategory,
): PosProductMetadata['subcategories'] {
  // A list without subcategories gives an empty array, so callers can rely on its length.
  return (subcategories ?? []).filter(({ category_code }) => isSameId(category_code, category.code));
}

/** Between the phone's entries stand other keys: there they are no options of a list. */
const choiceState = (isActive: boolean): Markup =>
  rawHtml(isAndroidFullCatalogMode() ? `aria-pressed="${isActive}"` : `role="option" aria-selected="${isActive}"`);

/** Without a code the entry stands for everything of its level. */
export function productCategoryButton(
  { code, name }: ChosenCategory,
  level: CategoryLevel,
  isActive: boolean,
  hasChildren = false,
): Markup {
  // `data-has-subcategories` is also what the arrow-right key looks for before it opens a level.
  // The phone's rows do not ask for it, as they have an expander.
  const popup = hasChildren && rawHtml('aria-haspopup="listbox" data-has-subcategories');
  // The arrow goes before the tick: an entry with children shows that it leads on, even while it
  // is chosen. The tick appears on the second level only.
  const sign = hasChildren ? icon('right', 'small') : isActive && level === 'secondary' ? icon('check', 'small') : '';
  return html`<button class="product-category-option ${isActive && 'is-active'}" type="button"
    ${choiceState(isActive)} data-category-level="${level}" data-category-code="${code}" data-product-${level}-category ${popup}
  ><span class="one-line">${name || code}</span>${rawHtml(sign)}</button>`;
}

/**
 * The click handler knows this key by its id, as it has neither a level nor a code.
 */
export function allCategoriesButton(isActive: boolean): Markup {
  return html`<button class="product-category-option ${isActive && 'is-active'}" type="button"
    id="clearProductCategoryFilter" ${choiceState(isActive)}>全部商品</button>`;
}

/** What lies below a category, and before it the whole of the category. */
export function subcategoryButtons(
  category: ChosenCategory,
  children: readonly ChosenCategory[],
  { marketPrimaryCategory: primary, marketSecondaryCategory: secondary }: ChosenCategories,
): Markup {
  // The chosen subcategory counts only below its own category, so an equal code under another one
  // is not marked. With 粮油 and 大米 (A, A1) chosen, A1 is marked; with 粮油 alone the code is empty
  // and 全部粮油 is marked.
  const chosenCode = isSameId(primary?.code, category.code) ? String(secondary?.code ?? '') : '';
  const all = { code: '', name: `全部${category.name}` };
  const buttons = children.map((child) => productCategoryButton(child, 'secondary', isSameId(child.code, chosenCode)));
  return html`${productCategoryButton(all, 'secondary', chosenCode === '')}${buttons}`;
}
