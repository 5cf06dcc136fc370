import { $ } from '../../core/dom';
import { putLast } from '../../ui/reorder/lists';
import {
  type InquirySearchMethodSettings,
  readAndroidInquirySearchMethods,
  type SearchMethod,
} from '../search-box/methods';
import { inquirySearchMode } from '../search-box/modes';

/** The keys below the phone's search box: those that the user has chosen, in his order. */

const keyRow = (): HTMLElement | null => $('#androidInquiryActions');

export function searchMethodKey(method: SearchMethod): HTMLElement | null {
  return keyRow()?.querySelector<HTMLElement>(`[data-search-method="${method}"]`) ?? null;
}

/** A terminal with a scanner of its own needs no key for the camera. */
export function visibleSearchMethods({ selected }: Pick<InquirySearchMethodSettings, 'selected'>): readonly string[] {
  return window.VarnoSunmiHandheld?.methods([...selected]) ?? selected;
}

export function applyAndroidInquirySearchMethods(settings: InquirySearchMethodSettings): void {
  const row = keyRow();
  if (!row) return;
  const visible = visibleSearchMethods(settings);
  const keys = settings.order.map((method) => ({ method, key: searchMethodKey(method) }));
  putLast(
    row,
    keys.flatMap(({ key }) => key ?? []),
  );
  let count = 0;
  for (const { method, key } of keys) {
    if (!key) continue;
    key.hidden = !visible.includes(method);
    if (key.hidden) delete key.dataset.position;
    else key.dataset.position = String(++count);
  }
  row.dataset.count = String(count);
}

const searchesForText: readonly SearchMethod[] = ['keyword', 'barcode', 'internal', 'similar', 'sales'];

/** Whoever has put away the key of the way he searches by goes on with the first one left. */
export function leaveHiddenSearchMode({ order }: InquirySearchMethodSettings): void {
  const present = keyRow()?.querySelector<HTMLElement>(`[data-inquiry-search-mode="${inquirySearchMode()}"]`);
  if (!present?.hidden) return;
  const next = order.find((method) => searchesForText.includes(method) && searchMethodKey(method)?.hidden === false);
  searchMethodKey(next ?? 'barcode')?.click();
}

/** The category key stands among the others and can be put away like them. */
function takeInCategoryKey(): void {
  const anchor = $('.product-category-filter-anchor');
  if (!anchor) return;
  anchor.dataset.searchMethod = 'category';
  anchor.classList.add('android-inquiry-action');
  keyRow()?.append(anchor);
  const label = $('#productCategoryFilterLabel');
  if (label) label.dataset.autoFitMinimumSize = '12';
}

export function startMethodKeys(): void {
  takeInCategoryKey();
  // The way to search that was used last is brought back later.
  applyAndroidInquirySearchMethods(readAndroidInquirySearchMethods());
  window.addEventListener('varno-sunmi-handheld-change', () => {
    const settings = readAndroidInquirySearchMethods();
    applyAndroidInquirySearchMethods(settings);
    leaveHiddenSearchMode(settings);
  });
}
