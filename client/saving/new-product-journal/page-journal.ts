import { services } from '../../core/services';
import type { OfflineNewProductJournal } from '../new-products/services';
import { createJournal } from './journal';
import { indexedStorage } from './storage';

/** Whose new products are seen and sent; empty while nobody may create any here. */
export const scopeKey = (): string => services.offlineNewProductScope()?.key ?? '';

let journal: OfflineNewProductJournal | null = null;

/** The page's one journal: it knows what is on its way to the database. */
export function localNewProductJournal(): OfflineNewProductJournal {
  journal ??= createJournal(indexedStorage(scopeKey));
  return journal;
}
