/*
 * Finds product categories and units in memory, in the device's storage or in the catalogue's
 * cache, and keeps a new category list for later. Reading depends on canReadBackup, and keeping on
 * a scope that is still the current one. Metadata in the state counts just under the key it was
 * loaded for.
 */
import type { PosProductMetadata } from '../../../contract/editor';
import { isRecord } from '../json-record';
import { services } from '../services';
import { resourceOf } from '../sessions/product-place';
import { state } from '../state';
import { readJson, writeJson } from '../storage';

/** Categories and units as far as this device may show them without the database. */

function isMetadata(value: unknown): value is PosProductMetadata {
  // Checks categories alone; other fields of a stored value may be missing.
  return isRecord(value) && Array.isArray(value.categories);
}

function presentMetadata(): PosProductMetadata | null {
  return state.posProductMetadataKey === services.posProductMetadataCacheKey() ? state.posProductMetadata : null;
}

/**
 * Anything unreadable as metadata becomes null, so the next source gets its turn.
 */
function savedMetadata(resourceId: string): PosProductMetadata | null {
  const saved = readJson(services.offlineProductMetadataKey(resourceId));
  return isMetadata(saved) ? saved : null;
}

const categoryListKey = (): string => services.catalogCategoryKey(services.catalogBackupScopeKey());

export function offlineProductMetadata(): PosProductMetadata | null {
  const { canReadBackup, resource } = services.catalogBackupContext();
  return canReadBackup ? (presentMetadata() ?? savedMetadata(resource)) : null;
}

/** The newest list at hand: of the catalogue, of the device, of the editor, of the phone's copy. */
export function catalogCategoryList(): unknown[] | null {
  if (!services.catalogBackupContext().canReadBackup) return null;
  const resourceId = resourceOf(services.posProductMetadataCacheKey());
  const sources = [
    () => window.VarnoCatalogReference?.cached('categories'),
    () => readJson(categoryListKey()),
    () => presentMetadata()?.categories,
    () => savedMetadata(resourceId)?.categories,
  ];
  // The first array wins, even an empty one, and the sources after it aren't read.
  for (const read of sources) {
    const list = read();
    if (Array.isArray(list)) return list;
  }
  return null;
}

/**
 * A list that arrives after the scope has changed is dropped, so it can't be stored under the new
 * scope's key.
 */
export function rememberCatalogCategoryList(scope: string, list: unknown): void {
  if (scope !== services.posProductMetadataCacheKey() || !Array.isArray(list)) return;
  const cache = window.VarnoCatalogReference;
  if (cache?.isDenied(services.catalogBackupScopeKey())) return;
  cache?.remember('categories', list);
  writeJson(categoryListKey(), list);
}
