import { followAnnouncedChanges } from './announced';
import { refreshCatalog } from './refresh';

/** The shop's products on this device, as new as the shop's own. */
export function startCatalogue(): void {
  followAnnouncedChanges(() => refreshCatalog({ quiet: true }));
}
