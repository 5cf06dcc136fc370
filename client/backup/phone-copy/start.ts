import { provide } from '../../core/services';
import { provideCopyingLater } from './later';
import { readOfflineProductBackup, searchOfflineProductBackup } from './reading';
import { androidProductBackupResource } from './resource';
import { verifiedAndroidBackupStatus } from './status';

/** The products that the phone keeps for when the database can't be reached. */
export function startPhoneCopy(): void {
  provide({
    androidProductBackupResource,
    androidCatalogIdentity: () => String(androidProductBackupResource()?.id ?? ''),
    verifiedAndroidBackupStatus,
    readOfflineProductBackup,
    searchOfflineProductBackup,
  });
  provideCopyingLater();
}
