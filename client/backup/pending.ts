import { provide } from '../core/services';

/** Products open from the database first, not yet from the phone's copy. */
export function provideBackupPending(): void {
  provide({
    tryOpenBackupFirstProduct: async () => false,
    canUseBackupFirstProduct: () => false,
    openBackupFirstProductPreview: () => false,
    captureBackupFirstInputs: () => null,
    readBackupFirstLatest: () => null,
    applyBackupFirstLatest: () => null,
  });
}
