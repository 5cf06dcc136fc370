import { $ } from '../../core/dom';
import { chosenValue, currentScope } from './place';
import { mpConsole } from './state';

const searchField = (): HTMLInputElement | null => $<HTMLInputElement>('#mpQuery');

/** The text in the search field is said from here on; until then a payment that comes in mustn't search for half of it. */
export function takeSearchText(): void {
  const field = searchField();
  if (field) field.defaultValue = field.value;
}

function searchText(): string {
  const field = searchField();
  const isTyping = field !== null && field === document.activeElement;
  return ((isTyping ? field.defaultValue : field?.value) ?? '').trim();
}

/** What the records are asked for. `overrides` take the place of what is chosen on the page. */
export function recordsQuery(overrides: Record<string, string> = {}): URLSearchParams {
  const query = new URLSearchParams({
    start: chosenValue('mpStart'),
    end: chosenValue('mpEnd'),
    merchant: chosenValue('mpMerchant'),
    direction: chosenValue('mpDirection'),
    store: chosenValue('mpStore'),
    pos: chosenValue('mpPos'),
    query_mode: mpConsole.queryMode,
    method: chosenValue('mpMethod'),
    status: chosenValue('mpStatus'),
    query: searchText(),
    page: String(mpConsole.page),
    page_size: '50',
    ...overrides,
  });
  if (mpConsole.announcedUpTo !== null && !('after' in overrides)) query.set('after', String(mpConsole.announcedUpTo));
  const scope = currentScope();
  window.VarnoMPTimeRange?.apply(query);
  window.VarnoMPMethodMulti?.apply(query, scope);
  window.VarnoMPFiltersMulti?.apply(query, scope);
  const page = window.VarnoMPHistory?.prepare(query, scope);
  if (typeof page === 'number') mpConsole.page = page;
  return query;
}
