import { services } from '../../core/services';
import { localNewProductSyncConnection } from './connection';

let isReading = false;

/**
 * Without categories and units nothing can be created. The phone copies them with the products; on the desktop they are
 * read while there is a database, for the day when there is none.
 */
export function keepOfflineLists(): void {
  if (isReading || !services.offlineNewProductScope() || services.offlineNewProductMetadata()) return;
  if (!localNewProductSyncConnection().ready) return;
  isReading = true;
  // The next change of the connection tries again.
  services
    .loadPosProductMetadata()
    .catch(() => {})
    .finally(() => {
      isReading = false;
    });
}
