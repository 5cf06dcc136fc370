import { provide } from '../core/services';

/** Products open from the database first, not yet from the phone's copy. */
export function provideBackupPending(): void {
  provide({
    tryOpenBackupFirstProduct: async () => false,
    canUseBackupFirstProduct: () => false,
    openBackupFirstProductPreview: async () => null,
    captureBackupFirstInputs: () => ({}),
    readBackupFirstLatest: async () => {
      throw new Error('这台设备不能先打开备份');
    },
    applyBackupFirstLatest: async () => null,
  });
}
