/*
 * Draws the phone's category rows and unfolds or folds the subcategories inside them.
 * `inlineCategoryRow` gives each row an empty, hidden container, which `openInlineLevel` later
 * finds by the category's code, fills and scrolls into view. The unfolded category is noted in
 * `state.openedProductCategory`, from where a pressed subcategory gets its parent.
 */
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { state } from '../../core/state';
import { icon } from '../../ui/look/icons';
import type { ChosenCategory } from '../services';
import { type CategoryLists, productCategoryButton, productCategoryChildren, subcategoryButtons } from './options';

/** In the phone app the categories fill the screen, and what lies below one opens in its place. */

const list = (): HTMLElement | null => $('#productPrimaryCategoryList');

/** The parts of a category's row are known by its code. */
function partOf(kind: 'expand' | 'children', code: string): HTMLElement | undefined {
  const attribute = kind === 'expand' ? 'data-product-primary-expand' : 'data-product-inline-children';
  const parts = list()?.querySelectorAll<HTMLElement>(`[${attribute}]`) ?? [];
  // The values are compared here instead of being written into the selector, so a code with quotes
  // or brackets needs no escaping.
  return [...parts].find((part) => part.getAttribute(attribute) === code);
}

const codeOf = ({ code }: ChosenCategory): string => String(code);

export const inlineExpander = (category: ChosenCategory): HTMLElement | undefined => partOf('expand', codeOf(category));

/**
 * A row is always drawn folded, whatever was open before; whoever redraws the list has to open the
 * level again. The expander is a key beside the category's own, so that unfolding and choosing
 * remain two separate presses.
 */
export function inlineCategoryRow(category: ChosenCategory, isActive: boolean, hasChildren: boolean): Markup {
  const { code, name } = category;
  const expander = html`<button class="key bare icon-only android-category-expand" type="button" aria-expanded="false"
    data-product-primary-expand="${code}" aria-label="${name || code}的二级分类">${rawHtml(icon('down'))}</button>`;
  return html`<li class="android-category-row" role="none">
    ${productCategoryButton(category, 'primary', isActive)}${hasChildren && expander}
    <div class="hidden" data-product-inline-children="${code}" role="group"></div>
  </li>`;
}

/**
 * Other levels are not folded here; `closeInlineLevels` does that. If the row is not on the page,
 * the function ends early and the opened category in the state stays as it was.
 */
export function openInlineLevel(category: ChosenCategory, lists: CategoryLists): void {
  const children = partOf('children', codeOf(category));
  if (!children) return;
  setHtml(children, html`${subcategoryButtons(category, productCategoryChildren(lists, category), state)}`);
  children.classList.remove('hidden');
  inlineExpander(category)?.setAttribute('aria-expanded', 'true');
  state.openedProductCategory = category;
  // Comes last because the children must be filled and visible first: only then is the list long
  // enough to scroll a row near its end up to the top.
  showBelowHead(children.closest('li'));
}

/** The key for all products stays at the head of the list. */
function showBelowHead(row: HTMLElement | null): void {
  const scroller = list();
  const head = scroller?.firstElementChild;
  if (!scroller || !row || !head) return;
  // The row's place within the whole content, whatever the present scroll. With the row at 500,
  // the list at 100 and 200 already scrolled, it is 600; below a head of 48 the list then scrolls
  // to 552.
  const place = row.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop;
  scroller.scrollTop = Math.max(0, place - head.getBoundingClientRect().height);
}

export function closeInlineLevels(): void {
  // Emptied as well as hidden, so no stale subcategory can be found in the page.
  // `state.openedProductCategory` is not touched and is left to the caller.
  for (const children of list()?.querySelectorAll('[data-product-inline-children]') ?? []) {
    children.classList.add('hidden');
    children.replaceChildren();
  }
  for (const key of list()?.querySelectorAll('[aria-expanded="true"]') ?? [])
    key.setAttribute('aria-expanded', 'false');
}
