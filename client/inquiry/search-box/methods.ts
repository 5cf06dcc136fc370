import { isAndroidApp } from '../../core/host/mode';
import { readJson, writeJson } from '../../core/storage';
import { type ChosenSearchMethods, chosenSearchMethods } from '../../ui/settings/search-methods';

/** The ways to search that the phone's user has chosen, in the order of their keys. One choice for the device. */

const storageKey = 'lumatraAndroidInquirySearchMethodsV1';

const searchMethods = ['keyword', 'barcode', 'scan', 'internal', 'similar', 'category', 'supplier', 'sales'] as const;
export type SearchMethod = (typeof searchMethods)[number];

export type InquirySearchMethodSettings = ChosenSearchMethods<SearchMethod>;

export const searchMethodSettings = (stored: unknown): InquirySearchMethodSettings =>
  chosenSearchMethods(searchMethods, stored);

export const readAndroidInquirySearchMethods = (): InquirySearchMethodSettings =>
  searchMethodSettings(readJson(storageKey));

export function storeAndroidInquirySearchMethods(settings: InquirySearchMethodSettings): void {
  writeJson(storageKey, settings);
}

/** Who has put the category key away could neither see nor lift a category that narrows the lists. */
export const hasCategoryKey = (): boolean =>
  !isAndroidApp() || readAndroidInquirySearchMethods().selected.includes('category');
