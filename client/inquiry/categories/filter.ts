/*
 * Keeps the chosen category in step between the shared `state`, the browser's storage and the
 * label on the picker's button. `ensureProductCategorySelection` loads the choice of the current
 * store when the store has changed, and the functions that build a query or clear the choice call
 * it first. Changes made to the state elsewhere last only once `saveProductCategorySelection` has
 * run. Server searches get the choice as query parameters, while lists in memory are checked row
 * by row.
 */
import type { InquiryRow } from '../../../contract/inquiry';
import { $ } from '../../core/dom';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { isRecord } from '../../core/json-record';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { state } from '../../core/state';
import { readJson, removeStored, writeJson } from '../../core/storage';
import { hasCategoryKey } from '../search-box/methods';
import type { ChosenCategory } from '../services';

/** The category that narrows the inquiry's lists. Each store remembers its own. */

const storagePrefix = 'varno-inquiry-category-v1:';

/** Without a store there is a choice too. */
const nameOf = (storeId: string): string => storeId || 'none';

/**
 * Stored data may have any shape: what is not a record or has no name counts as no choice. The
 * code becomes a string, so 7 turns into '7' and a missing one into ''.
 */
function readCategory(value: unknown): ChosenCategory | null {
  if (!isRecord(value) || typeof value.name !== 'string' || !value.name) return null;
  // Whatever else the store's list says of the category is kept with it.
  return { ...value, name: value.name, code: String(value.code ?? '') };
}

export function ensureProductCategorySelection(storeId = chosenStoreId()): void {
  const store = nameOf(storeId);
  // Storage is read only when the store changes. Otherwise the state wins, so a choice made since
  // then is not overwritten by an older one.
  if (state.marketCategoryStoreId === store) return;
  state.marketCategoryStoreId = store;
  const stored = hasCategoryKey() ? readJson(storagePrefix + store) : null;
  const choice = isRecord(stored) ? stored : {};
  state.marketPrimaryCategory = readCategory(choice.primary);
  // A stored subcategory is worth nothing without its category, so it is not even read when the
  // primary one is unusable.
  state.marketSecondaryCategory = state.marketPrimaryCategory && readCategory(choice.secondary);
  updateProductCategoryFilterLabel();
}

export function saveProductCategorySelection(): void {
  const store = nameOf(chosenStoreId());
  const { marketPrimaryCategory: primary, marketSecondaryCategory: secondary } = state;
  // Marks the state as belonging to this store; without that, the next
  // `ensureProductCategorySelection` might load over it. No choice is stored as no entry at all.
  state.marketCategoryStoreId = store;
  if (primary) writeJson(storagePrefix + store, { primary, secondary });
  else removeStored(storagePrefix + store);
  updateProductCategoryFilterLabel();
}

/**
 * Changes the given parameters and returns the same object. Names are sent and not codes, for
 * instance `category=粮油` and `subcategory=大米`; without a choice neither is added.
 */
export function applyProductCategoryParams(query: URLSearchParams): URLSearchParams {
  ensureProductCategorySelection();
  const { marketPrimaryCategory: primary, marketSecondaryCategory: secondary } = state;
  if (primary) query.set('category', primary.name);
  if (primary && secondary) query.set('subcategory', secondary.name);
  return query;
}

/** For searches that look through the whole shop. */
export function clearProductCategorySelectionForInquirySearch(): void {
  // First the choice of the current store has to be loaded, or that of the store before would be
  // examined and the stored one would come back later. If nothing is chosen, nothing is written.
  ensureProductCategorySelection();
  if (!state.marketPrimaryCategory && !state.marketSecondaryCategory) return;
  state.marketPrimaryCategory = null;
  state.marketSecondaryCategory = null;
  saveProductCategorySelection();
}

function updateProductCategoryFilterLabel(): void {
  const { marketPrimaryCategory: primary, marketSecondaryCategory: secondary } = state;
  const unchosen = isAndroidFullCatalogMode() ? '全部分类' : '分类';
  const label = $('#productCategoryFilterLabel');
  // The narrowest name is shown: 大米 for 粮油 with 大米, 粮油 alone without a subcategory. The button's
  // title gives both.
  if (label) label.textContent = secondary?.name ?? primary?.name ?? unchosen;
  const button = $('#openProductCategoryFilter');
  button?.classList.toggle('is-active', primary !== null);
  if (button) button.title = primary && secondary ? `${primary.name} / ${secondary.name}` : (primary?.name ?? unchosen);
}

/**
 * No choice lets every row pass, but once there is one, a row without a category fails. Name and
 * code both count as a match, as a row may carry either.
 */
function isIn(chosen: ChosenCategory | null, category: unknown): boolean {
  if (!chosen) return true;
  const name = String(category ?? '');
  return name !== '' && (name === chosen.name || name === chosen.code);
}

/** For lists that are held in memory: the server narrows the others. */
export function isInChosenCategories(row: InquiryRow): boolean {
  // The code is used only where the name is empty or missing. Both levels must fit, and the state
  // is taken as it stands, without a look at the store.
  return (
    isIn(state.marketPrimaryCategory, row.category || row.category_code) &&
    isIn(state.marketSecondaryCategory, row.subcategory || row.subcategory_code)
  );
}
