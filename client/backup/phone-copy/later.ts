import { isAndroidApp } from '../../core/host/mode';
import { areaReady, provideLater } from '../../core/later-areas';
import { provide, services } from '../../core/services';

/** Copying and its card load once the page stands; both begin with what they find then. */
export function provideCopyingLater(): void {
  provide({
    maybeStartAndroidProductBackup: () => {},
    renderAndroidBackupHistory: () => {},
    renderAndroidProductBackup: () => {
      if (!isAndroidApp()) return;
      // The card says nothing untrue until then.
      areaReady('phone-copy-card').then(
        () => services.renderAndroidProductBackup(),
        () => {},
      );
    },
  });
  provideLater('phone-copying', 'runAndroidProductBackup');
}
