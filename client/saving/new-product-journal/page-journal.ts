import { services } from '../../core/services';
import type { OfflineNewProductJournal } from '../new-products/services';
import { createJournal } from './journal';
import { indexedStorage } from './storage';

let journal: OfflineNewProductJournal | null = null;

/** The page's one journal: it knows what is on its way to the database. */
export function localNewProductJournal(): OfflineNewProductJournal {
  journal ??= createJournal(indexedStorage(() => services.offlineNewProductScope()?.key ?? ''));
  return journal;
}
