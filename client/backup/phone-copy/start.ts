/*
 * Registers the reading and checking of the phone's product copy as shared services, then leaves
 * copying itself to be loaded later.
 */
import { provide } from '../../core/services';
import { provideCopyingLater } from './later';
import { copiedPurchaseOffers } from './purchase-offers';
import { readOfflineProductBackup, searchOfflineProductBackup } from './reading';
import { androidCatalogOnline, androidProductBackupResource } from './resource';
import { verifiedAndroidBackupStatus } from './status';

/** The products that the phone keeps for when the database can't be reached. */
export function startPhoneCopy(): void {
  provide({
    androidCatalogOnline,
    androidProductBackupResource,
    // Worked out at each call, so it follows the selected database; empty where the phone keeps no
    // copy.
    androidCatalogIdentity: () => String(androidProductBackupResource()?.id ?? ''),
    verifiedAndroidBackupStatus,
    copiedPurchaseOffers,
    readOfflineProductBackup,
    searchOfflineProductBackup,
  });
  provideCopyingLater();
}
