import { isAndroidApp } from '../../core/host/mode';
import { isRecord } from '../../core/json-record';
import { readJson, writeJson } from '../../core/storage';

/** The ways to search that the phone's user has chosen, in the order of their keys. One choice for the device. */

const storageKey = 'lumatraAndroidInquirySearchMethodsV1';

const searchMethods = ['keyword', 'barcode', 'scan', 'internal', 'similar', 'category', 'supplier', 'sales'] as const;
export type SearchMethod = (typeof searchMethods)[number];

const usualSelection: readonly SearchMethod[] = ['keyword', 'barcode', 'scan'];

export interface InquirySearchMethodSettings {
  /** Every method once. */
  readonly order: readonly SearchMethod[];
  /** Those that have a key: at least one. */
  readonly selected: readonly SearchMethod[];
}

function knownMethods(names: unknown): SearchMethod[] {
  const known = Array.isArray(names) ? names.flatMap((name) => searchMethods.find((each) => each === name) ?? []) : [];
  return [...new Set(known)];
}

/** Whatever was stored: what is missing or unknown gives way to what is usual. */
export function searchMethodSettings(stored: unknown): InquirySearchMethodSettings {
  const { order, selected } = isRecord(stored) ? stored : {};
  const chosen = knownMethods(selected);
  return {
    order: [...new Set([...knownMethods(order), ...searchMethods])],
    selected: chosen.length > 0 ? chosen : usualSelection,
  };
}

export const readAndroidInquirySearchMethods = (): InquirySearchMethodSettings =>
  searchMethodSettings(readJson(storageKey));

export function storeAndroidInquirySearchMethods(settings: InquirySearchMethodSettings): void {
  writeJson(storageKey, settings);
}

/** Who has put the category key away could neither see nor lift a category that narrows the lists. */
export const hasCategoryKey = (): boolean =>
  !isAndroidApp() || readAndroidInquirySearchMethods().selected.includes('category');
