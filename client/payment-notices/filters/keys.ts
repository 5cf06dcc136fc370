import { $ } from '../../core/dom';
import { showOnKey } from '../../ui/dialogs/option-dialog';
import {
  allLabelOf,
  filterSelect,
  isListedFilter,
  type PhoneFilterName,
  phoneChoices,
  phoneFilterNames,
  phoneFilters,
  titleOf,
} from './chosen';
import { nameOfChoice, offeredChoices, severalMark } from './offered';

/** The keys that stand on the phone where wider pages have selects. */

let areListsAllowed = false;

/** The store's computer can choose by several of a kind; until it has said so, four of the keys rest. */
export function allowLists(areAllowed: boolean): void {
  areListsAllowed = areAllowed;
}

export const filterKey = (name: PhoneFilterName): HTMLButtonElement | null =>
  $<HTMLButtonElement>(`#${phoneFilters[name].key}`);

function captionOf(name: PhoneFilterName): string {
  const [first, ...others] = phoneChoices[name];
  if (first === undefined) return allLabelOf(name);
  return others.length > 0 ? `已选 ${others.length + 1} ${phoneFilters[name].unit}` : nameOfChoice(name, first);
}

/** Whoever reads the select finds what is chosen, as it is sent. */
function followInSelect(select: HTMLSelectElement, codes: string, caption: string): void {
  select.querySelector(`[${severalMark}]`)?.remove();
  select.value = codes;
  if (select.value === codes) return;
  const several = new Option(caption, codes);
  several.setAttribute(severalMark, 'true');
  select.add(several);
  select.value = codes;
}

function refreshKey(name: PhoneFilterName): void {
  const [key, select] = [filterKey(name), filterSelect(name)];
  if (!key || !select) return;
  offeredChoices(name);
  const caption = captionOf(name);
  const names = phoneChoices[name].map((code) => nameOfChoice(name, code)).join('、') || allLabelOf(name);
  showOnKey(key, caption);
  key.title = names;
  key.setAttribute('aria-label', `${titleOf(name)}：${names}`);
  key.disabled = select.disabled || select.options.length === 0 || (isListedFilter(name) && !areListsAllowed);
  if (name !== 'channel') followInSelect(select, phoneChoices[name].join(','), caption);
}

/** After every change of what can be chosen, and of what is. */
export function refreshFilterKeys(): void {
  for (const name of phoneFilterNames) refreshKey(name);
}
