import { isAndroidApp } from '../../core/host/mode';
import { areaReady, provideLater } from '../../core/later-areas';
import { provide } from '../../core/services';

/** Only the phone opens products from a copy: there this area loads with the page, and elsewhere once the page stands. */
export function provideProductsFromCopyPending(): void {
  provide({
    canUseBackupFirstProduct: () => false,
    captureBackupFirstInputs: () => ({}),
    preserveFailedOnlineProductDraft: () => false,
    confirmFailedOnlineProductDraft: () => false,
  });
  provideLater(
    'products-from-copy',
    'tryOpenOfflinePosProductDraft',
    'saveOfflinePosProductDraft',
    'openBackupFirstProductPreview',
    'readBackupFirstLatest',
    'applyBackupFirstLatest',
  );
  // Who needs it tries again, and says why it can't be loaded.
  if (isAndroidApp()) areaReady('products-from-copy').catch(() => {});
}
