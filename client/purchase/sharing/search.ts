/*
 * Looks up an owner by his number and draws what was found, or the reason why not.
 * `dropReferenceSearch` raises `searches` before each request, and an answer that finds another
 * count is ignored.
 */
import { noSuchUser, priceSharingPaths, type ReferenceUser } from '../../../contract/price-sharing';
import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { renderReferenceSearchResult } from './list';
import { rememberReferenceUserPreference } from './preferences';

/** Counts what makes an answer that is still on its way useless. */
let searches = 0;

/** Takes back what was found, and whatever may yet be found. */
export function dropReferenceSearch(text = ''): void {
  searches += 1;
  state.referenceSearchResult = null;
  // An outdated request returns without opening the button, so it is done here.
  setSearching(false);
  renderReferenceSearchResult(text);
}

function setSearching(isSearching: boolean): void {
  const button = $<HTMLButtonElement>('#referenceUserSearchButton');
  if (button) button.disabled = isSearching;
}

export async function findReferenceUser(): Promise<void> {
  const number = $<HTMLInputElement>('#referenceUserSearch')?.value.trim() ?? '';
  if (!/^[1-9]\d{5}$/.test(number)) {
    dropReferenceSearch('请输入完整的 6 位用户编号，第一位不能是 0');
    return;
  }
  dropReferenceSearch('正在查询…');
  setSearching(true);
  // Taken after the drop has raised the count; taken before it, this very search would be outdated
  // at once.
  const isCurrent = holdCurrent(() => searches);
  let problem = '';
  try {
    const { user } = await services.api<{ user: ReferenceUser }>(priceSharingPaths.users + encodeURIComponent(number));
    if (!isCurrent()) return;
    state.referenceSearchResult = user;
    // Has to precede the drawing, because the card takes its choices from the preferences.
    rememberReferenceUserPreference(user);
  } catch (error) {
    problem = connectionErrorText(error);
  }
  if (!isCurrent()) return;
  setSearching(false);
  renderReferenceSearchResult(problem.includes(noSuchUser) ? '没有这个编号的店主，请和对方核对编号' : problem);
}
