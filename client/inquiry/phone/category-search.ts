import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { followPage } from '../../ui/page-observer';

/** Whoever has just chosen a category finds a key beside the search box that looks for words in it. */

/** What leads out of the category. */
const leavesCategory = '[data-set-inquiry-search], #openBarcodeScanner, #clearProductCategoryFilter';
const picksCategory = '#productCategoryFilterPanel :is([data-category-code], .android-category-expand)';

const key = (): HTMLButtonElement | null => $<HTMLButtonElement>('#categoryInlineSearch');

/** The products among which a category was picked; empty once the user has left it. */
let pickedIn = '';
let shownFor = '';
/** Of the search that the key shows as running. */
let generation = 0;

function showSearching(isSearching: boolean): void {
  generation += 1;
  const shown = key();
  if (shown) shown.disabled = isSearching;
  shown?.setAttribute('aria-busy', String(isSearching));
}

function update(): void {
  const context = services.categoryKeywordSearchContext();
  const isShown = context.active && pickedIn === services.androidCatalogScope();
  const present = `${isShown}|${context.key}`;
  if (present === shownFor) return;
  shownFor = present;
  showSearching(false);
  const shown = key();
  if (shown) shown.hidden = !isShown;
  shown?.parentElement?.classList.toggle('category-keyword-search-active', isShown);
}

async function search(): Promise<void> {
  if (!services.categoryKeywordSearchContext().active) return;
  showSearching(true);
  const isNewest = holdCurrent(() => generation);
  try {
    await window.LumatraAppBridge?.searchCategoryKeywords();
  } catch (error) {
    if (isNewest()) services.notice(`查询失败：${connectionErrorText(error)}`, true);
  }
  if (isNewest()) showSearching(false);
}

function followPicking({ target }: Event): void {
  if (!(target instanceof Element)) return;
  if (target.closest(leavesCategory)) pickedIn = '';
  else if (target.closest(picksCategory)) pickedIn = services.androidCatalogScope();
  else return;
  update();
}

export function startCategorySearch(): void {
  key()?.addEventListener('click', () => void search());
  // What is typed meanwhile can be looked for at once.
  $('#globalSearchInput')?.addEventListener('input', () => showSearching(false));
  document.addEventListener('click', followPicking, true);
  $('#priceStoreSelect')?.addEventListener('change', update);
  window.addEventListener('varno-sunmi-handheld-change', update);
  // The category changes by itself too: another store has its own, and some searches go through the whole shop.
  followPage(
    (changes) => {
      const isChanged = changes.around('#productCategoryFilterLabel').size > 0;
      if (isChanged || changes.withAttribute(['aria-pressed']).size > 0) update();
    },
    ['aria-pressed'],
  );
}
