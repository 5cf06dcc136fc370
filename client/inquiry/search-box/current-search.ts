import { holdCurrent } from '../../core/current';
import { isSunmiHandheldMode } from '../../core/host/mode';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { InquirySearchMode } from '../services';
import { showListFromTop, typedQuery, withoutSpaces } from './box';
import { inquirySearchMode } from './modes';

/** One search: what was asked, and whether anybody still waits for the answer. */
export interface InquirySearch {
  readonly id: number;
  readonly mode: InquirySearchMode;
  readonly query: string;
  /** The query without its spaces. */
  readonly code: string;
  readonly storeId: string;
  /** A scanner asked: a few rows are enough. */
  readonly isScan: boolean;
  readonly pageSize: number;
  /** False where the list is to stay, though it holds a single product. */
  readonly opensSingle: boolean;
  isCurrent(): boolean;
  /** The answer would still be one from the store that was asked, under the same rights. */
  isSamePlace(): boolean;
}

const scannedRows = 5;

/** Takes what stands in the search box; what was asked before is out of date from now on. */
export function beginSearch(opensSingle: boolean): InquirySearch {
  const id = (state.globalSearchRequestId ?? 0) + 1;
  const isScan = state.scanSearchPending === true;
  state.globalSearchRequestId = id;
  state.scanSearchPending = false;
  const query = typedQuery();
  const storeId = chosenStoreId();
  const isSamePlace = holdCurrent(chosenStoreId, () => isSunmiHandheldMode() && services.androidCatalogScope());
  return {
    id,
    mode: inquirySearchMode(),
    query,
    code: withoutSpaces(query),
    storeId,
    isScan,
    pageSize: isScan ? scannedRows : state.marketSearchPageSize,
    opensSingle,
    isCurrent: () => state.globalSearchRequestId === id && isSamePlace(),
    isSamePlace,
  };
}

/** What the rows on screen are the answer to. */
export function rememberShownSearch({ query, mode, storeId }: Pick<InquirySearch, 'query' | 'mode' | 'storeId'>): void {
  state.marketSearchQuery = query;
  state.marketSearchMode = mode;
  state.marketSearchStoreId = storeId;
  showListFromTop();
}
