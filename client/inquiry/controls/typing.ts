/*
 * The product list follows the search box while the user types, in two ways. On the phone a search
 * starts once the typing has paused, and each new keystroke puts it off. On Windows the catalogue
 * in memory is filtered at the next frame. Both look at the box again when their turn comes, as
 * its words or mode may have changed since the keystroke.
 */
import { connectionErrorText } from '../../core/connection-errors';
import {
  isAndroidFullCatalogMode,
  isAndroidOfflineProductLookup,
  isWindowsFullCatalogMode,
} from '../../core/host/mode';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { applyWindowsFullMarketQuery, currentWindowsMarketLoadKey } from '../lists/full-catalogue';
import { runInquirySearch } from '../search/search';
import { typedQuery } from '../search-box/box';
import { rememberShownSearch } from '../search-box/current-search';
import { inquirySearchMode } from '../search-box/modes';

/** Lists that are held in memory follow the typing. */

const typingPauseMs = 400;
export const searchFailed = '查询失败：';

let offlineInquirySearchTimer: ReturnType<typeof setTimeout> | null = null;

export function cancelOfflineInquirySearch(): void {
  if (offlineInquirySearchTimer !== null) clearTimeout(offlineInquirySearchTimer);
  offlineInquirySearchTimer = null;
}

/** The phone looks through its copy, or through a catalogue that the server relays to it. */
function searchesWhileTyping(): boolean {
  if (inquirySearchMode() !== 'keyword') return false;
  if (isAndroidOfflineProductLookup()) return true;
  return (
    isAndroidFullCatalogMode() &&
    state.databaseConnection?.mode === 'remote' &&
    services.androidCatalogOnline() &&
    services.canUseSelectedDatabaseRead()
  );
}

export function scheduleOfflineInquirySearch(): void {
  // The waiting search is dropped first, even if this keystroke plans none, so that no search for
  // older words is left behind.
  cancelOfflineInquirySearch();
  if (!searchesWhileTyping()) return;
  const typed = typedQuery();
  // An emptied box doesn't wait for the pause: the catalogue is shown whole at once, if there is
  // one.
  if (!typed) {
    if (!services.androidCatalogAvailable()) return;
    state.marketSearchQuery = '';
    state.marketSearchMode = 'keyword';
    services.applyAndroidCatalogQuery();
    return;
  }
  offlineInquirySearchTimer = setTimeout(() => {
    offlineInquirySearchTimer = null;
    // The box can also be changed by code that doesn't come through here, so a live timer is no
    // proof that its words still stand.
    if (inquirySearchMode() !== 'keyword' || typedQuery() !== typed) return;
    runInquirySearch().catch((error: unknown) => {
      services.showOfflineProductSearchMessage(searchFailed + connectionErrorText(error));
    });
  }, typingPauseMs);
}

let desktopFrame = 0;

/** At most once a frame: whoever types fast doesn't wait for the list. */
export function filterDesktopListWhileTyping(): void {
  if (!isWindowsFullCatalogMode() || desktopFrame !== 0) return;
  desktopFrame = requestAnimationFrame(() => {
    // Cleared before the early returns below, or one of them would block the filter for good.
    desktopFrame = 0;
    const query = typedQuery();
    const mode = inquirySearchMode();
    // Half a barcode finds nothing, and some questions only the database can answer.
    if (query && mode !== 'keyword' && mode !== 'internal') return;
    // Rows that were loaded under another key don't answer the present question and are left
    // alone.
    if (state.marketAllRows.length === 0 || state.marketFullLoadKey !== currentWindowsMarketLoadKey()) return;
    rememberShownSearch({ query, mode, storeId: chosenStoreId() });
    state.marketRecentMode = query === '';
    applyWindowsFullMarketQuery();
  });
}
