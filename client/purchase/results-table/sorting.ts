import { connectionErrorText } from '../../core/connection-errors';
import { state } from '../../core/state';
import type { PurchaseResultsSort } from '../services';
import { current, say } from './current';
import { dressHeads } from './heads';

/** A press on a head puts the rows in the order of its column. */

let requests = 0;

async function sortBy(sort: PurchaseResultsSort, head: HTMLElement): Promise<void> {
  const sortResults = window.LumatraAppBridge?.sortPurchaseResults;
  if (!sortResults) return;
  const request = ++requests;
  head.ariaBusy = 'true';
  say('正在排序…');
  try {
    // Also when another search overtakes it: that one has its rows in this order too.
    await sortResults(sort.key, sort.direction);
    if (request !== requests) return;
    current.sort = sort;
    dressHeads();
    say('');
  } catch (error) {
    if (request !== requests) return;
    state.purchaseResultsSort = current.sort ?? undefined;
    say(`没有排好序：${connectionErrorText(error)}`);
  } finally {
    head.ariaBusy = null;
  }
}

function sortByPressed({ target }: Event): void {
  const head = target instanceof Element ? target.closest<HTMLElement>('[data-purchase-column]') : null;
  const key = head?.dataset.purchaseColumn;
  if (!head || !key) return;
  const isAscending = current.sort?.key === key && current.sort.direction === 'asc';
  void sortBy({ key, direction: isAscending ? 'desc' : 'asc' }, head);
}

export function startSorting(heads: HTMLElement): void {
  heads.addEventListener('click', sortByPressed);
}
