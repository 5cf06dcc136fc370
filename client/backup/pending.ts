import { areaReady } from '../core/later-areas';
import { provide, services } from '../core/services';

/** Until the first product opens from the phone's copy there is nothing to check before a save. */
export function provideBackupPending(): void {
  provide({
    confirmBackupFirstProduct: async () => true,
    tryOpenBackupFirstProduct: tryOpenOnceLoaded,
  });
}

/** Where the checks can't be loaded the product opens from the database, as it does in a browser. */
const tryOpenOnceLoaded: typeof services.tryOpenBackupFirstProduct = async (barcode, options) => {
  if (!services.canUseBackupFirstProduct()) return false;
  await areaReady('copy-first').catch(() => {});
  const open = services.tryOpenBackupFirstProduct;
  return open !== tryOpenOnceLoaded && open(barcode, options);
};
