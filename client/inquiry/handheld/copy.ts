/*
 * While the database can't be reached, products are found in the backup on the phone, and prices
 * saved on the phone since then are laid over them. Plain words are answered by one page of the
 * backup. A category takes a walk through all that the words find, keeping the products that
 * belong to it until the wanted page is full. A backup that is missing, unreadable or incomplete
 * ends in an error with a text for the user.
 */
import type { InquiryRow } from '../../../contract/inquiry';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { nextTurn } from '../../core/next-turn';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { count } from '../../ui/numbers/amounts';
import { isInChosenCategories } from '../categories/filter';
import { showTextSearchCount } from '../lists/product-lists';
import { orderAsRead } from '../search-box/box';
import { rememberShownSearch } from '../search-box/current-search';
import { showListStatus } from '../search-box/progress';
import { cancelSunmiHandheldQuery } from './list';

/** What the terminal finds in the phone's copy of the products while the database can't be reached. */

const passSize = 100;
/**
 * With passes of 100 products the walk ends after a million at the latest.
 */
const mostPasses = 10_000;
const unreadable = '手机里的商品备份现在不能读取，请联网后再试。';
const incomplete = '手机里的商品备份不完整，请联网后重新备份。';

function requireWholeCopy(): void {
  const resource = services.androidProductBackupResource();
  if (!resource) throw new Error('这个商品数据库没有手机备份。');
  services.verifiedAndroidBackupStatus(resource);
}

/** With what was saved on this phone since it made its copy. */
function withSavedPrices(rows: InquiryRow[]): InquiryRow[] {
  const merged =
    window.VarnoAndroidCatalogWrites?.merge(services.androidCatalogScope(), rows, { backup: true }) ?? rows;
  // The merge may add rows; the cut keeps the page as long as it was, since offsets are counted by
  // its length.
  return merged.slice(0, rows.length);
}

function searchCopy(words: string, offset: number, limit: number): { items: InquiryRow[]; has_more: boolean } {
  const page = services.searchOfflineProductBackup(words, offset, limit);
  if (!page) throw new Error(unreadable);
  return { items: withSavedPrices(page.items), has_more: page.has_more };
}

export async function readCopyPage(words: string, offset: number, limit: number): Promise<InquiryRow[]> {
  return searchCopy(words, offset, limit).items;
}

/** The phone knows no categories: all that the words find is looked through, a little at a time. */
export async function findCategoryInCopy(
  words: string,
  offset: number,
  limit: number,
  requireCurrent: () => void,
): Promise<InquiryRow[]> {
  requireWholeCopy();
  const found: InquiryRow[] = [];
  // Offset and limit count products of the category, while scanned counts those of the backup. For
  // offset 50 and limit 51 the walk goes on until 101 matches are found, then returns the last 51
  // of them.
  for (let pass = 0, scanned = 0; pass < mostPasses; pass += 1) {
    requireCurrent();
    const { items, has_more } = searchCopy(words, scanned, passSize);
    found.push(...items.filter(isInChosenCategories));
    if (!has_more || found.length >= offset + limit) return found.slice(offset, offset + limit);
    // More was promised but nothing came: scanned would stand still and the same page be read over
    // and over.
    if (items.length === 0) throw new Error(incomplete);
    scanned += items.length;
    // Gives the page a turn between passes, so that input is handled and requireCurrent can notice
    // a change.
    await nextTurn();
  }
  throw new Error(incomplete);
}

export function loadSunmiHandheldOfflineMatches(words: string): boolean {
  requireWholeCopy();
  const { items, has_more } = searchCopy(words, 0, state.marketSearchPageSize);
  // Comes after the search, so a backup that can't be read leaves the former question in place.
  cancelSunmiHandheldQuery();
  rememberShownSearch({ query: words, mode: 'keyword', storeId: chosenStoreId() });
  Object.assign(state, { marketSearchRows: items, marketSearchOffset: items.length, marketSearchHasMore: has_more });
  Object.assign(state, { marketTextSearchMode: true, marketRecentMode: false, marketSort: orderAsRead });
  services.renderMarketSearchRows();
  showTextSearchCount();
  if (!has_more) showListStatus(`找到 ${count(items.length)} 个匹配商品`);
  // True means that these are all the matches.
  return !has_more;
}
